// Patterns of cells: small ones are drawn once, as a picture that repeats, large ones tile by tile.
#include "graphics/pages/PageRenderer.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::Graphics {

using namespace PDF;

CellGrid CContentPainter::ReadCells(const PDF::Content::ColorState& color, const qv_matrix& matrix)
{
    const CObjectPaint* own = CObjectPaint::Find(color);
    if (own && own->cells) {
        CellGrid grid = own->cells->grid;
        grid.matrix = matrix;
        return grid;
    }
    IStreamObject* pattern = As<IStreamObject>(color.pattern);
    if (!pattern) return {};
    return {ArrayToRect(pattern->GetArray("BBox")), std::fabs(pattern->GetNumber("XStep", 0)),
            std::fabs(pattern->GetNumber("YStep", 0)), matrix};
}

bool CContentPainter::CanDrawCells(const PDF::Content::ColorState& color)
{
    return color.pattern ? CanEnter(*color.pattern) : CanGoDeeper();
}

/// Cells without colours of their own take those of the text or shape that they fill.
static PDF::Content::GraphicsState MakeCellState(IStreamObject& pattern, const PDF::Content::ColorState& color)
{
    PDF::Content::GraphicsState state;
    if (pattern.GetNumber("PaintType", 1) != 2 || !color.space->GetAlternate()) return state;
    state.fill_color = color;
    state.fill_color.space = ColorSpacePtr(color.space->GetAlternate());
    state.fill_color.pattern = nullptr;
    state.stroke_color = state.fill_color;
    state.are_colors_locked = true;
    return state;
}

DrawContent CContentPainter::MakeCellContent(const PDF::Content::ColorState& color)
{
    const CObjectPaint* own = CObjectPaint::Find(color);
    if (own && own->cells) return own->cells->draw;
    IStreamObject& pattern = *As<IStreamObject>(color.pattern);
    return [this, &pattern, state = MakeCellState(pattern, color)](Drawing::Target& target, const qv_matrix& matrix) {
        // In the small picture of a cell whole pixels would be far too much.
        const std::uint32_t flags = &target == &target_ ? 0 : PDFRenderFlag::NoSnapping;
        DrawNested(
            target, matrix, state,
            [&](CPageRenderer& renderer) { renderer.StartContent(pattern, pattern.GetDictionary("Resources")); },
            flags);
    };
}

bool CContentPainter::FillWithTiles(const GraphicsState& state, const Drawing::Geometry& geometry)
{
    constexpr double large = 64;
    const PDF::Content::ColorState& color = state.fill_color;
    const CObjectPaint* own = CObjectPaint::Find(color);
    IStreamObject* pattern = As<IStreamObject>(color.pattern);
    if (!(pattern || (own && own->cells)) || color.space->GetFamily() != ColorSpaceFamily::Pattern) return false;
    const CellGrid cells = ReadCells(color, GetPatternMatrix(color));
    const double step = std::max(cells.step_x, cells.step_y);
    const bool are_large = step >= large && step * cells.matrix.GetMaxScale() >= large;
    const bool wants_picture = pattern && pattern->GetNumber("TilingType", 0) == 3;
    if (!cells.IsPainted() || !are_large || wants_picture || !cells.matrix.IsInvertible() || !CanDrawCells(color))
        return false;

    const qv_matrix user = target_.GetTransform();
    qv_rect area = geometry.GetBounds(user);
    area.Intersect(GetVisibleArea());
    if (area.IsEmpty()) return true;
    const CCellTiles tiles(cells, area);
    // Many shapes may share one pattern.
    std::uint32_t& tiled = tiled_fills_[pattern ? static_cast<const void*>(pattern) : own];
    if (!(tiled + tiles.GetCount() <= Limits::DrawnTiles)) return false;
    tiled += std::uint32_t(tiles.GetCount());

    const Drawing::ClipGuard shape(target_, geometry);
    target_.SetTransform({});
    std::optional<Drawing::LayerGuard> group;
    if (GetFillAlpha(state) != 1 || state.blend_mode != -1 || knocks_out_)
        group.emplace(target_, &area, GetFillAlpha(state));
    tiles.Draw(target_, MakeCellContent(color));
    target_.SetTransform(user);
    return true;
}

} // namespace QV::Graphics
