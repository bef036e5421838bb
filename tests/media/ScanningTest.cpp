// Scanners: the one that SANE brings for tests, and one whose feeder jams.
#include "codecs/images/StreamBitmap.h"
#include "composed/AcquisitionDocument.h"
#include "media/ScannerList.h"
#include "platform/App.h"
#include "system/modules/scanning/Modes.h"

#include "Screen.h"
#include "TestTools.h"

#include <cmath>
#include <pthread.h>
#include <thread>

using namespace QV;
using Graphics::IBitmapDataEx;
using Pictures = std::vector<ISmartPtr<IBitmapDataEx>>;
using Tools::CodeOf;

/// The drivers for tests let their reading thread be cancelled anywhere, and cancel it when it is just about to end.
/// Now and then it held a lock of the allocator then, and all waited for ever. This takes the place of the C library's
/// function: cancelled is what waits, as usual.
extern "C" __attribute__((visibility("default"))) int pthread_setcanceltype(int, int* old_type)
{
    // The type asked for is dropped and success reported, so threads keep the default, deferred
    // cancellation, and end at cancellation points only.
    if (old_type) *old_type = PTHREAD_CANCEL_DEFERRED;
    return 0;
}

namespace {

/// A scanner of 80 x 100 mm that sees squares of 10 mm. The drivers read its settings when the first list of the
/// process is made.
class CTestScanner {
public:
    // The files and the variable must be in place before the list is made. The given settings come
    // last in test.conf, so that a line such as "resolution 20" replaces the default above it.
    explicit CTestScanner(const std::string& settings = {})
    {
        // They ask for their folder once only.
        static const Tools::CTempFolder folder;
        folder.Write("dll.conf", "test\n");
        folder.Write("test.conf", "number_of_devices 1\nmode Color\ntest-picture Grid\nresolution 75\n" + settings);
        ::setenv("SANE_CONFIG_DIR", (folder / "").c_str(), 1);
        devices_ = CreateAcquisitionDevices(2);
        device = devices_->GetNextDevice(nullptr);
        if (!device) std::abort();
    }
    // Gives null unless exactly one picture came, so callers check the result before they use it.
    ISmartPtr<IBitmapDataEx> Scan()
    {
        Pictures pictures;
        device->Acquire(pictures);
        return pictures.size() == 1 ? pictures[0] : nullptr;
    }

private:
    // Declared before the device, so that it is destroyed after it.
    ISmartPtr<IAcquisitionDevices> devices_;

public:
    ISmartPtr<IAcquisitionDevice> device;
};

/// The colours along a line through the upper squares, each with its length in millimetres, but for the last one.
std::string ReadSquares(IBitmapDataEx& picture)
{
    // The row lies 5 mm down, in the middle of the first squares. At 75 dpi a millimetre is 2.95
    // dots, so a square of 29 or 30 dots rounds to 10 and reads as "w10 " or "b10 ". "?" stands
    // for a pixel that is not grey and "g" for a grey between black and white.
    const std::uint32_t width = picture.GetWidth();
    const double dots_per_mm = picture.GetResolution() / 25.4;
    std::vector<std::uint8_t> row(std::size_t(width) * 4);
    picture.ReadBGRA(0, std::uint32_t(5 * dots_per_mm), width, 1, row);
    std::string squares;
    for (std::uint32_t start = 0, x = 1; x < width; ++x) {
        // A run is written when the colour changes after it, which is why the last is left out: 80
        // mm give seven entries, not eight.
        if (std::equal(&row[x * 4], &row[x * 4] + 4, &row[start * 4])) continue;
        const std::uint8_t* pixel = &row[start * 4];
        squares += pixel[0] != pixel[1] || pixel[1] != pixel[2] ? "?"
                   : pixel[0] == 0                              ? "b"
                   : pixel[0] == 255                            ? "w"
                                                                : "g";
        squares += std::to_string(std::lround((x - start) / dots_per_mm)) + " ";
        start = x;
    }
    return squares;
}

/// Its feeder takes two sheets, 10 and 20 pixels wide, and then does as it is told.
class CFeeder final : public OS::IScanners, public OS::IScanner {
public:
    // The end is what StartFrame returns once the sheets are used up. A feeder with no sheets
    // returns it at once.
    explicit CFeeder(OS::ScanResult end, int sheets = 2) : end_(end), sheets_(sheets) {}

