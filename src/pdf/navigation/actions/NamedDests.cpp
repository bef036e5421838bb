/*
 * Lists, finds, adds and removes named places, which stand either in the catalog's "Dests"
 * dictionary or in the name tree "Dests". Counting, listing and the search by target work on one
 * list, which GetList reads again when the document's change number is no longer the one it was
 * read at. GetDest and CreateDest look into the document itself. RemoveDest corrects a current
 * list instead of having it read again.
 */
#include "pdf/navigation/actions/NamedDests.h"

#include "base/Unicode.h"
#include "pdf/content/links/Destination.h"
#include "pdf/core/Doc.h"
#include "pdf/core/document/CatalogTree.h"
#include "pdf/core/objects/OwnParts.h"
#include "pdf/core/objects/TextObject.h"
#include "pdf/navigation/KeptObject.h"
#include "pdf/navigation/actions/Dest.h"

#include <deque>

namespace QV::PDF {

namespace {

class CNamedDests final : public CRefCounter<INamedDestsEx> {
public:
    explicit CNamedDests(IDictionary& catalog) : catalog_(&catalog) {}

    std::uint32_t GetCount() const override { return std::uint32_t(GetList().size()); }
    std::u16string GetName(std::uint32_t index) const override
    {
        const NameList& names = GetList();
        if (index >= names.size()) ThrowError(Error::OutOfRange);
        return names[index].text;
    }
    std::optional<std::u16string> GetNextName(bool restart) override
    {
        if (restart) next_ = 0;
        const NameList& names = GetList();
        return next_ < names.size() ? std::optional(names[next_++].text) : std::nullopt;
    }
    ISmartPtr<IDest> GetDest(std::u16string_view name) const override;
    ISmartPtr<IDest> CreateDest(std::u16string_view name) override;
    void RemoveDest(std::u16string_view name) override;
    std::optional<std::u16string> FindNextName(const IRefObject& target,
                                               std::optional<std::u16string_view> previous) const override;

private:
    // Larger than any index, so that GetNextName finds nothing until a restart sets the position
    // to 0.
    static constexpr std::size_t AtEnd = ~std::size_t(0);

    struct SName {
        std::u16string text;
        /// Null for a name that leads nowhere.
        IArray* array;
    };
    /// Whoever removes all of them begins at the front.
    using NameList = std::deque<SName>;
    using Place = NameList::const_iterator;

    // The reference is to names_ itself, so it holds only until the list is next read or
    // shortened.
    const NameList& GetList() const;
    std::uint64_t GetChangeNumber() const { return catalog_->GetFactory().GetLifeMark().GetChangeNumber(); }
    void ForgetName(std::u16string_view name, bool is_in_tree);
    /// In one of the two parts, which have an order of their own each.
    static Place Find(Place first, Place last, std::u16string_view name)
    {
        // A missing name gives `last`, which for the old part is the beginning of the tree part.
        // Callers must compare with the end they passed in.
        const Place found = std::lower_bound(
            first, last, name, [](const SName& one, std::u16string_view text) { return one.text < text; });
        return found != last && found->text == name ? found : last;
    }
    static bool LeadsTo(const SName& name, const IDictionary& target)
    {
        // Compares the object itself, so an empty array, or one that begins with a page number,
        // leads to no target.
        return name.array && name.array->GetCount() && name.array->Get(0) == &target;
    }

