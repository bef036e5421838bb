// Pages come, go and change places.
#include "pdf/content/AnnotRemoval.h"
#include "pdf/content/Pages.h"
#include "pdf/core/Limits.h"
#include "platform/DocEvents.h"
#include "platform/Document.h"

namespace QV::PDF {

/// One page that was put into the tree or taken out of it. The list of pages follows, which single changes of the
/// tree's objects could not do.
class CPages::CStep final : public CRefCounter<Viewer::IUndoOperation> {
public:
    // `index` is the page's position while it is in the list. It serves both directions, because
    // steps are undone in reverse order and the list is then as it was.
    CStep(CPages& pages, std::uint32_t index, IDictionary& page, bool is_removal)
        : pages_(&pages),
          index_(index),
          page_(&page),
          is_removal_(is_removal)
    {}

    void Undo() override { Apply(!is_removal_); }
    void Redo() override { Apply(is_removal_); }
    bool Touches(const Viewer::RichContentSet&) override { return false; }
    bool IsEmpty() const override { return false; }

private:
    void Apply(bool remove)
    {
        // Without its dictionary there is nothing to put back, and the step does nothing.
        if (!page_.IsAlive()) return;
        if (remove)
            pages_->TakeOut(index_);
        else
            pages_->PutIn(*page_, index_);
    }

