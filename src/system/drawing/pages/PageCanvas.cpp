#include "system/drawing/pages/PageCanvas.h"

#include "base/Numbers.h"
#include "system/drawing/Shapes.h"
#include "system/drawing/pages/PagePattern.h"

namespace QV::Drawing {

static cairo_operator_t ToOperator(BlendMode mode)
{
    switch (mode) {
    case BlendMode::Normal: return CAIRO_OPERATOR_OVER;
    case BlendMode::Multiply: return CAIRO_OPERATOR_MULTIPLY;
    case BlendMode::Screen: return CAIRO_OPERATOR_SCREEN;
    case BlendMode::Darken: return CAIRO_OPERATOR_DARKEN;
    case BlendMode::Lighten: return CAIRO_OPERATOR_LIGHTEN;
    case BlendMode::ColorBurn: return CAIRO_OPERATOR_COLOR_BURN;
    case BlendMode::ColorDodge: return CAIRO_OPERATOR_COLOR_DODGE;
    case BlendMode::Overlay: return CAIRO_OPERATOR_OVERLAY;
    case BlendMode::SoftLight: return CAIRO_OPERATOR_SOFT_LIGHT;
    case BlendMode::HardLight: return CAIRO_OPERATOR_HARD_LIGHT;
    case BlendMode::Difference: return CAIRO_OPERATOR_DIFFERENCE;
    case BlendMode::Exclusion: return CAIRO_OPERATOR_EXCLUSION;
    case BlendMode::Hue: return CAIRO_OPERATOR_HSL_HUE;
    case BlendMode::Saturation: return CAIRO_OPERATOR_HSL_SATURATION;
    case BlendMode::Color: return CAIRO_OPERATOR_HSL_COLOR;
    case BlendMode::Luminosity: return CAIRO_OPERATOR_HSL_LUMINOSITY;
    }
    return CAIRO_OPERATOR_OVER;
}

PageCanvas::PageCanvas(const OS::SPagesModule& cairo, cairo_surface_t* surface, const qv_size& page)
    : cairo_(cairo),
      context_(cairo.create(surface)),
      page_(page)
{}

PageCanvas::PageCanvas(PageCanvas& other)
    : PageCanvas(other.cairo_, other.cairo_.get_group_target(other.context_), other.page_)
{
    joined_ = other.joined_;
}

PageCanvas::~PageCanvas()
{
    PaintJoined();
    cairo_.destroy(context_);
}

bool PageCanvas::IsGood()
{
    PaintJoined();
    return cairo_.status(context_) == CAIRO_STATUS_SUCCESS;
}

// Matrices and paths

cairo_matrix_t PageCanvas::ToCairo(const qv_matrix& matrix)
{
    return {matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f};
}

bool PageCanvas::IsUsable(const qv_matrix& matrix)
{
    return matrix.IsInvertible() && std::isfinite(matrix.GetDeterminant()) && std::isfinite(matrix.e) &&
           std::isfinite(matrix.f);
}

bool PageCanvas::SetMatrix(const qv_matrix& matrix)
{
    if (!IsUsable(matrix)) return false;
    const cairo_matrix_t converted = ToCairo(matrix);
    cairo_.set_matrix(context_, &converted);
    return true;
}

void PageCanvas::AddPath(const OS::SPagesModule& cairo, cairo_t* context, const Geometry& geometry, bool with_hollow)
{
    const qv_matrix& matrix = geometry.GetMatrix();
    const qv_pointf* next = geometry.GetPath().points.data();
    bool is_hidden = false;
    const auto take = [&] {
        const qv_point point(next->x, next->y);
        ++next;
        return point.Transformed(matrix);
    };
    for (const Verb verb : geometry.GetPath().verbs) {
        if (verb == Verb::MoveTo || verb == Verb::MoveToHollow) is_hidden = verb == Verb::MoveToHollow && !with_hollow;
        if (is_hidden) {
            next += verb == Verb::CubicTo ? 3 : verb == Verb::Close ? 0 : 1;
            continue;
        }
        switch (verb) {
        case Verb::MoveTo:
        case Verb::MoveToHollow: {
            const qv_point point = take();
            cairo.move_to(context, point.x, point.y);
            break;
        }
        case Verb::LineTo: {
            const qv_point point = take();
            cairo.line_to(context, point.x, point.y);
            break;
        }
        case Verb::CubicTo: {
            const qv_point p1 = take(), p2 = take(), p3 = take();
            cairo.curve_to(context, p1.x, p1.y, p2.x, p2.y, p3.x, p3.y);
            break;
        }
        case Verb::Close: cairo.close_path(context); break;
        }
    }
    cairo.set_fill_rule(context, geometry.GetFillRule() == FillRule::EvenOdd ? CAIRO_FILL_RULE_EVEN_ODD
                                                                             : CAIRO_FILL_RULE_WINDING);
}

bool PageCanvas::IsFar(const Geometry& geometry, const qv_matrix& matrix) const
{
    constexpr double farthest = 1e6;
    const qv_rect bounds = geometry.GetBounds(matrix);
    return std::max({-bounds.x, -bounds.y, bounds.GetMaxX(), bounds.GetMaxY()}) > farthest;
}

void PageCanvas::SetPath(const Geometry& geometry, const qv_matrix& matrix, bool with_hollow)
{
    PaintJoined();
    cairo_.new_path(context_);
    if (with_hollow || !IsFar(geometry, matrix)) {
        SetMatrix(matrix);
        return AddPath(cairo_, context_, geometry, with_hollow);
    }
    // Wide enough for edges along the page to stay out of sight.
    const GeometryPtr page = Geometry::CreateRectangle({-10, -10, page_.width + 20, page_.height + 20});
    SetMatrix({});
    const GeometryPtr shape = geometry.Transformed(matrix);
    const qv_rect bounds = shape->GetBounds();
    qv_rect shown = bounds;
    shown.Intersect(page->GetBounds());
    // The larger a curve is, the more pieces it would have.
    const double tolerance = ScreenTolerance * std::max(1.0, std::max(bounds.width, bounds.height) / 1e6);
    if (!shown.IsEmpty()) AddPath(cairo_, context_, *Combine(*shape, *page, CombineMode::Intersection, tolerance));
    SetMatrix(matrix);
}

bool PageCanvas::SetPen(double width, const StrokeStyle& style)
{
    PaintJoined();
    if (style.start_cap != style.end_cap || style.start_cap == Cap::Triangle) return false;
    if (!style.dashes.empty() && style.dash_cap != style.start_cap) return false;
    static constexpr cairo_line_cap_t caps[] = {CAIRO_LINE_CAP_BUTT, CAIRO_LINE_CAP_SQUARE, CAIRO_LINE_CAP_ROUND};
    static constexpr cairo_line_join_t joins[] = {CAIRO_LINE_JOIN_MITER, CAIRO_LINE_JOIN_BEVEL, CAIRO_LINE_JOIN_ROUND};
    std::vector<double> dashes;
    double sum = 0;
    for (const double dash : style.dashes) {
        if (!(dash >= 0) || !std::isfinite(dash)) return false;
        // Without any length a dash would vanish together with its caps.
        constexpr double shortest = 0.001;
        const bool has_dot = dashes.size() % 2 == 0 && style.dash_cap != Cap::Flat;
        dashes.push_back((has_dot ? std::max(dash, shortest) : dash) * width);
        sum += dash;
    }
    if (!(sum > 0)) dashes.clear();
    cairo_.set_line_width(context_, width);
    cairo_.set_line_cap(context_, caps[std::size_t(style.start_cap)]);
    cairo_.set_line_join(context_, joins[std::size_t(style.join)]);
    cairo_.set_miter_limit(context_, style.GetMiterLimit());
    cairo_.set_dash(context_, dashes.data(), int(dashes.size()),
                    std::isfinite(style.dash_offset) ? style.dash_offset * width : 0);
    return true;
}

// Drawing

/// Shows another mode that changes nothing, so that this one is set again under the next clip.
void PageCanvas::EndBlending(BlendMode mode, const qv_rect& area)
{
    if (mode == BlendMode::Normal) return;
    SetMatrix({});
    cairo_.set_operator(context_, mode == BlendMode::Screen ? CAIRO_OPERATOR_MULTIPLY : CAIRO_OPERATOR_SCREEN);
    cairo_pattern_t* clear = cairo_.pattern_create_rgba(0, 0, 0, 0);
    cairo_.set_source(context_, clear);
    cairo_.pattern_destroy(clear);
    cairo_.new_path(context_);
    AddPath(cairo_, context_, *Geometry::CreateRectangle(area));
    cairo_.fill(context_);
}

void PageCanvas::Fill(const PagePattern& colors, const PagePattern* alpha, BlendMode mode, const qv_rect& area)
{
    cairo_.set_operator(context_, ToOperator(mode));
    cairo_.set_source(context_, colors.Get());
    if (alpha) {
        cairo_.save(context_);
        cairo_.clip(context_);
        cairo_.mask(context_, alpha->Get());
        cairo_.restore(context_);
    } else {
        cairo_.fill(context_);
    }
    EndBlending(mode, area);
}

void PageCanvas::Stroke(const PagePattern& colors, BlendMode mode, const qv_rect& area)
{
    cairo_.set_operator(context_, ToOperator(mode));
    cairo_.set_source(context_, colors.Get());
    cairo_.stroke(context_);
    EndBlending(mode, area);
}

// Joined objects

static bool IsSamePen(const StrokeStyle& a, const StrokeStyle& b)
{
    return a.start_cap == b.start_cap && a.end_cap == b.end_cap && a.dash_cap == b.dash_cap && a.join == b.join &&
           a.GetMiterLimit() == b.GetMiterLimit() && a.dashes == b.dashes && a.dash_offset == b.dash_offset;
}

/// False when another area lies there.
bool PageCanvas::TakeCells(const qv_rect& bounds)
{
    constexpr int side = 64;
    const auto get_cell = [](double place, double length) {
        return ClampTo<std::int32_t>(std::clamp(place / length * side, 0.0, side - 1.0));
    };
    const int left = get_cell(bounds.x, page_.width), right = get_cell(bounds.GetMaxX(), page_.width),
              top = get_cell(bounds.y, page_.height), bottom = get_cell(bounds.GetMaxY(), page_.height);
    // Large areas are few.
    if ((right - left + 1) * (bottom - top + 1) > side) return false;
    for (const bool is_taking : {false, true})
        for (int y = top; y <= bottom; ++y)
            for (int x = left; x <= right; ++x) {
                if (!is_taking && joined_->cells[std::size_t(y * side + x)]) return false;
                if (is_taking) joined_->cells.set(std::size_t(y * side + x));
            }
    return true;
}

bool PageCanvas::Join(const Geometry& geometry, const qv_matrix& matrix, const PlainPaint& paint)
{
    // Viewers have to hold a path as a whole.
    constexpr std::size_t most_points = 4096, few_objects = 10'000;
    Joined& joined = *joined_;
    const std::size_t points = geometry.GetPath().points.size();
    if (joined.canvas != this || joined.objects < few_objects || !(joined.color == paint.color) ||
        joined.points + points > most_points)
        return false;
    if (bool(joined.style) != bool(paint.style) || IsFar(geometry, matrix)) return false;
    if (paint.style) {
        const qv_matrix& own = joined.matrix;
        const bool is_same = own.a == matrix.a && own.b == matrix.b && own.c == matrix.c && own.d == matrix.d;
        if (!is_same || joined.width != paint.width || !IsSamePen(*joined.style, *paint.style)) return false;
    } else if (joined.rule != geometry.GetFillRule() || !TakeCells(geometry.GetBounds(matrix))) {
        return false;
    }
    joined.points += points;
    SetMatrix(matrix);
    AddPath(cairo_, context_, geometry, paint.style);
    return true;
}

void PageCanvas::Begin(const Geometry& geometry, const qv_matrix& matrix, const PlainPaint& paint,
                       const PagePattern& colors)
{
    SetPath(geometry, matrix, paint.style);
    cairo_.set_operator(context_, CAIRO_OPERATOR_OVER);
    cairo_.set_source(context_, colors.Get());
    *joined_ = {.canvas = this,
                .color = paint.color,
                .width = paint.width,
                .rule = geometry.GetFillRule(),
                .matrix = matrix,
                .points = geometry.GetPath().points.size(),
                .objects = joined_->objects + 1};
    if (paint.style) joined_->style = *paint.style;
    // Nothing joins one that leaves no cells.
    if (!paint.style && (IsFar(geometry, matrix) || !TakeCells(geometry.GetBounds(matrix)))) joined_->cells.set();
}

void PageCanvas::PaintJoined()
{
    PageCanvas* canvas = std::exchange(joined_->canvas, nullptr);
    if (!canvas) return;
    // The pen counts as the matrix has it.
    canvas->SetMatrix(joined_->matrix);
    if (joined_->style)
        cairo_.stroke(canvas->context_);
    else
        cairo_.fill(canvas->context_);
}

void PageCanvas::String::Add(std::uint32_t glyph, const qv_point& place, std::string_view said)
{
    letters.push_back({glyph, place.x, place.y});
    shares.push_back({int(said.size()), 1});
    text += said;
}

void PageCanvas::String::Clear()
{
    font = nullptr;
    letters.clear();
    text.clear();
    shares.clear();
}

void PageCanvas::ShowText(const String& string, const PagePattern& colors, BlendMode mode, const qv_rect& area)
{
    PaintJoined();
    cairo_.set_operator(context_, ToOperator(mode));
    cairo_.set_source(context_, colors.Get());
    if (!SetMatrix(string.matrix)) return;
    const cairo_matrix_t em{1, 0, 0, 1, 0, 0};
    cairo_.set_font_face(context_, string.font);
    cairo_.set_font_matrix(context_, &em);
    const int count = int(string.letters.size());
    if (string.text.empty())
        cairo_.show_glyphs(context_, string.letters.data(), count);
    else
        cairo_.show_text_glyphs(context_, string.text.data(), int(string.text.size()), string.letters.data(), count,
                                string.shares.data(), count, {});
    EndBlending(mode, area);
}

// Clips and groups

void PageCanvas::PushClip()
{
    // The path is no part of what is saved.
    cairo_.save(context_);
    cairo_.clip(context_);
}

void PageCanvas::PopClip()
{
    PaintJoined();
    cairo_.restore(context_);
}

void PageCanvas::PushGroup()
{
    PaintJoined();
    SetMatrix({});
    cairo_.push_group(context_);
}

cairo_pattern_t* PageCanvas::PopGroup()
{
    PaintJoined();
    return cairo_.pop_group(context_);
}

void PageCanvas::DrawGroup(cairo_pattern_t* group, float opacity, BlendMode mode, const qv_rect& area)
{
    PaintJoined();
    SetMatrix({});
    cairo_.set_operator(context_, ToOperator(mode));
    cairo_.set_source(context_, group);
    cairo_.paint_with_alpha(context_, std::clamp(opacity, 0.0f, 1.0f));
    EndBlending(mode, area);
}

void PageCanvas::DrawGroup(cairo_pattern_t* group, const PagePattern& alpha, const qv_matrix& matrix, BlendMode mode,
                           const qv_rect& area)
{
    PaintJoined();
    SetMatrix({});
    cairo_.set_operator(context_, ToOperator(mode));
    cairo_.set_source(context_, group);
    if (SetMatrix(matrix)) cairo_.mask(context_, alpha.Get());
    EndBlending(mode, area);
}

} // namespace QV::Drawing