    std::vector<OS::SScannerInfo> List() override { return {{"id", "Maker Model", "sheetfed scanner"}}; }
    // The opened scanner is a copy, so its sheets are counted apart from those of the feeder in
    // the list.
    std::unique_ptr<OS::IScanner> Open(const std::string&) override { return std::make_unique<CFeeder>(*this); }

    OS::SScanSettings GetSettings() override { return {"ADF Duplex", OS::ScanMode::Grey, 300, {0, 0, 72, 72}}; }
    OS::SScanChoices GetChoices() override { return {}; }
    void Apply(const OS::SScanSettings&) override {}
    OS::ScanResult StartFrame(OS::SScanFrame& frame) override
    {
        // Tested before the sheet is counted, so further calls keep giving the same end.
        if (sheet_ == sheets_) return end_;
        row_ = 0;
        frame = {std::uint32_t(++sheet_) * 10, Graphics::PixelGrey8};
        return OS::ScanResult::Good;
    }
    OS::ScanResult ReadRow(std::uint8_t* row) override
    {
        *row = 0;
        // Five rows are good and the sixth call ends the frame, so each sheet is 5 pixels high.
        return row_++ < 5 ? OS::ScanResult::Good : OS::ScanResult::EndOfFrame;
    }
    std::string GetMessage() override { return "Jammed"; }

private:
    OS::ScanResult end_;
    int sheets_, sheet_ = 0, row_ = 0;
};

} // namespace

TEST(Scanning, PicturesHaveTheirTrueSizeAndColors)
{
    struct {
        std::string settings, squares;
        double height;
    } const cases[] = {
        {"", "w10 b10 w10 b10 w10 b10 w10 ", 100},
        {"three-pass true\n", "w10 b10 w10 b10 w10 b10 w10 ", 100},
        // It is 110 mm wide, and nobody knows how long the sheet is.
        {"hand-scanner true\n", "w10 b10 w10 b10 w10 b10 w10 b10 w10 b10 ", 170},
    };
    for (const auto& [settings, squares, height] : cases)
        for (const std::uint32_t resolution : {75u, 600u})
            for (const Graphics::PixelFormat mode :
                 {Graphics::PixelGrey1, Graphics::PixelGrey8, Graphics::PixelRGB24}) {
                // A new scanner for each combination, so that no resolution or mode is left over
                // from the one before.
                CTestScanner scanner(settings);
                scanner.device->SetResolution(resolution);
                scanner.device->SetColorMode(mode);
                const ISmartPtr<IBitmapDataEx> picture = scanner.Scan();
                ASSERT_TRUE(picture);
                EXPECT_EQ(picture->GetPixelFormat(), mode) << settings;
                EXPECT_EQ(picture->GetResolution(), resolution);
                // At 75 dpi one row is 0.34 mm, so the tolerance forgives a single row: 295 rows
                // make 99.9 mm.
                EXPECT_NEAR(picture->GetHeight() * 25.4 / resolution, height, 0.5) << settings;
                EXPECT_EQ(ReadSquares(*picture), squares) << settings << resolution;
            }
}

TEST(Scanning, DriversNameTheirModesInTheirOwnWords)
{
    using Texts = std::vector<std::string>;
    // Each list follows the order of OS::ScanMode, so the text at an index must be the one found
    // for that mode. The last list has a fifth entry that must never be chosen: plain "24bit
    // Color" goes before its "[Fast]" variant.
    for (const Texts& texts :
         {Texts{"Lineart", "Halftone", "Gray", "Color"}, Texts{"bw", "halftone", "gray", "color"},
          Texts{"Line Art", "Dithered", "Gray", "256 Color"},
          Texts{"Black & White", "Gray[Error Diffusion]", "True Gray", "24bit Color", "24bit Color[Fast]"}})
        for (std::size_t mode = 0; mode < 4; ++mode) EXPECT_EQ(FindModeText(texts, OS::ScanMode(mode)), texts[mode]);
    EXPECT_EQ(FindModeText({"Binary", "Gray", "Color"}, OS::ScanMode::BlackAndWhite), "Binary");
    // A text that names a halftone method is no match for plain grey, and without a match the
    // result is empty.
    EXPECT_EQ(FindModeText({"Gray[Error Diffusion]"}, OS::ScanMode::Grey), "");
}

