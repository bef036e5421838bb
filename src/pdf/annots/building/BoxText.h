// What a text in a box is composed of. Live text and appearances both come from it, so that nothing moves when somebody
// has finished typing.
#pragma once

#include "base/FontChoice.h"
#include "pdf/core/text/Font.h"
#include "platform/graphics/ColorValue.h"
#include "platform/text/RichText.h"
#include "system/text/Layout.h"

namespace QV::PDF {

class IDOMService;

enum class HorizontalPlace : std::uint32_t { Left = 0, Center = 1, Right = 2 };

/// How far letters reach above and below the baseline, in em. Null stands for any font.
std::pair<double, double> GetExtent(IFontEx* font);

/// Letters that look the same, up to this unit of the text.
struct SLetters {
    std::uint32_t end = 0;
    SFontChoice face;
    double size = 12;
    /// From one baseline to the next; 0 is what the font wants.
    double line_height = 0;
    double letter_spacing = 0;
    double rise = 0;
    bool is_underlined = false;
    bool is_struck_out = false;
    CColorValue color{};

    bool operator==(const SLetters& other) const;
};

/// What a run of glyphs carries from its layout to whoever draws it.
class CLetterLook final : public CRefCounter<IRefObject> {
public:
    explicit CLetterLook(const SLetters& look) : letters(look) {}

    const SLetters letters;
};

struct SBoxText {
    std::u16string text;
    /// One at least; without a text they say how high its line is.
    std::vector<SLetters> letters;
    std::vector<Text::Paragraph> paragraphs;
    /// Where lines end, and within which they are aligned.
    double width = INFINITY;
    bool wraps = false;
    /// What other programs have written in one line stays there, though it reaches so far beyond the width.
    double overhang = 0;
    /// The same for all lines, whatever the letters say.
    std::optional<Text::LineSpacing> spacing;
    std::optional<Text::Comb> comb;
    /// Whoever draws the text has one colour for all of it.
    bool has_looks = true;

    bool operator==(const SBoxText& other) const;
};

/// `letters` without an end. Each line of the text is a paragraph, and is read as its first letter says; the place is
/// the same side for all of them.
SBoxText MakeBoxText(std::u16string text, const SLetters& letters, HorizontalPlace place);
/// All sizes are multiplied. Paragraphs stand where their first letter wants it.
SBoxText ReadBoxText(XHTML::IRichText& text, double scale = 1);

ISmartPtr<Text::Layout> ComposeBoxText(const SBoxText& text, const ISmartPtr<Text::FaceSource>& faces);

/// The fonts of a document, for the layouts of its texts: those of the machine, but as wide as the document's own fonts
/// where these show the text.
class CDocumentFaces final : public CRefCounter<Text::FaceSource> {
public:
    /// Texts that want this face get this font of the document; null for one that it has yet to get. Others get those
    /// of the document's form.
    explicit CDocumentFaces(IDOMService& service, const SFontChoice& face = {}, const ISmartPtr<IFontEx>& font = {});

    Text::FacePtr GetFace(const SFontChoice& wanted) override;
    std::vector<Text::FaceStretch> GetFaces(std::u16string_view text, std::span<const Text::Boundary> boundaries,
                                            std::uint32_t first, std::uint32_t end, const SFontChoice& wanted) override;
    Text::FontExtent GetExtent(const SFontChoice& wanted, const Text::Face& face) override;
    void FitAdvances(const SFontChoice& wanted, const Text::Face& face, std::u16string_view text, std::uint32_t end,
                     std::span<Text::ShapedGlyph> glyphs) override;

    /// Null where the document has none for it.
    IFontEx* FindFont(const SFontChoice& wanted) const;
    /// Whether that font shows a text for which the layout has taken this face. Blanks go with the letters before them.
    bool HasFontFor(const SFontChoice& wanted, const Text::Face& face, std::u16string_view text);
    /// What a face that was handed out can be asked for by.
    SFontChoice GetChoice(const Text::Face& face) const;

private:
    std::weak_ptr<IDOMService> service_;
    SFontChoice face_;
    ISmartPtr<IFontEx> font_;
    std::map<const Text::Face*, SFontChoice> choices_;
};

/// Whether a font as it is has codes for a text.
bool CanShow(IFontEx* font, std::u16string_view text);

} // namespace QV::PDF