    ISmartPtr<CPages> pages_;
    std::uint32_t index_;
    CObjectHandle<IDictionary> page_;
    bool is_removal_;
};

namespace {

// Compares addresses, so `kid` must be the very object that the array leads to. A parent that does
// not list its kid is a broken tree and raises an error.
std::uint32_t FindKid(IArray& kids, IDictionary& kid)
{
    for (std::uint32_t index = 0; index < kids.GetCount(); ++index)
        if (kids.Get(index) == &kid) return index;
    ThrowError(Error::InvalidFormat);
}

// Each node counts the pages of its whole branch, so a change goes up to the root: a page put into
// a node of 3 below a root of 10 makes them 4 and 11. The limit ends the walk where parents form a
// circle.
void ChangeCounts(IDictionary* node, int change)
{
    for (std::uint32_t step = 0; node && step < Limits::ParentSteps; ++step, node = node->GetDictionary("Parent"))
        node->Set("Count", node->GetFactory().MakeNumber(node->GetNumber("Count", 0) + change));
}

/// The value for a page of another place: an object with a number of its own is shared, or copied from another
/// document.
IObject* MakeValueFor(IDOMService& service, IObject* value)
{
    IObject* source = ResolveObject(value);
    if (!source) return nullptr;
    CObjectStorage& storage = service.GetObjectStorage();
    IObject* own = service.Import(source);
    if (source->IsContainer() && source->IsIndirect()) return storage.MakeReference(own);
    // In the same document `Import` gives back the source itself. A direct value is cloned then,
    // or two pages would hold one object and a change to one would show in the other.
    return own == source ? own->Clone(storage) : own;
}

/// What a page has from the nodes above it, it needs itself elsewhere.
void CopyInherited(IDictionary& page, IDictionary& target)
{
    // Both arguments may be the same page, which then gets its inherited values written into
    // itself. Values that the target has already are kept.
    const std::pair<std::string_view, ObjectType> attributes[] = {{"Resources", ObjectType::Dictionary},
                                                                  {"MediaBox", ObjectType::Array},
                                                                  {"CropBox", ObjectType::Array},
                                                                  {"Rotate", ObjectType::Numeric}};
    for (const auto& [key, type] : attributes) {
        IObject* value = target.GetRaw(key) ? nullptr : GetInheritedValue(&page, key, type);
        if (value) target.Set(key, MakeValueFor(target.GetOwner(), value));
    }
}

/// Annotations, tags and article threads belong to the page itself.
bool IsCopied(std::string_view key, bool within_document)
{
    // From another document only the listed keys are taken, since others may lead to objects that
    // mean nothing here. Within one document all but the listed ones are taken.
    const auto is_one_of = [&](std::initializer_list<std::string_view> keys) {
        return std::find(keys.begin(), keys.end(), key) != keys.end();
    };
    if (!within_document)
        return is_one_of({"Contents", "Resources", "MediaBox", "CropBox", "Rotate", "UserUnit", "Group"});
    return !is_one_of({"Parent", "Annots", "StructParents", "B", "DPart"});
}

} // namespace

void CPages::FireEvent(std::uint32_t code, IDictionary& page)
{
    IBaseDocEvents* events = GetService().GetEventSink();
    if (events) events->FirePageEvent(code, CPage::FromObject(&page).Get());
}

// Puts the page beside a neighbour, under the same parent. With 5 pages, index 2 places it before
// the page that is there now, and index 5 after the last one. The first page of an empty list goes
// under the root.
void CPages::PutIn(IDictionary& page, std::uint32_t index)
{
    IDictionary* parent = &GetObject();
    std::uint32_t place = 0;
    if (!pages_.empty()) {
        IDictionary& neighbour = *pages_[std::min(index, GetCount() - 1)];
        parent = neighbour.GetDictionary("Parent");
        // Checked before anything is changed, so that a broken tree stays as it was.
        if (!parent || !parent->GetArray("Kids")) ThrowError(Error::InvalidFormat);
        place = FindKid(*parent->GetArray("Kids"), neighbour) + (index == GetCount() ? 1 : 0);
    }
    CObjectStorage& storage = GetFactory();
    parent->GetArray("Kids")->Insert(storage.MakeReference(&page), place);
    page.Set("Parent", storage.MakeReference(parent));
    ChangeCounts(parent, 1);
    pages_.insert(pages_.begin() + index, &page);
}

void CPages::TakeOut(std::uint32_t index)
{
    IDictionary& page = *pages_[index];
    // Has to come first: the values are found through "Parent", and nodes above may leave the tree
    // below.
    CopyInherited(page, page);
    IDictionary* parent = page.GetDictionary("Parent");
    ChangeCounts(parent, -1);
    // A node without pages is of no use to anybody, but the root stays.
    IDictionary* kid = &page;
    // If the page was the only kid of its node, that node is removed from its own parent in the
    // next round, and so on upwards until a node still has kids or the root is reached.
    while (parent && parent->GetArray("Kids")) {
        IArray& kids = *parent->GetArray("Kids");
        kids.Remove(FindKid(kids, *kid));
        if (kids.GetCount() || parent == &GetObject()) break;
        kid = parent;
        parent = parent->GetDictionary("Parent");
    }
    pages_.erase(pages_.begin() + index);
}

// An index equal to the count appends. The step is set after `PutIn`, so a failed insertion leaves
// no step behind.
void CPages::InsertDictionary(IDictionary& page, std::uint32_t index)
{
    if (index > GetCount()) ThrowError(Error::OutOfRange);
    const ISmartPtr<IUndoPDFOperation> operation = BeginUndoOperation(&GetObject());
    PutIn(page, index);
    if (operation) operation->SetUndoOperation(MakeRef<CStep>(*this, index, page, false));
}

// Does not check the index; callers do. The dictionary lives on and can be inserted again, as
// `MovePage` does.
IDictionary& CPages::RemoveDictionary(std::uint32_t index)
{
    IDictionary& page = *pages_[index];
    const ISmartPtr<IUndoPDFOperation> operation = BeginUndoOperation(&GetObject());
    TakeOut(index);
    if (operation) operation->SetUndoOperation(MakeRef<CStep>(*this, index, page, true));
    return page;
}

std::uint32_t CPages::GetPageIndex(const IPageEx& page) const
{
    const auto found = std::find(pages_.begin(), pages_.end(), &page.GetDictionary());
    return found == pages_.end() ? NoPage : std::uint32_t(found - pages_.begin());
}

ISmartPtr<IPageEx> CPages::InsertPage(std::uint32_t index)
{
    IDictionary* page = GetFactory().MakeDictionary();
    page->Set("Type", GetFactory().MakeName("Page"));
    InsertDictionary(*page, index);
    FireEvent(DocEvent::PageInserted, *page);
    return CPage::FromObject(page);
}

ISmartPtr<IPageEx> CPages::InsertPageCopy(IPageEx& source, std::uint32_t index)
{
    // Checked here too, before the source is flushed and its objects are imported for nothing.
    if (index > GetCount()) ThrowError(Error::OutOfRange);
    // What was changed in the source may wait to be written.
    if (IDocObject* wrapper = QueryInterface<IDocObject>(&source)) wrapper->Flush();
    IDictionary& original = source.GetDictionary();
    IDictionary* page = GetFactory().MakeDictionary();
    for (const auto& entry : original.GetEntries()) {
        if (!IsCopied(entry.key, &original.GetOwner() == &GetService())) continue;
        if (IObject* value = MakeValueFor(GetService(), entry.value)) page->Set(entry.key, value);
    }
    // Runs after the page's own entries were copied, so these win over values from the nodes
    // above.
    CopyInherited(original, *page);
    page->Set("Type", GetFactory().MakeName("Page"));
    InsertDictionary(*page, index);
    FireEvent(DocEvent::PageInserted, *page);
    return CPage::FromObject(page);
}

void CPages::RemovePage(std::uint32_t index)
{
    if (index >= GetCount()) ThrowError(Error::OutOfRange);
    IDictionary& page = *pages_[index];
    // Listeners hear of it while the page is still in the list and has its annotations.
    FireEvent(DocEvent::PageLeaves, page);
    // Form fields refer to their widgets from outside the page, so these are removed properly
    // first. They are collected before, because removing them changes the array that is walked
    // here.
    std::unordered_set<IDictionary*> widgets;
    IArray* annotations = page.GetArray("Annots");
    for (std::uint32_t at = 0; annotations && at < annotations->GetCount(); ++at) {
        IDictionary* annotation = annotations->GetDictionary(at);
        if (annotation && annotation->GetNameValue("Subtype") == "Widget") widgets.insert(annotation);
    }
    if (!widgets.empty()) RemoveAnnotations(page, std::move(widgets));
    RemoveDictionary(index);
}

// `to` is a position in the list before the move, and the count stands for the end. Moving page 1
// to 4 in A B C D E takes out B, shifts the target to 3 and gives A C D B E. Listeners get one
// event for the move, none for a removal or an insertion.
void CPages::MovePage(std::uint32_t from, std::uint32_t to)
{
    if (from == to) return;
    if (from >= GetCount() || to > GetCount()) ThrowError(Error::OutOfRange);
    IDictionary& page = RemoveDictionary(from);
    InsertDictionary(page, to > from ? to - 1 : to);
    FireEvent(DocEvent::PageMoved, page);
}

} // namespace QV::PDF
