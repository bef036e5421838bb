/*
 * Keeps a tree of document parts, in which a part has either pages of its own or parts below it;
 * the checks in CheckPage and InsertChild hold the two apart. A part names its first and last
 * page, and the pages between lead back to it through "DPart". CPagesOfPart changes these back
 * links and learns the old range from "Start" and "End", so it has to run before those entries are
 * changed. CDocParts holds the root and the settings of the whole tree, and ListPages gathers the
 * pages below a part.
 */
#include "pdf/navigation/DocParts.h"

#include "base/Guards.h"
#include "base/Unicode.h"
#include "pdf/content/Page.h"
#include "pdf/core/Limits.h"
#include "pdf/core/document/AssociatedFiles.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/RawProps.h"

#include <set>

namespace QV::PDF {

namespace {

/// Parts that stand in one array below their parent. More of them are spread, so that readers find each quickly.
constexpr std::uint32_t PartsOfArray = 64;

/// Pages by their index. Without any, the last one lies before the first.
struct SRange {
    std::int64_t first = 0;
    std::int64_t last = -1;

    bool IsEmpty() const { return last < first; }
};

/// Calls `action` for each page of `range` that is not one of `others`.
template<class Action>
void ForEachOutside(const SRange& range, const SRange& others, Action action)
{
    // The loops below need real bounds: with 5 to 3 as an empty range they would both visit page
    // 4.
    if (others.IsEmpty()) {
        for (std::int64_t page = range.first; page <= range.last; ++page) action(page);
        return;
    }
    // For 2 to 8 without 4 to 5, this loop takes 2 and 3 and the next one 6 to 8. When the ranges
    // don't meet, one of the loops does nothing and the other takes all.
    for (std::int64_t page = range.first; page <= std::min(range.last, others.first - 1); ++page) action(page);
    for (std::int64_t page = std::max(range.first, others.last + 1); page <= range.last; ++page) action(page);
}

/// The pages that a part lists, and their entries that lead back to it.
class CPagesOfPart {
public:
    explicit CPagesOfPart(IDictionary& part) : part_(part), pages_(part.GetOwner().GetDocProps().GetPages()) {}

    /// -1 for one that is missing, or isn't in the document.
    std::int64_t Find(std::string_view key) const
    {
        const IDictionary* page = part_.GetDictionary(key);
        return page ? pages_->FindPage(*page) : -1;
    }
    /// A part with a first page alone has just that one.
    SRange Get() const
    {
        const std::int64_t first = Find("Start"), last = Find("End");
        // An "End" that is missing or lies before "Start" counts as "Start": 4 and 2 give just
        // page 4. Without a usable "Start" the part has no pages, whatever "End" says.
        return first < 0 ? SRange{} : SRange{first, std::max(first, last)};
    }
    /// Code 0x4007 when one of the new pages belongs to another part; then nothing has changed.
    void Set(const SRange& range)
    {
        // Only the differences are touched. From 2 to 5 to a new 4 to 7, pages 6 and 7 are
        // checked, 2 and 3 lose their entry, then 6 and 7 get theirs. The check has a pass of its
        // own because it may throw.
        const SRange old = Get();
        const std::vector<IDictionary*>& pages = pages_->GetPageList();
        ForEachOutside(range, old, [&](std::int64_t page) {
            const IDictionary* owner = pages[std::size_t(page)]->GetDictionary("DPart");
            if (owner && owner != &part_) ThrowError(Error::InvalidParam);
        });
        ForEachOutside(old, range, [&](std::int64_t page) { pages[std::size_t(page)]->Remove("DPart"); });
        ForEachOutside(range, old, [&](std::int64_t page) {
            pages[std::size_t(page)]->Set("DPart", part_.GetFactory().MakeReference(&part_));
        });
    }

private:
    IDictionary& part_;
    ISmartPtr<IPagesEx> pages_;
};

/// Calls `action` (part) for a part and all below it, in the order of the document.
template<class Action>
void ForEachPart(IDictionary& root, Action action)
{
    CVisitedSet<const IDictionary*> visited;
    std::vector<IDictionary*> pending{&root};
    while (!pending.empty()) {
        IDictionary* part = pending.back();
        pending.pop_back();
        // Parts that were met before are left out, so a tree that leads back into itself still
        // comes to an end.
        if (!visited.Enter(part)) continue;
        const IArray* lists = part->GetArray("DParts");
        // Pushed from last to first, as the stack gives back the newest one: with A and B below, A
        // comes next, then all below A, and only then B.
        for (std::uint32_t list = lists ? lists->GetCount() : 0; list-- > 0;) {
            const IArray* parts = lists->GetArray(list);
            for (std::uint32_t index = parts ? parts->GetCount() : 0; index-- > 0;)
                if (IDictionary* below = parts->GetDictionary(index)) pending.push_back(below);
        }
        // Comes after the parts below have been noted, so `action` may remove "DParts", as
        // FreePages does.
        action(*part);
    }
}

class CDocPart final : public CDocObjectT<IDocPart> {
public:
    explicit CDocPart(IDictionary* part) : CDocObjectT(part) {}

