// Pictures into PDF: each becomes a page of its size.
#include "layout/ViewableImage.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/DocumentEx.h"
#include "pdf/core/document/DocCollections.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV {

namespace {

// Holds a reference to the source, which therefore lives as long as the combiner. The target is
// held by a plain reference and must outlive it.
class CImageCombiner final : public CRefCounter<ICombiner> {
public:
    CImageCombiner(const ISmartPtr<CViewableImage>& source, PDF::IDocumentEx& target) : source_(source), target_(target)
    {}

    void AddPages(std::uint32_t insert_index, std::uint32_t annotation_mask, ICombineProgress* progress) override
    {
        const std::uint32_t count = source_->GetPageCount();
        for (std::uint32_t page = 0; page < count; ++page) {
            // Asked before each page. Pages inserted before a refusal stay in the target.
            if (progress && !progress->OnPage(page, count)) return;
            // The target index grows along with the source index, so the pictures keep their
            // order: inserted at 3, they become pages 3, 4, 5.
            AddPage(page, insert_index + page, annotation_mask);
        }
    }
    void AddPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t) override
    {
        constexpr std::uint32_t quality = 50;
        constexpr double points_per_inch = 72;
        const ISmartPtr<Graphics::IBitmapDataEx>& frame = source_->GetImage(source_index);
        // An index equal to the count is allowed and appends. The check stands before the picture
        // is created, so a wrong index adds nothing to the target.
        if (target_index > target_.GetPages()->GetCount()) ThrowError(Error::OutOfRange);
        const ISmartPtr<PDF::IXOImage> picture =
            target_.GetCollections().CreateImageFromBitmap(frame, PDF::ImageFilter::Unknown, quality);
        // Points per pixel: at 300 dots per inch it is 0.24, and 2480 pixels become 595.2 points.
        const double scale = points_per_inch / source_->GetResolution(source_index);
        const ISmartPtr<PDF::IPageEx> page = target_.GetPages()->InsertPage(target_index);
        // New pages are like their neighbours.
        PDF::IDictionary& entries = page->GetDictionary();
        const qv_rect box(0, 0, frame->GetWidth() * scale, frame->GetHeight() * scale);
        entries.Set("MediaBox", PDF::RectToArray(entries.GetFactory(), box));
        // In PDF a page that lacks a crop box or a rotation takes it from the nodes above, and one
        // meant for other pages would cut or turn the picture.
        PDF::KeepFromInheriting(entries);
        // Must be the same factor as in the box, or picture and page would differ in size.
        page->PlaceContent(*picture, qv_matrix::Scaling(scale, scale), false, false);
    }
    void Finish() override { target_.GetCollections().GetCatalog().GetOwner().SetModified(); }

private:
    ISmartPtr<CViewableImage> source_;
    PDF::IDocumentEx& target_;
};

} // namespace

// Null when the target is no PDF document.
ISmartPtr<ICombiner> CViewableImage::CreateCombinerToPDF(IBaseDocument& target, std::uint32_t)
{
    auto* document = dynamic_cast<PDF::IDocumentEx*>(&target);
    return document ? MakeRef<CImageCombiner>(ISmartPtr<CViewableImage>(this), *document) : nullptr;
}

} // namespace QV
