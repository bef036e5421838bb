// Borders that neighbours in a table share: on each line the strongest one is drawn.
#pragma once

#include "html/flow/Borders.h"

namespace QV::XHTML {

class IStyle;

/// One side of a cell, a row, a group of rows or the table, as it competes with others for a line.
struct CBorderSide {
    /// Of equal borders the later one wins.
    enum class Source : std::uint8_t { None, Table, RowGroup, Row, Cell };

    CBorderSide() = default;
    /// `edge` is one of `Edge`.
    CBorderSide(const IStyle& owner, std::uint32_t edge, Source kind);

    bool IsVisible() const { return style > BorderStyle::Hidden; }
    bool IsSame(const CBorderSide& other) const;
    /// Where both meet, the other one is drawn above this one.
    bool IsWeaker(const CBorderSide& other) const;
    /// Becomes the other one if that is stronger: "hidden" before all, then the wider, the more solid, the one that is
    /// nearer to the content. Between equal ones this one stays.
    void Resolve(const CBorderSide& other);

    BorderStyle style = BorderStyle::None;
    Source source = Source::None;
    double width = 0;
    CColorValue color{ColorKind::RGBA, {0, 0, 0, 1}};
};

/// A piece of a line of the table.
struct CBorderSegment {
    qv_rect GetRect() const;
    void Draw(Content::CRichCollection& target) const;

    CBorderSide side;
    bool is_vertical = false;
    double start = 0, end = 0;
    /// Of its middle, across the line.
    double position = 0;
};

} // namespace QV::XHTML
