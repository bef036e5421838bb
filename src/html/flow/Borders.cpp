/*
 * Draws the borders of a box as vector objects, each side with its own style, width and colour.
 * The four sides are read from the style first; if none of the wanted ones shows, nothing is
 * added. A uniform border is tried as a single stroked rectangle. Failing that, a group takes the
 * sides one by one, laid out in a ring between the box and the outer edge of its borders: styles
 * without gaps become filled quads, dotted and dashed ones stroked lines.
 */
#include "html/flow/Borders.h"

#include "content/objects/RichGroup.h"
#include "content/objects/RichVector.h"
#include "html/style/Style.h"

#include <array>

namespace QV::XHTML {

using namespace Content;

CBaseBrush* CreateColorBrush(CRichContent& content, const CColorValue& color)
{
    // Alpha becomes the opacity of the brush, which itself gets the colour without it. The negated
    // test also turns away NaN, which `opacity <= 0` would let through.
    const float opacity = color.ToRGBA().GetFloats()[3];
    if (!(opacity > 0)) return nullptr;
    CSolidBrush& brush = CSolidBrush::Create(content, color.ToRGB());
    brush.SetOpacity(std::min(opacity, 1.f));
    return &brush;
}

CDashStyle* CreateDashPattern(CRichContent& content, BorderStyle style, double width)
{
    if (style != BorderStyle::Dotted && style != BorderStyle::Dashed) return nullptr;
    // Gaps are as long as the dashes: a width of 2 gives 2 and 2 when dotted, 6 and 6 when dashed.
    const double length = style == BorderStyle::Dotted ? width : 3 * width;
    CDashStyle& dashes = CDashStyle::Create(content);
    dashes.SetState({{float(length), float(length)}, 0});
    return &dashes;
}

// Alpha stays as it is, so a half clear border has a half clear shade; a part of 0.5 becomes
// 0.335.
static CColorValue GetDarkerShade(const CColorValue& color)
{
    constexpr float shade = 0.67f;
    const CColorValue full = color.ToRGBA();
    const auto parts = full.GetFloats();
    return CColorValue(ColorKind::RGBA, {parts[0] * shade, parts[1] * shade, parts[2] * shade, parts[3]});
}

void FillStrips(BorderStyle style, const CColorValue& color, bool is_lower,
                const std::function<void(double, double, const CColorValue&)>& fill)
{
    const CColorValue dark = GetDarkerShade(color);
    // With light from the upper left, a sunken strip is dark at the top and left and plain at the
    // bottom and right; a raised one is the reverse.
    const CColorValue& sunken = is_lower ? color : dark;
    const CColorValue& raised = is_lower ? dark : color;
    switch (style) {
    case BorderStyle::Inset: fill(0, 1, sunken); break;
    case BorderStyle::Outset: fill(0, 1, raised); break;
    case BorderStyle::Groove:
        fill(0, 0.5, sunken);
        fill(0.5, 1, raised);
        break;
    case BorderStyle::Ridge:
        fill(0, 0.5, raised);
        fill(0.5, 1, sunken);
        break;
    // The middle third stays open: of a width of 3, the strips cover 0 to 1 and 2 to 3.
    case BorderStyle::Double:
        fill(0, 1 / 3.0, color);
        fill(2 / 3.0, 1, color);
        break;
    // None and Hidden would be filled here like a solid border, so callers have to sort them out
    // before.
    default: fill(0, 1, color);
    }
}

void AddQuad(CPath& path, const qv_point& p1, const qv_point& p2, const qv_point& p3, const qv_point& p4)
{
    const ISmartPtr<IPathBuilder> builder = path.CreateBuilder();
    builder->BeginFigure(p1);
    for (const qv_point& corner : {p2, p3, p4}) builder->LineTo(corner);
    builder->EndFigure(true);
}

namespace {

struct Side {
    std::uint32_t edge;
    BorderStyle style;
    double width;
    CColorValue color;
};

/// Top, right, bottom and left.
std::array<Side, 4> ReadSides(const IStyle& style)
{
    // The order is relied on: a side's index is also the number of its first corner, clockwise,
    // and its neighbours are found by adding 1 or 3 modulo 4.
    return {
        Side{Edge::Top, BorderStyle(style.GetBorderTopStyle()), style.GetBorderTopWidth(), style.GetBorderTopColor()},
        Side{Edge::Right, BorderStyle(style.GetBorderRightStyle()), style.GetBorderRightWidth(),
             style.GetBorderRightColor()},
        Side{Edge::Bottom, BorderStyle(style.GetBorderBottomStyle()), style.GetBorderBottomWidth(),
             style.GetBorderBottomColor()},
        Side{Edge::Left, BorderStyle(style.GetBorderLeftStyle()), style.GetBorderLeftWidth(),
             style.GetBorderLeftColor()}};
}

bool IsShown(BorderStyle style)
{
    return style != BorderStyle::None && style != BorderStyle::Hidden;
}

CRichPen& CreatePen(CRichContent& content, BorderStyle style, double width)
{
    auto& pen = static_cast<CRichPen&>(content.CreatePen(width));
    // Without a pattern the pen keeps drawing an unbroken line.
    if (CDashStyle* dashes = CreateDashPattern(content, style, width)) pen.SetDashStyle(*dashes);
    return pen;
}

/// The ring of a box's borders, from 0 at their outer edge to 1 at the box. Corners are cut where two sides meet.
class CBorderRing {
public:
    CBorderRing(CRichCollection& target, const qv_rect& box, const std::array<Side, 4>& sides)
        : target_(target),
          content_(target.GetRootContent()),
          inner_(box),
          sides_(sides)
    {
        // The box grows by the width of each side: from x 10 and width 100, with 4 at the left and
        // 2 at the right, the outer edge gets x 6 and width 106.
        const double left = sides[3].width, top = sides[0].width;
        outer_ = {box.x - left, box.y - top, box.width + left + sides[1].width, box.height + top + sides[2].width};
    }

