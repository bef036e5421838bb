// A drawing context whose pixels lie in memory.
#pragma once

#include "graphics/contexts/DrawingContext.h"

namespace QV::Graphics {

/// For thumbnails, kept pages and everything that is drawn first and shown later.
class CBitmapContext final : public IDrawingContextEx {
public:
    /// Clear, with the drawing options of the application's settings. Code 0x4007 for a size that no picture has. Who
    /// draws on an alpha-only one gets code 0x4008: others fill it.
    static ISmartPtr<CBitmapContext> Create(std::uint32_t width, std::uint32_t height, const qv_point& dpi,
                                            bool alpha_only);

    const ISmartPtr<Drawing::Bitmap>& GetBitmap() const { return bitmap_; }
    /// Draws this one's pixels, each a unit under the matrix and then moved by (x, y). A closed target is opened for
    /// it. With a matrix the pixels are smoothed. An alpha-only context draws nothing.
    void DrawContext(IDrawingContextEx& target, double x, double y, const qv_matrix* matrix) const;
    /// Null for an alpha-only context.
    ISmartPtr<IBitmapDataEx> CreateBitmapData(bool blue_first) const override;

private:
    template<class T, class... Arguments>
    friend ISmartPtr<T> QV::MakeRef(Arguments&&... arguments);
    explicit CBitmapContext(const ISmartPtr<Drawing::Bitmap>& bitmap);

    ISmartPtr<Drawing::Bitmap> bitmap_;
};

/// What lies behind a page, as RGBA: without a colour it is white, as paper is.
CColorValue GetPageBackground(const CColorValue& color);

} // namespace QV::Graphics
