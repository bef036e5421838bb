#include "pdf/content/pages/Pages.h"

#include "pdf/content/Limits.h"
#include "pdf/content/annotations/SharedAnnotations.h"
#include "platform/Log.h"

namespace QV::PDF {

ISmartPtr<CPages> CPages::FromObject(IDictionary* root)
{
    return GetWrapper<CPages, CPages>(root);
}

/// False when it was right.
static bool CorrectCount(IDictionary& node, std::size_t pages)
{
    const INumeric* count = node.GetNumeric("Count");
    if (count && count->GetValue() == double(pages)) return false;
    node.Set("Count", node.GetFactory().MakeNumber(double(pages)));
    return true;
}

CPages::CPages(IDictionary* root) : CDocObjectT(root)
{
    const CQuietEdits quiet(GetService());
    PrepareRoot();
    CollectPages(root);
    SeparateAnnotations(pages_);
    counted_more_ = root->GetNumber("Count", 0) > double(pages_.size());
    if (CorrectCount(*root, pages_.size())) Log::WriteLine(2, "Correct page count.");
}

/// The root of some files is their only page.
void CPages::PrepareRoot()
{
    IDictionary& root = GetObject();
    if (root.GetArray("Kids")) return;
    CObjectStorage& storage = GetFactory();
    IArray* kids = storage.MakeArray();
    if (root.GetNameValue("Type") == "Page") {
        IDictionary* page = storage.MakeDictionary();
        page->SetEntries(root.GetEntries());
        root.SetEntries({});
        kids->Add(storage.MakeReference(page));
    }
    root.Set("Type", storage.MakeName("Pages"));
    root.Set("Kids", kids);
}

/// Some writers leave out the type, and a page may have all its keys from the nodes above.
static bool IsLeaf(IDictionary* dictionary)
{
    return dictionary->GetNameValue("Type") == "Page" || dictionary->GetRaw("Contents") ||
           dictionary->GetRaw("Resources") || GetInheritedValue(dictionary, "MediaBox", ObjectType::Array);
}

namespace {

/// Some files show one page in several places. Each place gets a page for itself, which can be moved and changed.
class CPageRepeater final : private IIndirectCloner {
public:
    explicit CPageRepeater(CObjectStorage& storage) : storage_(storage) {}

    /// The page at this place from now on. Null for what is no page, or too much.
    IDictionary* Repeat(IArray& kids, std::uint32_t index)
    {
        IDictionary* page = kids.GetDictionary(index);
        if (!page || page->GetArray("Kids") || !IsLeaf(page)) return nullptr;
        IDictionary* copy = AsDictionary(page->Clone(storage_, this));
        if (values_.GetLeft() == 0) return nullptr;
        kids.Set(index, storage_.MakeReference(copy));
        // An update that brings a change of one of them has to bring the other place's own page, too.
        for (IDictionary* own : {page, copy}) own->GetOwner().NoteQuietEdit(*own);
        return copy;
    }

private:
    IObject* CloneObject(IObject* value) override
    {
        return values_.TryTake() ? value->Clone(storage_, this) : storage_.MakeNull();
    }

    CObjectStorage& storage_;
    CStepBudget values_{Content::Limits::RepeatedValues};
};

} // namespace

/// The place of a page whose object is lost stays: the others keep their numbers, by which contents and readers find
/// them. References to pages that were taken out are not counted by their node.
static IDictionary* FillGap(IDictionary& node, IArray& kids, std::uint32_t index)
{
    const IIndirect* lost = As<IIndirect>(kids.GetRaw(index));
    if (!lost || node.GetNumber("Count", 0) < kids.GetCount()) return nullptr;
    CObjectStorage& storage = kids.GetFactory();
    IDictionary* page = storage.MakeDictionary();
    page->Set("Type", storage.MakeName("Page"));
    kids.Set(index, storage.MakeReference(page));
    return page;
}

/// Depth first with a stack of its own: trees of thousands of levels exist, and circles.
void CPages::CollectPages(IDictionary* root)
{
    struct Level {
        IDictionary* node;
        IArray* kids;
        std::uint32_t next, kept;
        std::size_t first_page;
    };
    std::vector<Level> levels{{root, root->GetArray("Kids"), 0, 0, 0}};
    CVisitedSet<IDictionary*> visited;
    (void)visited.Enter(root);
    CObjectStorage& storage = GetFactory();
    CPageRepeater repeater(storage);
    while (!levels.empty()) {
        Level& level = levels.back();
        if (level.next == level.kids->GetCount()) {
            while (level.kids->GetCount() > level.kept) level.kids->Remove(level.kids->GetCount() - 1);
            if (level.node != root) CorrectCount(*level.node, pages_.size() - level.first_page);
            levels.pop_back();
            continue;
        }
        IDictionary* kid = level.kids->GetDictionary(level.next);
        if (!kid) {
            kid = FillGap(*level.node, *level.kids, level.next);
            if (kid) had_gaps_ = true;
        }
        if (kid && !visited.Enter(kid)) kid = repeater.Repeat(*level.kids, level.next);
        if (kid && kid->Get("Parent") != level.node) kid->Set("Parent", storage.MakeReference(level.node));
        IArray* kids = kid ? kid->GetArray("Kids") : nullptr;
        const std::uint32_t index = level.next++;
        if (!kid || (!kids && !IsLeaf(kid))) continue;
        if (level.kept != index) level.kids->Set(level.kept, level.kids->GetRaw(index));
        ++level.kept;
        const std::string_view type = kids ? "Pages" : "Page";
        if (kid->GetNameValue("Type") != type) kid->Set("Type", storage.MakeName(type));
        if (kids)
            levels.push_back({kid, kids, 0, 0, pages_.size()});
        else
            pages_.push_back(kid);
    }
}

ISmartPtr<IPageEx> CPages::GetPage(std::uint32_t index)
{
    CheckIndex(index, pages_.size());
    return CPage::FromObject(pages_[index]);
}

} // namespace QV::PDF
