#include "html/flow/Decoration.h"

#include "content/objects/RichGroup.h"
#include "content/objects/RichRaster.h"
#include "content/objects/RichVector.h"
#include "content/paint/SharedBitmap.h"
#include "html/Limits.h"
#include "html/flow/ContentFragment.h"
#include "html/flow/Layouter.h"
#include "html/style/Style.h"

#include <set>

namespace QV::XHTML {

using namespace Content;

namespace {

/// Pictures of backgrounds have 96 pixels an inch.
constexpr double PixelSize = 0.75;

bool HasBackground(const IStyle& style)
{
    return style.GetBackgroundColor().ToRGBA().GetFloats()[3] > 0 || !style.GetBackgroundImage().empty();
}

bool PaintsItself(const IStyle& style, bool ignore_borders)
{
    return HasBackground(style) || (!ignore_borders && style.HasBorder());
}

double GetLightness(const CColorValue& color)
{
    const CColorValue rgb = color.ToRGB();
    return 0.3 * rgb.GetFloats()[0] + 0.59 * rgb.GetFloats()[1] + 0.11 * rgb.GetFloats()[2];
}

/// Floating blocks stand in the text around them, without a box, but light letters, as in menus, need their dark
/// ground.
bool IsDarkGround(const IStyle& block, const IStyle& text)
{
    const bool is_block = block.GetDisplay() == Display::Block || block.GetDisplay() == Display::ListItem;
    return is_block && block.GetFloat() != FloatSide::None && block.GetBackgroundColor().ToRGBA().GetFloats()[3] > 0 &&
           GetLightness(text.GetColor()) > GetLightness(block.GetBackgroundColor());
}

/// The inline element around this one; null for blocks, and for what is a box by itself.
const IStyle* GetInlineParent(const IStyle& style)
{
    const auto is_inline = [](const IStyle& any) {
        const bool is_positioned = any.GetPosition() == Position::Absolute || any.GetPosition() == Position::Fixed;
        return any.GetDisplay() == Display::Inline && any.GetFloat() == FloatSide::None && !is_positioned;
    };
    const IStyle* parent = is_inline(style) ? style.GetParent() : nullptr;
    return parent && (is_inline(*parent) || IsDarkGround(*parent, style)) ? parent : nullptr;
}

/// The style and those of the inline elements around it that paint something, from outside.
std::vector<const IStyle*> ListDecorated(const IStyle& style)
{
    std::vector<const IStyle*> styles{&style};
    for (const IStyle* outer = GetInlineParent(style); outer && styles.size() < Limits::InlineDecorations;
         outer = GetInlineParent(*outer))
        if (PaintsItself(*outer, false)) styles.insert(styles.begin(), outer);
    return styles;
}

CRichVector& InsertVector(CRichCollection& target, std::uint32_t& index, const qv_rect& area, CBaseBrush* fill)
{
    CPath& path = CPath::Create(target.GetRootContent());
    path.AddRectangle(area, false, true);
    auto& object = static_cast<CRichVector&>(target.Insert(index++, Content::ObjectType::Vector));
    object.SetPaint({.path = &path, .fill = fill});
    return object;
}

CBaseBrush& CreateImagePatternBrush(CRichContent& content, const ISmartPtr<ISharedBitmap>& picture,
                                    const qv_point& origin)
{
    const qv_size tile(picture->GetWidth() * PixelSize, picture->GetHeight() * PixelSize);
    const ISmartPtr<IRichContent> cell = content.CreateSubContent(tile.width, tile.height);
    auto& shown = static_cast<CRichContent&>(*cell).GetCollection().Append<CRichRaster>();
    shown.SetPaint({.shared = picture});
    shown.InitMatrix(qv_matrix::Scaling(PixelSize, PixelSize));
    auto& brush = static_cast<CPatternBrush&>(content.CreateBrush(BrushKind::Pattern));
    brush.SetContent(*cell);
    brush.SetTileSize(tile);
    brush.SetMatrix(qv_matrix::Translation(origin.x, origin.y));
    brush.SetTileMode(TileMode::Tile);
    return brush;
}

void DrawBackgroundImage(CRichCollection& target, std::uint32_t& index, const IStyle& style, const qv_rect& area,
                         ILayouter& layouter)
{
    const ISmartPtr<ISharedBitmap> picture = layouter.GetPicture(style.GetBackgroundImage());
    if (!picture || !picture->GetWidth()) return;
    const qv_size size(picture->GetWidth() * PixelSize, picture->GetHeight() * PixelSize);
    const qv_point origin =
        area.GetOrigin() + style.GetBackgroundPosition({area.width - size.width, area.height - size.height});
    const BackgroundRepeat repeat = style.GetBackgroundRepeat();
    if (repeat == BackgroundRepeat::None) {
        auto& group = static_cast<CRichGroup&>(target.Insert(index++, Content::ObjectType::Group));
        auto& object = group.GetChildList().Append<CRichRaster>();
        object.SetPaint({.shared = picture});
        object.InitMatrix({PixelSize, 0, 0, PixelSize, origin.x, origin.y});
        if (area.ContainsRect({origin.x, origin.y, size})) return;
        CPath& clip = CPath::Create(target.GetRootContent());
        clip.AddRectangle(area, false, true);
        group.SetClip(&clip);
        return;
    }
    qv_rect tiled = area;
    if (repeat == BackgroundRepeat::Horizontal) tiled.y = origin.y, tiled.height = size.height;
    if (repeat == BackgroundRepeat::Vertical) tiled.x = origin.x, tiled.width = size.width;
    tiled.Intersect(area);
    if (!(tiled.width > 0 && tiled.height > 0)) return;
    InsertVector(target, index, tiled, &CreateImagePatternBrush(target.GetRootContent(), picture, origin));
}

void ReportAnchor(const qv_rect& area, CAnchor& anchor, ILayouter& layouter)
{
    if (!anchor.GetLink().empty()) layouter.AddLink(area, anchor.GetLink());
    if (const std::u16string name = anchor.TakeName(); !name.empty()) layouter.AddAnchor(area.GetOrigin(), name);
}

} // namespace

bool HasDecoration(const IStyle& style, bool ignore_borders, bool include_ancestors)
{
    if (PaintsItself(style, ignore_borders)) return true;
    if (!include_ancestors) return false;
    for (const IStyle* outer = GetInlineParent(style); outer; outer = GetInlineParent(*outer))
        if (PaintsItself(*outer, ignore_borders)) return true;
    return false;
}

void DrawBoxDecoration(CRichCollection& target, const CDecorBox& box, ILayouter* layouter, std::uint32_t edges,
                       BorderPlace borders)
{
    const IStyle& style = *box.style;
    std::uint32_t index = box.index;
    if (box.is_decorated && HasBackground(style)) {
        // A little less, so that nothing shines out behind the borders.
        constexpr double gap = 0.1;
        qv_rect area = box.box;
        area.InflateByMargins((edges & Edge::Left ? style.GetBorderLeftWidth() : 0) - gap,
                              (edges & Edge::Bottom ? style.GetBorderBottomWidth() : 0) - gap,
                              (edges & Edge::Right ? style.GetBorderRightWidth() : 0) - gap,
                              (edges & Edge::Top ? style.GetBorderTopWidth() : 0) - gap);
        if (CBaseBrush* fill = CreateColorBrush(target.GetRootContent(), style.GetBackgroundColor()))
            InsertVector(target, index, area, fill);
        if (layouter && !style.GetBackgroundImage().empty()) DrawBackgroundImage(target, index, style, area, *layouter);
    }
    if (box.is_decorated && borders != BorderPlace::None && style.HasBorder())
        DrawBorders(target, box.box, style, borders == BorderPlace::BelowContent ? index : target.GetCount(), edges);
    if (box.anchor && layouter) ReportAnchor(box.box, *box.anchor, *layouter);
}

void DrawInlineDecorations(CRichCollection& target, const std::vector<CDecorBox>& boxes, ILayouter& layouter)
{
    std::vector<std::vector<const IStyle*>> decorated;
    for (const CDecorBox& box : boxes) decorated.push_back(ListDecorated(*box.style));
    std::set<const void*> done;
    for (std::size_t first = 0; first < boxes.size(); ++first) {
        for (const IStyle* style : decorated[first]) {
            if (!boxes[first].is_decorated || !PaintsItself(*style, false) || !done.insert(style).second) continue;
            CDecorBox whole;
            whole.box = boxes[first].box;
            whole.style = ISmartPtr<IStyle>(const_cast<IStyle*>(style));
            whole.index = boxes[first].index;
            for (std::size_t next = first; next < boxes.size(); ++next) {
                if (std::ranges::find(decorated[next], style) == decorated[next].end()) continue;
                whole.box.UnionNonEmpty(boxes[next].box);
                if (boxes[next].style.Get() == style) whole.flags |= boxes[next].flags;
            }
            const std::uint32_t edges = Edge::Top | Edge::Bottom |
                                        (whole.flags & FragmentFlag::Opens ? Edge::Left : 0) |
                                        (whole.flags & FragmentFlag::Closes ? Edge::Right : 0);
            DrawBoxDecoration(target, whole, nullptr, edges, BorderPlace::BelowContent);
        }
    }
    for (std::size_t first = 0; first < boxes.size(); ++first) {
        const AnchorPtr& anchor = boxes[first].anchor;
        if (!anchor || !done.insert(anchor.Get()).second) continue;
        qv_rect area = boxes[first].box;
        for (std::size_t next = first + 1; next < boxes.size(); ++next)
            if (boxes[next].anchor == anchor) area.UnionNonEmpty(boxes[next].box);
        ReportAnchor(area, *anchor, layouter);
    }
}

std::uint32_t ClipBoxToArea(qv_rect& box, const qv_rect& area)
{
    std::uint32_t edges = Edge::All;
    if (area.y > box.y) edges &= ~Edge::Top;
    if (box.GetMaxY() > area.GetMaxY()) edges &= ~Edge::Bottom;
    box.Intersect(area);
    return edges;
}

} // namespace QV::XHTML
