#include "platform/documents/MappedPages.h"

#include "platform/documents/LinkHotSpot.h"

namespace QV::Viewer {

namespace {

/// Chooses pages in the combiners of the documents that have them.
class CMappedCombiner final : public CRefCounter<ICombiner> {
public:
    using Combiners = std::unordered_map<const IBaseDocument*, ISmartPtr<ICombiner>>;

    CMappedCombiner(const ISmartPtr<IBaseDocument>& document, IPageMap& map, Combiners combiners)
        : document_(document),
          map_(map),
          combiners_(std::move(combiners))
    {}

    void AddPages(std::uint32_t insert_index, std::uint32_t annotation_mask, ICombineProgress* progress) override
    {
        const std::uint32_t count = map_.GetPageCount();
        for (std::uint32_t page = 0; page < count; ++page) {
            if (progress && !progress->OnPage(page, count)) return;
            AddPage(page, insert_index + page, annotation_mask);
        }
    }
    void AddPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask) override
    {
        const SSourcePage source = map_.GetSourcePage(source_index);
        const auto combiner = combiners_.find(source.document.Get());
        // The documents changed since.
        if (combiner == combiners_.end()) ThrowError(Error::InvalidUse);
        combiner->second->AddPage(source.page, target_index, annotation_mask);
    }
    void Finish() override
    {
        for (const auto& [document, combiner] : combiners_) combiner->Finish();
    }

private:
    ISmartPtr<IBaseDocument> document_;
    IPageMap& map_;
    Combiners combiners_;
};

} // namespace

IDocumentProvider& CMappedViewable::GetViewable(IBaseDocument& document)
{
    ISmartPtr<IDocumentProvider>& viewable = viewables_[&document];
    if (!viewable) {
        viewable = document.CreateViewable();
        if (IUndoOwner* viewer = GetViewer()) viewable->AttachViewer(viewer);
    }
    return *viewable;
}

CMappedViewable::SPlace CMappedViewable::Find(std::uint32_t page)
{
    const SSourcePage source = map_.GetSourcePage(page);
    return {GetViewable(*source.document), source.page};
}

std::uint32_t CMappedViewable::GetUnitsPerInch()
{
    return GetPageCount() ? Find(0).viewable.GetUnitsPerInch() : 72;
}

qv_size CMappedViewable::GetPageSize(std::uint32_t page)
{
    const SPlace place = Find(page);
    return place.viewable.GetPageSize(place.page);
}

std::u16string CMappedViewable::GetPageLabel(std::uint32_t page)
{
    const SPlace place = Find(page);
    return place.viewable.GetPageLabel(place.page);
}

qv_matrix CMappedViewable::GetPageMatrix(std::uint32_t page, double zoom, std::int32_t rotation, double x, double y,
                                         double units_per_inch)
{
    const SPlace place = Find(page);
    return place.viewable.GetPageMatrix(place.page, zoom, rotation, x, y, units_per_inch);
}

bool CMappedViewable::DrawPage(std::uint32_t, Graphics::IDrawingContextEx&, const qv_matrix&, std::uint32_t)
{
    ThrowError(Error::InvalidUse);
}

bool CMappedViewable::DrawPageEx(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                                 std::uint32_t flags, std::uint32_t annotation_mask)
{
    const SPlace place = Find(page);
    return place.viewable.DrawPageEx(place.page, context, matrix, flags, annotation_mask);
}

std::u16string CMappedViewable::GetPageText(std::uint32_t page, std::uint32_t flags)
{
    const SPlace place = Find(page);
    return place.viewable.GetPageText(place.page, flags);
}

ISmartPtr<CTextRegion> CMappedViewable::GetTextRegion(std::uint32_t page, std::uint32_t flags)
{
    const SPlace place = Find(page);
    return place.viewable.GetTextRegion(place.page, flags);
}

qv_quad_list CMappedViewable::GetTextRegions(std::uint32_t page, std::uint32_t first, std::uint32_t last,
                                             std::uint32_t flags)
{
    const SPlace place = Find(page);
    return place.viewable.GetTextRegions(place.page, first, last, flags);
}

ISmartPtr<IHotSpot> CMappedViewable::GetHotSpots(const qv_point& point, std::uint32_t page, IHotSpot* previous)
{
    const SSourcePage source = map_.GetSourcePage(page);
    const ISmartPtr<IHotSpot> found = GetViewable(*source.document).GetHotSpots(point, source.page, previous);
    // Those are made for each question.
    auto* link = dynamic_cast<CHotSpotLocalLink*>(found.Get());
    if (!link) return found;
    qv_point target;
    const std::int32_t destination = link->GetDestination(target);
    const auto shown = destination < 0 ? std::nullopt : map_.FindPage(*source.document, std::uint32_t(destination));
    if (!shown) return nullptr;
    link->SetSource(document_, std::int32_t(*shown));
    return found;
}

ISmartPtr<IBaseDocument> CMappedViewable::AttachViewer(IUndoOwner* viewer)
{
    const ISmartPtr<IBaseDocument> document = CBaseDocumentProvider::AttachViewer(viewer);
    for (const auto& [source, viewable] : viewables_) viewable->AttachViewer(viewer);
    // Edits count from now on, also those made before the first page is shown.
    if (viewer && GetPageCount()) Find(0);
    return document;
}

template<class Make>
ISmartPtr<ICombiner> CMappedViewable::CreateCombiner(Make make)
{
    const std::uint32_t count = GetPageCount();
    if (count == 0) ThrowError(Error::InvalidUse);
    CMappedCombiner::Combiners combiners;
    for (std::uint32_t page = 0; page < count; ++page) {
        const SSourcePage source = map_.GetSourcePage(page);
        ISmartPtr<ICombiner>& combiner = combiners[source.document.Get()];
        if (!combiner) combiner = make(GetViewable(*source.document));
        if (!combiner) return nullptr;
    }
    return MakeRef<CMappedCombiner>(document_, map_, std::move(combiners));
}

ISmartPtr<ICombiner> CMappedViewable::CreateCombinerToPDF(IBaseDocument& target, std::uint32_t options)
{
    return CreateCombiner([&](IDocumentProvider& viewable) { return viewable.CreateCombinerToPDF(target, options); });
}

ISmartPtr<ICombiner> CMappedViewable::CreateCombinerToXPS(IBaseDocument& target, std::uint32_t options)
{
    return CreateCombiner([&](IDocumentProvider& viewable) { return viewable.CreateCombinerToXPS(target, options); });
}

bool CMappedViewable::ReplaceText(std::uint32_t page, std::uint32_t start, std::uint32_t end, std::u16string_view text,
                                  std::uint32_t flags, std::uint32_t options)
{
    const SPlace place = Find(page);
    return place.viewable.ReplaceText(place.page, start, end, text, flags, options);
}

void CMappedViewable::ReleasePage(std::uint32_t page)
{
    const SPlace place = Find(page);
    place.viewable.ReleasePage(place.page);
}

} // namespace QV::Viewer
