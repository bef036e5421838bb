#include "system/drawing/PageTarget.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "system/Module.h"
#include "system/drawing/BrushReader.h"
#include "system/drawing/Shapes.h"

namespace QV::Drawing {

namespace {

cairo_matrix_t ToCairo(const qv_matrix& matrix)
{
    return {matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f};
}

bool IsUsable(const qv_matrix& matrix)
{
    return matrix.IsInvertible() && std::isfinite(matrix.GetDeterminant()) && std::isfinite(matrix.e) &&
           std::isfinite(matrix.f);
}

cairo_operator_t ToOperator(BlendMode mode)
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

/// Hollow figures are for pens only.
void AddPath(const OS::SPagesModule& cairo, cairo_t* context, const Geometry& geometry, bool with_hollow = false)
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
}

} // namespace

/// A brush under the matrix that is set while it is made.
class PagePattern {
public:
    /// Nothing shows outside `box`, which counts in pixels.
    PagePattern(const OS::SPagesModule& cairo, const PixelRect& box, const Brush& brush, const qv_matrix& device,
                float opacity = 1)
        : cairo_(cairo),
          brush_(brush),
          group_opacity_(std::clamp(opacity, 0.0f, 1.0f)),
          opacity_(std::clamp(brush.GetOpacity(), 0.0f, 1.0f) * group_opacity_)
    {
        const bool is_mixed = brush.extend_x_ != brush.extend_y_ && brush.GetKind_() == Brush::Kind::Bitmap;
        if (brush.GetKind_() == Brush::Kind::Solid) {
            const Color& color = brush.GetColor();
            pattern_ = cairo_.pattern_create_rgba(color.red, color.green, color.blue, color.alpha * opacity_);
        } else if (!IsUsable(brush.GetTransform())) {
            return;
        } else if (is_mixed && IsPeriodic(brush.extend_x_) && IsPeriodic(brush.extend_y_)) {
            MakeDoubleTile();
        } else if (is_mixed) {
            MakePixels(box, device);
        } else {
            MakeAsItIs();
        }
    }
    ~PagePattern()
    {
        // Cairo keeps the pattern until another one is set. Now is the last moment to copy the pixels for the page.
        if (surface_) cairo_.surface_finish(surface_);
        if (pattern_) cairo_.pattern_destroy(pattern_);
        if (surface_) cairo_.surface_destroy(surface_);
    }
    PagePattern(const PagePattern&) = delete;
    PagePattern& operator=(const PagePattern&) = delete;

    cairo_pattern_t* Get() const { return pattern_; }

private:
    static bool IsPeriodic(Extend extend) { return extend == Extend::Wrap || extend == Extend::Mirror; }

