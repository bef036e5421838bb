/*
 * Removes named places, bookmarks, links and article beads that lead to pages outside of the page
 * list, and replaces simple actions and names by the places behind them. The constructor collects
 * the pages of the document in a set, and the checks compare page dictionaries with it by address,
 * so a cleaner is good only while the page list stays the same. Bookmarks and links that survive
 * the check for broken places, or aren't checked, go through Simplify.
 */
#include "pdf/transform/cleaning/PlaceCleaner.h"

#include "pdf/content/annotations/AnnotRemoval.h"
#include "pdf/content/links/Destination.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/document/ActionChain.h"
#include "pdf/core/document/CatalogTree.h"
#include "pdf/navigation/Articles.h"
#include "pdf/navigation/actions/Outline.h"
#include "pdf/transform/cleaning/Optimizing.h"

namespace QV::PDF {

CPlaceCleaner::CPlaceCleaner(CDocProps& properties) : properties_(properties), catalog_(properties.GetCatalog())
{
    const std::vector<IDictionary*> pages = properties.GetPageList();
    pages_.insert(pages.begin(), pages.end());
}

bool CPlaceCleaner::IsValidArray(const IArray* place) const
{
    // No array, an empty one, or one that starts with something other than a dictionary, number or
    // string is broken. A dictionary is refused only when it is a page that isn't in the set.
    IObject* target = place && place->GetCount() ? place->Get(0) : nullptr;
    const IDictionary* dictionary = As<IDictionary>(target);
    // Others are pages by number, and those of other files.
    if (!dictionary) return As<INumeric>(target) || As<IString>(target);
    return !IsPage(*dictionary) || pages_.contains(dictionary);
}

/// An array, or a name.
bool CPlaceCleaner::IsValid(IObject* place) const
{
    return IsValidArray(FindDestinationArray(catalog_, place));
}

bool CPlaceCleaner::IsBrokenAction(const IDictionary& action) const
{
    // Only GoTo actions are judged. One with a structure destination in SD is left alone, whatever
    // its D says.
    return action.GetNameValue("S") == "GoTo" && !action.Get("SD") && !IsValid(action.Get("D"));
}

void CPlaceCleaner::CleanNames()
{
    const auto is_broken = [&](IObject* value) {
        // A name stands for the array itself or for a dictionary that has it under D.
        value = ResolveObject(value);
        if (const IDictionary* dictionary = As<IDictionary>(value)) value = dictionary->Get("D");
        return !IsValidArray(As<IArray>(value));
    };
    CNameTree tree = GetCatalogTree(catalog_, "Dests");
    std::vector<CNameTree::SEntry> kept = tree.GetEntries();
    // Erasing keeps the order of the entries, which BuildFromSorted relies on. Without a broken
    // entry the tree isn't touched.
    if (std::erase_if(kept, [&](const CNameTree::SEntry& entry) { return is_broken(entry.value); })) {
        tree.BuildFromSorted(kept);
        RemoveEmptyCatalogTree(catalog_, "Dests");
    }
    // Files of the first PDF versions keep their names in a dictionary right in the catalog, not
    // in the name tree.
    if (IDictionary* old = catalog_.GetDictionary("Dests")) {
        // Names are collected first, as removing them would change the entries that the loop goes
        // through.
        std::vector<std::string_view> broken;
        for (const auto& entry : old->GetEntries())
            if (is_broken(entry.value)) broken.push_back(entry.key);
        for (const std::string_view name : broken) old->Remove(name);
        if (!old->GetCount()) catalog_.Remove("Dests");
    }
    IObject* opening = catalog_.Get("OpenAction");
    if (As<IDictionary>(opening))
        FilterActions(catalog_, "OpenAction", [&](const IDictionary& action) { return !IsBrokenAction(action); });
    else if (opening && !IsValid(opening))
        catalog_.Remove("OpenAction");
}

/// What leads nowhere goes; false when there was nothing such, or when the item leads somewhere else as well.
bool CPlaceCleaner::RemoveBroken(IDictionary& item) const
{
    IObject* place = item.Get("Dest");
    bool has_changed = place && !IsValid(place) && item.Remove("Dest");
    if (item.GetDictionary("A"))
        has_changed |=
            FilterActions(item, "A", [&](const IDictionary& action) { return !IsBrokenAction(action); }) != 0;
    // A bookmark that never had a target gives false and so stays as a heading. SE, its structure
    // element, counts as another target.
    return has_changed && !item.Get("Dest") && !item.Get("A") && !item.Get("SE");
}

void CPlaceCleaner::Simplify(IDictionary& owner, std::uint32_t what) const
{
    CObjectStorage& storage = owner.GetFactory();
    // Only a lone GoTo is replaced: following actions in Next or a structure destination in SD
    // would be lost with it.
    const IDictionary* action = what & Optimize::GoToActions ? owner.GetDictionary("A") : nullptr;
    // An item has either a place or actions.
    if (action && action->GetNameValue("S") == "GoTo" && !action->Get("Next") && !action->Get("SD")) {
        IObject* place = action->Get("D");
        // Only arrays are checked here; a name is taken over even if nothing is found under it.
        const bool is_usable = place && (!As<IArray>(place) || IsValid(place));
        owner.Remove("A");
        if (is_usable)
            owner.Set("Dest", place->Clone(storage));
        else
            owner.Remove("Dest");
    }
    // Dest is read after the step above. With both bits set, a GoTo to the name "ch1" first
    // becomes the Dest "ch1" and then the array behind that name.
    IObject* name = what & Optimize::PlaceNames ? owner.Get("Dest") : nullptr;
    if (name && !As<IArray>(name) && IsValid(name))
        owner.Set("Dest", FindDestinationArray(catalog_, name)->Clone(storage));
}

void CPlaceCleaner::CleanOutlines(std::uint32_t what)
{
    std::vector<ISmartPtr<IOutlineItem>> items{properties_.GetOutlines()};
    // Damaged files use it as something else.
    if (!items[0]) return;
    for (std::size_t next = 0; next < items.size(); ++next) {
        // A copy of the pointer, since push_back may move the vector while the children are being
        // read.
        const ISmartPtr<IOutlineItem> parent = items[next];
        for (auto child = parent->GetFirstChild(); child; child = parent->GetNextChild(child.Get()))
            items.push_back(child);
    }
    // Items come behind those above them, so that here each loses its children first.
    for (std::size_t index = items.size(); index-- > 1;) {
        IDictionary& item = QueryInterface<IDocObject>(items[index].Get())->GetObject();
        // A broken bookmark stays as long as it has children. If the last of them went earlier in
        // this loop, it goes too. Index 0 is the root and is never reached.
        if (what & Optimize::BrokenPlaces && RemoveBroken(item) && !item.GetDictionary("First"))
            items[index]->GetParent()->RemoveChild(*items[index]);
        else
            Simplify(item, what);
    }
}

bool CPlaceCleaner::IsBrokenLink(IDictionary& link) const
{
    if (IObject* place = link.Get("Dest")) return !IsValid(place);
    // Without a Dest, either of these entries keeps the link. One that has no action at all counts
    // as broken.
    if (link.Get("PA") || link.Get("AA")) return false;
    const IDictionary* action = link.GetDictionary("A");
    return !action || IsBrokenAction(*action);
}

void CPlaceCleaner::CleanLinks(std::uint32_t what)
{
    for (IDictionary* page : properties_.GetPageList()) {
        const IArray* annotations = page->GetArray("Annots");
        AnnotSet broken;
        for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
            IDictionary* link = annotations->GetDictionary(index);
            if (!link || GetAnnotTypeBit(*link) != AnnotationType::Link) continue;
            if (what & Optimize::BrokenPlaces && IsBrokenLink(*link))
                broken.insert(link);
            else
                Simplify(*link, what);
        }
        // Removal waits until the loop is done, so that the indexes into Annots stay right.
        if (!broken.empty()) RemoveAnnotations(*page, std::move(broken));
    }
}

void CPlaceCleaner::CleanArticles()
{
    // A bead is lost only if its P is a page outside of the set; one without P stays.
    const auto is_lost = [&](const ISmartPtr<IArticlePage>& bead) {
        const IDictionary* page = QueryInterface<IDocObject>(bead.Get())->GetObject().GetDictionary("P");
        return page && IsPage(*page) && !pages_.contains(page);
    };
    const ISmartPtr<IArticles> articles = properties_.GetArticles();
    // Both loops run backwards, so that a removal doesn't shift what is still to come.
    for (std::uint32_t thread = articles->GetCount(); thread-- > 0;) {
        const ISmartPtr<IArticle> article = articles->GetThread(thread);
        if (!article) continue;
        bool has_changed = false;
        for (std::uint32_t bead = article->GetBeadCount(); bead-- > 0;) {
            if (!is_lost(article->GetBead(bead))) continue;
            article->RemoveBead(bead);
            has_changed = true;
        }
        // Threads that had no beads from the start are kept.
        if (has_changed && !article->GetBeadCount()) articles->RemoveThread(thread);
    }
}

} // namespace QV::PDF
