// Pages of documents and pictures copied into XPS documents.
#include "composed/ViewableImage.h"
#include "xps/Navigation.h"
#include "xps/Package.h"
#include "xps/ViewableXPS.h"
#include "xps/pages/OutlineEntries.h"
#include "xps/pages/PageCloner.h"

namespace QV::XPS {

namespace {

// Flattens the tree depth first, each item ahead of its children. A chapter at level 1 with two
// sections gives the levels 1, 2, 2. The parent passed in isn't listed itself.
void ListEntries(const COutlineItem& parent, std::int32_t level, const CPageCloner& cloner, CDocStructure& from,
                 std::string_view folder, std::vector<SOutlineEntry>& entries)
{
    for (const ISmartPtr<COutlineItem>& item : parent.GetChildren()) {
        const std::u16string uri = item->GetTarget();
        // The last field is taken from the source's own target, so it doesn't depend on what
        // MapUri makes of it.
        entries.push_back({level, item->GetDescription(),
                           cloner.MapUri(uri, from.GetDocument(), from.GetFolder(), folder), !uri.empty()});
        ListEntries(*item, level + 1, cloner, from, folder, entries);
    }
}

// Copies pages through a cloner that other combiners into the same target may share. Links and the
// outline wait until Finish, because they can lead to pages that are copied later than the place
// that names them.
class CXPStoXPSCombiner final : public CSinglePageCombiner {
public:
    CXPStoXPSCombiner(const ISmartPtr<CDocument>& source, CDocument& target, std::uint32_t options)
        : package_(&source->GetPackage()),
          source_(source),
          target_(&target),
          options_(options),
          cloner_(target.ShareCloner(options))
    {}

    void CopyPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t) override
    {
        // CreateCombinerToXPS doesn't compare source and target, so a document copied into itself
        // is refused here.
        if (source_.Get() == target_.Get()) ThrowError(Error::InvalidUse);
        const ISmartPtr<CPage> copy = cloner_->AddPage(*source_->GetOwnPage(source_index), target_index);
        // The first in order of copying, not in the document: if source page 3 is copied before
        // page 0, the copy of page 3 is kept.
        if (!first_page_) first_page_ = copy;
    }
    void Finish() override
    {
        cloner_->FixLinks();
        // Without a copied page the outline has nothing to be attached to.
        if (options_ & CombineFlag::Outline && first_page_) CopyOutline();
    }

private:
    std::uint32_t GetSourceCount() override { return source_->GetPageCount(); }
    void CopyOutline();

    /// Without it the source has no pages.
    ISmartPtr<IPackageEx> package_;
    ISmartPtr<CDocument> source_, target_;
    std::uint32_t options_;
    std::shared_ptr<CPageCloner> cloner_;
    ISmartPtr<CPage> first_page_;
};

void CXPStoXPSCombiner::CopyOutline()
{
    CDocStructure* from = source_->FindStructure();
    if (!from || !from->GetOutline({})) return;
    std::vector<SOutlineEntry> entries;
    // The target's structure is created here if there is none, since MapUri needs the folder its
    // entries will be in.
    ListEntries(*from->GetOwnOutline(), 1, *cloner_, *from, target_->GetStructure(true)->GetFolder(), entries);
    // "und" is the standard language tag for an undetermined language.
    AddOutlineEntries(*target_, std::move(entries), *first_page_,
                      from->GetLanguage().empty() ? u"und" : from->GetLanguage());
}

class CImageToXPSCombiner final : public CSinglePageCombiner {
public:
    CImageToXPSCombiner(const ISmartPtr<CViewableImage>& source, const ISmartPtr<IDocumentEx>& target)
        : source_(source),
          target_(target)
    {}

    void CopyPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t) override
    {
        const ISmartPtr<Graphics::IBitmapDataEx>& frame = source_->GetImage(source_index);
        // Checked before the picture is added, so a bad index leaves no unused resource in the
        // package. An index equal to the page count appends.
        if (target_index > target_->GetPageCount()) ThrowError(Error::OutOfRange);
        const double resolution = source_->GetResolution(source_index);
        const ISmartPtr<IImageEx> image =
            target_->GetPackage().GetResources().AddBitmap(frame, Graphics::ImageContainer::PNG);
        const ISmartPtr<IPageEx> page = target_->InsertNewPage(target_index);
        // The file may say another resolution than the one that counts here.
        const qv_size written = image->GetResolution();
        // If the file says 96 and the source counts as 300, the factor is 0.32. Width and height
        // are scaled apart, as the written resolution may differ between them.
        page->PlaceImage(image->GetName(), qv_matrix::Scaling(written.width / resolution, written.height / resolution));
    }
    void Finish() override {}

private:
    std::uint32_t GetSourceCount() override { return source_->GetPageCount(); }

