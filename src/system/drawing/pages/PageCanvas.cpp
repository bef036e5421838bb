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
      joining_context_(cairo.create(surface)),
      page_(page)
{}

PageCanvas::PageCanvas(PageCanvas& other)
    : PageCanvas(other.cairo_, other.cairo_.get_group_target(other.joining_context_), other.page_)
{
    joined_ = other.joined_;
}

PageCanvas::~PageCanvas()
{
    cairo_.destroy(GetContext());
}

bool PageCanvas::IsGood()
{
    return cairo_.status(GetContext()) == CAIRO_STATUS_SUCCESS;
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
    cairo_.set_matrix(GetContext(), &converted);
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
    return IsFar(geometry.GetBounds(matrix));
}

bool PageCanvas::IsFar(const qv_rect& bounds)
{
    constexpr double farthest = 1e6;
    return std::max({-bounds.x, -bounds.y, bounds.GetMaxX(), bounds.GetMaxY()}) > farthest;
}

void PageCanvas::SetPath(const Geometry& geometry, const qv_matrix& matrix, bool with_hollow)
{
    cairo_.new_path(GetContext());
    if (with_hollow || !IsFar(geometry, matrix)) {
        SetMatrix(matrix);
        return AddPath(cairo_, GetContext(), geometry, with_hollow);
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
    if (!shown.IsEmpty()) AddPath(cairo_, GetContext(), *Combine(*shape, *page, CombineMode::Intersection, tolerance));
    SetMatrix(matrix);
}

bool PageCanvas::SetPen(double width, const StrokeStyle& style)
{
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
    cairo_.set_line_width(GetContext(), width);
    cairo_.set_line_cap(GetContext(), caps[std::size_t(style.start_cap)]);
    cairo_.set_line_join(GetContext(), joins[std::size_t(style.join)]);
    cairo_.set_miter_limit(GetContext(), style.GetMiterLimit());
    cairo_.set_dash(GetContext(), dashes.data(), int(dashes.size()),
                    std::isfinite(style.dash_offset) ? style.dash_offset * width : 0);
    return true;
}

// Drawing

/// Shows another mode that changes nothing, so that this one is set again under the next clip.
void PageCanvas::EndBlending(BlendMode mode, const qv_rect& area)
{
    if (mode == BlendMode::Normal) return;
    SetMatrix({});
    cairo_.set_operator(GetContext(), mode == BlendMode::Screen ? CAIRO_OPERATOR_MULTIPLY : CAIRO_OPERATOR_SCREEN);
    cairo_pattern_t* clear = cairo_.pattern_create_rgba(0, 0, 0, 0);
    cairo_.set_source(GetContext(), clear);
    cairo_.pattern_destroy(clear);
    cairo_.new_path(GetContext());
    AddPath(cairo_, GetContext(), *Geometry::CreateRectangle(area));
    cairo_.fill(GetContext());
}

void PageCanvas::Fill(const PagePattern& colors, const PagePattern* alpha, BlendMode mode, const qv_rect& area)
{
    cairo_.set_operator(GetContext(), ToOperator(mode));
    cairo_.set_source(GetContext(), colors.Get());
    if (alpha) {
        cairo_.save(GetContext());
        cairo_.clip(GetContext());
        cairo_.mask(GetContext(), alpha->Get());
        cairo_.restore(GetContext());
    } else {
        cairo_.fill(GetContext());
    }
    EndBlending(mode, area);
}

void PageCanvas::Stroke(const PagePattern& colors, BlendMode mode, const qv_rect& area)
{
    cairo_.set_operator(GetContext(), ToOperator(mode));
    cairo_.set_source(GetContext(), colors.Get());
    cairo_.stroke(GetContext());
    EndBlending(mode, area);
}

// Joined objects

/// Viewers have to hold a path as a whole.
constexpr std::size_t MostJoinedPoints = 4096;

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
    constexpr std::size_t few_objects = 10'000;
    Joined& joined = *joined_;
    if (joined.canvas != this || !(joined.color == paint.color)) return false;
    if (qv_rect rectangle; !paint.style && geometry.IsRectangle(matrix, rectangle)) return JoinRectangle(rectangle);
    const std::size_t points = geometry.GetPath().points.size();
    if (joined.objects < few_objects || joined.points + points > MostJoinedPoints) return false;
    if (bool(joined.style) != bool(paint.style) || joined.rectangle || IsFar(geometry, matrix)) return false;
    if (paint.style) {
        const qv_matrix& own = joined.matrix;
        const bool is_same = own.a == matrix.a && own.b == matrix.b && own.c == matrix.c && own.d == matrix.d;
        if (!is_same || joined.width != paint.width || !IsSamePen(*joined.style, *paint.style)) return false;
    } else if (joined.rule != geometry.GetFillRule() || !TakeCells(geometry.GetBounds(matrix))) {
        return false;
    }
    joined.points += points;
    const cairo_matrix_t converted = ToCairo(matrix);
    cairo_.set_matrix(joining_context_, &converted);
    AddPath(cairo_, joining_context_, geometry, paint.style);
    return true;
}