    CObjectHandle<IDictionary> catalog_;
    std::size_t next_ = AtEnd;
    // As the document was at its change number.
    mutable NameList names_;
    // Where the tree part begins: with 3 old names and 5 from the tree it is 3, and the indexes 3
    // to 7 belong to the tree.
    mutable std::size_t old_count_ = 0;
    mutable std::optional<std::uint64_t> change_number_;
};

IArray* ReadPlace(IObject* value)
{
    // The value is the array itself, or a dictionary that has it under "D".
    value = ResolveObject(value);
    if (const IDictionary* dictionary = As<IDictionary>(value)) value = dictionary->Get("D");
    return As<IArray>(value);
}

const CNamedDests::NameList& CNamedDests::GetList() const
{
    const std::uint64_t number = GetChangeNumber();
    if (change_number_ == number) return names_;
    names_.clear();
    if (IDictionary* old = catalog_->GetDictionary("Dests"))
        for (const auto& entry : old->GetEntries())
            if (ResolveObject(entry.value)) names_.push_back({DecodeName(entry.key), ReadPlace(entry.value)});
    // Find needs the order of the decoded text. Only the old part is there yet; the tree's names
    // are appended below in the tree's own order.
    std::ranges::sort(names_, {}, &SName::text);
    old_count_ = names_.size();
    for (const CNameTree::SEntry& entry : GetCatalogTree(*catalog_, "Dests").GetEntries())
        names_.push_back({*SNameKeys::Read(entry.key), ReadPlace(entry.value)});
    // The number from before the reading, stored once the list is complete: a change in between
    // makes the next call read again.
    change_number_ = number;
    return names_;
}

/// Another name, or a bookmark, may lead to the same array.
ISmartPtr<IDest> CNamedDests::GetDest(std::u16string_view name) const
{
    const std::optional<SNamedDestination> found = FindNamedDestination(*catalog_, name);
    if (!found) return nullptr;
    const auto get_tree = [catalog = catalog_.Get()] { return GetCatalogTree(*catalog, "Dests"); };
    // The callbacks below keep this copy, because `name` is only a view.
    const std::u16string text(name);
    const SPartPlace in_tree = {catalog_.Get(), std::string(found->name), [=] { return get_tree().LookupRaw(text); },
                                [=](IObject* reference) {
                                    // The entry is fetched before it is removed, because the
                                    // reference goes back under the entry's own key, not under the
                                    // text that was asked for.
                                    CNameTree tree = get_tree();
                                    const std::optional<CNameTree::SEntry> entry = tree.Find(text);
                                    tree.Remove(text);
                                    tree.Insert(entry->key, reference);
                                }};
    // The value of the name and the array under its "D" may each be shared, so both are made its
    // own.
    IObject* value = GetOwnPart(found->is_old ? GetPartPlace(*catalog_->GetDictionary("Dests"), found->name) : in_tree);
    IDictionary* dictionary = As<IDictionary>(value);
    return PDF::CreateDest(dictionary ? *GetOwn<IArray>(*dictionary, "D") : static_cast<IArray&>(*value));
}

ISmartPtr<IDest> CNamedDests::CreateDest(std::u16string_view name)
{
    // The search covers both parts, so a name in the old dictionary is taken as well.
    if (name.empty() || FindNamedDestination(*catalog_, name)) ThrowError(Error::InvalidParam);
    CObjectStorage& storage = catalog_->GetFactory();
    IArray* place = storage.MakeArray();
    const ISmartPtr<IDest> dest = PDF::CreateDest(*place);
    IDictionary* dictionary = storage.MakeDictionary();
    dictionary->Set("D", place);
    CNameTree tree = EnsureCatalogTree(*catalog_, "Dests");
    // There may be one that leads nowhere.
    tree.Remove(name);
    tree.Insert(name, storage.MakeReference(dictionary));
    next_ = AtEnd;
    return dest;
}

void CNamedDests::RemoveDest(std::u16string_view name)
{
    if (name.empty()) ThrowError(Error::InvalidParam);
    next_ = AtEnd;
    // Asked before the removal changes the number: only a list that was current until now can be
    // corrected by one name.
    const bool is_listed = change_number_ == GetChangeNumber();
    const bool is_in_tree = RemoveFromCatalogTree(*catalog_, "Dests", name);
    // The tree goes first. A name that stands in both parts loses only its tree entry here, and a
    // second call takes the old one.
    IDictionary* old = is_in_tree ? nullptr : catalog_->GetDictionary("Dests");
    if (old && old->Remove(FindKeyOfText(*old, name)) && old->GetCount() == 0) catalog_->Remove("Dests");
    if (is_listed) ForgetName(name, is_in_tree);
}

/// The list stays up to date, so that nobody has to read the others again.
void CNamedDests::ForgetName(std::u16string_view name, bool is_in_tree)
{
    const Place tree = names_.begin() + std::ptrdiff_t(old_count_);
    const Place first = is_in_tree ? tree : names_.begin(), last = is_in_tree ? names_.end() : tree;
    const Place found = Find(first, last, name);
    // Damaged files may have a name twice.
    if (found == last || (found + 1 != last && found[1].text == name)) return;
    names_.erase(found);
    if (!is_in_tree) --old_count_;
    // The early return skips this, so that a document that has changed is read again, while an
    // unchanged one keeps its list.
    change_number_ = GetChangeNumber();
}

std::optional<std::u16string> CNamedDests::FindNextName(const IRefObject& target,
                                                        std::optional<std::u16string_view> previous) const
{
    const IDictionary& page = GetDictionaryOf(target, *catalog_);
    const NameList& names = GetList();
    const Place tree = names.begin() + std::ptrdiff_t(old_count_);
    Place place = names.begin();
    if (previous) {
        // The old part goes first, then the tree; in one of them `previous` must lead to the
        // target.
        place = Find(place, tree, *previous);
        if (place == tree || !LeadsTo(*place, page)) place = Find(tree, names.end(), *previous);
        if (place == names.end() || !LeadsTo(*place, page)) ThrowError(Error::InvalidParam);
        ++place;
    }
    for (; place != names.end(); ++place) {
        if (!LeadsTo(*place, page)) continue;
        // Who asks on from a name that stands in both parts would never come to the end.
        const Place old = place < tree ? tree : Find(names.begin(), tree, place->text);
        // With A and B in the old part, A and C in the tree, all leading to the page, the answers
        // are A, B, C. If the tree's A were given too, the next call would find the old A and go
        // on with B again.
        if (old == tree || !LeadsTo(*old, page)) return place->text;
    }
    return std::nullopt;
}

} // namespace

ISmartPtr<INamedDestsEx> CDocProps::GetNamedDests()
{
    return GetKeptObject<CNamedDests>(*this);
}

ISmartPtr<INamedDestsEx> CDoc::GetNamedDests()
{
    return dom_->GetDocProps().GetNamedDests();
}

} // namespace QV::PDF
