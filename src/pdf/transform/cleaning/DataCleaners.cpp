/*
 * Each function clears one kind of data by going from the catalog over pages, annotations,
 * resources, bookmarks and form fields as far as that kind can sit there. Pages and what they draw
 * with go through a key remover driven by the resource walker, while linked trees such as
 * bookmarks go through a generic visitor that survives loops. Scripts need more than the removal
 * of a key, because an action may chain others that must stay.
 */
#include "pdf/transform/cleaning/DataCleaners.h"

#include "pdf/content/operators/ResourceWalker.h"
#include "pdf/core/document/ActionChain.h"
#include "pdf/navigation/structure/LogObject.h"

#include <span>

namespace QV::PDF {

namespace {

/// Takes some keys out of all pages, their annotations, and what both are drawn with.
class CKeyRemover final : private IResourceCallback {
public:
    // The span does not own the keys, so the caller's array must outlive this object. The kinds
    // limit which resources the walker reports.
    CKeyRemover(std::span<const std::string_view> keys, std::uint32_t kinds) : keys_(keys), walker_(*this, kinds) {}

    void Run(const std::vector<IDictionary*>& pages)
    {
        for (IDictionary* page : pages) {
            Remove(*page);
            walker_.WalkPage(*page, true);
            const IArray* annotations = page->GetArray("Annots");
            for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index)
                if (IDictionary* annotation = annotations->GetDictionary(index)) Remove(*annotation);
        }
    }
    // Run covers pages and below, not the catalog, so this is public for owners that no page leads
    // to.
    void Remove(IDictionary& owner)
    {
        for (const std::string_view key : keys_) owner.Remove(key);
    }

private:
    bool OnXObject(IStreamObject& object) override { return Remove(object), true; }
    bool OnFont(IDictionary& font) override { return Remove(font), true; }

    std::span<const std::string_view> keys_;
    CResourceWalker walker_;
};

/// The nodes of a tree, whatever the keys are under which each has its children and neighbours.
template<class Visit>
void VisitTree(IObject* root, std::span<const std::string_view> keys, Visit visit)
{
    // Nodes are remembered after references are resolved, so a bookmark whose Next leads back to
    // an earlier one ends the walk instead of repeating it.
    CVisitedSet<const IObject*> visited;
    // An explicit stack instead of recursion, so a chain of thousands of Next links does not
    // deepen the call stack.
    std::vector<IObject*> pending{root};
    while (!pending.empty()) {
        IObject* object = ResolveObject(pending.back());
        pending.pop_back();
        if (!object || !visited.Enter(object)) continue;
        if (IArray* list = As<IArray>(object))
            pending.insert(pending.end(), list->GetElements().begin(), list->GetElements().end());
        IDictionary* node = As<IDictionary>(object);
        if (!node) continue;
        // The visitor runs before the links are read, so it must leave the keys that lead on in
        // place.
        visit(*node);
        for (const std::string_view key : keys)
            if (IObject* next = node->Get(key)) pending.push_back(next);
    }
}

/// Of bookmarks.
constexpr std::string_view OutlineKeys[] = {"First", "Next"};

} // namespace

void RemovePrivateData(CDocProps& properties)
{
    constexpr std::string_view keys[] = {"PieceInfo"};
    CKeyRemover remover(keys, ResourceKind::All);
    remover.Remove(properties.GetCatalog());
    remover.Run(properties.GetPageList());
}

void RemoveLogicalStructure(CDocProps& properties)
{
    constexpr std::string_view keys[] = {"StructParent", "StructParents"};
    properties.GetLogicalStructure()->ResetStructure({}, true);
    // Both keys are indices into the parent tree of the structure and would point nowhere without
    // it. Fonts never carry them and need no visit.
    CKeyRemover(keys, ResourceKind::All & ~ResourceKind::Font).Run(properties.GetPageList());
    // Bookmarks name the elements that they lead to.
    VisitTree(properties.GetCatalog().Get("Outlines"), OutlineKeys, [](IDictionary& node) { node.Remove("SE"); });
}

namespace {

// True means the action stays. A rendition with JS and no OP has nothing but its script and goes;
// one with both stays here, and loses just its JS in RemoveScriptsFrom.
bool IsNoScript(const IDictionary& action)
{
    const std::string_view type = action.GetNameValue("S");
    return type != "JavaScript" && !(type == "Rendition" && action.Get("JS") && !action.Get("OP"));
}

void RemoveScriptsFrom(IDictionary& owner, std::string_view key)
{
    // OpenAction may also be a destination array, which holds no script and is left as it is.
    if (!owner.GetDictionary(key)) return;
    FilterActions(owner, key, IsNoScript);
    // Players may have a script beside their operation.
    for (const SActionPlace& place : ListActions(owner, key))
        if (place.action->GetNameValue("S") == "Rendition") place.action->Remove("JS");
}

void RemoveScriptsOf(IDictionary& owner)
{
    RemoveScriptsFrom(owner, "A");
    IDictionary* triggers = owner.GetDictionary("AA");
    if (!triggers) return;
    // The keys are gathered first, since filtering an event's actions can take its entry out of
    // the dictionary being read.
    std::vector<std::string_view> keys;
    for (const auto& entry : triggers->GetEntries()) keys.push_back(entry.key);
    for (const std::string_view key : keys) RemoveScriptsFrom(*triggers, key);
    if (!triggers->GetCount()) owner.Remove("AA");
}

} // namespace

void RemoveScripts(CDocProps& properties)
{
    IDictionary& catalog = properties.GetCatalog();
    RemoveScriptsFrom(catalog, "OpenAction");
    RemoveScriptsOf(catalog);
    if (IDictionary* names = catalog.GetDictionary("Names")) {
        // The scripts in this name tree run when the document opens, without any action that
        // refers to them.
        names->Remove("JavaScript");
        if (!names->GetCount()) catalog.Remove("Names");
    }
    for (IDictionary* page : properties.GetPageList()) {
        RemoveScriptsOf(*page);
        const IArray* annotations = page->GetArray("Annots");
        for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index)
            if (IDictionary* annotation = annotations->GetDictionary(index)) RemoveScriptsOf(*annotation);
    }
    constexpr std::string_view field_keys[] = {"Kids"};
    // The walk starts at the Fields array itself and follows Kids, so it also reaches parent
    // fields and widgets that no page lists.
    if (const IDictionary* form = catalog.GetDictionary("AcroForm"))
        VisitTree(form->Get("Fields"), field_keys, RemoveScriptsOf);
    VisitTree(catalog.Get("Outlines"), OutlineKeys, RemoveScriptsOf);
}

} // namespace QV::PDF