TEST(Scanning, ColorsThatComeOneByOneLandInTheirPlaces)
{
    const std::string colors = "test-picture \"Color pattern\"\n";
    // The scan in a single pass is the reference. The scanner is a temporary and is gone before
    // the next one is made, while the picture lives on.
    const ISmartPtr<IBitmapDataEx> whole = CTestScanner(colors).Scan();
    ASSERT_TRUE(whole);
    // With "RGB" alone, passes stored simply in the order of their arrival would go unnoticed.
    // "BRG" shows that each goes by its colour.
    for (const std::string order : {"RGB", "BRG"}) {
        const ISmartPtr<IBitmapDataEx> picture =
            CTestScanner(colors + "three-pass true\nthree-pass-order " + order + "\n").Scan();
        ASSERT_TRUE(picture);
        EXPECT_TRUE(Tools::ReadAll(*picture->GetStream()) == Tools::ReadAll(*whole->GetStream())) << order;
    }
}

TEST(Scanning, SettingsKeepWithinTheDevice)
{
    CTestScanner scanner;
    IAcquisitionDevice& device = *scanner.device;
    for (const std::uint32_t resolution : {0u, 15u, 1201u})
        EXPECT_EQ(CodeOf([&] { device.SetResolution(resolution); }), Error::InvalidParam) << resolution;
    EXPECT_EQ(CodeOf([&] { device.SetColorMode(Graphics::PixelIndexed8); }), Error::InvalidParam);

    // The bed is 200 mm in points, about 566.9. A box that starts at 600 is therefore wholly
    // outside and refused, while one that only sticks out is cut to the bed: from 500 down, 66.9
    // points remain.
    const double bed = 200 / 25.4 * 72;
    EXPECT_EQ(CodeOf([&] { device.SetCropBox({0, 0, 72, 0}); }), Error::InvalidParam);
    EXPECT_EQ(CodeOf([&] { device.SetCropBox({600, 0, 72, 72}); }), Error::InvalidUse);
    device.SetCropBox({-10, 500, 1000, 1000});
    qv_rect area;
    ASSERT_TRUE(device.GetCropBox(area));
    EXPECT_TRUE(area.IsEqual({0, 500, bed, bed - 500}, 0.01));

    // The area stays where it is when the resolution changes.
    const double square = 20 / 25.4 * 72;
    // The box begins at 10 mm and is 20 mm wide and high. At 254 dpi a millimetre is 10 dots, so
    // the picture must have 200 x 200.
    device.SetCropBox({square / 2, square / 2, square, square});
    device.SetResolution(254);
    const ISmartPtr<IBitmapDataEx> picture = scanner.Scan();
    ASSERT_TRUE(picture);
    EXPECT_EQ(std::pair(picture->GetWidth(), picture->GetHeight()), std::pair(200u, 200u));
    EXPECT_EQ(device.GetResolution(), 254u);
}

TEST(Scanning, ListsKeepTheirDevices)
{
    // Nothing is scanned in this test, so how the feeder ends does not matter.
    const ISmartPtr<IAcquisitionDevices> devices =
                                             Media::CreateScannerList(std::make_shared<CFeeder>(OS::ScanResult::Good)),
                                         none = CreateAcquisitionDevices(3);
    const ISmartPtr<IAcquisitionDevice> device = devices->FindDevice(u"Maker Model");
    ASSERT_TRUE(device);
    EXPECT_EQ(devices->GetNextDevice(nullptr).Get(), device.Get());
    EXPECT_FALSE(devices->GetNextDevice(device.Get()));
    EXPECT_FALSE(devices->FindDevice(u"maker model"));
    EXPECT_EQ(device->GetDeviceKind(), ScannerKind::Scanner);
    EXPECT_FALSE(none->GetNextDevice(nullptr));
    // A device that belongs to another list cannot be used to go on in this one.
    EXPECT_EQ(CodeOf([&] { none->GetNextDevice(device.Get()); }), Error::InvalidParam);
}

