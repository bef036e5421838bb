// Brushes on printed pages.
#pragma once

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
    ~PagePattern();
    PagePattern(const PagePattern&) = delete;
    PagePattern& operator=(const PagePattern&) = delete;

    /// Null when there is nothing to paint.
    cairo_pattern_t* Get() const { return pattern_; }

private:
    void MakeAsItIs();
    void SetMatrix(const qv_matrix& placed);
    void AddStops();
    void MakeDoubleTile();
    void UseBitmap(Bitmap& bitmap, float opacity);
    void MakePixels();
    bool ReachesBeyondPicture() const;

    const OS::SPagesModule& cairo_;
    const Brush& brush_;
    const PaintedArea area_;
    Use use_;
    float group_opacity_;
    /// With that of the brush.
    float opacity_;
    ISmartPtr<Bitmap> pixels_;
    cairo_surface_t* surface_ = nullptr;
    cairo_pattern_t* pattern_ = nullptr;
};

} // namespace QV::Drawing