    void Draw(std::size_t side)
    {
        const Side& border = sides_[side];
        if (border.style == BorderStyle::Dotted || border.style == BorderStyle::Dashed) return DrawLine(side);
        constexpr double thinnest = 0.75;
        // A thin groove starts from the darker shade, so its strips get 0.67 and about 0.45 of the
        // colour's brightness.
        const bool is_too_thin = border.style == BorderStyle::Groove && border.width < thinnest;
        const CColorValue color = is_too_thin ? GetDarkerShade(border.color) : border.color;
        FillStrips(border.style, color, side == 1 || side == 2,
                   [&](double from, double to, const CColorValue& shade) { Fill(side, from, to, shade); });
    }

private:
    /// Clockwise from the upper left one.
    qv_point GetCorner(std::size_t corner, double depth) const
    {
        const auto mix = [depth](double outer, double inner) { return outer + (inner - outer) * depth; };
        // The last side asks for corner 4, which is the first one again.
        corner %= 4;
        const bool is_right = corner == 1 || corner == 2, is_bottom = corner >= 2;
        return {is_right ? mix(outer_.GetMaxX(), inner_.GetMaxX()) : mix(outer_.x, inner_.x),
                is_bottom ? mix(outer_.GetMaxY(), inner_.GetMaxY()) : mix(outer_.y, inner_.y)};
    }
    CPath& MakeQuad(std::size_t side, double from, double to) const
    {
        CPath& path = CPath::Create(content_);
        // Both ends run along the line from outer to inner corner, which the neighbour's quad
        // shares, so sides of different widths still meet without overlapping.
        AddQuad(path, GetCorner(side, from), GetCorner(side + 1, from), GetCorner(side + 1, to), GetCorner(side, to));
        return path;
    }
    void Fill(std::size_t side, double from, double to, const CColorValue& color)
    {
        target_.Append<CRichVector>().SetPaint(
            {.path = &MakeQuad(side, from, to), .fill = CreateColorBrush(content_, color)});
    }
    void DrawLine(std::size_t side)
    {
        qv_point from = GetCorner(side, 0), to = GetCorner(side + 1, 0);
        const double half = sides_[side].width / 2;
        // The line moves from the outer edge to the middle of the border, since a pen spreads to
        // both sides: a top border 4 wide with its outer edge at y 10 is stroked at y 12. Top and
        // left move forward, bottom and right back.
        const bool is_level = side % 2 == 0;
        (is_level ? from.y : from.x) = (is_level ? to.y : to.x) =
            is_level ? from.y + (side == 0 ? half : -half) : from.x + (side == 3 ? half : -half);
        CPath& line = CPath::Create(content_);
        line.AddLine(from, to);
        auto& object = target_.Append<CRichVector>();
        object.SetPaint({.path = &line,
                         .stroke = CreateColorBrush(content_, sides_[side].color),
                         .pen = &CreatePen(content_, sides_[side].style, sides_[side].width)});
        // The line reaches the outer corners and would cover the neighbour's part there; the quad
        // cuts it along the diagonal. Without neighbours the ends are square anyway.
        if (sides_[(side + 1) % 4].width > 0 || sides_[(side + 3) % 4].width > 0) object.SetClip(&MakeQuad(side, 0, 1));
    }

