/*
 * Rebuilds what a damaged PDF file needs to be opened: a trailer, a catalog and a page tree, from
 * the objects that a scan has found. Mending runs from the top down: choose or make a trailer,
 * then name the protection, then mend the page tree below the catalog. Where several objects would
 * do, the last in the file usually wins, since later ones replace earlier ones when a PDF file is
 * updated. New nodes are added to the object storage, and existing dictionaries are changed in
 * place.
 */
#include "pdf/core/reading/DocumentRepair.h"

#include "base/Guards.h"
#include "platform/Log.h"

namespace QV::PDF {

// Walks the tree depth first until it meets a page, which settles the answer as HasPages. Without
// one, the result is Lost if a node was missing or promised pages it doesn't have, otherwise
// Empty. Once Lost, only a page found later changes that.
PageTreeState CheckPageTree(IDictionary* node)
{
    struct Level {
        IArray* kids;
        std::uint32_t next;
    };
    // The way down is kept here and not in recursion, so a very deep tree can't exhaust the call
    // stack.
    std::vector<Level> levels;
    CVisitedSet<IDictionary*> visited;
    PageTreeState state = PageTreeState::Empty;
    for (;;) {
        // Either there is no root, or a kid is no dictionary.
        if (!node) state = PageTreeState::Lost;
        // A node met again is passed over, so that a tree with loops comes to an end.
        if (node && visited.Enter(node)) {
            IArray* kids = node->GetArray("Kids");
            const std::string_view type = node->GetNameValue("Type");
            // A node with neither a known type nor a "Count" passes for a page, provided that it
            // has no kids either.
            const bool is_page = type == "Page" || (type != "Pages" && !node->GetRaw("Count"));
            if (!kids && is_page) return PageTreeState::HasPages;
            if (kids)
                levels.push_back({kids, 0});
            else if (node->GetNumber("Count", 0) > 0)
                state = PageTreeState::Lost;
        }
        while (!levels.empty() && levels.back().next == levels.back().kids->GetCount()) levels.pop_back();
        if (levels.empty()) return state;
        node = levels.back().kids->GetDictionary(levels.back().next++);
    }
}

bool LooksLikePage(const IDictionary& dictionary)
{
    const std::string_view type = dictionary.GetNameValue("Type");
    // Without a type, both a parent and contents are required, since either alone occurs in other
    // dictionaries.
    return type == "Page" || (type.empty() && dictionary.GetRaw("Parent") && dictionary.GetRaw("Contents"));
}

// A page without "Contents" is merely blank and passes. What is named must be there: one stream,
// or an array in which each part is a stream.
bool HasItsContent(IDictionary& page)
{
    IArray* parts = page.GetArray("Contents");
    if (!parts) return !page.GetRaw("Contents") || page.GetStream("Contents");
    for (std::uint32_t index = 0; index < parts->GetCount(); ++index)
        if (!parts->GetStream(index)) return false;
    return true;
}

static bool LooksLikeProtection(const IDictionary& dictionary)
{
    return dictionary.GetNameValue("Filter") == "Standard" && dictionary.GetString("O") && dictionary.GetString("U");
}

static bool IsPageTree(IDictionary& dictionary)
{
    // Only a root will do, and only one that leads to a page; the cheap tests come first.
    return dictionary.GetNameValue("Type") == "Pages" && !dictionary.GetRaw("Parent") &&
           CheckPageTree(&dictionary) == PageTreeState::HasPages;
}

// The search for protections reads `objects_`, so that member must be declared, and thus
// initialised, before `protections_`.
CDocumentRepair::CDocumentRepair(CObjectStorage& storage, const ScannedObjects& objects)
    : storage_(storage),
      objects_(objects),
      protections_(FindDictionaries(LooksLikeProtection))
{}

/// The last one whose catalog is there; that of a protected file may be sealed. The end of the file may be gone, and
/// the only trailer with it.
IDictionary* CDocumentRepair::MendTrailer(const std::vector<IDictionary*>& trailers)
{
    IDictionary* chosen = nullptr;
    for (IDictionary* trailer : trailers) {
        // Before the test below, because the protection added here can make a trailer eligible.
        NameProtection(*trailer);
        // Later trailers override earlier ones.
        if (trailer->GetDictionary("Root") || trailer->GetDictionary("Encrypt")) chosen = trailer;
    }
    if (!chosen) chosen = MakeTrailer(trailers.empty() ? nullptr : trailers.back());
    if (chosen) MendPageTree(chosen->GetDictionary("Root"));
    return chosen;
}

/// What says that the file is protected may be cut off, too.
void CDocumentRepair::NameProtection(IDictionary& trailer)
{
    if (!protections_.empty() && !trailer.GetDictionary("Encrypt"))
        trailer.GetEntries().Set(storage_, "Encrypt", MakeReference(protections_.back()));
}

IDictionary* CDocumentRepair::MakeTrailer(IDictionary* damaged)
{
    const std::vector<SPlace> catalogs =
        FindDictionaries([](IDictionary& dictionary) { return dictionary.GetNameValue("Type") == "Catalog"; });
    IObject* root = catalogs.empty() ? MakeCatalog() : MakeReference(catalogs.back());
    // Neither a catalog nor a page is left, so there is nothing to open.
    if (!root) return nullptr;
    IDictionary* trailer = storage_.MakeDictionary(true);
    // It may say that the file is protected.
    if (damaged)
        for (const auto& entry : damaged->GetEntries()) trailer->GetEntries().Set(storage_, entry.key, entry.value);
    NameProtection(*trailer);
    // Set after the copied entries, so that it replaces a "Root" that leads nowhere.
    trailer->GetEntries().Set(storage_, "Root", root);
    return trailer;
}

/// For pages that are all that is left.
IObject* CDocumentRepair::MakeCatalog()
{
    if (FindDictionaries(LooksLikePage).empty()) return nullptr;
    IDictionary* catalog = storage_.MakeDictionary(true);
    catalog->GetEntries().Set(storage_, "Type", storage_.MakeName("Catalog", true));
    return storage_.MakeReference(catalog);
}

void CDocumentRepair::MendPageTree(IDictionary* catalog)
{
    if (!catalog) return;
    // Comes before the check, which is content with a single page: a tree that has lost one of its
    // branches would pass and stay incomplete.
    MendInnerNodes(catalog->GetDictionary("Pages"));
    if (CheckPageTree(catalog->GetDictionary("Pages")) == PageTreeState::HasPages) return;
    const std::vector<SPlace> trees = FindDictionaries(IsPageTree);
    // Another complete tree in the file is preferred to one made of loose pages.
    IObject* pages = trees.empty() ? MakePageTree(FindPageCount(*catalog)) : MakeReference(trees.back());
    if (pages) catalog->GetEntries().Set(storage_, "Pages", pages);
}

/// A page knows the node above it. So where one of the tree's nodes is lost, what stood below it can take its place.
void CDocumentRepair::MendInnerNodes(IDictionary* root)
{
    // True for a page or inner node whose parent is a reference that leads to no dictionary.
    const auto has_lost_parent = [](const IDictionary& dictionary) {
        return As<IIndirect>(dictionary.GetRaw("Parent")) && !dictionary.GetDictionary("Parent") &&
               (LooksLikePage(dictionary) || dictionary.GetNameValue("Type") == "Pages");
    };
    // By the number of the lost parent. If 12 and 13 both name the lost object 5, they stand
    // together under 5, and a reference to 5 among some node's kids becomes a new node above both.
    std::map<std::uint32_t, std::vector<SPlace>> orphans;
    for (const SPlace& place : FindDictionaries(has_lost_parent)) {
        const IDictionary* orphan = As<IDictionary>(objects_.at(place.key).object);
        orphans[As<IIndirect>(orphan->GetRaw("Parent"))->GetReferencedNumber()].push_back(place);
    }
    std::vector<IDictionary*> nodes{root};
    CVisitedSet<IDictionary*> visited;
    // Ends early once each group has found its place. The root may be null, which the loop passes
    // over.
    while (!nodes.empty() && !orphans.empty()) {
        IDictionary* node = nodes.back();
        nodes.pop_back();
        IArray* kids = node && visited.Enter(node) ? node->GetArray("Kids") : nullptr;
        for (std::uint32_t index = 0; kids && index < kids->GetCount(); ++index) {
            // The raw element is needed: resolving it would give nothing, and with it the number
            // would be gone.
            const IIndirect* kid = As<IIndirect>(kids->GetRaw(index));
            const auto found = kid ? orphans.find(kid->GetReferencedNumber()) : orphans.end();
            if (found != orphans.end()) {
                kids->GetElements()[index] = MakeNode(found->second);
                // A group is used once, even if the lost number occurs among other kids, too.
                orphans.erase(found);
            }
            // Fetched after the replacement, so the new node is visited as well, and losses
            // further down are mended in turn.
            nodes.push_back(kids->GetDictionary(index));
        }
    }
}

// Makes an inner node above the given places, in their order, and returns a reference to it. It
// sets no "Count"; MakePageTree adds one to its root.
IObject* CDocumentRepair::MakeNode(const std::vector<SPlace>& below)
{
    IArray* kids = storage_.MakeArray(true);
    for (const SPlace& place : below) kids->GetElements().Add(storage_.GetHeap(), MakeReference(place));
    IDictionary* node = storage_.MakeDictionary(true);
    node->GetEntries().Set(storage_, "Type", storage_.MakeName("Pages", true));
    node->GetEntries().Set(storage_, "Kids", kids);
    return storage_.MakeReference(node);
}

/// Files that show their first page early say it at their very beginning, too.
double CDocumentRepair::FindPageCount(const IDictionary& catalog) const
{
    // Even a root that leads to no page may still tell the count.
    if (const IDictionary* root = catalog.GetDictionary("Pages")) return root->GetNumber("Count", 0);
    const std::vector<SPlace> starts =
        FindDictionaries([](const IDictionary& dictionary) { return dictionary.GetRaw("Linearized"); });
    return starts.empty() ? 0 : As<IDictionary>(objects_.at(starts.front().key).object)->GetNumber("N", 0);
}

/// Where the nodes above the pages are lost, all pages that are left follow each other as in the file. The count stays
/// that of the whole file, by which those who read the tree know that some are missing.
IObject* CDocumentRepair::MakePageTree(double count)
{
    const std::vector<SPlace> pages = FindDictionaries(LooksLikePage);
    if (pages.empty()) return nullptr;
    Log::WriteLine(2, "ScanObjects: Page tree lost, pages found: ", pages.size());
    IObject* root = MakeNode(pages);
    // MakeNode returns a reference, so it is resolved to reach the dictionary itself.
    As<IDictionary>(ResolveObject(root))->GetEntries().Set(storage_, "Count", storage_.MakeNumber(count, true));
    return root;
}

/// In the order of the file.
template<class Condition>
std::vector<CDocumentRepair::SPlace> CDocumentRepair::FindDictionaries(Condition is_wanted) const
{
    std::vector<SPlace> places;
    for (const auto& [key, found] : objects_) {
        IDictionary* dictionary = As<IDictionary>(found.object);
        if (dictionary && is_wanted(*dictionary)) places.push_back({found.position, key});
    }
    // Callers rely on this order: `back()` is the latest in the file, `front()` the earliest, and
    // pages follow each other as written.
    std::sort(places.begin(), places.end());
    return places;
}

IObject* CDocumentRepair::MakeReference(const SPlace& place)
{
    // The key holds the object's number and generation.
    return storage_.MakeReference(place.key.first, place.key.second);
}

} // namespace QV::PDF
