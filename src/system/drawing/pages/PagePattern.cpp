#include "system/drawing/pages/PagePattern.h"

#include "system/drawing/BrushReader.h"
#include "system/drawing/pages/PageCanvas.h"

namespace QV::Drawing {

namespace {

bool IsPeriodic(Extend extend)
{
    return extend == Extend::Wrap || extend == Extend::Mirror;
}

/// Patterns have no opacity of their own.
ISmartPtr<Bitmap> MakeFaded(const Bitmap& bitmap, float opacity)
{
    const PixelSize size = bitmap.GetSize();
    const std::uint32_t alpha = std::uint32_t(opacity * 255 + 0.5f);
    const ISmartPtr<Bitmap> faded = Bitmap::Create(size);
    for (std::int32_t y = 0; y < size.height; ++y)
        std::transform(bitmap.GetPixels(y), bitmap.GetPixels(y) + size.width, faded->GetPixels(y),
                       [alpha](Pixel pixel) { return ScalePixel(pixel, alpha); });
    return faded;
}

bool HasClearPixels(const Bitmap& bitmap)
{
    const PixelSize size = bitmap.GetSize();
    const auto is_clear = [](Pixel pixel) { return pixel >> 24 != 255; };
    for (std::int32_t y = 0; y < size.height && !bitmap.IsOpaque(); ++y)
        if (std::any_of(bitmap.GetPixels(y), bitmap.GetPixels(y) + size.width, is_clear)) return true;
    return false;
}

/// Cairo mixes sRGB values only.
template<class Add>
void AddStopsBetween(const GradientStop& a, const GradientStop& b, Add&& add)
{
    constexpr int count = 64;
    if (!(b.position > a.position)) return;
    for (int index = 1; index < count; ++index) {
        const float position = a.position + (b.position - a.position) * float(index) / count;
        const Color color = MixStops(a, b, position, true);
        add(position, color, color.alpha);
    }
}

} // namespace

void PagePictures::Name::Add(std::uint64_t value)
{
    first = (first ^ value) * 0x9E3779B97F4A7C15;
    first ^= first >> 32;
    second = (second + value) * 0xC2B2AE3D27D4EB4F;
    second ^= second >> 29;
}

/// Four sums side by side, since the masks of a page are read once for each object that they serve.
void PagePictures::Name::AddBytes(const std::uint8_t* bytes, std::size_t count)
{
    std::uint64_t sums[4] = {1, 2, 3, 4};
    for (; count >= sizeof sums; bytes += sizeof sums, count -= sizeof sums) {
        std::uint64_t values[4];
        std::memcpy(values, bytes, sizeof values);
        for (int lane = 0; lane < 4; ++lane) {
            sums[lane] = (sums[lane] ^ values[lane]) * 0x9E3779B97F4A7C15;
            sums[lane] ^= sums[lane] >> 32;
        }
    }
    for (const std::uint64_t sum : sums) Add(sum);
    for (std::uint64_t eight = 0; count; Add(eight)) {
        const std::size_t part = std::min<std::size_t>(count, 8);
        eight = 0;
        std::memcpy(&eight, bytes, part);
        bytes += part, count -= part;
    }
}

void PagePictures::Name::AddPixels(const Bitmap& bitmap)
{
    const PixelSize size = bitmap.GetSize();
    Add(std::uint64_t(size.width) << 32 | std::uint32_t(size.height));
    Add(bitmap.IsOpaque());
    for (std::int32_t y = 0; y < size.height; ++y) AddBytes(bitmap.GetRow(y), std::size_t(size.width) * 4);
}

bool PagePictures::Keep(std::uint64_t bytes)
{
    is_full_ = is_full_ || !bytes_left_.TryTake(bytes);
    return !is_full_;
}

cairo_surface_t* PagePictures::Use(Bitmap& bitmap, const Name& use)
{
    const PixelSize size = bitmap.GetSize();
    Name name = use;
    name.AddPixels(bitmap);
    const auto known = pictures_.find(name);
    if (known != pictures_.end()) return known->second.surface;
    // This one is still shown, whatever it takes.
    Keep(std::uint64_t(size.width) * std::uint64_t(size.height) * 4);
    // The caller may go on drawing on its own.
    const ISmartPtr<Bitmap> pixels = Bitmap::Create(size);
    for (std::int32_t y = 0; y < size.height; ++y) std::copy_n(bitmap.GetPixels(y), size.width, pixels->GetPixels(y));
    Picture& picture = pictures_[name];
    picture.pixels = pixels;
    picture.surface = cairo_.image_surface_create_for_data(pixels->GetRow(0),
                                                           bitmap.IsOpaque() ? CAIRO_FORMAT_RGB24 : CAIRO_FORMAT_ARGB32,
                                                           size.width, size.height, int(pixels->GetStride()));
    SetName(picture.surface, name);
    return picture.surface;
}

void PagePictures::Clear()
{
    for (const auto& [name, picture] : pictures_) {
        // What is still needed gets pixels of its own now.
        cairo_.surface_finish(picture.surface);
        cairo_.surface_destroy(picture.surface);
    }
    pictures_.clear();
    bytes_left_ = CStepBudget(Limits::PrintedPage);
    is_full_ = false;
}

void PagePictures::SetName(cairo_surface_t* surface, const Name& name) const
{
    Attach(surface, CAIRO_MIME_TYPE_UNIQUE_ID, &name, sizeof name);
}

void PagePictures::Attach(cairo_surface_t* surface, const char* kind, const void* data, std::size_t size) const
{
    auto* copy = new unsigned char[size];
    std::memcpy(copy, data, size);
    const auto forget = [](void* bytes) { delete[] static_cast<unsigned char*>(bytes); };
    if (cairo_.surface_set_mime_data(surface, kind, copy, size, forget, copy) != CAIRO_STATUS_SUCCESS) delete[] copy;
}

PagePattern::PagePattern(PagePictures& pictures, const Brush& brush, const PaintedArea& area, Use use, float opacity)
    : cairo_(pictures.GetCairo()),
      pictures_(&pictures),
      brush_(&brush),
      area_(area),
      use_(use),
      group_opacity_(std::clamp(opacity, 0.0f, 1.0f)),
      opacity_(std::clamp(brush.GetOpacity(), 0.0f, 1.0f) * group_opacity_)
{
    const bool is_mixed = brush.extend_x_ != brush.extend_y_ && brush.GetBrushKind() == Brush::Kind::Bitmap;
    if (brush.GetBrushKind() == Brush::Kind::Solid) {
        const Color& color = brush.GetColor();
        pattern_ = cairo_.pattern_create_rgba(color.red, color.green, color.blue, color.alpha * opacity_);
    } else if (!PageCanvas::IsUsable(brush.GetTransform())) {
        return;
    } else if (is_mixed && IsPeriodic(brush.extend_x_) && IsPeriodic(brush.extend_y_)) {
        MakeDoubleTile();
    } else if (is_mixed || ShowsItsBack()) {
        MakePixels();
    } else {
        MakeAsItIs();
    }
}

PagePattern::PagePattern(const PagePictures& pictures, IByteSource& photograph, const qv_matrix& place)
    : cairo_(pictures.GetCairo())
{
    std::vector<std::uint8_t> file(std::size_t(photograph.GetSize()));
    file.resize(photograph.ReadAt(0, file.data(), file.size()));
    // Viewers get the file, so one pixel will do for the picture itself.
    pixels_ = Bitmap::Create({1, 1});
    surface_ =
        cairo_.image_surface_create_for_data(pixels_->GetRow(0), CAIRO_FORMAT_RGB24, 1, 1, int(pixels_->GetStride()));
    PagePictures::Name name;
    name.AddBytes(file.data(), file.size());
    pictures.SetName(surface_, name);
    pictures.Attach(surface_, CAIRO_MIME_TYPE_JPEG, file.data(), file.size());
    pattern_ = cairo_.pattern_create_for_surface(surface_);
    SetMatrix(place);
}

PagePattern::~PagePattern()
{
    // The context keeps the pattern until another one is set. Now is the last moment to copy the pixels for the page.
    if (surface_) cairo_.surface_finish(surface_);
    if (pattern_) cairo_.pattern_destroy(pattern_);
    if (surface_) cairo_.surface_destroy(surface_);
}

/// Of two circles beside each other, one may end in front of the other. For cairo what ends is clear, and hides what
/// lies behind it as colours do. Where a ring ends at its first circle, some viewers let that colour shine beyond it.
bool PagePattern::ShowsItsBack() const
{
    if (brush_->GetBrushKind() != Brush::Kind::Radial || (brush_->extends_start_ && brush_->extends_end_)) return false;
    const double distance = (brush_->end_ - brush_->start_).GetLength();
    return (!brush_->extends_start_ && brush_->radius0_ != 0) ||
           distance > std::fabs(std::fabs(brush_->radius1_) - std::fabs(brush_->radius0_));
}

void PagePattern::MakeAsItIs()
{
    static constexpr cairo_extend_t extends[] = {CAIRO_EXTEND_PAD, CAIRO_EXTEND_REPEAT, CAIRO_EXTEND_REFLECT,
                                                 CAIRO_EXTEND_NONE};
    cairo_extend_t extend = extends[std::size_t(brush_->extend_x_)];
    if (brush_->GetBrushKind() == Brush::Kind::Bitmap) {
        UseBitmap(*brush_->bitmap_, GetPictureOpacity());
        // Where a picture goes on beyond its edges a larger one is made; as a stencil that turns black.
        if (extend == CAIRO_EXTEND_PAD && (use_ == Use::Mask || !ReachesBeyondPicture())) extend = CAIRO_EXTEND_NONE;
    } else {
        pattern_ =
            brush_->GetBrushKind() == Brush::Kind::Linear
                ? cairo_.pattern_create_linear(brush_->start_.x, brush_->start_.y, brush_->end_.x, brush_->end_.y)
                : cairo_.pattern_create_radial(brush_->start_.x, brush_->start_.y, std::fabs(brush_->radius0_),
                                               brush_->end_.x, brush_->end_.y, std::fabs(brush_->radius1_));
        AddStops();
    }
    cairo_.pattern_set_extend(pattern_, extend);
    SetMatrix(brush_->GetTransform());
}

/// Files keep a single mask with each picture. So that nothing is lost, this one fades for both.
float PagePattern::GetPictureOpacity() const
{
    const auto is_whole = [](const Brush& brush) {
        return brush.GetBrushKind() == Brush::Kind::Bitmap && brush.extend_x_ == brush.extend_y_;
    };
    const Brush* partner = area_.partner;
    if (!partner || !is_whole(*partner)) return opacity_;
    return use_ == Use::Mask ? opacity_ * std::clamp(partner->GetOpacity(), 0.0f, 1.0f) : group_opacity_;
}

/// Whether more is painted than the picture holds, by half a pixel at least.
bool PagePattern::ReachesBeyondPicture() const
{
    if (!area_.shape) return true;
    const qv_rect painted = area_.shape->GetBounds(brush_->GetTransform().GetInverse());
    const double slack = 0.5 / std::max((brush_->GetTransform() * area_.device).GetMaxScale(), 1e-9);
    const PixelSize size = brush_->bitmap_->GetSize();
    return painted.x < -slack || painted.y < -slack || painted.GetMaxX() > size.width + slack ||
           painted.GetMaxY() > size.height + slack;
}

void PagePattern::SetMatrix(const qv_matrix& placed)
{
    const cairo_matrix_t inverse = PageCanvas::ToCairo(placed.GetInverse());
    cairo_.pattern_set_matrix(pattern_, &inverse);
}

void PagePattern::AddStops()
{
    const auto add = [&](double position, const Color& color, float alpha) {
        cairo_.pattern_add_color_stop_rgba(pattern_, position, color.red, color.green, color.blue, alpha * opacity_);
    };
    const std::vector<GradientStop>& stops = brush_->stops_;
    if (stops.empty()) return;
    // Of two stops in one place viewers take the wrong one for what lies beyond.
    constexpr float edge = 0.0002f;
    const float first = brush_->extends_start_ ? 0 : edge, last = brush_->extends_end_ ? 1 : 1 - edge;
    if (!brush_->extends_start_) add(0, stops.front().color, 0);
    for (std::size_t index = 0; index < stops.size(); ++index) {
        const GradientStop& stop = stops[index];
        if (index && brush_->linear_light_) AddStopsBetween(stops[index - 1], stop, add);
        add(std::clamp(stop.position, first, last), stop.color, stop.color.alpha);
    }
    if (!brush_->extends_end_) add(1, stops.back().color, 0);
}

/// Repeated and mirrored, the same is a larger tile that is only repeated.
void PagePattern::MakeDoubleTile()
{
    const PixelSize size = brush_->bitmap_->GetSize();
    const std::int32_t across = brush_->extend_x_ == Extend::Mirror ? 2 : 1, along = 3 - across;
    pixels_ = Bitmap::Create({size.width * across, size.height * along});
    for (std::int32_t y = 0; y < size.height * along; ++y) {
        const Pixel* row = brush_->bitmap_->GetPixels(std::min(y, 2 * size.height - 1 - y));
        Pixel* out = std::copy_n(row, size.width, pixels_->GetPixels(y));
        if (across == 2) std::reverse_copy(row, row + size.width, out);
    }
    UseBitmap(*pixels_, opacity_);
    cairo_.pattern_set_extend(pattern_, CAIRO_EXTEND_REPEAT);
    SetMatrix(brush_->GetTransform());
}

PagePictures::Name PagePattern::GetUseName(const Bitmap& bitmap) const
{
    PagePictures::Name name;
    name.Add(std::uint64_t(use_));
    const Brush* partner = area_.partner;
    if (!partner) return name;
    name.Add(std::uint64_t(partner->GetBrushKind()));
    if (partner->GetBrushKind() != Brush::Kind::Bitmap) return name;
    name.Add(partner->GetTransform() == brush_->GetTransform());
    if (use_ == Use::Mask) {
        // With an opaque picture of the same size it is written as that one's mask, otherwise as a picture that has one
        // itself.
        name.Add(partner->bitmap_->GetSize() == bitmap.GetSize());
        name.Add(HasClearPixels(*partner->bitmap_));
        return name;
    }
    name.Add(std::bit_cast<std::uint32_t>(partner->GetOpacity() * brush_->GetOpacity()));
    name.AddPixels(*partner->bitmap_);
    return name;
}

void PagePattern::UseBitmap(Bitmap& bitmap, float opacity)
{
    if (opacity < 1) pixels_ = MakeFaded(bitmap, opacity);
    pattern_ = cairo_.pattern_create_for_surface(pictures_->Use(opacity < 1 ? *pixels_ : bitmap, GetUseName(bitmap)));
    const bool is_sharp = brush_->sampling_ == Sampling::Nearest;
    cairo_.pattern_set_filter(pattern_, is_sharp ? CAIRO_FILTER_NEAREST : CAIRO_FILTER_BILINEAR);
}

/// What cairo doesn't know is read pixel by pixel.
void PagePattern::MakePixels()
{
    const PixelRect& box = area_.box;
    if (box.IsEmpty()) return;
    pixels_ = Bitmap::Create({box.GetWidth(), box.GetHeight()});
    const BrushReader reader(*brush_, area_.device);
    for (std::int32_t y = 0; y < box.GetHeight() && !reader.IsEmpty(); ++y) {
        const Pixel* row = reader.Read(box.left, box.top + y, box.GetWidth(), pixels_->GetPixels(y));
        if (row != pixels_->GetPixels(y)) std::copy_n(row, box.GetWidth(), pixels_->GetPixels(y));
    }
    UseBitmap(*pixels_, group_opacity_);
    SetMatrix(qv_matrix::Translation(box.left, box.top) * area_.device.GetInverse());
}

} // namespace QV::Drawing
