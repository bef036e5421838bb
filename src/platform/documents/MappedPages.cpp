/*
 * Shows the pages of several documents as one by translating each page index through the map and
 * handing the request to the viewable form of the page's own document. Forms made here are created
 * on first need, kept per document and given the attached viewer. Sizes, points and link targets
 * are scaled where the map has units of its own. Copying follows the same path, with at least one
 * combiner for each source document. All of them are made before the first page is copied, and
 * finishing comes after the last copy.
 */
#include "platform/documents/MappedPages.h"

#include "base/Unicode.h"
#include "platform/documents/LinkHotSpot.h"

#include <map>

namespace QV::Viewer {

namespace {

/// Chooses pages in the combiners of the documents that have them.
class CMappedCombiner final : public CSinglePageCombiner {
public:
    /// Null when the page's document has none. No bookmarks for a further one of the same document.
    using Make = std::function<ISmartPtr<ICombiner>(const SSourcePage& page, bool is_further)>;

    CMappedCombiner(const ISmartPtr<IBaseDocument>& document, IPageMap& map, Make make)
        : document_(document),
          map_(map),
          make_(std::move(make))
    {
        // The target may be one of these documents, which gets more pages then.
        for (std::uint32_t page = 0, count = map.GetPageCount(); page < count; ++page)
            pages_.push_back(map.GetSourcePage(page));
    }

    /// Makes all combiners, which learn the pages of their documents then. False when one of these can't be copied.
    bool Begin()
    {
        // Counts how often each page occurs, to learn how many combiners its document needs. For
        // the pages A0, A1, A0, A1 the second A0 raises its count to 2 and adds a second combiner;
        // the second A1 also reaches 2 and shares that one.
        std::map<std::pair<const IBaseDocument*, std::uint32_t>, std::size_t> uses;
        return std::ranges::all_of(pages_, [&](const SSourcePage& page) {
            SSource* source = GetSource(page);
            if (source && ++uses[{page.document.Get(), page.page}] > source->combiners.size())
                source->combiners.push_back(make_(page, true));
            return source;
        });
    }

    // The first copy of a page goes to the first combiner of its document, the second copy to the
    // second.
    void CopyPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask) override
    {
        if (source_index >= pages_.size()) ThrowError(Error::OutOfRange);
        const SSourcePage& page = pages_[source_index];
        SSource* source = GetSource(page);
        if (!source) ThrowError(Error::InvalidUse);
        map_.OnPageUsed(source_index);
        // A combiner takes each page once.
        std::uint32_t& uses = source->uses[page.page];
        // There are as many combiners as the most repeated page of the document needs, so a
        // further copy has none left to go to.
        if (uses == source->combiners.size()) ThrowError(Error::InvalidParam);
        source->combiners[uses]->AddPage(page.page, target_index, annotation_mask);
        // Counted only after the page was added: a copy that throws doesn't use up a combiner.
        ++uses;
    }
    // Documents without a copied page are passed over. For the others, the further combiners are
    // tied to the first one before they finish.
    void Finish() override
    {
        // The others would still copy their bookmarks.
        for (const SSource& source : sources_)
            if (!source.uses.empty())
                for (const ISmartPtr<ICombiner>& combiner : source.combiners) {
                    // The first one has them all.
                    if (combiner != source.combiners[0]) combiner->LeadTo(*source.combiners[0]);
                    combiner->Finish();
                }
    }

private:
    std::uint32_t GetSourceCount() override { return std::uint32_t(pages_.size()); }

    struct SSource {
        ISmartPtr<IBaseDocument> document;
        /// The second one takes what is copied for the second time, and so on.
        std::vector<ISmartPtr<ICombiner>> combiners;
        // Copies so far by page index in the source document, which is also the index of the
        // combiner to take next.
        std::unordered_map<std::uint32_t, std::uint32_t> uses;
    };

    // The pointer is good only until another document is added, since the vector may move its
    // elements then. That is why the lookup keeps indexes. Null means that the document offers no
    // combiner.
    SSource* GetSource(const SSourcePage& page)
    {
        const auto known = places_.find(page.document.Get());
        if (known != places_.end()) return &sources_[known->second];
        const ISmartPtr<ICombiner> combiner = make_(page, false);
        if (!combiner) return nullptr;
        places_.emplace(page.document.Get(), sources_.size());
        return &sources_.emplace_back(SSource{page.document, {combiner}, {}});
    }