    std::uint32_t GetLevel() const override;
    ISmartPtr<IDocPart> GetParent() const override { return GetDocPart(FindParent(GetObject())); }
    ISmartPtr<IAssociatedFiles> GetAssociatedFiles() const override { return CreateAssociatedFiles(GetObject()); }
    ISmartPtr<IPageEx> GetStartPage() const override { return CPage::FromObject(GetObject().GetDictionary("Start")); }
    void SetStartPage(const IPageEx* page) override;
    ISmartPtr<IPageEx> GetEndPage() const override { return CPage::FromObject(GetObject().GetDictionary("End")); }
    void SetEndPage(const IPageEx* page) override;
    std::uint32_t GetChildCount() const override;
    ISmartPtr<IDocPart> GetChild(std::uint32_t index) const override;
    ISmartPtr<IDocPart> InsertChild(std::uint32_t index) override;
    void RemoveChild(std::uint32_t index) override;
    void RemoveAllChildren() override;
    ISmartPtr<IRawProps> GetMetadataProps(bool create) override;
    ISmartPtr<IPartDocument> CreatePartDocument(IDocumentEx& document) override
    {
        return PDF::CreatePartDocument(document, *this);
    }

private:
    /// Where a child stands: `list` is the number of the array in "DParts".
    struct SPlace {
        std::uint32_t list;
        std::uint32_t index;
    };

