/*
 * Shows the dictionaries of the outline as items that hosts walk and change. Making the item for
 * the root first mends the links of all items below it. Inserting, removing and moving then go
 * through Link and Unlink, which keep neighbours and parent in agreement, and through ChangeCount
 * for the parent's "Count". A removed item keeps its own links, so IsLinked has to tell whether it
 * still is a child. Nothing is copied out of the dictionaries: the methods read them at each call.
 */
#include "pdf/navigation/actions/Outline.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/links/Destination.h"
#include "pdf/content/links/OutlineSearch.h"
#include "pdf/core/Doc.h"
#include "pdf/core/document/CatalogToPDFA.h"
#include "pdf/navigation/actions/Actions.h"
#include "pdf/navigation/actions/DestEntry.h"
#include "platform/Kinds.h"

namespace QV::PDF {

namespace {

/// Makes "First", "Last", "Prev", "Next" and "Parent" of all items agree. Damaged files have items in several places,
/// and in circles: each stays where it is met first.
class COutlineRepair {
public:
    // The constructor does all the work, and quiet_, as the first member, is there before the
    // first edit.
    explicit COutlineRepair(IDictionary& root) : quiet_(root.GetOwner()), storage_(root.GetFactory())
    {
        // The root has nothing above or beside it. It also counts as met, so that an item below
        // that leads back to it is cut off.
        for (const std::string_view key : {"Parent", "Prev", "Next"}) root.Remove(key);
        (void)items_.Enter(&root);
        pending_.push_back(&root);
        while (!pending_.empty()) {
            // All children of one parent are entered before any of theirs, so an item that is
            // named as a child and as a grandchild stays the child. The stack in pending_ spares a
            // recursion as deep as the outline.
            IDictionary& parent = *pending_.back();
            pending_.pop_back();
            // An item with only "Last" goes through as well: no child is found, and the stray
            // "Last" is removed.
            if (parent.GetRaw("First") || parent.GetRaw("Last")) RepairChildren(parent);
        }
    }

private:
    void RepairChildren(IDictionary& parent)
    {
        // `holder` and `key` are the link that leads to the child: "First" of the parent, then
        // "Next" of the child before. If a child was met already, that link is removed and the
        // chain ends there. With A, B and a "Next" of B that leads back to A, B loses its "Next"
        // and becomes "Last".
        IDictionary *last = nullptr, *holder = &parent;
        std::string_view key = "First";
        while (IDictionary* child = holder->GetDictionary(key)) {
            if (!items_.Enter(child)) {
                holder->Remove(key);
                break;
            }
            Link(*child, "Parent", &parent);
            Link(*child, "Prev", last);
            pending_.push_back(child);
            last = holder = child;
            key = "Next";
        }
        Link(parent, "Last", last);
    }

    void Link(IDictionary& item, std::string_view key, IDictionary* target)
    {
        if (!target)
            item.Remove(key);
        else if (item.Get(key) != target)
            item.Set(key, storage_.MakeReference(target));
    }

    /// Only looking at it must not change the document.
    CQuietEdits quiet_;
    CObjectStorage& storage_;
    CVisitedSet<const IDictionary*> items_;
    std::vector<IDictionary*> pending_;
};

class COutlineItem final : public CDocObjectT<IOutlineItem>, public ICatalogCollection {
public:
    explicit COutlineItem(IDictionary* item) : CDocObjectT(item)
    {
        // The catalog's own outline counts as the root even if a damaged file gives it a "Parent";
        // the repair then removes that.
        const bool is_root =
            !item->GetDictionary("Parent") || item == GetService().GetDocProps().GetCatalog().GetDictionary("Outlines");
        if (is_root) const COutlineRepair repair(*item);
    }
    static ISmartPtr<IOutlineItem> FromObject(IDictionary* item)
    {
        return GetWrapper<IOutlineItem, COutlineItem>(item);
    }

    std::uint32_t GetKind() const override { return KindOutlineItem; }

    std::optional<std::u16string> GetTitle() const override
    {
        const IString* title = GetObject().GetString("Title");
        return title ? std::optional(title->GetText()) : std::nullopt;
    }
    void SetTitle(std::u16string_view title) override
    {
        if (title.empty()) ThrowError(Error::InvalidParam);
        if (IsRoot()) ThrowError(Error::InvalidUse);
        // The same title is not written again, which leaves the document unchanged.
        if (GetTitle() != title) GetObject().Set("Title", GetFactory().MakeTextString(title));
    }

    std::optional<std::u16string> GetDestName() const override { return PDF::GetDestName(GetObject()); }
    void SetDestName(std::u16string_view name) override
    {
        if (IsRoot()) ThrowError(Error::InvalidParam);
        PDF::SetDestName(GetObject(), name);
    }
    ISmartPtr<IDest> GetDest() const override { return PDF::GetDest(GetObject()); }
    ISmartPtr<IDest> CreateDest() override { return MakeDest(GetObject()); }
    ISmartPtr<IPDFActions> GetActions() override
    {
        return CreateActionList(GetObject(), ActionTrigger::MouseUp, ActionPlace::Activation);
    }

