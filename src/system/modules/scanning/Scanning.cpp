// SANE knows the scanners, and brings the drivers of most.
#include "system/ScanningModule.h"

#include "Modes.h"
#include "Options.h"

#include <sane/saneopts.h>

#include <algorithm>
#include <mutex>

namespace QV::OS {

namespace {

/// Of what SANE keeps for the whole process, and of the number of those who use it.
std::mutex drivers_lock;
int drivers_users = 0;

constexpr double PointsPerMillimetre = 72 / 25.4;

class CScanner final : public IScanner {
public:
    explicit CScanner(SANE_Handle scanner) : scanner_(scanner) {}
    ~CScanner() override
    {
        sane_cancel(scanner_);
        const std::lock_guard lock(drivers_lock);
        sane_close(scanner_);
    }

    SScanSettings GetSettings() override
    {
        SScanSettings settings;
        settings.source = Find(SANE_NAME_SCAN_SOURCE).GetText();
        settings.mode = GetMode();
        settings.resolution = GetResolutionOption().GetNumber();
        settings.area = GetArea(&CScannerOption::GetNumber, &CScannerOption::GetNumber);
        return settings;
    }
    SScanChoices GetChoices() override;
    void Apply(const SScanSettings& settings) override;
    ScanResult StartFrame(SScanFrame& frame) override;
    ScanResult ReadRow(std::uint8_t* row) override;
    std::string GetMessage() override { return sane_strstatus(status_); }

private:
    CScannerOption Find(const char* name) const { return {scanner_, name}; }
    CScannerOption GetResolutionOption() const
    {
        const CScannerOption both = Find(SANE_NAME_SCAN_RESOLUTION);
        return both ? both : Find(SANE_NAME_SCAN_X_RESOLUTION);
    }
    /// Options for the area are in millimetres or in pixels.
    double GetPointsPerUnit(const CScannerOption& option) const
    {
        const double resolution = option.IsInPixels() ? GetResolutionOption().GetNumber() : 0;
        return resolution > 0 ? 72 / resolution : PointsPerMillimetre;
    }
    using Getter = double (CScannerOption::*)() const;
    double GetLength(const char* name, Getter get) const
    {
        const CScannerOption option = Find(name);
        return (option.*get)() * GetPointsPerUnit(option);
    }
    qv_rect GetArea(Getter get_start, Getter get_end) const
    {
        const qv_point start(GetLength(SANE_NAME_SCAN_TL_X, get_start), GetLength(SANE_NAME_SCAN_TL_Y, get_start));
        return {start, GetLength(SANE_NAME_SCAN_BR_X, get_end) - start.x,
                GetLength(SANE_NAME_SCAN_BR_Y, get_end) - start.y};
    }
    void SetLength(const char* name, double points) const
    {
        const CScannerOption option = Find(name);
        option.SetNumber(points / GetPointsPerUnit(option));
    }

    ScanMode GetMode() const;
    void SetMode(ScanMode mode) const;
    ScanResult Answer(SANE_Status status);