    void MakeAsItIs()
    {
        if (brush_.GetKind_() == Brush::Kind::Bitmap) {
            UseBitmap(*brush_.bitmap_, opacity_);
        } else if (brush_.GetKind_() == Brush::Kind::Linear) {
            pattern_ = cairo_.pattern_create_linear(brush_.start_.x, brush_.start_.y, brush_.end_.x, brush_.end_.y);
        } else {
            pattern_ = cairo_.pattern_create_radial(brush_.start_.x, brush_.start_.y, std::fabs(brush_.radius0_),
                                                    brush_.end_.x, brush_.end_.y, std::fabs(brush_.radius1_));
        }
        if (brush_.GetKind_() != Brush::Kind::Bitmap) AddStops();
        static constexpr cairo_extend_t extends[] = {CAIRO_EXTEND_PAD, CAIRO_EXTEND_REPEAT, CAIRO_EXTEND_REFLECT,
                                                     CAIRO_EXTEND_NONE};
        cairo_.pattern_set_extend(pattern_, extends[std::size_t(brush_.extend_x_)]);
        SetMatrix(brush_.GetTransform());
    }
    void SetMatrix(const qv_matrix& placed)
    {
        const cairo_matrix_t inverse = ToCairo(placed.GetInverse());
        cairo_.pattern_set_matrix(pattern_, &inverse);
    }
    void AddStops()
    {
        const auto add = [&](double position, const Color& color, float alpha) {
            cairo_.pattern_add_color_stop_rgba(pattern_, position, color.red, color.green, color.blue,
                                               alpha * opacity_);
        };
        const std::vector<GradientStop>& stops = brush_.stops_;
        if (stops.empty()) return;
        // Of two stops in one place viewers take the wrong one for what lies beyond.
        constexpr float edge = 0.0002f;
        const float first = brush_.extends_start_ ? 0 : edge, last = brush_.extends_end_ ? 1 : 1 - edge;
        if (!brush_.extends_start_) add(0, stops.front().color, 0);
        for (std::size_t index = 0; index < stops.size(); ++index) {
            const GradientStop& stop = stops[index];
            if (index && brush_.linear_light_) AddStopsBetween(stops[index - 1], stop, add);
            add(std::clamp(stop.position, first, last), stop.color, stop.color.alpha);
        }
        if (!brush_.extends_end_) add(1, stops.back().color, 0);
    }
    /// Cairo mixes sRGB values only.
    template<class Add>
    static void AddStopsBetween(const GradientStop& a, const GradientStop& b, Add&& add)
    {
        constexpr int count = 64;
        if (!(b.position > a.position)) return;
        for (int index = 1; index < count; ++index) {
            const float position = a.position + (b.position - a.position) * float(index) / count;
            const Color color = MixStops(a, b, position, true);
            add(position, color, color.alpha);
        }
    }
    /// Repeated and mirrored, the same is a larger tile that is only repeated.
    void MakeDoubleTile()
    {
        const PixelSize size = brush_.bitmap_->GetSize();
        const std::int32_t across = brush_.extend_x_ == Extend::Mirror ? 2 : 1, along = 3 - across;
        pixels_ = Bitmap::Create({size.width * across, size.height * along});
        for (std::int32_t y = 0; y < size.height * along; ++y) {
            const Pixel* row = brush_.bitmap_->GetPixels(std::min(y, 2 * size.height - 1 - y));
            Pixel* out = std::copy_n(row, size.width, pixels_->GetPixels(y));
            if (across == 2) std::reverse_copy(row, row + size.width, out);
        }
        UseBitmap(*pixels_, opacity_);
        cairo_.pattern_set_extend(pattern_, CAIRO_EXTEND_REPEAT);
        SetMatrix(brush_.GetTransform());
    }
    /// Patterns have no opacity of their own.
    static ISmartPtr<Bitmap> MakeFaded(const Bitmap& bitmap, float opacity)
    {
        const PixelSize size = bitmap.GetSize();
        const std::uint32_t alpha = std::uint32_t(opacity * 255 + 0.5f);
        const ISmartPtr<Bitmap> faded = Bitmap::Create(size);
        for (std::int32_t y = 0; y < size.height; ++y)
            std::transform(bitmap.GetPixels(y), bitmap.GetPixels(y) + size.width, faded->GetPixels(y),
                           [alpha](Pixel pixel) { return ScalePixel(pixel, alpha); });
        return faded;
    }
    void UseBitmap(Bitmap& bitmap, float opacity)
    {
        const PixelSize size = bitmap.GetSize();
        if (opacity < 1) pixels_ = MakeFaded(bitmap, opacity);
        Bitmap& shown = opacity < 1 ? *pixels_ : bitmap;
        surface_ = cairo_.image_surface_create_for_data(shown.GetRow(0), CAIRO_FORMAT_ARGB32, size.width, size.height,
                                                        int(shown.GetStride()));
        pattern_ = cairo_.pattern_create_for_surface(surface_);
        const bool is_sharp = brush_.sampling_ == Sampling::Nearest;
        cairo_.pattern_set_filter(pattern_, is_sharp ? CAIRO_FILTER_NEAREST : CAIRO_FILTER_BILINEAR);
    }
    /// What cairo doesn't know is read pixel by pixel.
    void MakePixels(const PixelRect& box, const qv_matrix& device)
    {
        if (box.IsEmpty()) return;
        pixels_ = Bitmap::Create({box.GetWidth(), box.GetHeight()});
        const BrushReader reader(brush_, device);
        for (std::int32_t y = 0; y < box.GetHeight() && !reader.IsEmpty(); ++y) {
            const Pixel* row = reader.Read(box.left, box.top + y, box.GetWidth(), pixels_->GetPixels(y));
            if (row != pixels_->GetPixels(y)) std::copy_n(row, box.GetWidth(), pixels_->GetPixels(y));
        }
        UseBitmap(*pixels_, group_opacity_);
        SetMatrix(qv_matrix::Translation(box.left, box.top) * device.GetInverse());
    }

