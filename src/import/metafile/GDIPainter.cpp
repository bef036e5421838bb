#include "import/metafile/GDIPainter.h"

#include "import/metafile/Dib.h"
#include "pdf/content/xoforms/FormPatterns.h"
#include "pdf/core/document/MetafileFlags.h"

namespace QV::GDI {

using Graphics::PathEnd;

/// Of the style of a pen.
static constexpr std::uint32_t CapBits = 0xF00, FlatCap = 0x200;

bool CGDIPainter::Begin(const qv_matrix& matrix)
{
    if (!canvas_.Begin(GetClip(), context_.GetState().meta_region, matrix)) return false;
    canvas_.SetOpaque();
    return true;
}

/// The same one for all drawings in a row, since the canvas writes each clip anew.
const Metafile::CArea& CGDIPainter::GetClip()
{
    const Metafile::CArea& clip = context_.GetState().clip;
    if (frame_.IsEverything()) return clip;
    if (framed_clip_.IsEverything() || !(framed_ == clip)) {
        framed_ = clip;
        framed_clip_ =
            Metafile::CArea::Combine(clip, frame_, Metafile::CArea::Mode::Intersect, canvas_.GetPoints(), 0.1);
    }
    return framed_clip_;
}

void CGDIPainter::Paint(const Drawing::Geometry& shape, Parts parts)
{
    const CDeviceContext::SState& state = context_.GetState();
    if (captured_) {
        if (parts != Parts::Line) *captured_ = shape.Transformed(context_.GetLogicalToDevice());
        return;
    }
    const CPen& pen = state.pen;
    bool strokes = parts != Parts::Area && !pen.IsNull();
    const bool is_cosmetic = strokes && pen.IsCosmetic();
    const qv_matrix matrix = GetLogicalToPdf();
    // Such lines are as wide as a pixel under any units, so the shape is drawn in the form's own.
    if (!Begin(matrix) || (is_cosmetic && !canvas_.SetMatrix({}))) return;
    const bool fills = parts != Parts::Line && SetBrush(state.brush);
    strokes = strokes && SetBrush(pen.brush, true);
    if (!fills && !strokes) return;
    if (strokes) SetPen(pen);
    canvas_.AddPath(*shape.WithRule(state.is_even_odd ? Drawing::FillRule::EvenOdd : Drawing::FillRule::NonZero),
                    is_cosmetic ? matrix : qv_matrix());
    canvas_->EndPath(!strokes ? PathEnd::Fill : fills ? PathEnd::FillAndStroke : PathEnd::Stroke);
}

void CGDIPainter::FillArea(const Drawing::Geometry& shape, const CBrush& brush)
{
    if (captured_) {
        *captured_ = shape.Transformed(context_.GetLogicalToDevice());
        return;
    }
    if (!Begin() || !SetBrush(brush)) return;
    canvas_.AddPath(shape);
    canvas_->EndPath(PathEnd::Fill);
}

Drawing::GeometryPtr CGDIPainter::Capture(const std::function<void()>& paint)
{
    Drawing::GeometryPtr shape;
    captured_ = &shape;
    paint();
    captured_ = nullptr;
    return shape;
}

// Pens

std::shared_ptr<const std::vector<float>> CGDIPainter::GetDashes(const CPen& pen) const
{
    static const std::vector<float> usual[] = {{}, {12, 4}, {2, 2}, {6, 4, 2, 4}, {6, 2, 2, 2, 2, 2},
                                               {}, {},      {},     {1, 1}};
    const std::uint32_t style = pen.style & 0xF;
    std::vector<float> dashes = style < std::size(usual) ? usual[style] : std::vector<float>();
    if (style == CPen::UserStyle && pen.dashes) dashes.assign(pen.dashes->begin(), pen.dashes->end());
    // Nothing but zeros is no dash.
    if (std::ranges::all_of(dashes, [](float dash) { return dash == 0; })) return nullptr;
    double scale = 1, room_for_caps = 0;
    if (pen.IsCosmetic()) {
        scale = GetPixel();
    } else if (flags_ & PDF::MetafileFlag::ScaledDashes) {
        const qv_point scales = GetLogicalToPdf().GetScaleFactors();
        scale = 2 / (scales.x + scales.y);
    } else if (style != CPen::UserStyle) {
        // In fine units, and in wide lines, they would run together.
        const qv_point scales = context_.GetLogicalToDevice().GetScaleFactors();
        scale = std::max({1., 2 / (scales.x + scales.y), pen.width / 4.});
        if ((pen.style & CapBits) != FlatCap) room_for_caps = pen.width;
    }
    for (std::size_t index = 0; index < dashes.size(); ++index)
        dashes[index] = float(dashes[index] * scale + (index % 2 ? room_for_caps : 0));
    return std::make_shared<const std::vector<float>>(std::move(dashes));
}

void CGDIPainter::SetPen(const CPen& pen)
{
    constexpr std::uint32_t square_cap = 0x100, bevel_join = 0x1000, miter_join = 0x2000;
    if (pen.dashes) canvas_.GetPoints().Take(pen.dashes->size());
    PDF::Content::StrokeState stroke;
    stroke.width = !pen.IsCosmetic() ? pen.width : flags_ & PDF::MetafileFlag::ThinLines ? 0 : GetPixel();
    stroke.dashes = GetDashes(pen);
    const std::uint32_t cap = pen.style & CapBits, join = pen.style & 0xF000;
    stroke.cap = cap == square_cap ? 2 : cap == FlatCap ? 0 : 1;
    stroke.join = join == bevel_join ? 2 : join == miter_join ? 0 : 1;
    stroke.miter_limit = context_.GetState().miter_limit;
    canvas_->SetPen(stroke);
}

// Brushes

void CGDIPainter::SetColor(ColorRef color, bool stroking)
{
    canvas_->SetColor(ToColorValue(context_.FindColor(color)), stroking);
}

bool CGDIPainter::SetBrush(const CBrush& brush, bool stroking)
{
    const CDeviceContext::SState& state = context_.GetState();
    if (brush.style == CBrush::Solid) {
        SetColor(brush.color, stroking);
        return true;
    }
    constexpr std::uint32_t first_color = 6, behind_last = 12;
    if (brush.style == CBrush::Hatched && brush.hatch >= first_color) {
        // These are no hatches, but colours in three pairs.
        if (brush.hatch >= behind_last) return false;
        const ColorRef colors[] = {brush.color, state.text_color, state.background};
        SetColor(colors[(brush.hatch - first_color) / 2], stroking);
        return true;
    }
    PDF::IObject* pattern = FindPattern(brush);
    if (pattern) canvas_->SetPattern(*pattern, stroking);
    return pattern;
}

PDF::IObject* CGDIPainter::FindPattern(const CBrush& brush)
{
    const bool is_hatch = brush.style == CBrush::Hatched;
    if (!is_hatch && (brush.style != CBrush::Pattern || !brush.pattern)) return nullptr;
    const CDeviceContext::SState& state = context_.GetState();
    const bool has_colors = is_hatch || brush.is_monochrome;
    // Patterns cover the ground wherever they lie, hatches only if texts do, too.
    const bool is_opaque = brush.is_monochrome || (is_hatch && state.is_opaque);
    const PatternKey key{brush.pattern.Get(),
                         is_hatch ? brush.hatch : brush.is_monochrome,
                         has_colors ? context_.FindColor(is_hatch ? brush.color : state.text_color) : 0,
                         is_opaque ? context_.FindColor(state.background) : 0,
                         is_opaque,
                         state.brush_origin.x,
                         state.brush_origin.y};
    const auto [known, is_new] = patterns_.try_emplace(key);
    if (is_new)
        known->second = {is_hatch ? MakeHatch(brush.hatch, brush.color) : MakeBitmapPattern(brush), brush.pattern};
    return known->second.first;
}

PDF::IObject* CGDIPainter::MakeHatch(std::uint32_t hatch, ColorRef color)
{
    enum : std::uint32_t { Horizontal, Vertical, Forward, Backward, Cross, DiagonalCross };
    constexpr double size = 48, step = 6;
    const CDeviceContext::SState& state = context_.GetState();
    PDF::CFormDrawing cell(canvas_.GetDocument(), {0, 0, size, size});
    if (state.is_opaque) {
        cell->SetColor(ToColorValue(context_.FindColor(state.background)), false);
        cell->BeginPath(true);
        cell->AddRectangle({0, 0, size, size});
        cell->EndPath(PathEnd::Fill);
    }
    cell->SetColor(ToColorValue(context_.FindColor(color)), true);
    cell->SetLineCap(2);
    cell->SetLineWidth(1);
    const auto draw = [&](const qv_point& from, const qv_point& to) {
        cell->MoveTo(from);
        cell->LineTo({&to, 1});
    };
    for (double at = 0; at <= size; at += step) {
        if (hatch == Horizontal || hatch == Cross) draw({0, at}, {size, at});
        if (hatch == Vertical || hatch == Cross) draw({at, 0}, {at, size});
    }
    for (double at = -size; at < 2 * size; at += step) {
        if (hatch == Forward || hatch == DiagonalCross) draw({at, 0}, {at + size, size});
        if (hatch == Backward || hatch == DiagonalCross) draw({at, size}, {at + size, 0});
    }
    cell->EndPath(PathEnd::Stroke);
    cell.Finish();
    const qv_point& origin = state.brush_origin;
    const double top = canvas_.GetDeviceMatrix().f;
    PDF::MakeTiles(cell.GetStream(), {size, size}, true, {1, 0, 0, -1, origin.x, top - origin.y});
    return &cell.GetStream();
}

PDF::IObject* CGDIPainter::MakeBitmapPattern(const CBrush& brush)
{
    const CDeviceContext::SState& state = context_.GetState();
    Graphics::IBitmapDataEx& picture = *brush.pattern;
    const qv_rect box(0, 0, picture.GetWidth(), picture.GetHeight());
    PDF::CFormDrawing cell(canvas_.GetDocument(), box);
    const bool is_stencil = brush.is_monochrome && picture.GetPixelFormat() == Graphics::PixelIndexed1;
    if (is_stencil) {
        cell->SetColor(ToColorValue(context_.FindColor(state.background)), false);
        cell->BeginPath(true);
        cell->AddRectangle(box);
        cell->EndPath(PathEnd::Fill);
        cell->SetColor(ToColorValue(context_.FindColor(state.text_color)), false);
    }
    constexpr std::uint64_t inline_pixels = 1024;
    cell->Transform({box.width, 0, 0, -box.height, 0, box.height});
    cell->DrawImage(is_stencil ? *MakeStencil(picture, 0) : picture, nullptr, is_stencil, inline_pixels);
    cell->RestoreState();
    cell.Finish();
    const qv_point& origin = state.brush_origin;
    PDF::MakeTiles(cell.GetStream(), box.GetSize(), true,
                   qv_matrix::Translation(origin.x, origin.y) * canvas_.GetDeviceMatrix());
    return &cell.GetStream();
}

} // namespace QV::GDI
