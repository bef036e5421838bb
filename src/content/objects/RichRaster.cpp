#include "content/objects/RichRaster.h"

#include "content/Transfer.h"
#include "pdf/content/images/XOImage.h"

namespace QV::Content {

static qv_size GetImageSize(const ISmartPtr<IRefObject>& image)
{
    if (const auto* picture = QueryInterface<PDF::IXOImage>(image.Get()))
        return {double(std::max(picture->GetWidth(), 0)), double(std::max(picture->GetHeight(), 0))};
    if (const auto* bitmap = QueryInterface<Graphics::IBitmapData>(image.Get()))
        return {double(bitmap->GetWidth()), double(bitmap->GetHeight())};
    return {};
}

qv_size CRichRaster::GetPixelSize() const
{
    if (paint_.shared) return {double(paint_.shared->GetWidth()), double(paint_.shared->GetHeight())};
    return GetImageSize(paint_.image);
}

qv_matrix CRichRaster::GetInnerMatrix() const
{
    const qv_size size = GetPixelSize();
    const qv_matrix pixels = qv_matrix::Scaling(size.width, size.height);
    return GetRootContent().IsYUp() ? pixels : qv_matrix(1, 0, 0, -1, 0, 1) * pixels;
}

ISmartPtr<Graphics::IBitmapData> CRichRaster::GetBitmapData()
{
    if (paint_.shared) return paint_.shared->GetBitmap();
    if (auto* picture = QueryInterface<PDF::IXOImage>(paint_.image.Get())) return picture->GetBitmap();
    return QueryInterface<Graphics::IBitmapData>(paint_.image);
}

void CRichRaster::SetPaint(const Paint& paint)
{
    paint_ = paint;
    NotifyChanged();
}

void CRichRaster::SetPicture(const Paint& picture, const qv_size& size)
{
    const qv_size old_size = GetPixelSize();
    if (!size.width || !size.height || (old_size.width && !(size == old_size))) ThrowError(Error::InvalidUse);
    const bool is_first = !paint_.image && !paint_.shared;
    const auto step = BeginStep(GetRootContent());
    EditPaint(*this, [&](Paint& paint) { paint = picture; });
    // Upright in the corner of the page.
    if (is_first && GetRootContent().IsYUp())
        SetOwnMatrix(qv_matrix(1, 0, 0, -1, 0, size.height) * GetParentMatrix().GetInverse());
}

static bool CanBeInline(const Graphics::IBitmapData& bitmap)
{
    constexpr std::uint64_t most_pixels = 1024;
    const Graphics::PixelFormat format = bitmap.GetPixelFormat();
    return (Graphics::IsGrey(format) || format == Graphics::PixelRGB24) &&
           std::uint64_t(bitmap.GetWidth()) * bitmap.GetHeight() <= most_pixels;
}

void CRichRaster::SetBitmap(const ISmartPtr<Graphics::IBitmapData>& bitmap)
{
    if (!bitmap) ThrowError(Error::InvalidParam);
    SetPicture({.image = bitmap, .is_inline = CanBeInline(*bitmap)}, GetImageSize(bitmap));
}

void CRichRaster::SetSharedBitmap(const ISmartPtr<ISharedBitmap>& bitmap)
{
    if (!bitmap) ThrowError(Error::InvalidParam);
    SetPicture({.image = paint_.image, .shared = bitmap}, {double(bitmap->GetWidth()), double(bitmap->GetHeight())});
}

void CRichRaster::SetMaskBrush(IBrush* brush)
{
    EditPaint(*this, [&](Paint& paint) { paint.brush = CBaseBrush::FromInterface(brush, GetRootContent()); });
}

void CRichRaster::MovePaint(const qv_matrix& movement)
{
    CBaseBrush* moved = paint_.brush ? &paint_.brush->CloneMoved(movement) : nullptr;
    if (moved != paint_.brush) EditPaint(*this, [&](Paint& paint) { paint.brush = moved; });
}

CBaseObject& CRichRaster::Clone(CRichCollection& owner)
{
    CRichContent& target = owner.GetRootContent();
    CRichRaster& copy = *target.GetHeap().New<CRichRaster>(owner);
    CopyTo(copy);
    // The first row is on top in either kind of content.
    if (target.IsYUp() != GetRootContent().IsYUp())
        copy.InitMatrix(qv_matrix(1, 0, 0, -1, 0, GetPixelSize().height) * GetOwnMatrix());
    copy.paint_ = paint_;
    copy.paint_.image = TakeImage(paint_.image, target);
    if (paint_.brush) copy.paint_.brush = &paint_.brush->CloneTo(target);
    return copy;
}

} // namespace QV::Content
