#include "html/tables/CollapsedBorder.h"

#include "content/objects/RichVector.h"
#include "html/Style.h"

#include <tuple>

namespace QV::XHTML {

CBorderSide::CBorderSide(const IStyle& owner, std::uint32_t edge, Source kind) : source(kind)
{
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
    return style == other.style && IsNearZero(width - other.width) && color.IsEqual(other.color);
}

bool CBorderSide::IsWeaker(const CBorderSide& other) const
{
    return std::tuple(IsVisible(), width, style) < std::tuple(other.IsVisible(), other.width, other.style);
}

void CBorderSide::Resolve(const CBorderSide& other)
{
    if (style == BorderStyle::Hidden) return;
    const bool is_equal = IsNearZero(width - other.width);
    if (other.style == BorderStyle::Hidden || (!is_equal && other.width > width) ||
        (is_equal && std::tuple(other.style, other.source) > std::tuple(style, source)))
        *this = other;
}

qv_rect CBorderSegment::GetRect() const
{
    const double across = position - side.width / 2;
    return is_vertical ? qv_rect(across, start, side.width, end - start)
                       : qv_rect(start, across, end - start, side.width);
}

void CBorderSegment::Draw(Content::CRichCollection& target) const
{
    if (!side.IsVisible()) return;
    Content::CRichContent& content = target.GetRootContent();
    const auto add = [&](const Content::CRichVector::Paint& paint) {
        target.Append<Content::CRichVector>().SetPaint(paint);
    };
    // A strip along the line, from one part of its width to another.
    const auto fill = [&](double from, double to, const CColorValue& color) {
        qv_rect strip = GetRect();
        double& place = is_vertical ? strip.x : strip.y;
        double& extent = is_vertical ? strip.width : strip.height;
        place += extent * from;
        extent *= to - from;
        Content::CPath& path = Content::CPath::Create(content);
        path.AddRectangle(strip, false, true);
        add({.path = &path, .fill = CreateColorBrush(content, color)});
    };
    const CColorValue dark = GetDarkerShade(side.color);
    switch (side.style) {
    case BorderStyle::Inset:
    case BorderStyle::Ridge:
        fill(0, 0.5, side.color);
        fill(0.5, 1, dark);
        break;
    case BorderStyle::Groove:
    case BorderStyle::Outset:
        fill(0, 0.5, dark);
        fill(0.5, 1, side.color);
        break;
    case BorderStyle::Double:
        fill(0, 1 / 3.0, side.color);
        fill(2 / 3.0, 1, side.color);
        break;
    case BorderStyle::Dotted:
    case BorderStyle::Dashed: {
        const auto at = [&](double place) {
            return is_vertical ? qv_point(position, place) : qv_point(place, position);
        };
        Content::CPath& path = Content::CPath::Create(content);
        const ISmartPtr<Content::IPathBuilder> builder = path.CreateBuilder();
        builder->BeginFigure(at(start));
        builder->LineTo(at(end));
        builder->EndFigure(false);
        Content::CRichPen& pen = Content::CRichPen::Create(content, side.width);
        pen.SetDashStyle(*CreateDashPattern(content, side.style, side.width));
        add({.path = &path, .stroke = CreateColorBrush(content, side.color), .pen = &pen});
        break;
    }
    default: fill(0, 1, side.color);
    }
}

} // namespace QV::XHTML