    ISmartPtr<IBaseDocument> document_;
    IPageMap& map_;
    std::vector<SSourcePage> pages_;
    Make make_;
    /// In the order of their first pages, which is that of their bookmarks.
    std::vector<SSource> sources_;
    // The keys stay valid because the source entry holds a reference to its document.
    std::unordered_map<const IBaseDocument*, std::size_t> places_;
};

/// A link of another document, which leads to a page of this one. The search for the next one goes on from the other's.
class CMappedLink final : public CHotSpotLocalLink {
public:
    CMappedLink(const ISmartPtr<IHotSpot>& original, const SBookmark& place)
        : CHotSpotLocalLink(place, {}, {}, original->GetOwner()),
          original_(original)
    {}
    IHotSpot* GetOriginal() const { return original_.Get(); }

private:
    // Held so that the source document can be given its own link again as a hint, and so that the
    // link outlasts the caller's reference to it.
    ISmartPtr<IHotSpot> original_;
};

} // namespace

// A form that comes with the source page is used as it is, neither kept here nor given a viewer.
// One made while a viewer is attached gets it at once, because attaching reaches only the forms
// that exist by then.
ISmartPtr<IDocumentProvider> CMappedViewable::GetViewable(const SSourcePage& source)
{
    if (source.viewable) return source.viewable;
    ISmartPtr<IDocumentProvider>& viewable = viewables_[source.document.Get()];
    if (!viewable) {
        viewable = source.document->CreateViewable();
        if (IUndoOwner* viewer = GetViewer()) viewable->AttachViewer(viewer);
    }
    return viewable;
}

CMappedViewable::SPlace CMappedViewable::Find(std::uint32_t page)
{
    const SSourcePage source = map_.GetSourcePage(page);
    return {GetViewable(source), source.page};
}

CMappedViewable::SPlace CMappedViewable::Use(std::uint32_t page)
{
    SPlace place = Find(page);
    // Told only after the lookup, so a page that isn't there throws first. The place holds its own
    // reference to the viewable form, whatever the map lets go of now.
    map_.OnPageUsed(page);
    return place;
}

double CMappedViewable::GetScale(IDocumentProvider& viewable)
{
    const std::uint32_t units = map_.GetUnitsPerInch();
    // With 72 units here and 96 in the source the scale is 0.75, so a page 816 wide is shown as
    // 612 wide.
    return units ? double(units) / viewable.GetUnitsPerInch() : 1;
}

std::uint32_t CMappedViewable::GetUnitsPerInch()
{
    // Looking up the first page would throw here.
    if (GetPageCount() == 0) return 72;
    const std::uint32_t units = map_.GetUnitsPerInch();
    return units ? units : Find(0).viewable->GetUnitsPerInch();
}

qv_size CMappedViewable::GetPageSize(std::uint32_t page)
{
    const SPlace place = Find(page);
    const qv_size size = place.viewable->GetPageSize(place.page);
    const double scale = GetScale(*place.viewable);
    return {size.width * scale, size.height * scale};
}

std::u16string CMappedViewable::GetPageLabel(std::uint32_t page)
{
    // Looked up even for numbered pages, so a missing page throws either way. Index 4 is labelled
    // 5 when numbered.
    const SPlace place = Find(page);
    return map_.IsNumbered(page) ? FromUtf8(std::to_string(page + 1)) : place.viewable->GetPageLabel(place.page);
}

qv_matrix CMappedViewable::GetPageMatrix(std::uint32_t page, double zoom, std::int32_t rotation, double x, double y,
                                         double units_per_inch)
{
    const SPlace place = Find(page);
    // Not scaled: the source page gives the matrix for its own units, and drawing hands the matrix
    // on unchanged.
    return place.viewable->GetPageMatrix(place.page, zoom, rotation, x, y, units_per_inch);
}

bool CMappedViewable::DrawPage(std::uint32_t, Graphics::IDrawingContextEx&, const qv_matrix&, std::uint32_t)
{
    ThrowError(Error::InvalidUse);
}

bool CMappedViewable::DrawPageEx(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                                 std::uint32_t flags, std::uint32_t annotation_mask)
{
    const SPlace place = Use(page);
    return place.viewable->DrawPageEx(place.page, context, matrix, flags, annotation_mask);
}

std::u16string CMappedViewable::GetPageText(std::uint32_t page, std::uint32_t flags)
{
    const SPlace place = Use(page);
    return place.viewable->GetPageText(place.page, flags);
}

ISmartPtr<CTextRegion> CMappedViewable::GetTextRegion(std::uint32_t page, std::uint32_t flags)
{
    const SPlace place = Use(page);
    return place.viewable->GetTextRegion(place.page, flags);
}

qv_quad_list CMappedViewable::GetTextRegions(std::uint32_t page, std::uint32_t first, std::uint32_t last,
                                             std::uint32_t flags)
{
    const SPlace place = Use(page);
    return place.viewable->GetTextRegions(place.page, first, last, flags);
}