    const OS::SPagesModule& cairo_;
    const Brush& brush_;
    float group_opacity_;
    /// With that of the brush.
    float opacity_;
    ISmartPtr<Bitmap> pixels_;
    cairo_surface_t* surface_ = nullptr;
    cairo_pattern_t* pattern_ = nullptr;
};

PageTarget::PageTarget(const OS::SPagesModule& cairo, cairo_surface_t* surface, PageFonts& fonts, const qv_size& size,
                       double dots_per_inch)
    : cairo_(cairo),
      fonts_(fonts),
      dots_per_inch_(dots_per_inch),
      size_{std::max(ClampTo<std::int32_t>(std::ceil(size.width * dots_per_inch / 96 - 0.001)), 1),
            std::max(ClampTo<std::int32_t>(std::ceil(size.height * dots_per_inch / 96 - 0.001)), 1)},
      to_page_(qv_matrix::Scaling(72 / dots_per_inch, 72 / dots_per_inch)),
      context_(cairo.create(surface)),
      clips_{{0, 0, size_.width, size_.height}}
{}

PageTarget::~PageTarget()
{
    End();
}

bool PageTarget::End()
{
    if (!context_) return true;
    while (!layers_.empty()) PopLayer();
    while (clips_.size() > 1) PopClip();
    const bool is_good = cairo_.status(context_) == CAIRO_STATUS_SUCCESS;
    cairo_.destroy(std::exchange(context_, nullptr));
    return is_good;
}

PixelRect PageTarget::GetPixels(const qv_rect& rect, const qv_matrix& device) const
{
    qv_rect box = rect;
    box.Transform(device);
    return PixelRect{ClampTo<std::int32_t>(std::floor(box.x)), ClampTo<std::int32_t>(std::floor(box.y)),
                     ClampTo<std::int32_t>(std::ceil(box.GetMaxX())), ClampTo<std::int32_t>(std::ceil(box.GetMaxY()))}
        .Intersected(clips_.back());
}

/// False when nothing can be drawn under it.
bool PageTarget::SetMatrix(const qv_matrix& matrix)
{
    if (!context_ || !IsUsable(matrix)) return false;
    const cairo_matrix_t converted = ToCairo(matrix);
    cairo_.set_matrix(context_, &converted);
    cairo_.set_operator(context_, ToOperator(state_.blend));
    return true;
}

void PageTarget::SetPath(const Geometry& geometry)
{
    cairo_.new_path(context_);
    AddPath(cairo_, context_, geometry);
    cairo_.set_fill_rule(context_, geometry.GetFillRule() == FillRule::EvenOdd ? CAIRO_FILL_RULE_EVEN_ODD
                                                                               : CAIRO_FILL_RULE_WINDING);
}

void PageTarget::FillPath(const PixelRect& box, const Brush& brush, const Brush* opacity_brush)
{
    const PagePattern colors(cairo_, box, brush, GetDeviceMatrix());
    if (!colors.Get()) return;
    cairo_.set_source(context_, colors.Get());
    if (!opacity_brush) return cairo_.fill(context_);
    const PagePattern alpha(cairo_, box, *opacity_brush, GetDeviceMatrix());
    if (!alpha.Get()) return;
    cairo_.save(context_);
    cairo_.clip(context_);
    cairo_.mask(context_, alpha.Get());
    cairo_.restore(context_);
}

/// Coordinates beyond some millions wrap round in cairo: such a shape is cut to the page first.
bool PageTarget::FillFarGeometry(const Geometry& geometry, const Brush& brush, const Brush* opacity_brush)
{
    constexpr double farthest = 1e6;
    const qv_rect bounds = geometry.GetBounds(GetPageMatrix());
    if (std::max({-bounds.x, -bounds.y, bounds.GetMaxX(), bounds.GetMaxY()}) < farthest) return false;
    const GeometryPtr page = Geometry::CreateRectangle({0, 0, double(size_.width), double(size_.height)});
    const GeometryPtr near = Combine(*geometry.Transformed(GetDeviceMatrix()), *page, CombineMode::Intersection);
    SetPath(*near->Transformed(GetDeviceMatrix().GetInverse()));
    FillPath(clips_.back(), brush, opacity_brush);
    return true;
}

