#include "xps/convert/PaintToPDF.h"

#include "graphics/shapes/PathHelper.h"
#include "pdf/content/xoforms/FormDrawing.h"
#include "pdf/content/xoforms/FormPatterns.h"
#include "xps/Limits.h"
#include "xps/convert/ContentToPDF.h"
#include "xps/pages/GradientBrushes.h"

namespace QV::XPS {

using Graphics::PathEnd;
using PDF::Content::CPDFGraphics;

void WriteGeometry(CPDFGraphics& graphics, const Drawing::Geometry& geometry, PathEnd end, const qv_matrix& matrix)
{
    graphics.EndText();
    graphics.BeginPath(geometry.GetFillRule() == Drawing::FillRule::EvenOdd);
    Graphics::ReplayGeometry(geometry, matrix, graphics);
    graphics.EndPath(end);
}

// Pens

/// PDF has no gaps without length: the dashes around them are one.
static void JoinDashes(const Drawing::StrokeStyle& style, double width, std::vector<float>& dashes, double& phase)
{
    const std::vector<double>& given = style.dashes;
    if (std::ranges::any_of(given, [](double length) { return length < 0; })) return;
    const std::size_t count = given.size() % 2 ? 2 * given.size() : given.size();
    for (std::size_t index = 0; index < count; ++index) {
        const float length = float(given[index % given.size()] * width);
        const bool is_gap = index % 2;
        if (is_gap ? length > 0 : dashes.size() % 2 == 0)
            dashes.push_back(length);
        else if (!is_gap)
            dashes.back() += length;
    }
    phase = style.dash_offset * width;
    if (dashes.size() < 2) return dashes.clear();
    if (dashes.size() % 2 == 0) return;
    // The last one goes on with the first.
    phase += dashes.back();
    dashes.front() += dashes.back();
    dashes.pop_back();
}

void CPaintToPDF::SetPen(CPDFGraphics& graphics, const SPen& pen)
{
    const auto get_cap = [](Drawing::Cap cap) {
        constexpr std::int32_t butt = 0, round = 1, square = 2;
        return cap == Drawing::Cap::Flat ? butt : cap == Drawing::Cap::Square ? square : round;
    };
    PDF::Content::StrokeState stroke;
    stroke.width = pen.width;
    std::vector<float> dashes;
    JoinDashes(pen.style, pen.width, dashes, stroke.phase);
    stroke.cap = get_cap(dashes.empty() ? pen.style.end_cap : pen.style.dash_cap);
    stroke.join = pen.style.join == Drawing::Join::Miter ? 0 : pen.style.join == Drawing::Join::Round ? 1 : 2;
    stroke.miter_limit = pen.style.GetMiterLimit();
    if (!dashes.empty()) stroke.dashes = std::make_shared<const std::vector<float>>(std::move(dashes));
    graphics.SetPen(stroke);
}

// Colours and gradients

double CPaintToPDF::SetBrush(CPDFGraphics& graphics, const SBrush& brush, bool stroking, const qv_rect& bounds)
{
    if (brush.opacity <= 0) return 0;
    const auto set_color = [&](const SColor& color) -> double {
        if (color.alpha <= 0) return 0;
        PDF::IObject* space = shared_.GetColorSpace(color);
        graphics.SetColor(space ? color.value : color.ToRGB(), stroking, space);
        return brush.opacity * std::min(color.alpha, 1.f);
    };
    if (brush.kind == BrushKind::Solid) return set_color(brush.color);
    const bool is_gradient = brush.kind == BrushKind::Linear || brush.kind == BrushKind::Radial;
    const qv_matrix& to_surface = graphics.GetTransform();
    PDF::IObject* pattern = is_gradient ? MakeGradient(brush, to_surface, bounds) : MakeTiles(brush, to_surface);
    if (!pattern) return is_gradient ? set_color(brush.stops.back().color) : 0;
    graphics.SetPattern(*pattern, stroking);
    return brush.opacity;
}

namespace {

/// Which periods of a gradient an area shows; the gradient itself is number 0.
struct SPeriods {
    std::int32_t first = 0;
    /// Behind the last one.
    std::int32_t end = 1;

