/*
 * Shows bitmap frames as pages and lets frames of different resolution appear in their true
 * proportions. The constructor picks one unit for the whole document, the highest resolution among
 * the frames, and page sizes are converted to it. Matrices start from the pixels of a frame
 * instead, which is what DrawPageEx hands to the context.
 */
#include "composed/ViewableImage.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "graphics/contexts/DrawingContext.h"

namespace QV {

using Graphics::IBitmapDataEx;

CViewableImage::CViewableImage(const ISmartPtr<IBaseDocument>& document, std::vector<ISmartPtr<IBitmapDataEx>> frames)
    : document_(document),
      frames_(std::move(frames))
{
    constexpr std::uint32_t usual = 96;
    for (const ISmartPtr<IBitmapDataEx>& frame : frames_)
        units_per_inch_ = std::max(units_per_inch_, ClampTo<std::uint32_t>(frame->GetResolution()));
    // Reached without frames or when no frame has a usable resolution; later divisions need a
    // value above zero.
    if (units_per_inch_ == 0) units_per_inch_ = usual;
}

const ISmartPtr<IBitmapDataEx>& CViewableImage::GetImage(std::uint32_t page) const
{
    if (page >= frames_.size()) ThrowError(Error::OutOfRange);
    return frames_[page];
}

// A resolution below 1 is replaced by the common unit, so such a frame counts one unit per pixel.
double CViewableImage::GetResolution(std::uint32_t page) const
{
    const double resolution = GetImage(page)->GetResolution();
    return resolution >= 1 ? resolution : units_per_inch_;
}

qv_size CViewableImage::GetPageSize(std::uint32_t page)
{
    // With frames of 300 and 150 dpi the unit is 1/300 inch: 600 pixels at 150 dpi become 1200
    // units, or 4 inches. GetResolution also checks the index for the unchecked accesses below.
    const double scale = units_per_inch_ / GetResolution(page);
    return {frames_[page]->GetWidth() * scale, frames_[page]->GetHeight() * scale};
}

std::u16string CViewableImage::GetPageLabel(std::uint32_t page)
{
    // Called only for its range check.
    GetImage(page);
    return FromUtf8(std::to_string(page + 1));
}

qv_matrix CViewableImage::GetPageMatrix(std::uint32_t page, double zoom, std::int32_t rotation, double x, double y,
                                        double units_per_inch)
{
    const double scale = units_per_inch / GetResolution(page) * zoom;
    const qv_matrix turned = qv_matrix::Scaling(scale, scale) * qv_matrix::Rotation(rotation);
    // Turning about the origin moves the frame away from it, so the turned bounds are measured and
    // their corner is shifted to (x, y).
    qv_rect shown(0, 0, frames_[page]->GetWidth(), frames_[page]->GetHeight());
    shown.Transform(turned);
    return turned * qv_matrix::Translation(x - shown.x, y - shown.y);
}

bool CViewableImage::DrawPage(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                              std::uint32_t flags)
{
    return DrawPageEx(page, context, matrix, flags, 0);
}

bool CViewableImage::DrawPageEx(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                                std::uint32_t, std::uint32_t)
{
    const ISmartPtr<IBitmapDataEx> frame = GetImage(page);
    struct Closing {
        ~Closing()
        {
            if (is_opened) context.Close();
        }
        Graphics::IDrawingContextEx& context;
        bool is_opened;
    };
    // Closes the context even when drawing throws, but only if Open returned true.
    const Closing closing{context, context.Open()};
    context.DrawImage(*frame, matrix, nullptr, 1);
    return false;
}

} // namespace QV
