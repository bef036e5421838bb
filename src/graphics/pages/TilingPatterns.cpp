// Patterns of cells: small ones are drawn once, as a picture that repeats, large ones tile by tile.
#include "graphics/Limits.h"
#include "graphics/pages/PageRenderer.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::Graphics {

using namespace PDF;
using PDF::Content::ColorState;

CellGrid CPaintBrushes::ReadCells(const ColorState& color, const qv_matrix& matrix)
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

bool CPaintBrushes::CanDrawCells(const ColorState& color)
{
    return color.pattern ? context_.CanEnter(*color.pattern) : context_.CanGoDeeper();
}

/// Cells without colours of their own take those of the text or shape that they fill.
static PDF::Content::GraphicsState MakeCellState(IStreamObject& pattern, const ColorState& color)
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

DrawContent CPaintBrushes::MakeCellContent(const ColorState& color)
{
    const CObjectPaint* own = CObjectPaint::Find(color);
    if (own && own->cells) return own->cells->draw;
    IStreamObject& pattern = *As<IStreamObject>(color.pattern);
    return [this, &pattern, state = MakeCellState(pattern, color)](Drawing::Target& target, const qv_matrix& matrix) {
        // In the small picture of a cell whole pixels would be far too much.
        const std::uint32_t flags = &target == &target_ ? 0 : PDFRenderFlag::NoSnapping;
        context_.DrawNested(
            target, matrix, state,
            [&](CPageRenderer& renderer) { renderer.StartContent(pattern, pattern.GetDictionary("Resources")); },
            flags);
    };
}

std::optional<CellGrid> CPaintBrushes::FindLargeCells(const ColorState& color)
{
    constexpr double large = 64;
    const CObjectPaint* own = CObjectPaint::Find(color);
    IStreamObject* pattern = As<IStreamObject>(color.pattern);
    if (!(pattern || (own && own->cells)) || color.space->GetFamily() != ColorSpaceFamily::Pattern) return std::nullopt;
    const CellGrid cells = ReadCells(color, GetPatternMatrix(color));
    const double step = std::max(cells.step_x, cells.step_y);
    const bool are_large = step >= large && step * cells.matrix.GetMaxScale() >= large;
    const bool wants_picture = pattern && pattern->GetNumber("TilingType", 0) == 3;
    if (!cells.IsPainted() || !are_large || wants_picture || !cells.matrix.IsInvertible() || !CanDrawCells(color))
        return std::nullopt;
    return cells;
}

bool CPaintBrushes::TakeCells(const ColorState& color, double count)
{
    // Many shapes may share one pattern.
    const void* key = color.pattern ? static_cast<const void*>(color.pattern) : CObjectPaint::Find(color);
    std::uint32_t& painted = painted_cells_[key];
    if (!(painted + count <= Limits::DrawnTiles)) return false;
    painted += std::uint32_t(count);
    return true;
}

} // namespace QV::Graphics
