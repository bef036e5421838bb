/*
 * Keeps a copy of one scanner's settings and scans with them. The getters and setters work on the
 * copy, which is filled at first use by opening the device for a moment; changes reach the device
 * when `Acquire` opens it again and applies them. `Acquire` then asks the user if it was told to,
 * and collects sheets through `ReadSheet`.
 */
#include "media/ScannerDevice.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "media/ScannedSheet.h"
#include "media/ScannerDialog.h"
#include "platform/Log.h"
#include "platform/graphics/BitmapData.h"

namespace QV::Media {

using OS::ScanMode;
using OS::ScanResult;

// The names are converted once, since the getters return references to them; `info_` keeps the
// UTF-8 id that `Open` needs.
CScannerDevice::CScannerDevice(std::shared_ptr<OS::IScanners> scanners, const OS::SScannerInfo& info)
    : scanners_(std::move(scanners)),
      info_(info),
      name_(FromUtf8(info.name)),
      id_(FromUtf8(info.id))
{}

std::unique_ptr<OS::IScanner> CScannerDevice::Open() const
{
    std::unique_ptr<OS::IScanner> scanner = scanners_->Open(info_.id);
    if (!scanner) ThrowError(Error::AccessDenied);
    return scanner;
}

void CScannerDevice::ReadSettings()
{
    // The opened scanner is a temporary and goes at the end of this statement, so the device isn't
    // held between calls.
    if (!has_settings_) ReadSettings(*Open());
}

void CScannerDevice::ReadSettings(OS::IScanner& scanner)
{
    settings_ = scanner.GetSettings();
    choices_ = scanner.GetChoices();
    has_settings_ = true;
}

std::uint32_t CScannerDevice::GetResolution()
{
    ReadSettings();
    return ClampTo<std::uint32_t>(settings_.resolution);
}

void CScannerDevice::SetResolution(std::uint32_t dots_per_inch)
{
    constexpr double least = 16;
    ReadSettings();
    // With a lowest resolution of 75 and a highest of 1200, 74 is refused while 75 and 1200 pass.
    // A device that goes below 16 is still held to 16.
    if (dots_per_inch < std::max(least, choices_.lowest_resolution) || dots_per_inch > choices_.highest_resolution)
        ThrowError(Error::InvalidParam);
    settings_.resolution = dots_per_inch;
}

Graphics::PixelFormat CScannerDevice::GetColorMode()
{
    ReadSettings();
    switch (settings_.mode) {
    case ScanMode::BlackAndWhite: return Graphics::PixelGrey1;
    case ScanMode::Halftone: return Graphics::PixelIndexed8;
    case ScanMode::Grey: return Graphics::PixelGrey8;
    case ScanMode::Color: break;
    }
    return Graphics::PixelRGB24;
}

void CScannerDevice::SetColorMode(Graphics::PixelFormat format)
{
    // The format is checked before the device is opened, so a wrong one raises its error even when
    // the device is gone.
    ScanMode mode;
    switch (format) {
    case Graphics::PixelGrey1: mode = ScanMode::BlackAndWhite; break;
    case Graphics::PixelGrey8: mode = ScanMode::Grey; break;
    case Graphics::PixelRGB24: mode = ScanMode::Color; break;
    default: ThrowError(Error::InvalidParam);
    }
    ReadSettings();
    if (std::find(choices_.modes.begin(), choices_.modes.end(), mode) == choices_.modes.end())
        ThrowError(Error::InvalidParam);
    settings_.mode = mode;
}

bool CScannerDevice::GetCropBox(qv_rect& area)
{
    ReadSettings();
    if (settings_.area.IsEmpty()) return false;
    area = settings_.area;
    return true;
}

void CScannerDevice::SetCropBox(const qv_rect& area)
{
    // Written with `!` so that NaN is refused, too; the check of the cut area below does the same.
    if (!(area.width > 0) || !(area.height > 0)) ThrowError(Error::InvalidParam);
    ReadSettings();
    const qv_rect& most = choices_.largest_area;
    // The cut keeps what both areas share: if the device starts at 0, an area from -10 with width
    // 200 becomes 0 to 190. Areas that merely touch leave nothing.
    const qv_point start(std::max(area.x, most.x), std::max(area.y, most.y));
    const qv_point end(std::min(area.GetMaxX(), most.GetMaxX()), std::min(area.GetMaxY(), most.GetMaxY()));
    if (!(start.x < end.x) || !(start.y < end.y)) ThrowError(Error::InvalidUse);
    settings_.area = {start, end};
}

ScannerKind CScannerDevice::GetDeviceKind() const
{
    const auto is = [&](const char* word) { return info_.type.find(word) != std::string::npos; };
    // A type that names both a scanner and a camera counts as a scanner, as this is tested first.
    if (is("scanner") || is("multi-function")) return ScannerKind::Scanner;
    return is("camera") ? ScannerKind::Camera : ScannerKind::Other;
}

void CScannerDevice::SetShowDialog(bool show, std::uintptr_t window)
{
    shows_dialog_ = show;
    window_ = window;
}

bool CScannerDevice::HasFeeder() const
{
    // Drivers name their sources as they like. One that feeds sheets and nothing else often has no name for it.
    if (settings_.source.empty()) return info_.type.find("sheetfed") != std::string::npos;
    for (const char* word : {"Feeder", "feeder", "ADF", "Duplex"})
        if (settings_.source.find(word) != std::string::npos) return true;
    return false;
}

void CScannerDevice::Acquire(std::vector<ISmartPtr<Graphics::IBitmapDataEx>>& pictures)
{
    const std::unique_ptr<OS::IScanner> scanner = Open();
    // Without settings read or changed before, the device keeps its own.
    if (has_settings_) scanner->Apply(settings_);
    // Read back, because the device may have taken other values than those applied; `HasFeeder`
    // and the pictures' resolution depend on them.
    ReadSettings(*scanner);
    if (shows_dialog_) {
        const bool scans = AskForScanSettings(*scanner, name_, window_);
        if (!scans) return;
        // The dialog changes the scanner itself, so the copy is out of date after it.
        ReadSettings(*scanner);
    }

    ScanResult result = ScanResult::Good;
    bool has_sheets = false;
    do {
        const ISmartPtr<Graphics::IBitmapDataEx> picture = ReadSheet(*scanner, result);
        if (!picture) break;
        picture->SetResolutionFrom(settings_.resolution);
        pictures.push_back(picture);
        has_sheets = true;
    } while (HasFeeder());
    if (result == ScanResult::Good || result == ScanResult::Cancelled) return;
    // Running out of sheets is how a feeder normally ends; it is an error if not even one sheet
    // came.
    if (result == ScanResult::NoSheets && has_sheets) return;
    Log::WriteLine(2, "Scanner error: ", scanner->GetMessage());
    ThrowError(Error::System);
}

} // namespace QV::Media
