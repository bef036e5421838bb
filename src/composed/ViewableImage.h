// The frames of a picture as pages.
#pragma once

#include "platform/documents/DocumentProvider.h"
#include "platform/graphics/BitmapData.h"

namespace QV {

class IImageDocument;

/// The picture and what hangs on it.
std::vector<ISmartPtr<Graphics::IBitmapDataEx>> ListFrames(const ISmartPtr<Graphics::IBitmapDataEx>& picture);
/// For a single frame: what hangs on it is no page.
ISmartPtr<IImageDocument> CreateFrameDocument();

/// Page space is the frame's pixels. Sizes are in units of the finest frame, so each frame has its true size.
class CViewableImage final : public Viewer::CBaseDocumentProvider {
public:
    CViewableImage(const ISmartPtr<IBaseDocument>& document, std::vector<ISmartPtr<Graphics::IBitmapDataEx>> frames);

    std::uint32_t GetUnitsPerInch() override { return units_per_inch_; }
    std::uint32_t GetPageCount() override { return std::uint32_t(frames_.size()); }
    qv_size GetPageSize(std::uint32_t page) override;
    std::u16string GetPageLabel(std::uint32_t page) override;
    qv_matrix GetPageMatrix(std::uint32_t page, double zoom, std::int32_t rotation, double x, double y,
                            double units_per_inch) override;
    bool DrawPage(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                  std::uint32_t flags) override;
    bool DrawPageEx(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                    std::uint32_t flags, std::uint32_t annotation_mask) override;
    ISmartPtr<IBaseDocument> GetSourceDocument() override { return document_; }
    ISmartPtr<ICombiner> CreateCombinerToPDF(IBaseDocument& target, std::uint32_t options) override;
    ISmartPtr<ICombiner> CreateCombinerToXPS(IBaseDocument& target, std::uint32_t options) override;

    const ISmartPtr<Graphics::IBitmapDataEx>& GetImage(std::uint32_t page) const;
    /// Of one frame, in dots per inch.
    double GetResolution(std::uint32_t page) const;

private:
    ISmartPtr<IBaseDocument> document_;
    std::vector<ISmartPtr<Graphics::IBitmapDataEx>> frames_;
    std::uint32_t units_per_inch_ = 0;
};

} // namespace QV