    SANE_Handle scanner_;
    SANE_Status status_ = SANE_STATUS_GOOD;
    SANE_Parameters frame_{};
    std::vector<SANE_Byte> row_;
};

// What will come says more than the names of modes, which differ.
ScanMode CScanner::GetMode() const
{
    if (IsHalftone(Find(SANE_NAME_SCAN_MODE).GetText())) return ScanMode::Halftone;
    SANE_Parameters parameters{};
    if (sane_get_parameters(scanner_, &parameters) != SANE_STATUS_GOOD || parameters.format != SANE_FRAME_GRAY)
        return ScanMode::Color;
    return parameters.depth == 1 ? ScanMode::BlackAndWhite : ScanMode::Grey;
}

void CScanner::SetMode(ScanMode mode) const
{
    // Of several that are alike, the one that somebody chose stays.
    if (GetMode() != mode) {
        const CScannerOption option = Find(SANE_NAME_SCAN_MODE);
        std::string name = FindModeText(option.GetTexts(), mode);
        // Some have no more than grey with one bit.
        if (name.empty()) name = FindModeText(option.GetTexts(), ScanMode::Grey);
        if (!name.empty()) option.SetText(name);
    }
    Find(SANE_NAME_BIT_DEPTH).SetNumber(mode == ScanMode::Color || mode == ScanMode::Grey ? 8 : 1);
}

SScanChoices CScanner::GetChoices()
{
    SScanChoices choices;
    choices.sources = Find(SANE_NAME_SCAN_SOURCE).GetTexts();
    const std::vector<std::string> modes = Find(SANE_NAME_SCAN_MODE).GetTexts();
    const auto has = [&](ScanMode mode) { return !FindModeText(modes, mode).empty(); };
    const std::vector<double> depths = Find(SANE_NAME_BIT_DEPTH).GetNumbers();
    if (has(ScanMode::BlackAndWhite) || (has(ScanMode::Grey) && !depths.empty() && depths.front() == 1))
        choices.modes.push_back(ScanMode::BlackAndWhite);
    if (has(ScanMode::Grey)) choices.modes.push_back(ScanMode::Grey);
    if (has(ScanMode::Color)) choices.modes.push_back(ScanMode::Color);
    if (choices.modes.empty()) choices.modes.push_back(GetMode());

    const CScannerOption resolution = GetResolutionOption();
    choices.lowest_resolution = resolution.GetLowest();
    choices.highest_resolution = resolution.GetHighest();
    choices.resolutions = resolution.GetNumbers();
    choices.largest_area = GetArea(&CScannerOption::GetLowest, &CScannerOption::GetHighest);
    return choices;
}

// In this order, since each of them may change what the next ones allow.
void CScanner::Apply(const SScanSettings& settings)
{
    if (!settings.source.empty()) Find(SANE_NAME_SCAN_SOURCE).SetText(settings.source);
    SetMode(settings.mode);
    if (settings.resolution > 0) {
        GetResolutionOption().SetNumber(settings.resolution);
        Find(SANE_NAME_SCAN_Y_RESOLUTION).SetNumber(settings.resolution);
    }
    if (settings.area.IsEmpty()) return;
    SetLength(SANE_NAME_SCAN_TL_X, settings.area.x);
    SetLength(SANE_NAME_SCAN_TL_Y, settings.area.y);
    SetLength(SANE_NAME_SCAN_BR_X, settings.area.GetMaxX());
    SetLength(SANE_NAME_SCAN_BR_Y, settings.area.GetMaxY());
}

ScanResult CScanner::Answer(SANE_Status status)
{
    status_ = status;
    switch (status) {
    case SANE_STATUS_GOOD: return ScanResult::Good;
    case SANE_STATUS_EOF: return ScanResult::EndOfFrame;
    case SANE_STATUS_NO_DOCS: return ScanResult::NoSheets;
    case SANE_STATUS_CANCELLED: return ScanResult::Cancelled;
    default: return ScanResult::Failed;
    }
}

ScanResult CScanner::StartFrame(SScanFrame& frame)
{
    SANE_Status status = sane_start(scanner_);
    if (status == SANE_STATUS_GOOD) status = sane_get_parameters(scanner_, &frame_);
    if (status != SANE_STATUS_GOOD) return Answer(status == SANE_STATUS_EOF ? SANE_STATUS_IO_ERROR : status);
    const bool is_color = frame_.format == SANE_FRAME_RGB;
    const bool is_bits = frame_.depth == 1 && frame_.format == SANE_FRAME_GRAY;
    frame.format = is_bits ? Graphics::PixelGrey1 : is_color ? Graphics::PixelRGB24 : Graphics::PixelGrey8;
    frame.width = std::uint32_t(std::max(frame_.pixels_per_line, 0));
    frame.color = frame_.format >= SANE_FRAME_RED ? frame_.format - SANE_FRAME_RED : -1;
    frame.is_last = frame_.last_frame;
    const std::uint64_t stride = Graphics::GetStride(frame.width, frame.format) * (frame_.depth == 16 ? 2 : 1);
    const bool is_known = frame_.format <= SANE_FRAME_BLUE && (is_bits || frame_.depth == 8 || frame_.depth == 16);
    if (!is_known || !frame.width || frame_.bytes_per_line < 0 || std::uint64_t(frame_.bytes_per_line) < stride)
        return Answer(SANE_STATUS_UNSUPPORTED);
    row_.resize(std::size_t(frame_.bytes_per_line));
    return Answer(SANE_STATUS_GOOD);
}

ScanResult CScanner::ReadRow(std::uint8_t* row)
{
    for (std::size_t done = 0; done < row_.size();) {
        SANE_Int count = 0;
        const SANE_Status status = sane_read(scanner_, row_.data() + done, SANE_Int(row_.size() - done), &count);
        if (status != SANE_STATUS_GOOD) return Answer(status);
        done += std::size_t(std::max(count, 0));
    }
    const std::uint32_t samples = std::uint32_t(frame_.pixels_per_line) * (frame_.format == SANE_FRAME_RGB ? 3 : 1);
    if (frame_.depth == 16)
        for (std::size_t index = 0; index < samples; ++index) {
            std::uint16_t sample;
            std::copy_n(row_.data() + index * 2, 2, reinterpret_cast<SANE_Byte*>(&sample));
            row[index] = std::uint8_t(sample >> 8);
        }
    else if (frame_.depth == 1) // Here 1 is black.
        std::transform(row_.begin(), row_.begin() + (samples + 7) / 8, row, [](SANE_Byte bits) { return ~bits; });
    else
        std::copy_n(row_.begin(), samples, row);
    return Answer(SANE_STATUS_GOOD);
}

class CScanners final : public IScanners {
public:
    ~CScanners() override
    {
        const std::lock_guard lock(drivers_lock);
        if (--drivers_users == 0) sane_exit();
    }
    std::vector<SScannerInfo> List() override
    {
        const std::lock_guard lock(drivers_lock);
        const SANE_Device** devices = nullptr;
        std::vector<SScannerInfo> list;
        if (sane_get_devices(&devices, SANE_FALSE) != SANE_STATUS_GOOD || !devices) return list;
        for (; *devices; ++devices) {
            const SANE_Device& device = **devices;
            list.push_back({device.name, std::string(device.vendor) + " " + device.model, device.type});
        }
        return list;
    }
    std::unique_ptr<IScanner> Open(const std::string& id) override
    {
        const std::lock_guard lock(drivers_lock);
        SANE_Handle scanner = nullptr;
        if (sane_open(id.c_str(), &scanner) != SANE_STATUS_GOOD) return nullptr;
        return std::make_unique<CScanner>(scanner);
    }
};

} // namespace

static std::shared_ptr<IScanners> Start()
{
    const std::lock_guard lock(drivers_lock);
    if (drivers_users == 0 && sane_init(nullptr, nullptr) != SANE_STATUS_GOOD) return nullptr;
    auto scanners = std::make_shared<CScanners>();
    ++drivers_users;
    return scanners;
}

} // namespace QV::OS

extern "C" __attribute__((visibility("default"))) const QV::OS::SScanningModule* GetModuleTable()
{
    static constexpr QV::OS::SScanningModule table{QV::OS::SScanningModule::Version, &QV::OS::Start};
    return &table;
}
