// A picture on a page.
#pragma once

#include "content/objects/RichCollection.h"
#include "content/paint/Brushes.h"

namespace QV::Content {

/// Its own space counts pixels. Where the content's y axis points up, the first row lies at y = height.
class CRichRaster final : public CRichObject<IRichRaster> {
public:
    static constexpr ObjectType Type = ObjectType::Raster;
    struct Paint {
        /// An image of the document (`PDF::IXOImage`), which is written back as it is, or pixels in memory.
        ISmartPtr<IRefObject> image{};
        /// Comes before the image when both are there.
        ISmartPtr<ISharedBitmap> shared{};
        /// What a stencil is painted with; null for pictures.
        CBaseBrush* brush = nullptr;
        /// Small enough to stand in the page's content itself.
        bool is_inline = false;
    };

    explicit CRichRaster(CRichCollection& owner) : CRichObject(owner) {}

    ISmartPtr<Graphics::IBitmapData> GetBitmapData() override;
    void SetBitmap(const ISmartPtr<Graphics::IBitmapData>& bitmap) override;
    ISmartPtr<ISharedBitmap> GetSharedBitmap() const override { return paint_.shared; }
    void SetSharedBitmap(const ISmartPtr<ISharedBitmap>& bitmap) override;
    IBrush* GetMaskBrush() const override { return CBaseBrush::ToInterface(paint_.brush); }
    void SetMaskBrush(IBrush* brush) override;

    ObjectType GetObjectType() const override { return Type; }
    const Paint& GetPaint() const { return paint_; }
    /// Records nothing: for objects that are being made.
    void SetPaint(const Paint& paint);
    /// In pixels; empty without a picture.
    qv_size GetPixelSize() const;

    qv_matrix GetInnerMatrix() const override;
    qv_rect GetOwnBounds() override { return {0, 0, GetPixelSize()}; }
    const char* GetMaskKind() const override { return paint_.brush ? "Alpha" : "Luminosity"; }
    void AddInner(InnerContents& inner, bool) override
    {
        if (paint_.brush) paint_.brush->AddInner(inner);
    }
    void MovePaint(const qv_matrix& movement) override;
    CBaseObject& Clone(CRichCollection& owner) override;

private:
    void SetPicture(const Paint& picture, const qv_size& size);

    Paint paint_;
};

} // namespace QV::Content