    void Include(double place)
    {
        constexpr double most = 500;
        first = std::min(first, std::int32_t(std::floor(std::clamp(place, -most, most))));
        end = std::max(end, std::int32_t(std::ceil(std::clamp(place, -most, most))));
    }
};

std::array<qv_point, 4> GetCorners(const qv_rect& rect)
{
    return {qv_point(rect.x, rect.y), qv_point(rect.x + rect.width, rect.y), qv_point(rect.x, rect.y + rect.height),
            qv_point(rect.x + rect.width, rect.y + rect.height)};
}

SPeriods FindPeriods(const SBrush& brush, const qv_point& start, const qv_point& end, double radius, qv_rect bounds,
                     const qv_matrix& matrix)
{
    SPeriods periods;
    if (brush.spread == SpreadMethod::Pad) return periods;
    bounds.Transform(matrix.GetInverse());
    const qv_point way(end.x - start.x, end.y - start.y);
    for (const qv_point& corner : GetCorners(bounds)) {
        const qv_point from(corner.x - start.x, corner.y - start.y);
        if (brush.kind == BrushKind::Linear)
            periods.Include((from.x * way.x + from.y * way.y) / (way.x * way.x + way.y * way.y));
        else if (const double room = radius - std::hypot(way.x, way.y); room > 0)
            // Circles grow at least so fast in every direction.
            periods.Include(std::hypot(from.x, from.y) / room);
    }
    return periods;
}

PDF::GradientStops MakeStops(const SBrush& brush)
{
    PDF::GradientStops stops;
    const auto add = [&](const Drawing::GradientStop& stop) {
        stops.push_back({stop.position, {stop.color.red, stop.color.green, stop.color.blue}, stop.color.alpha});
    };
    const std::vector<Drawing::GradientStop> given = MakeGradientStops(brush);
    for (std::size_t index = 0; index < given.size(); ++index) {
        add(given[index]);
        if (!brush.mixes_light || index + 1 == given.size()) continue;
        // PDF mixes the values of colours only: light needs more stops.
        constexpr int steps = 8;
        const Drawing::GradientStop &from = given[index], &to = given[index + 1];
        for (int step = 1; step < steps && from.position < to.position; ++step) {
            const float position = from.position + (to.position - from.position) * float(step) / steps;
            add({position, Drawing::MixStops(from, to, position, true)});
        }
    }
    return stops;
}

} // namespace

PDF::IObject* CPaintToPDF::MakeGradient(const SBrush& brush, const qv_matrix& to_surface, const qv_rect& bounds)
{
    const bool is_linear = brush.kind == BrushKind::Linear;
    const bool has_length = is_linear ? brush.start != brush.end : brush.radii.x > 0 && brush.radii.y > 0;
    if (!has_length || !(brush.matrix * to_surface).IsInvertible()) return nullptr;
    qv_matrix matrix = brush.matrix;
    qv_point start = brush.start, end = brush.end;
    if (!is_linear) {
        // A circle of the first radius, seen through a matrix that gives it the second one.
        const double squeeze = brush.radii.y / brush.radii.x;
        start.y = end.y + (start.y - end.y) / squeeze;
        matrix = qv_matrix::ScalingAt(end, 1, squeeze) * matrix;
    }
    PDF::GradientStops stops = MakeStops(brush);
    const SPeriods periods = FindPeriods(brush, start, end, brush.radii.x, bounds, matrix);
    if (brush.spread == SpreadMethod::Repeat) PDF::RepeatGradientStops(stops, periods.end - periods.first - 1);
    if (brush.spread == SpreadMethod::Reflect) PDF::ReflectGradientStops(stops, -periods.first, periods.end - 1);
    const auto get_place = [&](std::int32_t period) {
        return qv_point(start.x + (end.x - start.x) * period, start.y + (end.y - start.y) * period);
    };
    const qv_point first = get_place(periods.first), last = get_place(periods.end);
    std::vector<double> coords = {first.x, first.y, last.x, last.y};
    if (!is_linear) coords = {first.x, first.y, 0, last.x, last.y, brush.radii.x * periods.end};
    qv_rect area = bounds;
    area.Transform(to_surface);
    return PDF::MakeGradient(shared_.GetDocument().GetObjectStorage(), stops, is_linear ? 2 : 3, true, coords,
                             matrix * to_surface, area);
}

// Tiles

PDF::IStreamObject* CPaintToPDF::GetVisual(const SBrush& brush)
{
    const qv_rect& box = brush.viewbox;
    std::vector<const XML::Node*>& open = shared_.open_visuals;
    const XML::Node* node = brush.visual.node;
    if (open.size() == Limits::NestedVisuals || std::ranges::find(open, node) != open.end()) return nullptr;
    const auto [known, is_new] = shared_.visuals.try_emplace({node, {box.x, box.y, box.width, box.height}});
    if (!is_new) return known->second;
    struct SOpened {
        ~SOpened() { visuals.pop_back(); }
        std::vector<const XML::Node*>& visuals;
    };
    open.push_back(node);
    const SOpened opened{open};
    PDF::CFormDrawing form(shared_.GetDocument(), box);
    CContentToPDF(shared_, *form, scope_, brush.visual, brush.is_visual_element, box).Convert();
    return known->second = &form.Finish()->GetStream();
}

bool CPaintToPDF::DrawTile(CPDFGraphics& graphics, const SBrush& brush, double opacity)
{
    const bool is_image = brush.kind == BrushKind::Image;
    CResources& resources = scope_.GetResources();
    PDF::IStreamObject* object = is_image ? shared_.GetImage(resources, brush.image, brush.profile) : GetVisual(brush);
    if (!object) return false;
    qv_matrix place = brush.GetTilePlace();
    if (is_image) {
        const qv_size size = resources.FindImage(brush.image)->GetSize();
        place = qv_matrix(size.width, 0, 0, -size.height, 0, size.height) * place;
    } else if (opacity < 1) {
        PDF::MakeFormGroup(*object);
    }
    graphics.SetOpacity(float(opacity), -1);
    graphics.DrawXObject(*object, &place, nullptr, true);
    return true;
}

PDF::IObject* CPaintToPDF::MakeTiles(const SBrush& brush, const qv_matrix& to_surface)
{
    if (!(brush.matrix * to_surface).IsInvertible()) return nullptr;
    const qv_rect& tile = brush.viewport;
    const bool flips_x = brush.tile_mode == TileMode::FlipX || brush.tile_mode == TileMode::FlipXY;
    const bool flips_y = brush.tile_mode == TileMode::FlipY || brush.tile_mode == TileMode::FlipXY;
    const qv_rect box(tile.x, tile.y, tile.width * (flips_x ? 2 : 1), tile.height * (flips_y ? 2 : 1));
    PDF::CFormDrawing cell(shared_.GetDocument(), box);
    for (const bool is_mirrored_y : {false, true}) {
        for (const bool is_mirrored_x : {false, true}) {
            if ((is_mirrored_x && !flips_x) || (is_mirrored_y && !flips_y)) continue;
            cell->Transform(qv_matrix::ScalingAt({tile.x + tile.width, tile.y + tile.height}, is_mirrored_x ? -1 : 1,
                                                 is_mirrored_y ? -1 : 1));
            cell->Clip(tile);
            if (!DrawTile(*cell, brush, 1)) return nullptr;
            cell->RestoreState();
        }
    }
    cell.Finish();
    PDF::MakeTiles(cell.GetStream(), box.GetSize(), brush.tile_mode != TileMode::None, brush.matrix * to_surface);
    return &cell.GetStream();
}

void CPaintToPDF::Fill(CPDFGraphics& graphics, const SBrush& brush, const Drawing::Geometry& area, double opacity)
{
    const bool is_tile = brush.kind == BrushKind::Image || brush.kind == BrushKind::Visual;
    if (is_tile && !brush.matrix.IsInvertible()) return;
    // Most pictures are shown once: they need no pattern then.
    if (is_tile &&
        (brush.tile_mode == TileMode::None || brush.viewport.ContainsRect(area.GetBounds(brush.matrix.GetInverse())))) {
        qv_rect rect, shown = brush.viewport;
        shown.Transform(brush.matrix);
        graphics.EndText();
        graphics.SaveState();
        if (!area.IsRectangle({}, rect) || !rect.ContainsRect(shown))
            WriteGeometry(graphics, area, PathEnd::ClipAndDiscard);
        graphics.ConcatTransform(brush.matrix);
        graphics.Clip(brush.viewport);
        DrawTile(graphics, brush, opacity * brush.opacity);
        graphics.RestoreState();
        return;
    }
    const double alpha = opacity * SetBrush(graphics, brush, false, area.GetBounds());
    if (alpha <= 0) return;
    graphics.SetOpacity(float(alpha), -1);
    WriteGeometry(graphics, area, PathEnd::Fill);
}

PDF::IDictionary& CPaintToPDF::MakeMask(const SBrush& brush, const qv_rect& bounds, const qv_matrix& matrix)
{
    qv_rect box = bounds;
    box.Transform(matrix);
    PDF::CFormDrawing form(shared_.GetDocument(), box);
    form->Transform(matrix);
    Fill(*form, brush, *Drawing::Geometry::CreateRectangle(bounds), 1);
    form->RestoreState();
    return PDF::MakeMaskOfForm(*form.Finish());
}

} // namespace QV::XPS