    static IDictionary* FindParent(const IDictionary& part);
    std::optional<SPlace> FindPlace(std::uint32_t index, bool is_end_allowed) const;
    SPlace MakeRoom(std::uint32_t index);
    std::int64_t CheckPage(const IPageEx& page) const;
    void StorePage(std::string_view key, const IPageEx& page);
    static void FreePages(IDictionary& root);
};

/// The dictionary above the root is no part.
IDictionary* CDocPart::FindParent(const IDictionary& part)
{
    IDictionary* parent = part.GetDictionary("Parent");
    // The root's "Parent" is the dictionary that holds the tree, known by its "DPartRootNode".
    return parent && parent->GetRaw("DPartRootNode") ? nullptr : parent;
}

std::uint32_t CDocPart::GetLevel() const
{
    // The root has level 0. The limit ends the climb where parents lead in a circle.
    std::uint32_t level = 0;
    const IDictionary* part = &GetObject();
    while (level < Limits::ParentSteps && (part = FindParent(*part))) ++level;
    return level;
}

std::int64_t CDocPart::CheckPage(const IPageEx& page) const
{
    if (GetObject().GetRaw("DParts")) ThrowError(Error::InvalidUse);
    const std::int64_t index = GetService().GetDocProps().GetPages()->FindPage(page.GetDictionary());
    if (index < 0) ThrowError(Error::InvalidParam);
    return index;
}

void CDocPart::StorePage(std::string_view key, const IPageEx& page)
{
    GetObject().Set(key, GetFactory().MakeReference(&page.GetDictionary()));
}

void CDocPart::SetStartPage(const IPageEx* page)
{
    CPagesOfPart pages(GetObject());
    if (!page) {
        if (!GetObject().GetRaw("Start")) return;
        // An end can't stand without a start, so the caller has to take the end away first.
        if (GetObject().GetRaw("End")) ThrowError(Error::InvalidUse);
        pages.Set({});
        GetObject().Remove("Start");
        return;
    }
    const std::int64_t first = CheckPage(*page), last = pages.Find("End");
    if (first == pages.Find("Start")) return;
    if (last >= 0 && first > last) ThrowError(Error::InvalidParam);
    // Without an end, `last` is -1 and the part moves as a single page. With an end at 9, a start
    // that goes from 5 to 3 adds pages 3 and 4.
    pages.Set({first, std::max(first, last)});
    // Stored only now, because Set reads the old start and may throw; then the part is as it was.
    StorePage("Start", *page);
}

void CDocPart::SetEndPage(const IPageEx* page)
{
    CPagesOfPart pages(GetObject());
    const std::int64_t first = pages.Find("Start");
    if (!page) {
        // All but the first page are given up, while "End" still tells which these are.
        if (first >= 0) pages.Set({first, first});
        GetObject().Remove("End");
        return;
    }
    if (first < 0) ThrowError(Error::InvalidUse);
    const std::int64_t last = CheckPage(*page);
    // A part of one page needs no end, so one that equals the start is refused here.
    if (last <= first) ThrowError(Error::InvalidParam);
    if (last == pages.Find("End")) return;
    pages.Set({first, last});
    StorePage("End", *page);
}

std::uint32_t CDocPart::GetChildCount() const
{
    const IArray* lists = GetObject().GetArray("DParts");
    std::uint32_t count = 0;
    // Entries that are no arrays count for nothing, and FindPlace skips them in the same way, so
    // the two agree on every index.
    for (std::uint32_t list = 0; lists && list < lists->GetCount(); ++list)
        if (const IArray* parts = lists->GetArray(list)) count += parts->GetCount();
    return count;
}

std::optional<CDocPart::SPlace> CDocPart::FindPlace(std::uint32_t index, bool is_end_allowed) const
{
    const IArray* lists = GetObject().GetArray("DParts");
    for (std::uint32_t list = 0; lists && list < lists->GetCount(); ++list) {
        const IArray* parts = lists->GetArray(list);
        if (!parts) continue;
        // `is_end_allowed` adds one, which lets a new child go behind the last of an array. With
        // arrays of 64 and 10, index 64 is then place 64 in the first; without it, place 0 in the
        // second.
        if (index < parts->GetCount() + is_end_allowed) return SPlace{list, index};
        index -= parts->GetCount();
    }
    return std::nullopt;
}

ISmartPtr<IDocPart> CDocPart::GetChild(std::uint32_t index) const
{
    const std::optional<SPlace> place = FindPlace(index, false);
    if (!place) ThrowError(Error::OutOfRange);
    return GetDocPart(GetObject().GetArray("DParts")->GetArray(place->list)->GetDictionary(place->index));
}

/// The place for a new child; the array that it gets into may have to be made, or split.
CDocPart::SPlace CDocPart::MakeRoom(std::uint32_t index)
{
    IArray& lists = EnsureArray(GetObject(), "DParts");
    const std::optional<SPlace> place = FindPlace(index, true);
    // InsertChild has checked the index against the count, so no place means that there is no
    // array yet to put the child into.
    if (!place) {
        lists.Add(GetFactory().MakeArray());
        return {lists.GetCount() - 1, 0};
    }
    IArray& parts = *lists.GetArray(place->list);
    if (parts.GetCount() < PartsOfArray) return *place;
    IArray* rest = GetFactory().MakeArray();
    // Splits a full array at the new place. For index 20 of 64, 44 parts move to a new array
    // behind it and the child goes to the end of the 20 that stay. For index 64 nothing moves, the
    // old array is still full, and the child starts the new one.
    for (std::uint32_t moved = place->index; moved < parts.GetCount(); ++moved) rest->Add(parts.GetRaw(moved));
    while (parts.GetCount() > place->index) parts.Remove(parts.GetCount() - 1);
    lists.Insert(rest, place->list + 1);
    return parts.GetCount() < PartsOfArray ? *place : SPlace{place->list + 1, 0};
}

ISmartPtr<IDocPart> CDocPart::InsertChild(std::uint32_t index)
{
    if (GetObject().GetRaw("Start")) ThrowError(Error::InvalidUse);
    // Checked before MakeRoom, which already changes the arrays.
    if (index > GetChildCount()) ThrowError(Error::OutOfRange);
    const SPlace place = MakeRoom(index);
    IDictionary* part = GetFactory().MakeDictionary();
    part->Set("Type", GetFactory().MakeName("DPart"));
    part->Set("Parent", GetFactory().MakeReference(&GetObject()));
    GetObject().GetArray("DParts")->GetArray(place.list)->Insert(GetFactory().MakeReference(part), place.index);
    return GetDocPart(part);
}

/// The pages of this part and of all below it belong to none any more.
void CDocPart::FreePages(IDictionary& root)
{
    ForEachPart(root, [](IDictionary& part) {
        // Needs "Start" and "End" to find the pages, so the entries are removed only afterwards.
        if (part.GetRaw("Start")) CPagesOfPart(part).Set({});
        for (const std::string_view key : {"DParts", "End", "Start"}) part.Remove(key);
    });
}

void CDocPart::RemoveChild(std::uint32_t index)
{
    const std::optional<SPlace> place = FindPlace(index, false);
    if (!place) ThrowError(Error::OutOfRange);
    IArray& lists = *GetObject().GetArray("DParts");
    IArray& parts = *lists.GetArray(place->list);
    if (IDictionary* part = parts.GetDictionary(place->index)) FreePages(*part);
    parts.Remove(place->index);
    // Nothing empty stays behind. "DParts" itself has to go with the last child, since CheckPage
    // refuses pages for a part as long as it is there.
    if (parts.GetCount() == 0) lists.Remove(place->list);
    if (lists.GetCount() == 0) GetObject().Remove("DParts");
}

void CDocPart::RemoveAllChildren()
{
    // FreePages begins with this part itself and so removes its "DParts" too. The condition
    // protects a part without children, which would otherwise lose its own pages.
    if (GetObject().GetRaw("DParts")) FreePages(GetObject());
}

ISmartPtr<IRawProps> CDocPart::GetMetadataProps(bool create)
{
    IDictionary* found = create ? &EnsureDictionary(GetObject(), "DPM", false) : GetObject().GetDictionary("DPM");
    return found ? CreateRawProps(*found) : nullptr;
}

class CDocParts final : public CDocObjectT<IDocParts> {
public:
    explicit CDocParts(IDictionary* root) : CDocObjectT(root) {}

