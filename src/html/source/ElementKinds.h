// What the layout knows of the elements of web pages and of FB2 books.
#pragma once

#include <cstdint>
#include <string_view>

namespace QV::XHTML {

enum class ElementKind : std::uint8_t {
    Html = 0,
    Head = 1,
    Title = 2,
    Style = 3,
    Link = 4,
    Body = 5,
    /// Of an FB2 book: notes and comments.
    BodyEx = 6,
    /// Left out with all that is inside.
    Dropped = 7,
    Generic = 8,
    Paragraph = 9,
    Anchor = 10,
    /// Until it has its style; then it is generic.
    Font = 11,
    Table = 12,
    TableBody = 13,
    TableHead = 14,
    TableFoot = 15,
    TableRow = 16,
    TableCell = 17,
    TableHeaderCell = 18,
    Text = 19,
    Image = 20,
    /// A drawing or a formula, with all that is inside.
    Drawing = 21,
    Rule = 22,
    LineBreak = 23,
    /// Until it has its style; then it is a text without letters.
    WordBreak = 24,
    /// What a style sheet puts before or behind the content of an element.
    Pseudo = 25
};

/// Its children are walked, so that it begins and ends.
bool IsContainerKind(ElementKind kind);

struct SElementType {
    ElementKind kind;
    /// The page's own style sheets hold for it, and its "style" attribute.
    bool has_author_styles;
};

SElementType FindHtmlElement(std::u16string_view name);
/// What is unknown counts only inside of a body: a book describes itself in front of it.
SElementType FindFB2Element(std::u16string_view name, bool is_in_body);

} // namespace QV::XHTML