TEST(Scanning, DocumentsKeepWhatWasScannedBeforeAFailure)
{
    struct {
        OS::ScanResult end;
        int sheets;
        std::uint32_t code;
    } const cases[] = {
        {OS::ScanResult::NoSheets, 2, 0},           {OS::ScanResult::NoSheets, 0, Error::System},
        {OS::ScanResult::Cancelled, 2, 0},          {OS::ScanResult::Cancelled, 0, 0},
        {OS::ScanResult::Failed, 2, Error::System},
    };
    // Running out of sheets is the normal end after at least one sheet, but an error if there was
    // none. Cancelling is never an error. A failure is reported, yet the two sheets before it stay
    // in the document.
    for (const auto& [end, sheets, code] : cases) {
        const ISmartPtr<IAcquisitionDocument> document = CApp::Instance().GetFactory().CreateAcquisitionDocument();
        // The page of 77 pixels marks what was there before. Sheets inserted at 0 must stand in
        // front of it in the order they were fed: "10 20 77 ".
        document->InsertImage(Graphics::CStreamBitmap::Create(77, 1, Graphics::PixelGrey8), 0);
        const auto devices = Media::CreateScannerList(std::make_shared<CFeeder>(end, sheets));
        const ISmartPtr<IAcquisitionDevice> device = devices->GetNextDevice(nullptr);
        // The document has one page, so position 2 is refused, and the page count below shows that
        // this added nothing.
        EXPECT_EQ(CodeOf([&] { document->Acquire(*device, 2); }), Error::OutOfRange);
        // The inner check is reached only if Acquire returns. If it throws, the outer one compares
        // the code.
        EXPECT_EQ(CodeOf([&] { EXPECT_EQ(document->Acquire(*device, 0), std::uint32_t(sheets)); }), code);
        ASSERT_EQ(document->GetPageCount(), std::uint32_t(sheets) + 1);
        std::string widths;
        for (std::uint32_t page = 0; page < document->GetPageCount(); ++page)
            widths += std::to_string(document->GetPageImage(page)->GetWidth()) + " ";
        EXPECT_EQ(widths, sheets ? "10 20 77 " : "77 ");
    }
}

TEST(Scanning, UsersChooseInADialog)
{
    Tools::CScreen* screen = Tools::CScreen::Get();
    if (!screen) GTEST_SKIP() << "Without a screen";
    CTestScanner scanner("resolution 20\n");
    scanner.device->SetShowDialog(true, 0);
    // The test's feeder holds ten sheets.
    const std::pair<std::string, std::size_t> cases[] = {{" 300 170 click 1", 0}, {" 100 170 click 1", 10}};
    for (const auto& [button, sheets] : cases) {
        // Acquire blocks until the dialog is answered, so it runs in its own thread while this one
        // clicks. The pictures belong to that thread until it is joined.
        Pictures pictures;
        // It waits for an answer as long as it takes.
        std::thread scan([&] { EXPECT_EQ(CodeOf([&] { scanner.device->Acquire(pictures); }), 0u); });
        const std::string move =
            "mousemove --window " + std::to_string(screen->WaitForWindow("Noname frontend-tester"));
        const std::string next_source = " 370 30 click 1 ";
        // Two clicks in one go: the first moves on to the next source, the second presses the
        // button of the case. The first case leaves no pictures and no error, the second brings
        // all the sheets.
        screen->Use(move + next_source + move + button);
        scan.join();
        EXPECT_EQ(pictures.size(), sheets);
    }
}
