// Patterns of cells: small ones are drawn once, as a picture that repeats, large ones tile by tile.
#include "graphics/pages/PageRenderer.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::Graphics {

using namespace PDF;

namespace {

/// What a pattern says about its cells, in its own space.
struct Cells {
    explicit Cells(IStreamObject& pattern)
        : box(ArrayToRect(pattern.GetArray("BBox"))),
          step_x(std::fabs(pattern.GetNumber("XStep", 0))),
          step_y(std::fabs(pattern.GetNumber("YStep", 0)))
    {}
    bool ArePainted() const { return step_x > 0 && step_y > 0 && !box.IsEmpty(); }

    qv_rect box;
    double step_x, step_y;
};

/// The tiles that a stretch of `length` from `start` on meets.
struct TileRange {
    TileRange(double start, double length, double box_start, double box_length, double step)
        : first(std::floor((start - box_start - box_length) / step) + 1),
          last(std::ceil((start + length - box_start) / step) - 1)
    {}
    double GetCount() const { return std::max(last - first + 1, 0.0); }

    double first, last;
};

/// Cells without colours of their own take those of the text or shape that they fill.
PDF::Content::GraphicsState MakeCellState(IStreamObject& pattern, const PDF::Content::ColorState& color)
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

} // namespace

Drawing::BrushPtr CPageRenderer::MakeTilingBrush(IStreamObject& pattern, const PDF::Content::ColorState& color,
                                                 const qv_matrix& matrix)
{
    const Cells cells(pattern);
    if (!cells.ArePainted() || !CanEnter(pattern)) return nullptr;
    const qv_point scale = (matrix * target_.GetScale()).GetScaleFactors();
    // Steps far beyond the cell would make a picture of nothing.
    const auto count_pixels = [](double length) {
        return std::int32_t(std::clamp(std::round(length), 1.0, double(Limits::PatternSide)));
    };
    const Drawing::PixelSize size{count_pixels(cells.step_x * scale.x), count_pixels(cells.step_y * scale.y)};
    const ISmartPtr<Drawing::Bitmap> picture = Drawing::Bitmap::Create(size);
    const Drawing::TargetPtr target = Drawing::Target::CreateForBitmap(picture);
    target->GetState().is_text_aliased = target_.GetState().is_text_aliased;
    const qv_matrix to_picture = qv_matrix::Translation(-cells.box.x, -cells.box.y) *
                                 qv_matrix::Scaling(size.width / cells.step_x, size.height / cells.step_y);
    // What the box has beyond one step reaches into the next cells.
    const auto count_steps = [](double length, double step) {
        return std::int32_t(std::clamp(std::ceil(length / step - 0.001), 1.0, double(Limits::OverlappingCells)));
    };
    const std::int32_t across = count_steps(cells.box.width, cells.step_x);
    const std::int32_t along = count_steps(cells.box.height, cells.step_y);
    for (std::int32_t y = along; y-- > 0;) {
        for (std::int32_t x = across; x-- > 0;) {
            const qv_matrix shifted = qv_matrix::Translation(-x * cells.step_x, -y * cells.step_y) * to_picture;
            target->SetTransform(shifted);
            const Drawing::ClipGuard clip(*target, *Drawing::Geometry::CreateRectangle(cells.box));
            CPageRenderer renderer(*target, service_, shifted, MakeCellState(pattern, color), GetNestedOptions());
            renderer.StartContent(pattern, pattern.GetDictionary("Resources"));
            RunNested(renderer);
        }
    }
    const Drawing::BrushPtr brush =
        Drawing::Brush::CreateBitmap(picture, Drawing::Extend::Wrap, Drawing::Extend::Wrap, Drawing::Sampling::Linear);
    brush->SetTransform(to_picture.GetInverse() * matrix);
    return brush;
}

/// Large cells stay as sharp as the rest of the page this way. False when a brush does as well or better.
bool CPageRenderer::FillWithTiles(const Drawing::Geometry& geometry)
{
    constexpr double large = 64;
    const PDF::Content::ColorState& color = GetState().fill_color;
    IStreamObject* pattern = As<IStreamObject>(color.pattern);
    if (!pattern || color.space->GetFamily() != ColorSpaceFamily::Pattern) return false;
    const Cells cells(*pattern);
    const qv_matrix matrix = ArrayToMatrix(pattern->GetArray("Matrix")) * pattern_bases_.back();
    const double scale = matrix.GetMaxScale();
    const bool are_large =
        std::max(cells.step_x, cells.step_y) >= large && std::max(cells.step_x, cells.step_y) * scale >= large;
    if (!cells.ArePainted() || !are_large || pattern->GetNumber("TilingType", 0) == 3 || !matrix.IsInvertible() ||
        !CanEnter(*pattern))
        return false;

    const qv_matrix user = target_.GetTransform();
    qv_rect area = geometry.GetBounds(user);
    area.Intersect(GetVisibleArea());
    if (area.IsEmpty()) return true;
    const qv_rect layer = area;
    area.Transform(matrix.GetInverse());
    const TileRange across(area.x, area.width, cells.box.x, cells.box.width, cells.step_x);
    const TileRange along(area.y, area.height, cells.box.y, cells.box.height, cells.step_y);
    // Many shapes may share one pattern.
    std::uint32_t& tiled = tiled_fills_[pattern];
    const double count = across.GetCount() * along.GetCount();
    if (!(tiled + count <= Limits::DrawnTiles)) return false;
    tiled += std::uint32_t(count);

    const Drawing::ClipGuard shape(target_, geometry);
    target_.SetTransform({});
    std::optional<Drawing::LayerGuard> group;
    if (GetFillAlpha() != 1 || GetState().blend_mode != -1) group.emplace(target_, &layer, GetFillAlpha());
    for (double y = along.first; y <= along.last; ++y) {
        for (double x = across.first; x <= across.last; ++x) {
            const qv_matrix place = qv_matrix::Translation(x * cells.step_x, y * cells.step_y) * matrix;
            target_.SetTransform(place);
            target_.GetState().is_aliased = true;
            const Drawing::ClipGuard clip(target_, *Drawing::Geometry::CreateRectangle(cells.box));
            target_.GetState().is_aliased = false;
            CPageRenderer renderer(target_, service_, place, MakeCellState(*pattern, color), GetNestedOptions());
            renderer.StartContent(*pattern, pattern->GetDictionary("Resources"));
            RunNested(renderer);
        }
    }
    target_.SetTransform(user);
    return true;
}

} // namespace QV::Graphics