    ISmartPtr<IOutlineItem> GetParent() const override { return FromObject(GetObject().GetDictionary("Parent")); }
    ISmartPtr<IOutlineItem> GetFirstChild() const override { return FromObject(GetObject().GetDictionary("First")); }
    ISmartPtr<IOutlineItem> GetNextChild(const IOutlineItem* previous) const override
    {
        // GetChild refuses an item that was removed, so whoever removes children while walking
        // must ask for the next one first.
        return previous ? FromObject(GetChild(*previous).GetDictionary("Next")) : GetFirstChild();
    }
    ISmartPtr<IOutlineItem> InsertChild(std::u16string_view title, const IOutlineItem* before) override;
    void RemoveChild(const IOutlineItem& child) override
    {
        IDictionary& item = GetChild(child);
        // The item keeps "Parent", "Prev" and "Next", and MoveTo can put it back, since it asks
        // for the "Parent" but not for a valid link.
        Unlink(GetObject(), item);
        ChangeCount(GetObject(), -1);
    }
    void MoveTo(IOutlineItem& parent, const IOutlineItem* before) override;

    void RepairForPDFA(IPDFAContext& context) override;
    bool IsEmpty() const override
    {
        // A first child without any entries counts as none.
        const IDictionary* first = GetObject().GetDictionary("First");
        return !first || first->GetCount() == 0;
    }

private:
    bool IsRoot() const { return !GetObject().GetDictionary("Parent"); }
    /// Code 0x4007 for what is no child, or not any more.
    IDictionary& GetChild(const IOutlineItem& child) const
    {
        IDictionary& item = GetDictionaryOf(child, GetObject());
        if (!IsLinked(GetObject(), item)) ThrowError(Error::InvalidParam);
        return item;
    }
    /// Items that were removed still name their old parent.
    static bool IsLinked(const IDictionary& parent, const IDictionary& item)
    {
        const IDictionary* previous = item.GetDictionary("Prev");
        // "Parent" alone proves nothing, so the link that should lead to the item is checked too.
        // When A is removed from A and B, it still names its parent, but "First" is B by then.
        return item.GetDictionary("Parent") == &parent &&
               (previous ? previous->GetDictionary("Next") : parent.GetDictionary("First")) == &item;
    }
    static void Link(IDictionary& parent, IDictionary& item, IDictionary* before);
    static void Unlink(IDictionary& parent, IDictionary& item);
    static void Connect(IDictionary& parent, IDictionary* previous, IDictionary* next);
    static void ChangeCount(IDictionary& parent, int difference);
};

/// Makes two items neighbours; null stands for the start and the end.
void COutlineItem::Connect(IDictionary& parent, IDictionary* previous, IDictionary* next)
{
    CObjectStorage& storage = parent.GetFactory();
    const auto set = [&](IDictionary& holder, std::string_view key, IDictionary* target) {
        if (target)
            holder.Set(key, storage.MakeReference(target));
        else
            holder.Remove(key);
    };
    // With null on both sides, as when the only child is unlinked, the parent loses "First" as
    // well as "Last".
    if (previous)
        set(*previous, "Next", next);
    else
        set(parent, "First", next);
    if (next)
        set(*next, "Prev", previous);
    else
        set(parent, "Last", previous);
}

void COutlineItem::Link(IDictionary& parent, IDictionary& item, IDictionary* before)
{
    // The root gets its place in the document with its first child.
    if (!parent.GetDictionary("Parent")) parent.GetOwner().GetDocProps().PlaceCollection(parent);
    // To put X before B in A and B, A and X are joined first, then X and B. Both calls together
    // write or remove "Prev" and "Next" of X, so nothing is left of the links that a moved item
    // brings along.
    IDictionary* previous = before ? before->GetDictionary("Prev") : parent.GetDictionary("Last");
    Connect(parent, previous, &item);
    Connect(parent, &item, before);
}

void COutlineItem::Unlink(IDictionary& parent, IDictionary& item)
{
    Connect(parent, item.GetDictionary("Prev"), item.GetDictionary("Next"));
    if (!parent.GetDictionary("First")) parent.Remove("Count");
}

/// Below zero the item is closed. The root always counts upwards.
void COutlineItem::ChangeCount(IDictionary& parent, int difference)
{
    const std::int32_t old_count = std::int32_t(parent.GetNumber("Count", 0));
    // Zero also stands for a missing "Count", as after Unlink has taken the last child, and then
    // there is nothing to lessen.
    if (old_count == 0 && difference < 0) return;
    // The amount changes and the sign stays: one more turns 3 into 4 and -3 into -4. An item
    // without a "Count" gets -1 with its first child and so starts closed, while the root gets 1.
    const bool is_root = !parent.GetDictionary("Parent"), is_open = old_count > 0 || is_root;
    const std::int32_t count = std::abs(old_count) + difference;
    parent.Set("Count", parent.GetFactory().MakeNumber(is_open ? count : -count));
}

ISmartPtr<IOutlineItem> COutlineItem::InsertChild(std::u16string_view title, const IOutlineItem* before)
{
    // Checked before anything is made, so that a wrong `before` leaves the document as it was.
    IDictionary* next = before ? &GetChild(*before) : nullptr;
    CObjectStorage& storage = GetFactory();
    IDictionary* item = storage.MakeDictionary();
    item->Set("Title", storage.MakeTextString(title));
    // Without it, FromObject below would take the new item for a root.
    item->Set("Parent", storage.MakeReference(&GetObject()));
    Link(GetObject(), *item, next);
    ChangeCount(GetObject(), 1);
    return FromObject(item);
}

void COutlineItem::MoveTo(IOutlineItem& new_parent, const IOutlineItem* before)
{
    IDictionary &item = GetObject(), &parent = GetDictionaryOf(new_parent, item);
    IDictionary* old_parent = item.GetDictionary("Parent");
    if (!old_parent) ThrowError(Error::InvalidUse);
    IDictionary* next = before ? &GetDictionaryOf(*before, item) : nullptr;
    if (next && !IsLinked(parent, *next)) ThrowError(Error::InvalidParam);
    // An item that was removed earlier is not linked. It has left its old parent's chain and count
    // already, so only the new parent's are changed, even if that is the same one.
    const bool is_linked = IsLinked(*old_parent, item), is_near = is_linked && old_parent == &parent;
    // Before itself or before its present neighbour is where it stands already. For the last
    // child, a null `before` means the same, as its "Next" is null too.
    if (is_near && (next == &item || next == item.GetDictionary("Next"))) ThrowError(Error::InvalidParam);
    CVisitedSet<const IDictionary*> above;
    const IDictionary* top = &parent;
    // Climbs from the new parent to the top. Meeting the item on the way means a place below
    // itself, and a circle of parents ends at the first one met twice.
    for (const IDictionary* one = &parent; one && above.Enter(one); one = one->GetDictionary("Parent")) {
        // Below one that was removed, or whose insertion was undone, nobody would find the item any more.
        const IDictionary* outer = one->GetDictionary("Parent");
        if (one == &item || (outer && !IsLinked(*outer, *one))) ThrowError(Error::InvalidUse);
        top = one;
    }
    // Link does this only when the parent is the root itself; here it is done for the top at any
    // depth, and before the item leaves its old place.
    GetService().GetDocProps().PlaceCollection(*top);

    // Has to come before Link, which overwrites the "Prev" and "Next" that are needed to join the
    // old neighbours.
    if (is_linked) Unlink(*old_parent, item);
    if (is_linked && !is_near) ChangeCount(*old_parent, -1);
    if (old_parent != &parent) item.Set("Parent", GetFactory().MakeReference(&parent));
    Link(parent, item, next);
    // Within one parent the number stays the same, so neither count is touched.
    if (!is_near) ChangeCount(parent, 1);
}

/// Archives want the number, which others do without.
static void CountShownItems(IDictionary& root)
{
    if (!root.GetDictionary("First") || root.GetNumber("Count", 0) > 0) return;
    std::int32_t count = 0;
    // Each item at the top adds 1, and its own "Count" if that is above zero. Items with 2, -3 and
    // none give 3 + 1 + 1 = 5.
    for (const IDictionary* item = root.GetDictionary("First"); item; item = item->GetDictionary("Next"))
        count = ClampTo<std::int32_t>(count + 1 + std::max(0.0, item->GetNumber("Count", 0)));
    root.Set("Count", root.GetFactory().MakeNumber(count));
}

void COutlineItem::RepairForPDFA(IPDFAContext& context)
{
    if (IsRoot()) CountShownItems(GetObject());
    CVisitedSet<const IDictionary*> visited;
    std::vector<IDictionary*> pending = {&GetObject()};
    while (!pending.empty()) {
        IDictionary* item = pending.back();
        pending.pop_back();
        // An item that can be reached in two ways is handled once, and a chain that leads back
        // comes to an end.
        if (!visited.Enter(item)) continue;
        RemoveDisallowedActions(*item, "A", context);
        // The item's own neighbours are none of its business.
        const bool is_first = item == &GetObject();
        for (const std::string_view key : {"Next", "First"})
            if (IDictionary* other = is_first && key == "Next" ? nullptr : item->GetDictionary(key))
                pending.push_back(other);
    }
}

} // namespace

ISmartPtr<IOutlineItem> CDocProps::GetOutlines()
{
    return outlines_.Get<COutlineItem>(GetCatalog());
}

ISmartPtr<IOutlineItem> CDoc::GetOutlines()
{
    return dom_->GetDocProps().GetOutlines();
}

ISmartPtr<IOutlineItem> CDoc::FindOutlineItemForPage(std::uint32_t page)
{
    CDocProps& properties = dom_->GetDocProps();
    // Pages count from 0: with 3 pages, 2 is the last one accepted.
    if (page >= properties.GetPages()->GetCount()) ThrowError(Error::InvalidParam);
    // The root mends what is wrong with its items.
    (void)properties.GetOutlines();
    return COutlineItem::FromObject(FindOutlineItem(properties, page));
}

} // namespace QV::PDF
