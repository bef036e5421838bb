#include "pdf/navigation/PageLabels.h"

#include "base/Guards.h"
#include "pdf/content/pages/PageLabel.h"
#include "pdf/core/objects/Tree.h"
#include "pdf/navigation/KeptObject.h"

namespace QV::PDF {

namespace {

/// In the order of `PageLabelStyle`.
constexpr std::string_view StyleNames[] = {"", "D", "R", "r", "A", "a"};

class CPageLabels final : public CDocObjectT<IPageLabels> {
public:
    explicit CPageLabels(IDictionary* range) : CDocObjectT(range) {}

    std::int32_t GetStart() const override
    {
        const INumeric* start = GetObject().GetNumeric("St");
        return start ? start->GetInteger() : 1;
    }
    void SetStart(std::int32_t number) override
    {
        if (GetStart() != number) GetObject().Set("St", GetFactory().MakeNumber(number));
    }
    PageLabelStyle GetStyle() const override
    {
        const std::string_view name = GetObject().GetNameValue("S").substr(0, 1);
        const auto* found = std::ranges::find(StyleNames, name);
        return found == std::end(StyleNames) ? PageLabelStyle::None : PageLabelStyle(found - StyleNames);
    }
    void SetStyle(PageLabelStyle style) override
    {
        if (std::size_t(style) >= std::size(StyleNames)) ThrowError(Error::InvalidParam);
        if (GetStyle() == style) return;
        if (style == PageLabelStyle::None)
            GetObject().Remove("S");
        else
            GetObject().Set("S", GetFactory().MakeName(StyleNames[std::size_t(style)]));
    }
    std::optional<std::u16string> GetPrefix() const override
    {
        const IString* prefix = GetObject().GetString("P");
        return prefix ? std::optional(prefix->GetText()) : std::nullopt;
    }
    void SetPrefix(std::u16string_view text) override
    {
        if (text.empty())
            GetObject().Remove("P");
        else if (GetPrefix() != text)
            GetObject().Set("P", GetFactory().MakeTextString(text));
    }
};

class CLabelsTree final : public CRefCounter<ILabelsTreeEx> {
public:
    explicit CLabelsTree(IDictionary& catalog) : catalog_(&catalog) { SeparateRanges(); }

    std::optional<std::uint32_t> GetRangeStart(std::uint32_t page) const override
    {
        const std::optional<SLabelRange> range = FindLabelRange(*catalog_, page);
        return range ? std::optional(range->first) : std::nullopt;
    }
    ISmartPtr<IPageLabels> GetLabel(std::uint32_t page) const override
    {
        const std::optional<SLabelRange> range = FindLabelRange(*catalog_, page);
        return GetWrapper<IPageLabels, CPageLabels>(range ? range->style : nullptr);
    }
    ISmartPtr<IPageLabels> AddRange(std::uint32_t page) override;
    ISmartPtr<IPageLabels> GetNextRange(const IPageLabels* previous) const override
    {
        const std::vector<CNumberTree::SEntry>& entries = GetTree().GetEntries();
        std::size_t place = previous ? FindPlace(*previous) + 1 : 0;
        while (place < entries.size() && !GetRange(entries[place])) ++place;
        return place < entries.size() ? GetWrapper<IPageLabels, CPageLabels>(GetRange(entries[place])) : nullptr;
    }
    void RemoveRange(const IPageLabels& range) override
    {
        const std::size_t place = FindPlace(range);
        if (place < GetTree().GetCount()) RemoveLabelRange(*catalog_, std::uint32_t(GetTree().GetKeyAt(place)));
    }

private:
    CNumberTree GetTree() const { return CNumberTree(catalog_->GetDictionary("PageLabels")); }
    static IDictionary* GetRange(const CNumberTree::SEntry& entry)
    {
        return As<IDictionary>(ResolveObject(entry.value));
    }
    /// The count of entries for a range that isn't there.
    std::size_t FindPlace(const IPageLabels& range) const
    {
        const IDictionary& dictionary = GetDictionaryOf(range, *catalog_);
        const std::vector<CNumberTree::SEntry>& entries = GetTree().GetEntries();
        // Most ask for one after the other.
        for (std::size_t place : {last_place_, last_place_ + 1})
            if (place < entries.size() && GetRange(entries[place]) == &dictionary) return last_place_ = place;
        const auto found = std::ranges::find(entries, &dictionary, GetRange);
        return last_place_ = std::size_t(found - entries.begin());
    }

    void SeparateRanges();

    CObjectHandle<IDictionary> catalog_;
    mutable std::size_t last_place_ = 0;
};

/// Programs that merge equal objects leave one dictionary to several ranges. Each gets its own, so that a change of one
/// leaves the others alone.
void CLabelsTree::SeparateRanges()
{
    // Only looking at it must not change the document.
    IDOMService& service = catalog_->GetOwner();
    const CQuietEdits quiet(service);
    CObjectStorage& storage = service.GetObjectStorage();
    CVisitedSet<const IDictionary*> known;
    std::vector<CNumberTree::SEntry> entries = GetTree().GetEntries();
    bool has_shared = false;
    for (CNumberTree::SEntry& entry : entries) {
        IDictionary* range = GetRange(entry);
        if (!range || known.Enter(range)) continue;
        IDictionary* copy = As<IDictionary>(range->Clone(storage));
        entry.value = storage.MakeReference(copy);
        // A change of the copy has to bring its place along.
        service.NoteQuietEdit(*copy);
        has_shared = true;
    }
    if (has_shared) GetTree().BuildFromSorted(entries);
}

ISmartPtr<IPageLabels> CLabelsTree::AddRange(std::uint32_t page)
{
    if (page > 0x7FFFFFFF) ThrowError(Error::InvalidParam);
    CObjectStorage& storage = catalog_->GetFactory();
    CNumberTree tree(&EnsureDictionary(*catalog_, "PageLabels", true));
    IDictionary* range = As<IDictionary>(tree.Lookup(std::int32_t(page)));
    if (!range) {
        range = storage.MakeDictionary();
        tree.Remove(std::int32_t(page));
        tree.Insert(std::int32_t(page), storage.MakeReference(range));
    }
    range->Set("S", storage.MakeName("D"));
    for (const std::string_view key : {"P", "St"}) range->Remove(key);
    return GetWrapper<IPageLabels, CPageLabels>(range);
}

} // namespace

ISmartPtr<ILabelsTreeEx> CDocProps::GetPageLabels()
{
    return GetKeptObject<CLabelsTree>(*this);
}

} // namespace QV::PDF