void PageTarget::FillGeometry(const Geometry& geometry, const Brush& brush, const Brush* opacity_brush)
{
    if (!SetMatrix(GetPageMatrix()) || geometry.IsEmpty() || FillFarGeometry(geometry, brush, opacity_brush)) return;
    SetPath(geometry);
    FillPath(GetPixels(geometry.GetBounds(), GetDeviceMatrix()), brush, opacity_brush);
}

/// False for a pen that cairo doesn't have.
bool PageTarget::SetPen(double width, const StrokeStyle& style)
{
    if (style.start_cap != style.end_cap || style.start_cap == Cap::Triangle) return false;
    if (!style.dashes.empty() && style.dash_cap != style.start_cap) return false;
    static constexpr cairo_line_cap_t caps[] = {CAIRO_LINE_CAP_BUTT, CAIRO_LINE_CAP_SQUARE, CAIRO_LINE_CAP_ROUND};
    static constexpr cairo_line_join_t joins[] = {CAIRO_LINE_JOIN_MITER, CAIRO_LINE_JOIN_BEVEL, CAIRO_LINE_JOIN_ROUND};
    std::vector<double> dashes;
    double sum = 0;
    for (const double dash : style.dashes) {
        if (!(dash >= 0) || !std::isfinite(dash)) return false;
        dashes.push_back(dash * width);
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

void PageTarget::DrawGeometry(const Geometry& geometry, const Brush& brush, double width, const StrokeStyle& style)
{
    if (!(width > 0) || !std::isfinite(width) || geometry.IsEmpty() || !SetMatrix(GetPageMatrix())) return;
    const qv_rect bounds = geometry.GetBounds(GetPageMatrix());
    const bool is_far = std::max({-bounds.x, -bounds.y, bounds.GetMaxX(), bounds.GetMaxY()}) > 1e6;
    if (is_far || !SetPen(width, style)) {
        qv_rect page(0, 0, size_.width, size_.height);
        page.Transform(GetDeviceMatrix().GetInverse());
        const double tolerance = 0.05 / GetDeviceMatrix().GetMaxScale();
        return FillGeometry(*Widen(geometry, width, style, tolerance, &page), brush, nullptr);
    }
    const PagePattern colors(cairo_, clips_.back(), brush, GetDeviceMatrix());
    if (!colors.Get()) return;
    cairo_.new_path(context_);
    AddPath(cairo_, context_, geometry, true);
    cairo_.set_source(context_, colors.Get());
    cairo_.stroke(context_);
}

void PageTarget::FillGlyph(const GlyphId& id, const Geometry& outline, const qv_matrix& matrix, const Brush& brush)
{
    // The brush lies under the transform, the glyph under its own matrix as well.
    if (!SetMatrix(GetPageMatrix())) return;
    const PagePattern colors(cairo_, clips_.back(), brush, GetDeviceMatrix());
    if (!colors.Get() || !IsUsable(matrix * GetPageMatrix())) return;
    cairo_.set_source(context_, colors.Get());
    SetMatrix(matrix * GetPageMatrix());
    const cairo_matrix_t em{1, 0, 0, 1, 0, 0};
    cairo_.set_font_face(context_, fonts_.Use(id, outline));
    cairo_.set_font_matrix(context_, &em);
    const cairo_glyph_t glyph{id.glyph, 0, 0};
    const std::string& text = fonts_.GetText(id);
    const cairo_text_cluster_t cluster{int(text.size()), 1};
    if (text.empty())
        cairo_.show_glyphs(context_, &glyph, 1);
    else
        cairo_.show_text_glyphs(context_, text.data(), cluster.num_bytes, &glyph, 1, &cluster, 1, {});
}

void PageTarget::Clear(const Color& color)
{
    // A page without anything on it is clear; to make it so again would turn all of it into a picture.
    if (color.alpha == 0 || !SetMatrix(to_page_)) return;
    SetPath(*Geometry::CreateRectangle({0, 0, double(size_.width), double(size_.height)}));
    FillPath(clips_.back(), *Brush::CreateSolid(color), nullptr);
}

void PageTarget::PushClip(const Geometry& geometry)
{
    if (!context_) return;
    cairo_.save(context_);
    const qv_matrix device = GetDeviceMatrix();
    clips_.push_back(GetPixels(geometry.GetBounds(), device));
    if (SetMatrix(GetPageMatrix()))
        SetPath(geometry);
    else
        cairo_.new_path(context_);
    cairo_.clip(context_);
}

void PageTarget::PopClip()
{
    if (clips_.size() <= (layers_.empty() ? 1 : layers_.back().clip_count + 1)) return;
    clips_.pop_back();
    cairo_.restore(context_);
}

void PageTarget::PushLayer(const qv_rect* bounds, float opacity, const BrushPtr& opacity_brush)
{
    if (!context_) return;
    layers_.push_back({opacity, opacity_brush, state_.transform, state_.blend, clips_.size()});
    const PixelSize all = size_;
    qv_rect shown(0, 0, all.width, all.height);
    shown.Transform(GetScale().GetInverse());
    if (!bounds) SetTransform({});
    PushClip(*Geometry::CreateRectangle(bounds ? *bounds : shown));
    SetTransform(layers_.back().matrix);
    SetMatrix({});
    cairo_.push_group(context_);
    state_.blend = BlendMode::Normal;
}

void PageTarget::PopLayer()
{
    if (layers_.empty()) return;
    while (clips_.size() > layers_.back().clip_count + 1) PopClip();
    const Layer layer = std::move(layers_.back());
    layers_.pop_back();
    cairo_pattern_t* group = cairo_.pop_group(context_);
    state_.blend = layer.blend;
    const State state = state_;
    state_.transform = layer.matrix;
    // Groups come back in the space in which they were pushed.
    if (SetMatrix({})) {
        cairo_.set_source(context_, group);
        if (!layer.opacity_brush) {
            cairo_.paint_with_alpha(context_, std::clamp(layer.opacity, 0.0f, 1.0f));
        } else if (SetMatrix(GetPageMatrix())) {
            const PagePattern alpha(cairo_, clips_.back(), *layer.opacity_brush, GetDeviceMatrix(), layer.opacity);
            if (alpha.Get()) cairo_.mask(context_, alpha.Get());
        }
    }
    state_ = state;
    cairo_.pattern_destroy(group);
    clips_.pop_back();
    cairo_.restore(context_);
}

// Fonts

static const cairo_user_data_key_t font_key{};

PageFonts::~PageFonts()
{
    for (const auto& [number, font] : fonts_) cairo_.font_face_destroy(font->face);
}

cairo_font_face_t* PageFonts::Use(const GlyphId& id, const Geometry& outline)
{
    std::unique_ptr<Font>& font = fonts_[id.font];
    if (!font) {
        font.reset(new Font{cairo_.user_font_face_create(), {}});
        cairo_.user_font_face_set_render_glyph_func(font->face, &DrawGlyph);
        cairo_.font_face_set_user_data(font->face, &font_key, font.get(), nullptr);
    }
    if (!font->outlines.contains(id.glyph)) font->outlines.emplace(id.glyph, outline.Transformed({}));
    return font->face;
}

void PageFonts::SetText(const GlyphId& id, std::u16string_view text)
{
    texts_[id.font].try_emplace(id.glyph, ToUtf8(text));
}

const std::string& PageFonts::GetText(const GlyphId& id) const
{
    static const std::string none;
    const auto font = texts_.find(id.font);
    if (font == texts_.end()) return none;
    const auto text = font->second.find(id.glyph);
    return text == font->second.end() ? none : text->second;
}

/// Cairo calls this for each size of the font, at the latest when the file is finished.
cairo_status_t PageFonts::DrawGlyph(cairo_scaled_font_t* scaled, unsigned long glyph, cairo_t* target,
                                    cairo_text_extents_t*)
{
    const OS::SPagesModule& cairo = *OS::OpenModule<OS::SPagesModule>();
    const void* data = cairo.font_face_get_user_data(cairo.scaled_font_get_font_face(scaled), &font_key);
    const Font& font = *static_cast<const Font*>(data);
    const auto found = font.outlines.find(std::uint32_t(glyph));
    if (found == font.outlines.end()) return CAIRO_STATUS_SUCCESS;
    AddPath(cairo, target, *found->second);
    cairo.set_fill_rule(target, found->second->GetFillRule() == FillRule::EvenOdd ? CAIRO_FILL_RULE_EVEN_ODD
                                                                                  : CAIRO_FILL_RULE_WINDING);
    cairo.fill(target);
    return CAIRO_STATUS_SUCCESS;
}

} // namespace QV::Drawing