    std::int32_t GetRecordLevel() const override { return RecordLevel.Get(&GetObject()); }
    void SetRecordLevel(std::int32_t level) override { RecordLevel.Set(GetObject(), level); }
    std::optional<std::u16string> GetNodeName(std::uint32_t level) const override
    {
        const IArray* names = GetObject().GetArray("NodeNameList");
        const IName* name = names && level < names->GetCount() ? names->GetName(level) : nullptr;
        return name ? std::optional(DecodeName(name->GetName())) : std::nullopt;
    }
    void SetNodeName(std::uint32_t level, std::u16string_view name) override
    {
        // The limit is the one that GetLevel climbs to, and it also bounds the filling below.
        // Setting level 3 in a list of one name first adds three empty ones, then replaces the
        // last of them; levels 1 and 2 stay empty.
        if (level >= Limits::ParentSteps) ThrowError(Error::OutOfRange);
        IArray& names = EnsureArray(GetObject(), "NodeNameList");
        while (names.GetCount() <= level) names.Add(GetFactory().MakeName(""));
        names.Set(level, GetFactory().MakeName(EncodeName(name)));
    }
    ISmartPtr<IDocPart> GetRootNode(bool create) override
    {
        IDictionary* root = GetObject().GetDictionary("DPartRootNode");
        if (!root && create) {
            root = &EnsureDictionary(GetObject(), "DPartRootNode", true, "DPart");
            // FindParent relies on this entry to see that the root has no part above it.
            root->Set("Parent", GetFactory().MakeReference(&GetObject()));
        }
        return GetDocPart(root);
    }

private:
    static constexpr CIntegerEntry<std::int32_t> RecordLevel{"RecordLevel", -1};
};

} // namespace

ISmartPtr<IDocParts> CDocProps::GetDocParts(bool create)
{
    IDictionary& catalog = GetCatalog();
    IDictionary* root =
        create ? &EnsureDictionary(catalog, "DPartRoot", true, "DPartRoot") : catalog.GetDictionary("DPartRoot");
    return GetWrapper<IDocParts, CDocParts>(root);
}

ISmartPtr<IDocPart> CPage::GetDocPart()
{
    return PDF::GetDocPart(GetObject().GetDictionary("DPart"));
}

ISmartPtr<IDocPart> GetDocPart(IDictionary* part)
{
    return GetWrapper<IDocPart, CDocPart>(part);
}

std::vector<std::uint32_t> ListPages(const IDocPart& part)
{
    IDictionary& root = QueryInterface<const IDocObject>(&part)->GetObject();
    const std::uint32_t count = root.GetOwner().GetDocProps().GetPages()->GetCount();
    // Files may list the same pages in thousands of parts.
    std::set<std::uint32_t> free;
    // The pages come in rising order, so the end is the right hint and each insertion is cheap.
    for (std::uint32_t page = 0; page < count; ++page) free.insert(free.end(), page);
    std::vector<std::uint32_t> pages;
    ForEachPart(root, [&](IDictionary& below) {
        // A part with others below it adds nothing itself. Each page is listed once, by the first
        // part that has it: 2 to 4 and then 3 to 6 give 2, 3, 4, 5, 6. Later parts with the same
        // pages find none left and cost only the search.
        const SRange range = below.GetRaw("DParts") ? SRange{} : CPagesOfPart(below).Get();
        if (range.IsEmpty()) return;
        const auto first = free.lower_bound(std::uint32_t(range.first));
        const auto end = free.upper_bound(std::uint32_t(range.last));
        // Copied before the removal, which makes these iterators invalid.
        pages.insert(pages.end(), first, end);
        free.erase(first, end);
    });
    return pages;
}

} // namespace QV::PDF