    CRichCollection& target_;
    CRichContent& content_;
    qv_rect inner_, outer_;
    // Not a copy: the array must outlive the ring, and its widths must be final before, as the
    // outer rectangle is worked out only once.
    const std::array<Side, 4>& sides_;
};

/// All four as one line around the box; false when they need more than that.
bool DrawFrame(CRichCollection& target, const qv_rect& box, const Side& side, std::uint32_t index)
{
    constexpr double thinnest = 0.75;
    const BorderStyle style = side.style;
    const bool is_flat = style == BorderStyle::Inset || style == BorderStyle::Dotted || style == BorderStyle::Dashed ||
                         style == BorderStyle::Solid;
    // Other styles need strips, but below this width they too are drawn as one line.
    if (!is_flat && side.width >= thinnest) return false;
    CRichContent& content = target.GetRootContent();
    // The path runs along the middle of the border: with a width of 4 it lies 2 outside the box,
    // and the stroke covers 0 to 4.
    const double half = side.width / 2;
    CPath& path = CPath::Create(content);
    path.AddRectangle({box.x - half, box.y - half, box.width + side.width, box.height + side.width}, true, false);
    const CColorValue color = style == BorderStyle::Groove ? GetDarkerShade(side.color) : side.color;
    static_cast<CRichVector&>(target.Insert(index, Content::ObjectType::Vector))
        .SetPaint(
            {.path = &path, .stroke = CreateColorBrush(content, color), .pen = &CreatePen(content, style, side.width)});
    return true;
}

} // namespace

void DrawBorders(CRichCollection& target, const qv_rect& box, const IStyle& style, std::uint32_t index,
                 std::uint32_t edges)
{
    std::array<Side, 4> sides = ReadSides(style);
    if (std::ranges::none_of(sides, [&](const Side& side) { return side.edge & edges && IsShown(side.style); })) return;
    // A rectangle can't leave out a side, so this way is open only when all four are wanted; the
    // first then speaks for the rest.
    if (edges == Edge::All && style.HasUniformBorder() && DrawFrame(target, box, sides[0], index)) return;

    // The borders left and right go on where a page has cut the box.
    qv_rect shown = box;
    // This needs the widths that the loop below sets to 0. With a top border of 3 left out, the
    // sides begin 3 higher, and end square because the ring has no width there.
    if (!(edges & Edge::Top)) shown.y -= sides[0].width, shown.height += sides[0].width;
    if (!(edges & Edge::Bottom)) shown.height += sides[2].width;
    for (Side& side : sides)
        if (!(side.edge & edges)) side.width = 0;
    // One group holds all sides, so they take a single place at `index`.
    auto& group = static_cast<CRichGroup&>(target.Insert(index, Content::ObjectType::Group));
    CBorderRing ring(group.GetChildList(), shown, sides);
    for (const std::size_t side : {0u, 1u, 3u, 2u})
        if (sides[side].edge & edges && IsShown(sides[side].style)) ring.Draw(side);
}

} // namespace QV::XHTML
