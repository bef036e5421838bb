/*
 * Shows a small dialog with which the user sets source, mode and resolution of an open scanner. A
 * press on an arrow runs through `Press`, which steps the value through the scanner's choices,
 * applies it at once and has `Paint` draw what the scanner then reports. The scanner itself holds
 * the state, so nothing is left to hand over when the dialog ends; Scan and Cancel differ in the
 * answer alone.
 */
#include "media/ScannerDialog.h"

#include "base/Unicode.h"
#include "graphics/text/DialogPicture.h"
#include "platform/text/TextBuilder.h"

namespace QV::Media {

namespace {

using Graphics::CDialogPicture;
using OS::ScanMode;

std::u16string GetModeName(ScanMode mode)
{
    switch (mode) {
    case ScanMode::BlackAndWhite: return u"Black and white";
    case ScanMode::Halftone: return u"Halftone";
    case ScanMode::Grey: return u"Shades of grey";
    case ScanMode::Color: break;
    }
    return u"Colour";
}

/// What scanners are usually set to, where they take anything.
std::vector<double> GetResolutions(const OS::SScanChoices& choices)
{
    // A device with a list of its own gets no other values. Otherwise the usual ones are cut to
    // its range: 100 to 600 leaves 100, 150, 200, 300, 400 and 600.
    if (!choices.resolutions.empty()) return choices.resolutions;
    std::vector<double> resolutions{75, 100, 150, 200, 300, 400, 600, 1200};
    std::erase_if(resolutions, [&](double resolution) {
        return resolution < choices.lowest_resolution || resolution > choices.highest_resolution;
    });
    return resolutions;
}

/// The one that stands so many places further on, and begins again after the last; the first one for a value that isn't
/// in the list.
template<class T>
void Step(T& value, const std::vector<T>& values, int places)
{
    if (values.empty()) return;
    const auto found = std::find(values.begin(), values.end(), value);
    const std::size_t count = values.size();
    // Adding `count` first keeps a step back from the first place from falling below 0: with 3
    // values, place 0 and -1 give (0 + 3 - 1) % 3 = 2, the last one.
    value = found == values.end() ? values[0] : values[(std::size_t(found - values.begin()) + count + places) % count];
}

/// Each setting has a row: its value between two buttons that change it.
class CScannerDialog {
public:
    explicit CScannerDialog(OS::IScanner& scanner) : scanner_(scanner) { Paint(); }

    bool Ask(std::u16string_view caption, std::uintptr_t window)
    {
        return picture_.Ask(caption, Scan, Cancel, window, [this](int button) { return Press(button); }) != Cancel;
    }

private:
    // `Paint` adds the buttons in this order, and `Press` relies on the numbers: a pair for each
    // row, even for back and odd for on, then the two that end the dialog.
    enum Button {
        PreviousSource,
        NextSource,
        PreviousMode,
        NextMode,
        PreviousResolution,
        NextResolution,
        Scan,
        Cancel
    };
    static constexpr double Width = 400, Margin = CDialogPicture::Margin, Height = CDialogPicture::ButtonHeight;

    bool Press(int button)
    {
        if (button >= Scan) return false;
        // Asked afresh at each press, so that the step starts from what the scanner made of the
        // last one, and from the choices it has now.
        OS::SScanSettings settings = scanner_.GetSettings();
        const OS::SScanChoices choices = scanner_.GetChoices();
        const int places = button % 2 ? 1 : -1;
        if (button <= NextSource)
            Step(settings.source, choices.sources, places);
        else if (button <= NextMode)
            Step(settings.mode, choices.modes, places);
        else
            Step(settings.resolution, GetResolutions(choices), places);
        scanner_.Apply(settings);
        Paint();
        return true;
    }
    void Paint()
    {
        // Shows the scanner's own answer and not the value asked for, as the two may differ.
        const OS::SScanSettings settings = scanner_.GetSettings();
        picture_.Clear();
        AddRow(0, settings.source.empty() ? u"–" : FromUtf8(settings.source));
        AddRow(1, GetModeName(settings.mode));
        AddRow(2, FromUtf8(FormatNumber(settings.resolution) + " dpi"));
        const double y = GetTop(3), width = (Width - 3 * Margin) / 2;
        picture_.AddButton({Margin, y, width, Height}, u"Scan");
        picture_.AddButton({2 * Margin + width, y, width, Height}, u"Cancel");
    }
    void AddRow(int row, std::u16string_view value)
    {
        const double y = GetTop(row);
        picture_.AddButton({Margin, y, Height, Height}, u"‹");
        picture_.DrawText({Margin + Height, y, Width - 2 * (Margin + Height), Height}, value);
        picture_.AddButton({Width - Margin - Height, y, Height, Height}, u"›");
    }
    // Rows count from 0. With a margin of 10 and a height of 30 they would start at 10, 50, 90 and
    // 130.
    static double GetTop(int row) { return Margin + row * (Height + Margin); }

    OS::IScanner& scanner_;
    // Three rows of settings and one of buttons; the top of a fifth row is just where the lower
    // margin ends.
    CDialogPicture picture_{qv_size(Width, GetTop(4))};
};

} // namespace

bool AskForScanSettings(OS::IScanner& scanner, std::u16string_view caption, std::uintptr_t window)
{
    // Without a screen the dialog isn't even built, and the scan goes on with the settings as they
    // are.
    return !Graphics::HasScreen() || CScannerDialog(scanner).Ask(caption, window);
}

} // namespace QV::Media
