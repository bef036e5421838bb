#include "pdf/core/reading/DocumentRepair.h"

#include "base/Guards.h"
#include "platform/Log.h"

namespace QV::PDF {

PageTreeState CheckPageTree(IDictionary* node)
{
    struct Level {
        IArray* kids;
        std::uint32_t next;
    };
    std::vector<Level> levels;
    CVisitedSet<IDictionary*> visited;
    PageTreeState state = PageTreeState::Empty;
    for (;;) {
        if (!node) state = PageTreeState::Lost;
        if (node && visited.Enter(node)) {
            IArray* kids = node->GetArray("Kids");
            if (!kids && node->GetNameValue("Type") != "Pages") return PageTreeState::HasPages;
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
    return type == "Page" || (type.empty() && dictionary.GetRaw("Parent") && dictionary.GetRaw("Contents"));
}

static bool LooksLikeProtection(const IDictionary& dictionary)
{
    return dictionary.GetNameValue("Filter") == "Standard" && dictionary.GetString("O") && dictionary.GetString("U");
}

static bool IsPageTree(IDictionary& dictionary)
{
    return dictionary.GetNameValue("Type") == "Pages" && !dictionary.GetRaw("Parent") &&
           CheckPageTree(&dictionary) == PageTreeState::HasPages;
}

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
        NameProtection(*trailer);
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
    if (!root) return nullptr;
    IDictionary* trailer = storage_.MakeDictionary(true);
    // It may say that the file is protected.
    if (damaged)
        for (const auto& entry : damaged->GetEntries()) trailer->GetEntries().Set(storage_, entry.key, entry.value);
    NameProtection(*trailer);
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
    if (!catalog || CheckPageTree(catalog->GetDictionary("Pages")) == PageTreeState::HasPages) return;
    const std::vector<SPlace> trees = FindDictionaries(IsPageTree);
    IObject* pages = trees.empty() ? MakePageTree() : MakeReference(trees.back());
    if (pages) catalog->GetEntries().Set(storage_, "Pages", pages);
}

/// Where the nodes above the pages are lost, all pages that are left follow each other as in the file.
IObject* CDocumentRepair::MakePageTree()
{
    const std::vector<SPlace> pages = FindDictionaries(LooksLikePage);
    if (pages.empty()) return nullptr;
    Log::WriteLine(2, "ScanObjects: Page tree lost, pages found: ", pages.size());
    IArray* kids = storage_.MakeArray(true);
    for (const SPlace& page : pages) kids->GetElements().Add(storage_.GetHeap(), MakeReference(page));
    IDictionary* root = storage_.MakeDictionary(true);
    root->GetEntries().Set(storage_, "Type", storage_.MakeName("Pages", true));
    root->GetEntries().Set(storage_, "Kids", kids);
    return storage_.MakeReference(root);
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
    std::sort(places.begin(), places.end());
    return places;
}

IObject* CDocumentRepair::MakeReference(const SPlace& place)
{
    return storage_.MakeReference(place.key.first, place.key.second);
}

} // namespace QV::PDF
