// How paragraphs and runs look, as their layout needs it: finished values, with lengths in points.
#pragma once

#include "content/text/TextFont.h"
#include "ooxml/word/Entities.h"

namespace QV::OOXML {

/// Of a paragraph, a table or a cell.
struct CBorder {
    /// Black for those that name none.
    SHexColor color;
    /// Between line and text.
    double spacing = 0;
    double width = 0;
    Word::BorderStyle style = Word::BorderStyle::None;

    CBorder() = default;
    explicit CBorder(const Word::CBorder& border);

    /// With its spacing.
    double GetExtent() const { return spacing + width; }
    /// Those without a style only take room.
    bool IsDrawable() const { return style != Word::BorderStyle::None; }
    /// They make one line; their distance from the text doesn't matter.
    bool IsSame(const CBorder& other) const
    {
        return style == other.style && width == other.width && color == other.color;
    }
};
using BorderPtr = std::optional<CBorder>;
/// Nothing for one that the file doesn't name.
BorderPtr MakeBorder(const std::optional<Word::CBorder>& border);
/// Two that are missing are equal, too.
bool AreBordersEqual(const BorderPtr& a, const BorderPtr& b);

struct CTabStop {
    /// From the left edge of the column.
    double position = 0;
    Word::TabAlignment alignment = Word::TabAlignment::Left;
    Word::TabLeader leader = Word::TabLeader::None;
};

struct CParagraphAttributes {
    Word::Justification alignment = Word::Justification::Left;
    Word::LineRule line_rule = Word::LineRule::Auto;
    /// A multiple of the line's own height, or points; see `line_rule`.
    double line_spacing = 1.2;
    double space_before = 0, space_after = 0;
    double left_indent = 0, right_indent = 0;
    /// Negative ones hang.
    double first_line_indent = 0;
    BorderPtr top, bottom, right, between, left;
    std::optional<SHexColor> shading_fill;
    bool is_page_break_before = false;
    /// The lines begin at the right: indents, tabs and alignments are all mirrored.
    bool is_right_to_left = false;
    std::vector<CTabStop> tab_stops;

    CParagraphAttributes() = default;
    /// As resolved. `letter_size`: of the paragraph's letters, in which indents may be counted.
    CParagraphAttributes(const Word::CParagraphProperties& properties, double letter_size);

    /// How far the first line hangs out.
    double GetHang() const { return first_line_indent < 0 ? -first_line_indent : 0; }
};
using ParagraphAttributesPtr = std::shared_ptr<const CParagraphAttributes>;

/// Whether two paragraphs below each other stand in one box.
bool IsSameBorderGroup(const CParagraphAttributes& a, const CParagraphAttributes& b);

/// What letters stand on.
struct STextGround {
    /// Of the paragraph or the cell; nothing for paper.
    std::optional<SHexColor> fill;
    /// A text box had a filling, which isn't shown.
    bool is_lost = false;
};

/// In points.
double GetFontSize(const Word::CRunProperties& properties);

struct CRunAttributes {
    /// As the document names it.
    std::u16string font_name;
    Content::TextFontPtr font;
    /// Of letters on the line. Raised and lowered ones are smaller.
    double font_size;
    Word::RunVerticalAlignment vertical_alignment = Word::RunVerticalAlignment::Baseline;
    SHexColor color;
    bool is_underlined = false;
    SHexColor underline_color;
    std::optional<SHexColor> highlight;
    /// Added behind each letter.
    double letter_spacing = 0;
    bool is_strike = false;
    bool is_caps = false;
    std::shared_ptr<const Word::CHyperlink> link;

    /// As resolved. Letters that nobody would see on their ground get another colour.
    CRunAttributes(const Word::CRunProperties& properties, Content::TextFontPtr font,
                   std::shared_ptr<const Word::CHyperlink> link, const STextGround& ground);
    bool operator==(const CRunAttributes&) const = default;

    double GetLetterSize() const;
    /// How far the letters stand below the baseline: lengths on pages grow downwards.
    double GetRise() const;
};
using RunAttributesPtr = std::shared_ptr<const CRunAttributes>;

} // namespace QV::OOXML