/// Viewers fit rectangles into whole pixels, as long as each is an object of its own: thin lines of tables and tiles
/// side by side need that on screens. Printers have pixels enough, except for the finest.
bool PageCanvas::JoinRectangle(const qv_rect& rectangle)
{
    constexpr std::size_t few_objects = 500'000, few_piled = 10'000;
    constexpr double finest = 0.2;
    Joined& joined = *joined_;
    if (!joined.rectangle || IsFar(rectangle)) return false;
    const qv_rect& last = *joined.rectangle;
    const double width = std::min(last.GetMaxX(), rectangle.GetMaxX()) - std::max(last.x, rectangle.x),
                 height = std::min(last.GetMaxY(), rectangle.GetMaxY()) - std::max(last.y, rectangle.y);
    if (width >= rectangle.width && height >= rectangle.height) return true;
    // Of a pile there isn't much to see but its outline.
    const bool is_piled = width > 0.75 * rectangle.width && height > 0.75 * rectangle.height;
    if (joined.objects < (is_piled ? few_piled : few_objects) || joined.points + 4 > MostJoinedPoints) return false;
    if (!(std::min({last.width, last.height, rectangle.width, rectangle.height}) >= finest)) return false;
    joined.points += 4;
    joined.rectangle = rectangle;
    AddRectangle(rectangle);
    return true;
}

/// All go round the same way, so that they may overlap.
void PageCanvas::AddRectangle(const qv_rect& rectangle)
{
    const cairo_matrix_t points = ToCairo({});
    cairo_.set_matrix(joining_context_, &points);
    cairo_.move_to(joining_context_, rectangle.x, rectangle.y);
    cairo_.line_to(joining_context_, rectangle.GetMaxX(), rectangle.y);
    cairo_.line_to(joining_context_, rectangle.GetMaxX(), rectangle.GetMaxY());
    cairo_.line_to(joining_context_, rectangle.x, rectangle.GetMaxY());
    cairo_.close_path(joining_context_);
}

void PageCanvas::Begin(const Geometry& geometry, const qv_matrix& matrix, const PlainPaint& paint,
                       const PagePattern& colors)
{
    qv_rect rectangle;
    const bool is_far = IsFar(geometry, matrix);
    const bool is_rectangle = !paint.style && !is_far && geometry.IsRectangle(matrix, rectangle);
    if (is_rectangle) {
        cairo_.new_path(GetContext());
        cairo_.set_fill_rule(GetContext(), CAIRO_FILL_RULE_WINDING);
        AddRectangle(rectangle);
    } else {
        SetPath(geometry, matrix, paint.style);
    }
    cairo_.set_operator(GetContext(), CAIRO_OPERATOR_OVER);
    cairo_.set_source(GetContext(), colors.Get());
    *joined_ = {.canvas = this,
                .color = paint.color,
                .width = paint.width,
                .rule = geometry.GetFillRule(),
                .matrix = matrix,
                .points = geometry.GetPath().points.size(),
                .objects = joined_->objects + 1};
    if (paint.style) joined_->style = *paint.style;
    if (is_rectangle) joined_->rectangle = rectangle;
    // Nothing joins one that leaves no cells.
    else if (!paint.style && (is_far || !TakeCells(geometry.GetBounds(matrix))))
        joined_->cells.set();
}

void PageCanvas::PaintJoined()
{
    PageCanvas* canvas = std::exchange(joined_->canvas, nullptr);
    if (!canvas) return;
    // The pen counts as the matrix has it.
    canvas->SetMatrix(joined_->matrix);
    if (joined_->style)
        cairo_.stroke(canvas->GetContext());
    else
        cairo_.fill(canvas->GetContext());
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
    cairo_.set_operator(GetContext(), ToOperator(mode));
    cairo_.set_source(GetContext(), colors.Get());
    if (!SetMatrix(string.matrix)) return;
    const cairo_matrix_t em{1, 0, 0, 1, 0, 0};
    cairo_.set_font_face(GetContext(), string.font);
    cairo_.set_font_matrix(GetContext(), &em);
    const int count = int(string.letters.size());
    if (string.text.empty())
        cairo_.show_glyphs(GetContext(), string.letters.data(), count);
    else
        cairo_.show_text_glyphs(GetContext(), string.text.data(), int(string.text.size()), string.letters.data(), count,
                                string.shares.data(), count, {});
    EndBlending(mode, area);
}

// Clips and groups

void PageCanvas::PushClip()
{
    // The path is no part of what is saved.
    cairo_.save(GetContext());
    cairo_.clip(GetContext());
}

void PageCanvas::PopClip()
{
    cairo_.restore(GetContext());
}

void PageCanvas::PushGroup()
{
    SetMatrix({});
    cairo_.push_group(GetContext());
}

cairo_pattern_t* PageCanvas::PopGroup()
{
    return cairo_.pop_group(GetContext());
}

void PageCanvas::DrawGroup(cairo_pattern_t* group, float opacity, BlendMode mode, const qv_rect& area)
{
    SetMatrix({});
    cairo_.set_operator(GetContext(), ToOperator(mode));
    cairo_.set_source(GetContext(), group);
    cairo_.paint_with_alpha(GetContext(), std::clamp(opacity, 0.0f, 1.0f));
    EndBlending(mode, area);
}

void PageCanvas::DrawGroup(cairo_pattern_t* group, const PagePattern& alpha, const qv_matrix& matrix, BlendMode mode,
                           const qv_rect& area)
{
    SetMatrix({});
    cairo_.set_operator(GetContext(), ToOperator(mode));
    cairo_.set_source(GetContext(), group);
    if (SetMatrix(matrix)) cairo_.mask(GetContext(), alpha.Get());
    EndBlending(mode, area);
}

} // namespace QV::Drawing
