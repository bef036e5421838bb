// Inserting, moving and removing pages.
#include "pdf/content/annotations/AnnotRemoval.h"
#include "pdf/content/pages/PageLabel.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/content/pages/UndoPages.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Limits.h"
#include "pdf/core/objects/ValueConversions.h"
#include "platform/documents/Combiner.h"
#include "platform/documents/Document.h"

namespace QV::PDF {

/// The list is of no use without its document, which `GetObject` watches.
void CPages::CheckIndex(std::uint32_t index, std::size_t end) const
{
    GetObject();
    if (index >= end) ThrowError(Error::OutOfRange);
}

void CPages::FireEvent(std::uint32_t code, IDictionary& page)
{
    GetService().Announce([&](IBaseDocEvents& events) { events.FirePageEvent(code, CPage::FromObject(&page).Get()); });
}

std::int32_t CPages::FindPage(const IDictionary& page) const
{
    constexpr std::uint32_t few_searches = 10;
    if (searches_ < few_searches) {
        ++searches_;
        const auto found = std::find(pages_.begin(), pages_.end(), &page);
        return found == pages_.end() ? -1 : std::int32_t(found - pages_.begin());
    }
    if (places_.empty())
        for (std::size_t index = 0; index < pages_.size(); ++index) places_.emplace(pages_[index], index);
    const auto found = places_.find(&page);
    return found == places_.end() ? -1 : std::int32_t(found->second);
}

void CPages::ForgetPlaces()
{
    searches_ = 0;
    places_.clear();
}

static std::uint32_t FindKid(IArray& kids, const IDictionary& kid)
{
    // Mostly pages come and go at the end.
    for (std::uint32_t index = kids.GetCount(); index-- > 0;)
        if (kids.Get(index) == &kid) return index;
    ThrowError(Error::InvalidFormat);
}

static IArray& GetKids(IDictionary& node)
{
    IArray* kids = node.GetArray("Kids");
    if (!kids) ThrowError(Error::InvalidFormat);
    return *kids;
}

void CPages::ChangeCounts(IDictionary* node, int difference)
{
    for (std::uint32_t step = 0; node && step < PDF::Limits::ParentSteps; ++step) {
        node->Set("Count", GetFactory().MakeNumber(node->GetNumber("Count", 0) + difference));
        node = node == &GetObject() ? nullptr : node->GetDictionary("Parent");
    }
}

void KeepFromInheriting(IDictionary& page)
{
    // New pages have no size yet, and are to be like their neighbours.
    IArray* box = page.GetArray("MediaBox");
    if (!box) return;
    CObjectStorage& storage = page.GetFactory();
    if (!page.GetRaw("Rotate") && GetInherited<INumeric>(&page, "Rotate")) page.Set("Rotate", storage.MakeNumber(0));
    if (!page.GetRaw("CropBox") && GetInherited<IArray>(&page, "CropBox"))
        page.Set("CropBox", box->IObject::Clone(storage));
}

ISmartPtr<IPageEx> InsertPageOfSize(IPagesEx& pages, std::uint32_t index, const qv_size& size)
{
    const ISmartPtr<IPageEx> page = pages.InsertPage(index);
    IDictionary& entries = page->GetDictionary();
    entries.Set("MediaBox", RectToArray(entries.GetFactory(), {0, 0, size.width, size.height}));
    KeepFromInheriting(entries);
    return page;
}

/// A new page joins the one that it pushes back, or the last one at the end.
void CPages::PutIntoTree(IDictionary& page, std::uint32_t index)
{
    CheckIndex(index, pages_.size() + 1);
    IDictionary* neighbour = pages_.empty() ? nullptr : pages_[std::min<std::size_t>(index, pages_.size() - 1)];
    IDictionary* parent = neighbour ? neighbour->GetDictionary("Parent") : nullptr;
    if (!parent) parent = &GetObject();
    IArray& kids = GetKids(*parent);
    std::uint32_t position = 0;
    if (neighbour) position = FindKid(kids, *neighbour) + (index == pages_.size() ? 1 : 0);

    CObjectStorage& storage = GetFactory();
    kids.Insert(storage.MakeReference(&page), position);
    ChangeCounts(parent, 1);
    page.Set("Parent", storage.MakeReference(parent));
    KeepFromInheriting(page);
    pages_.insert(pages_.begin() + std::ptrdiff_t(index), &page);
    ForgetPlaces();
}

void CPages::TakeFromTree(std::uint32_t index)
{
    CheckIndex(index, pages_.size());
    IDictionary* page = pages_[index];
    CopyInheritedAttributes(*page);
    IDictionary* parent = page->GetDictionary("Parent");
    if (!parent) ThrowError(Error::InvalidFormat);
    GetKids(*parent).Remove(FindKid(GetKids(*parent), *page));
    ChangeCounts(parent, -1);
    pages_.erase(pages_.begin() + std::ptrdiff_t(index));
    ForgetPlaces();
    std::erase(recent_, page);
    // Nodes without pages confuse readers.
    for (IDictionary* node = parent; node != &GetObject() && GetKids(*node).GetCount() == 0;) {
        IDictionary* above = node->GetDictionary("Parent");
        if (!above) break;
        GetKids(*above).Remove(FindKid(GetKids(*above), *node));
        node = above;
    }
}

bool CPages::BeginMove(IDictionary& page, std::uint32_t& index)
{
    GetService().SetModified();
    const std::int32_t place = FindPage(page);
    if (place >= 0) index = std::uint32_t(place);
    return place >= 0;
}

bool CPages::AnnounceRemoval(IDictionary& page, std::uint32_t& index)
{
    FireEvent(DocEvent::PageIsRemoved, page);
    return BeginMove(page, index);
}

void CPages::ReplayChange(IDictionary& page, std::uint32_t index, bool inserts)
{
    if (!inserts) {
        if (AnnounceRemoval(page, index)) TakeFromTree(index);
        return;
    }
    GetService().SetModified();
    PutIntoTree(page, index);
    FireEvent(DocEvent::PageInserted, page);
}

/// A page between two pages of one document part belongs to it, too.
static void JoinPart(const std::vector<IDictionary*>& pages, std::uint32_t index)
{
    if (index == 0 || index + 1 >= pages.size()) return;
    IDictionary* part = pages[index - 1]->GetDictionary("DPart");
    if (part && part == pages[index + 1]->GetDictionary("DPart"))
        pages[index]->Set("DPart", part->GetFactory().MakeReference(part));
}

/// A document part that began or ended with the page that stood at `index` does so with its neighbour now.
static void LeavePart(IDictionary& page, const std::vector<IDictionary*>& pages, std::uint32_t index)
{
    IDictionary* part = page.GetDictionary("DPart");
    if (!part) return;
    page.Remove("DPart");
    IDictionary *first = part->GetDictionary("Start"), *last = part->GetDictionary("End");
    if (first != &page && last != &page) return;
    if (first == &page) first = last && last != &page && index < pages.size() ? pages[index] : nullptr;
    if (last == &page) last = first && index > 0 ? pages[index - 1] : nullptr;
    const auto set = [&](std::string_view key, IDictionary* end) {
        if (end)
            part->Set(key, part->GetFactory().MakeReference(end));
        else
            part->Remove(key);
    };
    set("Start", first);
    set("End", last == first ? nullptr : last);
}

void CPages::InsertUnlabelled(IDictionary& page, std::uint32_t index)
{
    CheckIndex(index, pages_.size() + 1);
    GetService().SetModified();
    {
        const auto operation = BeginUndoOperation(&GetObject());
        PutIntoTree(page, index);
        if (operation) operation->SetUndoOperation(MakeRef<CUndoPDFPages>(*this, page, index, false));
    }
    JoinPart(pages_, index);
}

void CPages::InsertPageDictionary(IDictionary& page, std::uint32_t index)
{
    InsertUnlabelled(page, index);
    MoveLabelsForInsertion(GetService().GetDocProps().GetCatalog(), index);
}

/// Parts and labels record their own steps.
void CPages::TakePage(IDictionary& page, std::uint32_t index)
{
    {
        const auto operation = BeginUndoOperation(&GetObject());
        TakeFromTree(index);
        if (operation) operation->SetUndoOperation(MakeRef<CUndoPDFPages>(*this, page, index, true));
    }
    LeavePart(page, pages_, index);
    MoveLabelsForRemoval(GetService().GetDocProps().GetCatalog(), index, GetCount());
}

static IDictionary& MakePage(CObjectStorage& storage)
{
    IDictionary& page = *storage.MakeDictionary();
    page.Set("Type", storage.MakeName("Page"));
    return page;
}

ISmartPtr<IPageEx> CPages::InsertPage(std::uint32_t index)
{
    IDictionary& page = MakePage(GetFactory());
    InsertPageDictionary(page, index);
    FireEvent(DocEvent::PageInserted, page);
    return CPage::FromObject(&page);
}

std::vector<IDictionary*> CPages::InsertPages(std::uint32_t index, std::uint32_t count, ICombineProgress* progress)
{
    CheckIndex(index, pages_.size() + 1);
    const std::shared_ptr<IDOMService> kept = GetService().Keep();
    std::vector<IDictionary*> pages;
    const auto move_labels = [&] {
        if (!pages.empty())
            MoveLabelsForInsertion(GetService().GetDocProps().GetCatalog(), index, std::uint32_t(pages.size()));
    };
    try {
        while (pages.size() < count && (!progress || progress->OnPage(std::uint32_t(pages.size()), count))) {
            IDictionary& page = MakePage(GetFactory());
            InsertUnlabelled(page, index + std::uint32_t(pages.size()));
            pages.push_back(&page);
            FireEvent(DocEvent::PageInserted, page);
        }
    } catch (...) {
        move_labels();
        throw;
    }
    move_labels();
    return pages;
}

static void RemoveFields(const IDictionary& page)
{
    const IArray* annotations = page.GetArray("Annots");
    AnnotSet widgets;
    for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
        IDictionary* annotation = annotations->GetDictionary(index);
        if (annotation && annotation->GetNameValue("Subtype") == "Widget") widgets.insert(annotation);
    }
    RemoveWidgetsFromForm(page, std::move(widgets));
}

