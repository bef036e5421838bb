// Text in lines, as the appearances of annotations and fields show it.
#pragma once

#include "base/FontChoice.h"
#include "fonts/objects/ShapedText.h"
#include "pdf/annots/building/DefaultAppearance.h"
#include "pdf/content/drawing/PDFGraphics.h"

#include <deque>

namespace QV::PDF {

enum class HorizontalPlace : std::uint32_t { Left = 0, Center = 1, Right = 2 };

/// How far letters reach above and below the baseline, in em. Null stands for any font.
std::pair<double, double> GetExtent(IFontEx* font);

/// Letters that look the same. Those that the font can't show come from another one of this face or, if need be, of any
/// other.
struct STextRun {
    std::u16string text;
    ISmartPtr<IFontEx> font;
    SFontChoice face;
    double size = 12;
    CColorValue color;
    /// From one baseline to the next.
    double line_height = 0;
    double letter_spacing = 0;
    double rise = 0;
    bool is_underlined = false;
    bool is_struck_out = false;
};

/// Composed first, then measured, then drawn. Lengths are those of the content; the first line begins at y 0, the
/// others stand below. Arabic and Hebrew run from right to left, and letters join as their script wants it.
class CTextLines {
public:
    explicit CTextLines(IDOMService& service) : service_(service) {}

    /// Lines stand at the left, in the middle or at the right of this width, and with `wrap` none is wider.
    void AddParagraph(std::vector<STextRun> runs, HorizontalPlace place, double width, bool wrap);
    /// The same for each line of a text, whose line ends are "\n".
    void AddText(const STextRun& run, HorizontalPlace place, double width, bool wrap);

    /// From the highest letter of the first line to the lowest one of the last, and as wide as the lines are; y grows
    /// upwards.
    const qv_rect& GetBounds() const { return bounds_; }
    /// Below 0; 0 without lines.
    double GetFirstBaseline() const { return texts_.empty() ? 0 : texts_.front().origin.y - texts_.front().run->rise; }
    /// `origin` is the place of (0, 0); the letters grow with the scale.
    void Draw(Content::CPDFGraphics& graphics, const qv_point& origin, double scale = 1) const;

private:
    friend class CParagraphComposer;

    struct SPlacedText {
        const STextRun* run;
        ISmartPtr<IFontEx> font;
        qv_point origin;
        double width = 0;
        std::vector<SRaisedItems> shown;
    };
    IDOMService& service_;
    /// What the texts point to.
    std::deque<STextRun> runs_;
    std::vector<SPlacedText> texts_;
    /// Of the last line; nothing before the first one.
    std::optional<double> baseline_;
    qv_rect bounds_;
};

/// The face that a font of the document shows, for letters that it lacks.
SFontChoice GetFaceOf(IFontEx& font);

} // namespace QV::PDF
