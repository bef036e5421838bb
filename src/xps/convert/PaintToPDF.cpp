#include "xps/convert/PaintToPDF.h"

#include "graphics/shapes/PathHelper.h"
#include "pdf/content/xoforms/FormDrawing.h"
#include "pdf/content/xoforms/FormPatterns.h"
#include "xps/Limits.h"
#include "xps/convert/ContentToPDF.h"
#include "xps/convert/MarkupValues.h"

namespace QV::XPS {

using Graphics::PathEnd;
using PDF::Content::CPDFGraphics;

void WriteGeometry(CPDFGraphics& graphics, const Drawing::Geometry& geometry, PathEnd end, const qv_matrix& matrix)
{
    graphics.EndText();
    graphics.BeginPath(geometry.GetFillRule() == Drawing::FillRule::EvenOdd);
    Graphics::ReplayGeometry(geometry, matrix, graphics, end == PathEnd::Stroke);
    // A clip without a path would cut nothing.
    if (end == PathEnd::ClipAndDiscard && !std::ranges::count(geometry.GetPath().verbs, Drawing::Verb::MoveTo))
        graphics.AddRectangle({});
    graphics.EndPath(end);
}

void CPaintToPDF::SetPen(CPDFGraphics& graphics, const SPen& pen)
{
    graphics.SetPen(MakeStroke(pen));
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

PDF::IObject* CPaintToPDF::MakeGradient(const SBrush& brush, const qv_matrix& to_surface, const qv_rect& bounds)
{
    const std::optional<SPlacedGradient> placed = PlaceGradient(brush, bounds);
    if (!placed || !(placed->matrix * to_surface).IsInvertible()) return nullptr;
    qv_rect area = bounds;
    area.Transform(to_surface);
    return PDF::MakeGradient(shared_.GetDocument().GetObjectStorage(), placed->stops, placed->is_radial ? 3 : 2, true,
                             placed->GetCoords(), placed->matrix * to_surface, area);
}

// Tiles

PDF::IStreamObject* CPaintToPDF::GetVisual(const SBrush& brush)
{
    return shared_.visuals.Get(scope_.GetResources(), brush, [&] {
        PDF::CFormDrawing form(shared_.GetDocument(), brush.viewbox);
        CContentToPDF(shared_, *form, scope_, brush.visual, brush.is_visual_element, brush.viewbox).Convert();
        return &form.Finish()->GetStream();
    });
}

bool CPaintToPDF::DrawTile(CPDFGraphics& graphics, const SBrush& brush, double opacity, bool is_masked)
{
    const bool is_image = brush.kind == BrushKind::Image;
    CResources& resources = scope_.GetResources();
    PDF::IStreamObject* object = is_image ? shared_.GetImage(resources, brush.image, brush.profile) : GetVisual(brush);
    if (!object) return false;
    qv_matrix place = brush.GetTilePlace();
    if (is_image) {
        const qv_size size = resources.FindImage(brush.image)->GetSize();
        place = qv_matrix(size.width, 0, 0, -size.height, 0, size.height) * place;
    } else if (opacity < 1 || is_masked) {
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

void CPaintToPDF::Fill(CPDFGraphics& graphics, const SBrush& brush, const Drawing::Geometry& area, double opacity,
                       bool is_masked)
{
    const bool is_tile = brush.kind == BrushKind::Image || brush.kind == BrushKind::Visual;
    if (is_tile && !brush.matrix.IsInvertible()) return;
    // Most pictures are shown once: they need no pattern then, unless their own mask would replace that of the element.
    if (is_tile && !(is_masked && brush.kind == BrushKind::Image) &&
        (brush.tile_mode == TileMode::None || brush.viewport.ContainsRect(area.GetBounds(brush.matrix.GetInverse())))) {
        qv_rect rect, shown = brush.viewport;
        shown.Transform(brush.matrix);
        graphics.EndText();
        graphics.SaveState();
        if (!area.IsRectangle({}, rect) || !rect.ContainsRect(shown))
            WriteGeometry(graphics, area, PathEnd::ClipAndDiscard);
        graphics.ConcatTransform(brush.matrix);
        graphics.Clip(brush.viewport);
        DrawTile(graphics, brush, opacity * brush.opacity, is_masked);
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