void CPages::RemovePage(std::uint32_t index)
{
    CheckIndex(index, pages_.size());
    IDictionary& page = *pages_[index];
    if (!AnnounceRemoval(page, index)) return;
    RemoveFields(page);
    TakePage(page, index);
}

void CPages::MovePage(std::uint32_t from, std::uint32_t to)
{
    CheckIndex(from, pages_.size());
    CheckIndex(to, pages_.size() + 1);
    if (from == to) return;
    IDictionary& page = *pages_[from];
    if (!BeginMove(page, from)) return;
    CheckIndex(to, pages_.size() + 1);
    if (to > from) --to;
    TakePage(page, from);
    InsertPageDictionary(page, to);
    FireEvent(DocEvent::PageMoved, page);
}

void CPages::CompactOldest()
{
    const ISmartPtr<IRefObject> page(recent_.front()->GetDocObject());
    recent_.erase(recent_.begin());
    if (auto* object = QueryInterface<IDocObject>(page.Get())) object->Compact(recent_flags_);
}

void CPages::SetRecentPageLimit(std::uint32_t compact_flags, std::uint32_t limit)
{
    if (limit && !compact_flags) ThrowError(Error::InvalidParam);
    recent_flags_ = compact_flags;
    recent_limit_ = limit;
    while (recent_.size() > limit) CompactOldest();
}

void CPages::TouchPage(IDictionary& page)
{
    if (!recent_limit_ || (!recent_.empty() && recent_.back() == &page)) return;
    std::erase(recent_, &page);
    recent_.push_back(&page);
    if (recent_.size() > recent_limit_) CompactOldest();
}

void CPages::Compact(std::uint32_t flags)
{
    for (IDictionary* page : pages_) {
        const ISmartPtr<IRefObject> wrapper(page->GetDocObject());
        if (auto* object = QueryInterface<IDocObject>(wrapper.Get())) object->Compact(flags);
    }
}

} // namespace QV::PDF