ISmartPtr<IHotSpot> CMappedViewable::GetHotSpots(const qv_point& point, std::uint32_t page, IHotSpot* previous)
{
    const SSourcePage source = map_.GetSourcePage(page);
    const SPlace place = Use(page);
    const double scale = GetScale(*place.viewable);
    // The source document gets back the link that it found itself, not the one wrapped around it
    // here.
    if (const auto* mapped = dynamic_cast<const CMappedLink*>(previous)) previous = mapped->GetOriginal();
    // At a scale of 0.75 the point (300, 150) here is (400, 200) on the source page. The target of
    // a link goes the other way below.
    const ISmartPtr<IHotSpot> found =
        place.viewable->GetHotSpots({point.x / scale, point.y / scale}, place.page, previous);
    const auto* local = dynamic_cast<const IHotSpotLocalLink*>(found.Get());
    // Links to addresses elsewhere need no translation, and neither does finding nothing.
    if (!local) return found;
    qv_point target;
    const std::int32_t destination = local->GetDestination(target);
    // Links may lead into another document, which is shown here, too.
    const ISmartPtr<IRefObject> named = local->GetSource();
    const auto* other = dynamic_cast<const IBaseDocument*>(named.Get());
    const IBaseDocument& led_to = other ? *other : *source.document;
    // An unknown destination is sorted out before the cast, which would turn -1 into page
    // 4294967295.
    const auto shown = destination < 0 ? std::nullopt : map_.FindPage(led_to, std::uint32_t(destination), page);
    if (!shown) return nullptr;
    auto link = MakeRef<CMappedLink>(found, SBookmark{*shown, target * scale});
    // The page index now counts in this document, so the link must name this one and not the
    // source.
    link->SetSource(document_);
    return link;
}

ISmartPtr<IBaseDocument> CMappedViewable::AttachViewer(IUndoOwner* viewer)
{
    // Comes first because it throws when a viewer is already attached, before any source is
    // touched. It also stores the viewer, which the lookup below passes to a form that it has to
    // make.
    const ISmartPtr<IBaseDocument> document = CBaseDocumentProvider::AttachViewer(viewer);
    for (const auto& [source, viewable] : viewables_) viewable->AttachViewer(viewer);
    // Edits count from now on, also those made before the first page is shown.
    if (viewer && GetPageCount()) Find(0);
    return document;
}

ISmartPtr<ICombiner> CMappedViewable::CreateCombiner(IBaseDocument& target, std::uint32_t options, MakeCombiner make)
{
    if (GetPageCount() == 0) ThrowError(Error::InvalidUse);
    // Holding this object keeps the document alive, and with it the map that the combiner refers
    // to. The target is only referred to.
    const auto make_one = [self = ISmartPtr<CMappedViewable>(this), &target, options, make](const SSourcePage& page,
                                                                                            bool is_further) {
        const std::uint32_t left_out = is_further ? CombineFlag::Outline : 0;
        return (self->GetViewable(page).Get()->*make)(target, options & ~left_out);
    };
    const auto combiner = MakeRef<CMappedCombiner>(document_, map_, make_one);
    // A single document that can't be copied makes the whole result null, rather than a copy with
    // gaps.
    return combiner->Begin() ? combiner : nullptr;
}

ISmartPtr<ICombiner> CMappedViewable::CreateCombinerToPDF(IBaseDocument& target, std::uint32_t options)
{
    // Checked before the map is asked, so its own combiner is never made for a document without
    // pages.
    if (GetPageCount() == 0) ThrowError(Error::InvalidUse);
    if (ISmartPtr<ICombiner> own = map_.CreateCombinerToPDF(target, options)) return own;
    return CreateCombiner(target, options, &IDocumentProvider::CreateCombinerToPDF);
}

ISmartPtr<ICombiner> CMappedViewable::CreateCombinerToXPS(IBaseDocument& target, std::uint32_t options)
{
    return CreateCombiner(target, options, &IDocumentProvider::CreateCombinerToXPS);
}

bool CMappedViewable::ReplaceText(std::uint32_t page, std::uint32_t start, std::uint32_t end, std::u16string_view text,
                                  std::uint32_t flags, std::uint32_t options)
{
    // A form that the map brings along gets no viewer here, so edits through it would be missing
    // from that viewer's undo.
    if (map_.GetSourcePage(page).viewable) return false;
    const SPlace place = Find(page);
    return place.viewable->ReplaceText(place.page, start, end, text, flags, options);
}

void CMappedViewable::ReleasePage(std::uint32_t page)
{
    const SPlace place = Find(page);
    place.viewable->ReleasePage(place.page);
}

} // namespace QV::Viewer
