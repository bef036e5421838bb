// Drawing on pixels in memory.
#include "base/Numbers.h"
#include "base/PixelRows.h"
#include "system/drawing/GlyphMasks.h"
#include "system/drawing/Pixels.h"
#include "system/drawing/Rasterizer.h"

namespace QV::Drawing {

namespace {

constexpr double CurveTolerance = 0.05;

PixelRect ToPixels(const qv_rect& rect, const PixelRect& limit)
{
    const auto clamp = [](double value) { return std::clamp(value, -1e9, 1e9); };
    const PixelRect box{std::int32_t(std::floor(clamp(rect.x))), std::int32_t(std::floor(clamp(rect.y))),
                        std::int32_t(std::ceil(clamp(rect.GetMaxX()))), std::int32_t(std::ceil(clamp(rect.GetMaxY())))};
    return box.Intersected(limit);
}

/// Pixels that stand at some place of the target.
struct Surface {
    ISmartPtr<Bitmap> bitmap;
    PixelRect area;
    PixelRect touched{};

    Pixel* GetPixels(std::int32_t x, std::int32_t y) const { return bitmap->GetPixels(y - area.top) + (x - area.left); }
    void Touch(std::int32_t y, std::int32_t x, std::int32_t count)
    {
        if (touched.IsEmpty()) {
            touched = {x, y, x + count, y + 1};
            return;
        }
        touched.left = std::min(touched.left, x);
        touched.right = std::max(touched.right, x + count);
        touched.top = std::min(touched.top, y);
        touched.bottom = std::max(touched.bottom, y + 1);
    }
};

/// A pixel on a smooth clip edge, as it was before the clip.
struct EdgePixel {
    std::int32_t x, y;
    Pixel before;
    std::uint8_t coverage;
};

/// Inside a clip every pixel that it touches is drawn as if it were covered whole. When the clip ends, those on its
/// edge go back towards what they were, once.
struct Clip {
    PixelRect box;
    /// 0 outside, 255 inside; null when the box says all.
    ISmartPtr<Bitmap> mask;
    PixelRect mask_area{};
    std::vector<EdgePixel> edges;
};

struct Layer {
    Surface surface;
    float opacity = 1;
    BrushPtr opacity_brush;
    qv_matrix brush_matrix;
    BlendMode blend = BlendMode::Normal;
    std::size_t clip_count = 0;
};

class BitmapTarget final : public Target {
public:
    explicit BitmapTarget(const ISmartPtr<Bitmap>& bitmap)
    {
        const PixelRect all{0, 0, bitmap->GetSize().width, bitmap->GetSize().height};
        size_ = bitmap->GetSize();
        scale_ = qv_matrix::Scaling(bitmap->GetDpiX() / 96, bitmap->GetDpiY() / 96);
        layers_.push_back({{bitmap, all}, 1, nullptr, {}, BlendMode::Normal, 0});
        clips_.push_back({all, nullptr, {}, {}});
    }

    PixelSize GetPixelSize() const override { return size_; }
    PixelRect GetClipBox() const override { return clips_.back().box; }
    qv_matrix GetScale() const override { return scale_; }

    void Clear(const Color& color) override;
    void FillGeometry(const Geometry& geometry, const Brush& brush, const Brush* opacity_brush) override;
    void DrawGeometry(const Geometry& geometry, const Brush& brush, double width, const StrokeStyle& style) override;
    void DrawBitmap(const ISmartPtr<Bitmap>& bitmap, const qv_rect& destination, float opacity, Sampling sampling,
                    const qv_rect* source) override;
    void FillGlyph(const GlyphId& id, const Geometry& outline, const qv_matrix& matrix, const Brush& brush) override;
    void PushClip(const Geometry& geometry) override;
    void PopClip() override;
    void PushLayer(const qv_rect* bounds, float opacity, const BrushPtr& opacity_brush) override;
    void PopLayer() override;

private:
    Surface& GetSurface() { return layers_.back().surface; }
    void Fill(Rasterizer& rasterizer, FillRule rule, const BrushReader& colors, const BrushReader* opacity);
    void FillBox(const qv_rect& rect, const BrushReader& colors);
    bool ClipRow(std::int32_t y, std::int32_t& x, const std::uint8_t*& coverage, std::int32_t& count);
    void PaintRow(std::int32_t y, std::int32_t x, const std::uint8_t* coverage, std::int32_t count,
                  const BrushReader& colors, const BrushReader* opacity = nullptr);
    void BlendRow(Pixel* pixels, const Pixel* source, const std::uint8_t* coverage, std::int32_t count);
    void PushClipBox(const PixelRect& box);
    void NoteEdge(Clip& clip, std::int32_t x, std::int32_t y, std::uint8_t coverage);
    PixelRect GetOpenBox() const { return clips_.back().box; }

