// How paragraphs and runs of text look: what one place of a document says about it, or several layers together.
#pragma once

#include "ooxml/word/PropertyValues.h"

namespace QV::OOXML::Word {

enum class RunVerticalAlignment { Baseline = 0, Superscript = 1, Subscript = 2 };

enum class HighlightColor {
    None = 0,
    Black = 1,
    Blue = 2,
    Cyan = 3,
    Green = 4,
    Magenta = 5,
    Red = 6,
    Yellow = 7,
    White = 8,
    DarkBlue = 9,
    DarkCyan = 10,
    DarkGreen = 11,
    DarkMagenta = 12,
    DarkRed = 13,
    DarkYellow = 14,
    DarkGray = 15,
    LightGray = 16
};

struct CRunProperties {
    /// Of characters. Merging leaves it as it was.
    std::optional<std::u16string> style;
    /// In half-points; the other one is for scripts such as Arabic.
    std::optional<std::int32_t> size, size_complex_script;
    std::optional<bool> bold, bold_complex_script;
    std::optional<bool> italic, italic_complex_script;
    /// The run is of such a script.
    std::optional<bool> complex_script;
    std::optional<bool> caps;
    std::optional<bool> strike;
    /// Not to be shown.
    std::optional<bool> vanish;
    /// Between characters, in twentieths of a point.
    std::optional<std::int32_t> spacing;
    std::optional<RunVerticalAlignment> vertical_alignment;
    /// `None` is set, too: it takes a highlight away.
    std::optional<HighlightColor> highlight;
    std::optional<CShading> shading;
    std::optional<CUnderline> underline;
    std::optional<CColor> color;
    std::optional<CRunFonts> fonts;

    static auto GetMembers()
    {
        using C = CRunProperties;
        return std::tuple(&C::size, &C::size_complex_script, &C::bold, &C::bold_complex_script, &C::italic,
                          &C::italic_complex_script, &C::complex_script, &C::caps, &C::strike, &C::vanish, &C::spacing,
                          &C::vertical_alignment, &C::highlight, Whole(&C::shading), &C::underline, &C::color,
                          &C::fonts);
    }
};

enum class Justification { Left = 0, Center = 1, Right = 2, Both = 3, Distribute = 4, End = 5, Start = 6, NumTab = 7 };

enum class TextAlignment { Top = 0, Center = 1, Baseline = 2, Bottom = 3, Auto = 4 };

struct CParagraphProperties {
    std::optional<TextAlignment> text_alignment;
    std::optional<Justification> justification;
    std::optional<bool> page_break_before;
    /// It begins at the right. What the file calls left is there, too.
    std::optional<bool> right_to_left;
    std::optional<CSpacingBetweenLines> spacing;
    std::optional<CIndentation> indentation;
    std::optional<CParagraphBorders> borders;
    std::optional<CShading> shading;
    CTabs tabs;
    std::optional<CNumberingProperties> numbering;

    // Merging leaves these as they were.

    std::optional<std::u16string> style;
    /// Of the paragraph's end.
    CRunProperties run;
    /// A section ends with the paragraph.
    bool has_section = false;

    static auto GetMembers()
    {
        using C = CParagraphProperties;
        return std::tuple(&C::text_alignment, &C::justification, &C::page_break_before, &C::right_to_left, &C::spacing,
                          &C::indentation, &C::borders, &C::shading, &C::tabs, &C::numbering);
    }
};

} // namespace QV::OOXML::Word
