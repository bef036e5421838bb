// Pictures into PDF: each becomes a page of its size.
#include "codecs/images/PhotographRows.h"
#include "composed/ViewableImage.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/DocumentEx.h"
#include "pdf/core/document/DocCollections.h"

namespace QV {

namespace {

// Puts one frame of the source on one new page of the target per call of `CopyPage`. The target is
// held by reference and has to outlive the combiner, while the source is kept alive by it.
class CImageCombiner final : public CSinglePageCombiner {
public:
    CImageCombiner(const ISmartPtr<CViewableImage>& source, PDF::IDocumentEx& target) : source_(source), target_(target)
    {}

    void CopyPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t) override
    {
        constexpr std::uint32_t quality = 50;
        constexpr double points_per_inch = 72;
        const ISmartPtr<Graphics::IBitmapDataEx>& frame = source_->GetImage(source_index);
        // Equal to the page count is allowed and appends. The check comes before the picture is
        // created, so that a wrong index leaves none behind in the target.
        if (target_index > target_.GetPages()->GetCount()) ThrowError(Error::OutOfRange);
        // Readers show the file as it is stored, so the page turns it.
        const Graphics::SPhotograph photograph = Graphics::GetPhotograph(*frame);
        // A photograph that still has its file goes in from that file; other frames are handed
        // over as bitmaps with the quality above.
        const ISmartPtr<PDF::IXOImage> picture =
            photograph.file ? target_.GetCollections().CreateImageFromStream(photograph.file)
                            : target_.GetCollections().CreateImageFromBitmap(frame, PDF::ImageFilter::Unknown, quality);
        // Points per pixel. At 300 dots per inch it is 0.24, so 2550 by 3300 pixels make a page of
        // 612 by 792 points.
        const double scale = points_per_inch / source_->GetResolution(source_index);
        const qv_size size(frame->GetWidth() * scale, frame->GetHeight() * scale);
        const ISmartPtr<PDF::IPageEx> page = PDF::InsertPageOfSize(*target_.GetPages(), target_index, size);
        page->PlaceContent(*picture, photograph.GetTurn(true) * qv_matrix::Scaling(scale, scale), false, false);
    }
    void Finish() override { target_.GetCollections().GetCatalog().GetOwner().SetModified(); }

private:
    std::uint32_t GetSourceCount() override { return source_->GetPageCount(); }

    ISmartPtr<CViewableImage> source_;
    PDF::IDocumentEx& target_;
};

} // namespace

ISmartPtr<ICombiner> CViewableImage::CreateCombinerToPDF(IBaseDocument& target, std::uint32_t)
{
    // Targets that aren't PDF get a null combiner, not an error.
    auto* document = dynamic_cast<PDF::IDocumentEx*>(&target);
    return document ? MakeRef<CImageCombiner>(ISmartPtr<CViewableImage>(this), *document) : nullptr;
}

} // namespace QV
