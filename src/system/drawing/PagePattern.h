// Brushes on printed pages.
#pragma once

#include "system/ByteStream.h"
#include "system/PagesModule.h"
#include "system/drawing/Brush.h"
#include "system/drawing/Geometry.h"

namespace QV::Drawing {

/// What a brush is to paint.
struct PaintedArea {
    /// Nothing shows outside, in pixels.
    PixelRect box;
    /// From the brush's units to pixels.
    qv_matrix device;
    /// Null when nothing but the box is known.
    const Geometry* shape = nullptr;
};

/// A brush for cairo, under the matrix that is set while it is used. Pictures are written once a file, however often
/// they are drawn. The brush must live as long.
class PagePattern {
public:
    enum class Use : std::uint8_t { Colors, /** Of the brush, only its alpha counts. */ Mask };

    PagePattern(const OS::SPagesModule& cairo, const Brush& brush, const PaintedArea& area, Use use = Use::Colors,
                float opacity = 1);
    /// A JPEG file, whose unit square `place` leads to units.
    PagePattern(const OS::SPagesModule& cairo, IByteSource& photograph, const qv_matrix& place);
    ~PagePattern();
    PagePattern(const PagePattern&) = delete;
    PagePattern& operator=(const PagePattern&) = delete;

    /// Null when there is nothing to paint.
    cairo_pattern_t* Get() const { return pattern_; }

private:
    struct Name;
    void MakeAsItIs();
    void SetMatrix(const qv_matrix& placed);
    void AddStops();
    void MakeDoubleTile();
    void UseBitmap(Bitmap& bitmap, float opacity);
    /// Pictures of the same name are written once.
    void SetName(const Name& name);
    void Attach(const char* kind, const void* data, std::size_t size);
    void MakePixels();
    bool ReachesBeyondPicture() const;

    const OS::SPagesModule& cairo_;
    /// Null for photographs.
    const Brush* brush_ = nullptr;
    const PaintedArea area_{};
    Use use_ = Use::Colors;
    float group_opacity_ = 1;
    /// With that of the brush.
    float opacity_ = 1;
    ISmartPtr<Bitmap> pixels_;
    cairo_surface_t* surface_ = nullptr;
    cairo_pattern_t* pattern_ = nullptr;
};

} // namespace QV::Drawing
