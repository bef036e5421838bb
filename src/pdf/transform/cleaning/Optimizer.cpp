/*
 * Runs the operations that make a document smaller. Each does its work inside Change, which
 * compares the change number before and after and, if it moved, asks for a full save and drops the
 * undo history. Page contents, the page tree and the choice of pictures are handled here, while
 * places, forms, structure and streams go to cleaners built for the call. The optimizer is made on
 * first request and kept in a cache of the document, so picture settings last from one call to the
 * next.
 */
#include "pdf/transform/cleaning/Optimizer.h"

#include "pdf/content/PagesEx.h"
#include "pdf/content/images/Images.h"
#include "pdf/core/Doc.h"
#include "pdf/transform/cleaning/DataCleaners.h"
#include "pdf/transform/cleaning/FormCleaner.h"
#include "pdf/transform/cleaning/KindEraser.h"
#include "pdf/transform/cleaning/PlaceCleaner.h"
#include "pdf/transform/cleaning/StreamPacking.h"
#include "pdf/transform/cleaning/StructurePruning.h"

#include <span>

namespace QV::PDF {

namespace {

/// The document has one, which goes with its objects.
class CKeptOptimizer final : public CBaseMemObject {
public:
    std::unique_ptr<COptimizer> optimizer;
};

} // namespace

IOptimizer& CDocProps::GetOptimizer()
{
    std::unique_ptr<COptimizer>& optimizer = GetCatalog().GetOwner().GetCache<CKeptOptimizer>().optimizer;
    if (!optimizer) optimizer = std::make_unique<COptimizer>(*this);
    return *optimizer;
}

IOptimizer& CDoc::GetOptimizer()
{
    return dom_->GetDocProps().GetOptimizer();
}

/// Around each operation. What was taken out must not stay in an older part of the file.
template<class Work>
void COptimizer::Change(Work work)
{
    CDom& dom = static_cast<CDom&>(properties_.GetCatalog().GetOwner());
    const std::shared_ptr<IDOMService> kept = dom.Keep();
    CCommonDocProps& options = properties_.GetSaveOptions();
    const CLifeMark& mark = dom.GetObjectStorage().GetLifeMark();
    // An operation that changes nothing leaves this number as it was, and then neither forces a
    // full save nor costs the undo steps.
    const std::uint64_t old_number = mark.GetChangeNumber();
    const auto finish = [&] {
        if (mark.GetChangeNumber() == old_number) return;
        options.needs_full_save = true;
        dom.ClearUndoStacks();
    };
    try {
        // It lives only inside the try block and so is gone before finish clears the undo stacks,
        // whether the work succeeds or throws.
        const CUnrecordedEdits unrecorded(dom);
        work();
    } catch (...) {
        // Work that fails halfway may already have taken something out, so the same steps are due
        // before the error is passed on.
        finish();
        throw;
    }
    finish();
}

// The document

static void RemovePrintPreferences(IDictionary& catalog)
{
    IDictionary* preferences = catalog.GetDictionary("ViewerPreferences");
    if (!preferences) return;
    for (const std::string_view key : {"PrintArea", "PrintClip", "PrintScaling", "Duplex", "PickTrayByPDFSize",
                                       "PrintPageRange", "NumCopies", "Enforce"})
        preferences->Remove(key);
    // An empty dictionary goes with its key; one that still holds other preferences stays.
    if (!preferences->GetCount()) catalog.Remove("ViewerPreferences");
}

void COptimizer::CleanDocument(std::uint32_t what)
{
    Change([&] {
        if (what & Optimize::Scripts) RemoveScripts(properties_);
        if (what & Optimize::Information) {
            properties_.GetInfo().Clear();
            properties_.SetMetadata({});
        }
        if (what & Optimize::PrintPreferences) RemovePrintPreferences(properties_.GetCatalog());
        if (what & Optimize::PrivateData) RemovePrivateData(properties_);
        // The two sets number their bits differently and must be translated one by one.
        // InvisibleText is 0x10 in Optimize but 0x100 in ContentKind, where 0x10 means Fills:
        // handing `what` on would erase filled shapes.
        std::uint32_t kinds = 0;
        if (what & Optimize::InvisibleText) kinds |= Content::ContentKind::InvisibleText;
        if (what & Optimize::UnusedFonts) kinds |= Content::ContentKind::UnusedFonts;
        if (what & Optimize::UnusedObjects) kinds |= Content::ContentKind::UnusedObjects;
        if (kinds) CleanContents(kinds);
    });
}

void COptimizer::CleanContents(std::uint32_t kinds)
{
    const ISmartPtr<IPagesEx> pages = properties_.GetPages();
    for (std::uint32_t index = 0; index < pages->GetCount(); ++index) {
        const ISmartPtr<IPageEx> page = pages->GetPage(index);
        // Damaged files use it as something else.
        if (!page) continue;
        // A CException costs only this page its cleaning, and the loop goes on with the next one.
        // Other exceptions leave through Change and end the operation.
        try {
            page->RemoveContent(kinds);
        } catch (const CException&) {
            Log::WriteLine(2, "The page stays as it is, index=", index);
        }
        QueryInterface<IDocObject>(page.Get())->Compact(CompactFlag::Content | CompactFlag::Forms);
    }
}

// The pages

/// Fewer than 16 pages hang from their node, more of them from eight nodes below it.
static void BuildPageTree(IDictionary& node, std::span<IDictionary* const> pages)
{
    constexpr std::size_t most_kids = 16, branches = 8;
    CObjectStorage& storage = node.GetFactory();
    IArray* kids = storage.MakeArray();
    node.Set("Type", storage.MakeName("Pages"));
    // Count is the number of pages below the node at any depth, not that of its kids: for 100
    // pages the root says 100 and has eight kids.
    node.Set("Count", storage.MakeNumber(double(pages.size())));
    node.Set("Kids", kids);
    const auto add = [&](IDictionary& kid) {
        kid.Set("Parent", storage.MakeReference(&node));
        kids->Add(storage.MakeReference(&kid));
    };
    if (pages.size() < most_kids) {
        for (IDictionary* page : pages) add(*page);
        return;
    }
    // 100 pages give a share of 12 and 4 left over, so four nodes get 13 pages and four get 12,
    // and all of them hold their pages directly. With 16 pages, the fewest that get here, each
    // node has two, so none is empty.
    const std::size_t share = pages.size() / branches, longer = pages.size() % branches;
    for (std::size_t branch = 0; branch < branches; ++branch) {
        const std::size_t count = share + (branch < longer);
        IDictionary& below = *storage.MakeDictionary();
        add(below);
        BuildPageTree(below, pages.first(count));
        pages = pages.subspan(count);
    }
}

void COptimizer::OptimizePageTree(std::uint32_t what)
{
    Change([&] {
        const std::vector<IDictionary*> pages = properties_.GetPageList();
        if (what & Optimize::PageTree && !pages.empty()) {
            // This must come before the root is cleared. Pages may inherit resources, boxes or
            // rotation from the nodes above them, and the new nodes carry nothing of that kind.
            for (IDictionary* page : pages) CopyInheritedAttributes(*page);
            IDictionary& root = *properties_.GetCatalog().GetDictionary("Pages");
            // The root dictionary is emptied and filled again rather than replaced, so the entry
            // in the catalog still leads to it.
            root.Clear();
            BuildPageTree(root, pages);
        }
        if (what & Optimize::Thumbnails)
            for (IDictionary* page : pages) page->Remove("Thumb");
    });
}

// Places

void COptimizer::CleanNamedDestinations(std::uint32_t what)
{
    Change([&] {
        if (!(what & Optimize::BrokenPlaces)) return;
        CPlaceCleaner cleaner(properties_);
        cleaner.CleanNames();
        cleaner.CleanArticles();
    });
}

void COptimizer::CleanOutlines(std::uint32_t what)
{
    Change([&] {
        if (what & (Optimize::BrokenPlaces | Optimize::GoToActions | Optimize::PlaceNames))
            CPlaceCleaner(properties_).CleanOutlines(what);
    });
}

void COptimizer::CleanLinks(std::uint32_t what)
{
    Change([&] {
        if (what & (Optimize::BrokenPlaces | Optimize::GoToActions | Optimize::PlaceNames))
            CPlaceCleaner(properties_).CleanLinks(what);
    });
}

// Forms and structure

void COptimizer::CleanForm(std::uint32_t what)
{
    Change([&] {
        // Each step begins with the form as the one before has left it.
        if (what & Optimize::BrokenFields) CFormCleaner(properties_).RemoveBroken();
        if (what & Optimize::MergeFields) CFormCleaner(properties_).MergeFields();
        if (what & Optimize::FlattenForm) CFormCleaner(properties_).Flatten();
    });
}

void COptimizer::CleanStructure(std::uint32_t what)
{
    Change([&] {
        // With both bits set the whole structure goes, and pruning is skipped.
        if (what & Optimize::AllStructure)
            RemoveLogicalStructure(properties_);
        else if (what & Optimize::LostStructure)
            PruneStructure(properties_);
    });
}

// Pictures and other streams

CImageOptimizer& COptimizer::GetSettings(ImageClass kind)
{
    switch (kind) {
    case ImageClass::Color: return color_;
    case ImageClass::Grey: return grey_;
    case ImageClass::BlackAndWhite: return black_and_white_;
    }
    // A number cast to ImageClass that is none of the three, such as 3, falls out of the switch
    // and ends here.
    ThrowError(Error::InvalidParam);
}

void COptimizer::OptimizeImage(CXOImage& image, std::uint32_t what, bool is_mask)
{
    // Finding the class is inside the block as well, so a picture that fails there is also logged
    // and passed over, and the rest still get their turn.
    try {
        GetSettings(GetImageClass(image)).Optimize(image, what, is_mask);
    } catch (const std::exception&) {
        Log::WriteLine(2, "The picture stays as it is, num=", image.GetObject().GetObjectNumber());
    }
    image.Compact(CompactFlag::Images);
}

void COptimizer::OptimizeImages(std::uint32_t what)
{
    if (!(what & (Optimize::ScaleImages | Optimize::RecompressImages | Optimize::ChangeImageClass))) return;
    Change([&] {
        const ISmartPtr<IImages> images = properties_.GetImages(true);
        // Several pictures may share a mask, and some are drawn for themselves as well.
        CVisitedSet<const IDictionary*> visited;
        for (std::uint32_t index = 0; index < images->GetCount(); ++index) {
            CXOImage* image = QueryInterface<CXOImage>(images->GetItem(index).Get());
            if (!image) continue;
            const ISmartPtr<IXOImage> mask = image->GetMaskImage();
            CXOImage* own_mask = QueryInterface<CXOImage>(mask.Get());
            // The mask comes before its picture. The role in which an object is met first decides
            // how it is treated: one that was already handled as a picture is not handled again as
            // a mask, and the reverse.
            if (own_mask && visited.Enter(&own_mask->GetObject())) OptimizeImage(*own_mask, what, true);
            if (visited.Enter(&image->GetObject())) OptimizeImage(*image, what, false);
        }
    });
}

void COptimizer::RecompressStreams(std::uint32_t filters)
{
    // Higher bits are dropped: 0x1003 is taken as 0x003, and 0x1000 alone does nothing.
    constexpr std::uint32_t known = 0xFFF;
    Change([&] {
        if (!(filters & known)) return;
        PackStreams(properties_.GetObject(), filters & known);
        // Sharing comes second, so that it works on the streams as packing has left them.
        ShareEqualStreams(properties_.GetObject());
    });
}

} // namespace QV::PDF
