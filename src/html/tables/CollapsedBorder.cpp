/*
 * Compares the borders that compete for a line, and draws those that won. A `CBorderSide` copies
 * one edge of a style, `Resolve` keeps the stronger of two, and `IsSame` and `IsWeaker` serve to
 * join and order finished pieces. A `CBorderSegment` then paints such a side around the middle of
 * its line. The comparisons rely on the order of the values in `BorderStyle` and `Source`.
 */
#include "html/tables/CollapsedBorder.h"

#include "content/objects/RichVector.h"
#include "html/style/Style.h"

#include <tuple>

namespace QV::XHTML {

CBorderSide::CBorderSide(const IStyle& owner, std::uint32_t edge, Source kind) : source(kind)
{
    // Any other `edge` leaves the defaults: no style and no width.
    switch (edge) {
    case Edge::Left:
        style = BorderStyle(owner.GetBorderLeftStyle());
        width = owner.GetBorderLeftWidth();
        color = owner.GetBorderLeftColor();
        break;
    case Edge::Right:
        style = BorderStyle(owner.GetBorderRightStyle());
        width = owner.GetBorderRightWidth();
        color = owner.GetBorderRightColor();
        break;
    case Edge::Top:
        style = BorderStyle(owner.GetBorderTopStyle());
        width = owner.GetBorderTopWidth();
        color = owner.GetBorderTopColor();
        break;
    case Edge::Bottom:
        style = BorderStyle(owner.GetBorderBottomStyle());
        width = owner.GetBorderBottomWidth();
        color = owner.GetBorderBottomColor();
        break;
    }
}

bool CBorderSide::IsSame(const CBorderSide& other) const
{
    // The source is left out, so a cell's border and a row's join into one segment when they look
    // alike.
    return style == other.style && IsNearZero(width - other.width) && color.IsEqual(other.color);
}

bool CBorderSide::IsWeaker(const CBorderSide& other) const
{
    return std::tuple(IsVisible(), width, style) < std::tuple(other.IsVisible(), other.width, other.style);
}

void CBorderSide::Resolve(const CBorderSide& other)
{
    // Once hidden, a side stays hidden whatever comes later.
    if (style == BorderStyle::Hidden) return;
    const bool is_equal = IsNearZero(width - other.width);
    // A table border 3 wide beats a cell border 1 wide. If both are equally wide and of the same
    // style, the cell wins by its source.
    if (other.style == BorderStyle::Hidden || (!is_equal && other.width > width) ||
        (is_equal && std::tuple(other.style, other.source) > std::tuple(style, source)))
        *this = other;
}

qv_rect CBorderSegment::GetRect() const
{
    // Half of the width lies on each side of the middle: a horizontal line at 100 that is 3 wide
    // begins at 98.5.
    const double across = position - side.width / 2;
    return is_vertical ? qv_rect(across, start, side.width, end - start)
                       : qv_rect(start, across, end - start, side.width);
}

void CBorderSegment::Draw(Content::CRichCollection& target) const
{
    if (!side.IsVisible()) return;
    Content::CRichContent& content = target.GetRootContent();
    // These are stroked along the middle with a pen as wide as the border; the other styles are
    // filled as rectangles.
    if (side.style == BorderStyle::Dotted || side.style == BorderStyle::Dashed) {
        const auto at = [&](double place) {
            return is_vertical ? qv_point(position, place) : qv_point(place, position);
        };
        Content::CPath& path = Content::CPath::Create(content);
        path.AddLine(at(start), at(end));
        Content::CRichPen& pen = Content::CRichPen::Create(content, side.width);
        pen.SetDashStyle(*CreateDashPattern(content, side.style, side.width));
        target.Append<Content::CRichVector>().SetPaint(
            {.path = &path, .stroke = CreateColorBrush(content, side.color), .pen = &pen});
        return;
    }
    // A line that two cells share has no inner side.
    const BorderStyle style = side.style == BorderStyle::Inset    ? BorderStyle::Ridge
                              : side.style == BorderStyle::Outset ? BorderStyle::Groove
                                                                  : side.style;
    FillStrips(style, side.color, false, [&](double from, double to, const CColorValue& color) {
        qv_rect strip = GetRect();
        double& place = is_vertical ? strip.x : strip.y;
        double& extent = is_vertical ? strip.width : strip.height;
        place += extent * from;
        extent *= to - from;
        Content::CPath& path = Content::CPath::Create(content);
        path.AddRectangle(strip, false, true);
        target.Append<Content::CRichVector>().SetPaint({.path = &path, .fill = CreateColorBrush(content, color)});
    });
}

} // namespace QV::XHTML