    PixelSize size_;
    qv_matrix scale_;
    std::vector<Layer> layers_;
    std::vector<Clip> clips_;
    std::vector<std::uint8_t> row_coverage_;
    std::vector<Pixel> row_pixels_;
};

void MultiplyCoverage(std::vector<std::uint8_t>& coverage, const Pixel* alphas, std::int32_t count)
{
    for (std::int32_t index = 0; index < count; ++index)
        coverage[std::size_t(index)] = std::uint8_t(MultiplyBytes(coverage[std::size_t(index)], alphas[index] >> 24));
}

/// The row within the clip; the coverage is copied when the clip's shape changes it.
bool BitmapTarget::ClipRow(std::int32_t y, std::int32_t& x, const std::uint8_t*& coverage, std::int32_t& count)
{
    const Clip& clip = clips_.back();
    if (y < clip.box.top || y >= clip.box.bottom) return false;
    const std::int32_t end = std::min(x + count, clip.box.right), skipped = std::max(clip.box.left - x, 0);
    x += skipped;
    coverage += skipped;
    count = end - x;
    if (count <= 0) return false;
    if (!clip.mask) return true;
    const std::uint8_t* inside = clip.mask->GetRow(y - clip.mask_area.top) + (x - clip.mask_area.left);
    row_coverage_.resize(std::size_t(count));
    for (std::int32_t index = 0; index < count; ++index)
        row_coverage_[std::size_t(index)] = coverage[index] & inside[index];
    coverage = row_coverage_.data();
    return true;
}

void PaintSolid(Pixel* pixels, Pixel color, const std::uint8_t* coverage, std::int32_t count)
{
    const bool is_opaque = color >> 24 == 255;
    for (std::int32_t index = 0; index < count; ++index) {
        const std::uint8_t share = coverage[index];
        if (share == 0) continue;
        if (share == 255)
            pixels[index] = is_opaque ? color : Over(color, pixels[index]);
        else
            pixels[index] = Over(ScalePixel(color, share), pixels[index]);
    }
}

void BitmapTarget::BlendRow(Pixel* pixels, const Pixel* source, const std::uint8_t* coverage, std::int32_t count)
{
    if (state_.blend == BlendMode::Normal) {
        for (std::int32_t index = 0; index < count; ++index) {
            if (coverage[index] == 0) continue;
            const Pixel color = coverage[index] == 255 ? source[index] : ScalePixel(source[index], coverage[index]);
            pixels[index] = color >> 24 == 255 ? color : Over(color, pixels[index]);
        }
        return;
    }
    for (std::int32_t index = 0; index < count; ++index) {
        if (coverage[index] == 0) continue;
        pixels[index] = BlendPixel(ScalePixel(source[index], coverage[index]), pixels[index], state_.blend);
    }
}

void BitmapTarget::PaintRow(std::int32_t y, std::int32_t x, const std::uint8_t* coverage, std::int32_t count,
                            const BrushReader& colors, const BrushReader* opacity)
{
    if (!ClipRow(y, x, coverage, count)) return;
    Surface& surface = GetSurface();
    surface.Touch(y, x, count);
    Pixel* pixels = surface.GetPixels(x, y);
    if (colors.IsSolid() && !opacity && state_.blend == BlendMode::Normal) {
        PaintSolid(pixels, colors.GetSolid(), coverage, count);
        return;
    }
    row_pixels_.resize(std::size_t(count));
    if (opacity) {
        opacity->Read(x, y, count, row_pixels_.data());
        if (coverage != row_coverage_.data()) row_coverage_.assign(coverage, coverage + count);
        MultiplyCoverage(row_coverage_, row_pixels_.data(), count);
        coverage = row_coverage_.data();
    }
    colors.Read(x, y, count, row_pixels_.data());
    BlendRow(pixels, row_pixels_.data(), coverage, count);
}

void BitmapTarget::Fill(Rasterizer& rasterizer, FillRule rule, const BrushReader& colors, const BrushReader* opacity)
{
    std::vector<std::uint8_t> hard;
    rasterizer.Sweep(rule, [&](std::int32_t y, std::int32_t x, const std::uint8_t* coverage, std::int32_t count) {
        if (state_.is_aliased) {
            hard.assign(coverage, coverage + count);
            for (std::uint8_t& share : hard) share = share > 127 ? 255 : 0;
            coverage = hard.data();
        }
        PaintRow(y, x, coverage, count, colors, opacity);
    });
}

/// A rectangle along the axes, in pixels: no edges to walk.
void BitmapTarget::FillBox(const qv_rect& rect, const BrushReader& colors)
{
    double left = rect.x, top = rect.y, right = rect.GetMaxX(), bottom = rect.GetMaxY();
    if (state_.is_aliased) {
        left = std::ceil(left - 0.5), right = std::ceil(right - 0.5);
        top = std::ceil(top - 0.5), bottom = std::ceil(bottom - 0.5);
    }
    const PixelRect box = ToPixels({left, top, right - left, bottom - top}, GetOpenBox());
    if (box.IsEmpty()) return;
    std::vector<std::uint8_t> across(std::size_t(box.GetWidth())), row;
    const auto overlap = [](double low, double high, std::int32_t cell) {
        return std::max(std::min(high, cell + 1.0) - std::max(low, double(cell)), 0.0);
    };
    for (std::int32_t x = box.left; x < box.right; ++x)
        across[std::size_t(x - box.left)] = std::uint8_t(overlap(left, right, x) * 255 + 0.5);
    for (std::int32_t y = box.top; y < box.bottom; ++y) {
        const std::uint32_t share = std::uint32_t(overlap(top, bottom, y) * 255 + 0.5);
        const std::uint8_t* coverage = across.data();
        if (share != 255) {
            row = across;
            for (std::uint8_t& cell : row) cell = std::uint8_t(MultiplyBytes(cell, share));
            coverage = row.data();
        }
        PaintRow(y, box.left, coverage, box.GetWidth(), colors);
    }
}

void BitmapTarget::Clear(const Color& color)
{
    const Pixel pixel = color.ToPixel();
    const PixelRect box = GetOpenBox();
    const Clip& clip = clips_.back();
    Surface& surface = GetSurface();
    for (std::int32_t y = box.top; y < box.bottom; ++y) {
        surface.Touch(y, box.left, box.GetWidth());
        Pixel* pixels = surface.GetPixels(box.left, y);
        if (!clip.mask) {
            FillPixels(pixels, std::size_t(box.GetWidth()), pixel);
            continue;
        }
        const std::uint8_t* inside = clip.mask->GetRow(y - clip.mask_area.top) + (box.left - clip.mask_area.left);
        for (std::int32_t x = 0; x < box.GetWidth(); ++x)
            if (inside[x]) pixels[x] = pixel;
    }
}

void BitmapTarget::FillGeometry(const Geometry& geometry, const Brush& brush, const Brush* opacity_brush)
{
    const qv_matrix matrix = GetDeviceMatrix();
    const BrushReader colors(brush, matrix);
    if (colors.IsEmpty() || GetOpenBox().IsEmpty()) return;
    qv_rect rect;
    if (!opacity_brush && geometry.IsRectangle(matrix, rect)) return FillBox(rect, colors);
    const PixelRect box = ToPixels(geometry.GetBounds(matrix), GetOpenBox());
    if (box.IsEmpty()) return;
    Rasterizer rasterizer(box);
    Flatten(geometry, matrix, CurveTolerance, rasterizer);
    if (opacity_brush) {
        const BrushReader opacity(*opacity_brush, matrix);
        if (!opacity.IsEmpty()) Fill(rasterizer, geometry.GetFillRule(), colors, &opacity);
    } else {
        Fill(rasterizer, geometry.GetFillRule(), colors, nullptr);
    }
}

void BitmapTarget::DrawGeometry(const Geometry& geometry, const Brush& brush, double width, const StrokeStyle& style)
{
    const qv_matrix matrix = GetDeviceMatrix();
    const BrushReader colors(brush, matrix);
    if (colors.IsEmpty() || !(width > 0)) return;
    qv_rect bounds = geometry.GetBounds(matrix);
    const double reach =
        width * matrix.GetMaxScale() * (style.join == Join::Miter ? std::max(style.miter_limit, 1.5) : 1.5) + 1;
    bounds.InflateXY(reach, reach);
    const PixelRect box = ToPixels(bounds, GetOpenBox());
    if (box.IsEmpty()) return;
    Rasterizer rasterizer(box);
    WidenStroke(geometry, matrix, width, style, CurveTolerance, rasterizer);
    Fill(rasterizer, FillRule::NonZero, colors, nullptr);
}

void BitmapTarget::DrawBitmap(const ISmartPtr<Bitmap>& bitmap, const qv_rect& destination, float opacity,
                              Sampling sampling, const qv_rect* source)
{
    if (!bitmap || destination.width == 0 || destination.height == 0) return;
    const qv_rect all(0, 0, bitmap->GetSize().width, bitmap->GetSize().height);
    const qv_rect part = source ? *source : all;
    if (part.width == 0 || part.height == 0) return;
    const BrushPtr brush = Brush::CreateBitmap(bitmap, Extend::Clamp, Extend::Clamp, sampling);
    brush->SetOpacity(opacity);
    brush->SetTransform(qv_matrix::Translation(-part.x, -part.y) *
                        qv_matrix::Scaling(destination.width / part.width, destination.height / part.height) *
                        qv_matrix::Translation(destination.x, destination.y));
    FillGeometry(*Geometry::CreateRectangle(destination), *brush, nullptr);
}

void BitmapTarget::FillGlyph(const GlyphId& id, const Geometry& outline, const qv_matrix& matrix, const Brush& brush)
{
    const qv_matrix full = matrix * GetDeviceMatrix();
    std::int32_t x, y;
    const std::optional<GlyphMask> mask = GetGlyphMask(id, outline, full, x, y);
    if (!mask) return FillGeometry(*outline.Transformed(matrix), brush, nullptr);
    if (!mask->coverage) return;
    const BrushReader colors(brush, GetDeviceMatrix());
    if (colors.IsEmpty()) return;
    const PixelSize size = mask->coverage->GetSize();
    for (std::int32_t row = 0; row < size.height; ++row)
        PaintRow(y + mask->top + row, x + mask->left, mask->coverage->GetRow(row), size.width, colors);
}

void BitmapTarget::PushClipBox(const PixelRect& box)
{
    const Clip& outer = clips_.back();
    clips_.push_back({box.IsEmpty() ? PixelRect{} : box, outer.mask, outer.mask_area, {}});
}

void BitmapTarget::NoteEdge(Clip& clip, std::int32_t x, std::int32_t y, std::uint8_t coverage)
{
    clip.edges.push_back({x, y, *GetSurface().GetPixels(x, y), coverage});
}

void BitmapTarget::PushClip(const Geometry& geometry)
{
    const qv_matrix matrix = GetDeviceMatrix();
    const qv_rect bounds = geometry.GetBounds(matrix);
    qv_rect rect;
    const bool is_rectangle = geometry.IsRectangle(matrix, rect);
    // Edges within a hundredth of a pixel are whole ones.
    const auto is_whole = [](double value) { return std::fabs(value - std::round(value)) < 0.01; };
    if (is_rectangle && (state_.is_aliased || (is_whole(rect.x) && is_whole(rect.y) && is_whole(rect.GetMaxX()) &&
                                               is_whole(rect.GetMaxY())))) {
        const double left = std::round(rect.x), top = std::round(rect.y);
        return PushClipBox(
            ToPixels({left, top, std::round(rect.GetMaxX()) - left, std::round(rect.GetMaxY()) - top}, GetOpenBox()));
    }
    const PixelRect box = ToPixels(bounds, GetOpenBox());
    if (box.IsEmpty()) return PushClipBox({});
    // Copied: the vector may move when the new clip comes in.
    const ISmartPtr<Bitmap> outer_mask = clips_.back().mask;
    const PixelRect outer_area = clips_.back().mask_area;
    Clip clip{box, nullptr, {}, {}};
    if (!is_rectangle || outer_mask) {
        clip.mask = Bitmap::Create({box.GetWidth(), box.GetHeight()}, true);
        clip.mask_area = box;
    }
    Rasterizer rasterizer(box);
    Flatten(geometry, matrix, CurveTolerance, rasterizer);
    rasterizer.Sweep(geometry.GetFillRule(),
                     [&](std::int32_t y, std::int32_t x, const std::uint8_t* coverage, std::int32_t count) {
                         const std::uint8_t* outer =
                             outer_mask ? outer_mask->GetRow(y - outer_area.top) + (x - outer_area.left) : nullptr;
                         std::uint8_t* inside = clip.mask ? clip.mask->GetRow(y - box.top) + (x - box.left) : nullptr;
                         for (std::int32_t index = 0; index < count; ++index) {
                             std::uint8_t share = coverage[index];
                             if (state_.is_aliased) share = share > 127 ? 255 : 0;
                             if (share == 0 || (outer && !outer[index])) continue;
                             if (inside) inside[index] = 255;
                             if (share != 255) NoteEdge(clip, x + index, y, share);
                         }
                     });
    clips_.push_back(std::move(clip));
}

void BitmapTarget::PopClip()
{
    if (clips_.size() <= layers_.back().clip_count + 1) return;
    Surface& surface = GetSurface();
    for (const EdgePixel& edge : clips_.back().edges) {
        Pixel& pixel = *surface.GetPixels(edge.x, edge.y);
        if (pixel != edge.before) pixel = MixPixels(edge.before, pixel, edge.coverage);
    }
    clips_.pop_back();
}

void BitmapTarget::PushLayer(const qv_rect* bounds, float opacity, const BrushPtr& opacity_brush)
{
    const qv_matrix matrix = GetDeviceMatrix();
    PixelRect box = GetOpenBox();
    if (bounds) {
        qv_rect mapped = *bounds;
        mapped.Transform(matrix);
        box = ToPixels(mapped, box);
    }
    Layer layer;
    if (box.IsEmpty()) box = {0, 0, 0, 0};
    layer.surface.area = box;
    layer.surface.bitmap = Bitmap::Create({std::max(box.GetWidth(), 1), std::max(box.GetHeight(), 1)});
    layer.opacity = opacity;
    layer.blend = state_.blend;
    layer.opacity_brush = opacity_brush;
    layer.brush_matrix = matrix;
    layer.clip_count = clips_.size();
    layers_.push_back(std::move(layer));
    clips_.push_back({box, nullptr, {}, {}});
    state_.blend = BlendMode::Normal;
}

void BitmapTarget::PopLayer()
{
    if (layers_.size() < 2) return;
    while (clips_.size() > layers_.back().clip_count + 1) PopClip();
    clips_.pop_back();
    Layer layer = std::move(layers_.back());
    layers_.pop_back();
    const BlendMode blend = std::exchange(state_.blend, layer.blend);
    const PixelRect box = layer.surface.touched.Intersected(GetOpenBox());
    const std::uint8_t opacity = std::uint8_t(std::clamp(layer.opacity, 0.0f, 1.0f) * 255 + 0.5f);
    std::optional<BrushReader> mask;
    if (layer.opacity_brush) mask.emplace(*layer.opacity_brush, layer.brush_matrix);
    if (!box.IsEmpty() && opacity && !(mask && mask->IsEmpty())) {
        std::vector<std::uint8_t> shares;
        std::vector<Pixel> alphas(std::size_t(box.GetWidth()));
        for (std::int32_t y = box.top; y < box.bottom; ++y) {
            shares.assign(std::size_t(box.GetWidth()), opacity);
            if (mask) {
                mask->Read(box.left, y, box.GetWidth(), alphas.data());
                MultiplyCoverage(shares, alphas.data(), box.GetWidth());
            }
            std::int32_t x = box.left, count = box.GetWidth();
            const std::uint8_t* coverage = shares.data();
            if (clips_.back().mask) {
                const Clip& clip = clips_.back();
                const std::uint8_t* inside = clip.mask->GetRow(y - clip.mask_area.top) + (x - clip.mask_area.left);
                for (std::int32_t index = 0; index < count; ++index) shares[std::size_t(index)] &= inside[index];
            }
            GetSurface().Touch(y, x, count);
            BlendRow(GetSurface().GetPixels(x, y), layer.surface.GetPixels(x, y), coverage, count);
        }
    }
    state_.blend = blend;
}

} // namespace

TargetPtr Target::CreateForBitmap(const ISmartPtr<Bitmap>& bitmap)
{
    if (!bitmap || bitmap->IsAlphaOnly()) ThrowError(Error::InvalidParam);
    return MakeRef<BitmapTarget>(bitmap);
}

} // namespace QV::Drawing