    ISmartPtr<CViewableImage> source_;
    ISmartPtr<IDocumentEx> target_;
};

} // namespace

// Null for a target of another kind, which BeginCombine reports as InvalidParam.
ISmartPtr<ICombiner> CViewableXPS::CreateCombinerToXPS(IBaseDocument& target, std::uint32_t options)
{
    auto* document = dynamic_cast<CDocument*>(&target);
    return document ? MakeRef<CXPStoXPSCombiner>(document_, *document, options) : nullptr;
}

// Documents

std::shared_ptr<CPageCloner> CDocument::ShareCloner(std::uint32_t options)
{
    // Only a weak reference is kept here; the combiners own the cloner. Once the last of them is
    // gone, lock gives null and the next one starts afresh. Other options also lead to a new
    // cloner, while earlier combiners keep theirs.
    std::shared_ptr<CPageCloner> cloner = cloner_.lock();
    if (!cloner || cloner->GetOptions() != options) cloner_ = cloner = std::make_shared<CPageCloner>(*this, options);
    return cloner;
}

ISmartPtr<IPageEx> CDocument::ImportPage(IPageEx& source, std::uint32_t index)
{
    auto* page = dynamic_cast<CPage*>(&source);
    if (!page) ThrowError(Error::InvalidParam);
    // A cloner of its own, not the shared one, so this page's links are settled at once and apart
    // from any combining under way.
    CPageCloner cloner(*this, 0);
    const ISmartPtr<CPage> copy = cloner.AddPage(*page, index);
    cloner.FixLinks();
    return copy;
}

void CDocument::BeginCombine(IBaseDocument& source, std::uint32_t options)
{
    if (&source == static_cast<IBaseDocument*>(this)) ThrowError(Error::InvalidParam);
    const auto* document = dynamic_cast<const CDocument*>(&source);
    // Only one source can be combined at a time, and not one from the same package.
    if (combiner_ || (document && &document->GetOwner() == &GetOwner())) ThrowError(Error::InvalidUse);
    const ISmartPtr<Viewer::IDocumentProvider> pages = source.CreateViewable();
    // Stays null on failure, so BeginCombine can be called again with another source.
    combiner_ = pages ? pages->CreateCombinerToXPS(*this, options) : nullptr;
    if (!combiner_) ThrowError(Error::InvalidParam);
}

static ICombiner& RequireCombiner(const ISmartPtr<ICombiner>& combiner)
{
    if (!combiner) ThrowError(Error::InvalidUse);
    return *combiner;
}

void CDocument::CombinePage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask)
{
    RequireCombiner(combiner_).AddPage(source_index, target_index, annotation_mask);
}

void CDocument::CombinePages(std::uint32_t target_index, std::uint32_t annotation_mask, ICombineProgress* progress)
{
    RequireCombiner(combiner_).AddPages(target_index, annotation_mask, progress);
}

void CDocument::EndCombine()
{
    RequireCombiner(combiner_);
    // Taken out of the member first: even if Finish throws, the document is ready for another
    // BeginCombine. The temporary keeps the combiner alive until Finish returns.
    std::exchange(combiner_, nullptr)->Finish();
}

} // namespace QV::XPS

namespace QV {

// The options have no effect on pictures. The combiner holds a counted reference to this image, so
// the image lasts as long as it does.
ISmartPtr<ICombiner> CViewableImage::CreateCombinerToXPS(IBaseDocument& target, std::uint32_t)
{
    auto* document = dynamic_cast<XPS::IDocumentEx*>(&target);
    return document ? MakeRef<XPS::CImageToXPSCombiner>(ISmartPtr<CViewableImage>(this),
                                                        ISmartPtr<XPS::IDocumentEx>(document))
                    : nullptr;
}

} // namespace QV
