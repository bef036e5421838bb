#include "pdf/transform/cleaning/StructurePruning.h"

#include "pdf/core/objects/Tree.h"
#include "pdf/navigation/structure/LogObject.h"

#include <unordered_set>

namespace QV::PDF {

namespace {

class CStructurePruner {
public:
    explicit CStructurePruner(CDocProps& properties)
    {
        for (const IDictionary* page : properties.GetPageList()) {
            alive_.insert(page);
            const IArray* annotations = page->GetArray("Annots");
            for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index)
                alive_.insert(annotations->Get(index));
        }
    }

    void Run(IDictionary& root)
    {
        const std::vector<IDictionary*> elements = ListElements(root);
        // Children stand behind their parents.
        for (std::size_t index = elements.size(); index-- > 0;) PruneKids(*elements[index]);
        PruneNumbers(root);
        PruneNames(root);
    }

private:
    static std::vector<IDictionary*> ListElements(IDictionary& root)
    {
        CVisitedSet<const IObject*> visited;
        (void)visited.Enter(&root);
        std::vector<IDictionary*> elements{&root};
        const auto add = [&](IObject* kid) {
            IDictionary* element = As<IDictionary>(ResolveObject(kid));
            if (element && !IsContent(*element) && visited.Enter(element)) elements.push_back(element);
        };
        for (std::size_t next = 0; next < elements.size(); ++next) {
            IObject* kids = elements[next]->Get("K");
            if (IArray* list = As<IArray>(kids))
                for (IObject* kid : list->GetElements()) add(kid);
            else
                add(kids);
        }
        return elements;
    }

    static bool IsContent(const IDictionary& kid)
    {
        const LogKind kind = GetLogKind(kid);
        return kind == LogKind::ContentReference || kind == LogKind::ObjectReference;
    }

    /// Many don't name a page.
    bool HasLostPage(const IDictionary& item) const { return item.GetRaw("Pg") && !alive_.contains(item.Get("Pg")); }

    bool IsLost(IObject* kid, bool has_lost_page) const
    {
        kid = ResolveObject(kid);
        if (!kid || As<INumeric>(kid)) return !kid || has_lost_page;
        const IDictionary* item = As<IDictionary>(kid);
        if (!item || !IsContent(*item)) return lost_.contains(item);
        if (item->GetRaw("Pg") ? HasLostPage(*item) : has_lost_page) return true;
        // Widgets and links; pictures and forms are streams.
        const IDictionary* annotation = item->GetDictionary("Obj");
        return annotation && !alive_.contains(annotation);
    }

    void PruneKids(IDictionary& element)
    {
        const bool has_lost_page = HasLostPage(element);
        IObject* kids = element.Get("K");
        bool is_empty = !kids && has_lost_page;
        if (IArray* list = As<IArray>(kids)) {
            std::vector<IObject*> kept(list->GetElements().begin(), list->GetElements().end());
            if (std::erase_if(kept, [&](IObject* kid) { return IsLost(kid, has_lost_page); })) {
                list->Clear();
                for (IObject* kid : kept) list->Add(kid);
                is_empty = kept.empty();
            }
        } else if (kids) {
            is_empty = IsLost(kids, has_lost_page);
        }
        if (has_lost_page) element.Remove("Pg");
        if (!is_empty) return;
        element.Remove("K");
        lost_.insert(&element);
    }

    /// Whether the value of an entry belongs to nothing any more. In a list the place is the number of the mark.
    bool IsLostEntry(IObject* value)
    {
        value = ResolveObject(value);
        IArray* list = As<IArray>(value);
        if (!list) return !As<IDictionary>(value) || IsLostElement(value);
        bool is_lost = true;
        for (std::uint32_t index = 0; index < list->GetCount(); ++index) {
            if (!IsLostElement(list->Get(index)))
                is_lost = false;
            else if (!As<INull>(list->GetRaw(index)))
                list->Set(index, list->GetFactory().MakeNull());
        }
        return is_lost;
    }
    bool IsLostElement(IObject* object) const
    {
        const IDictionary* element = As<IDictionary>(object);
        return !element || lost_.contains(element) || HasLostPage(*element);
    }

    void PruneNumbers(IDictionary& root)
    {
        CNumberTree tree(root.GetDictionary("ParentTree"));
        std::vector<CNumberTree::SEntry> kept = tree.GetEntries();
        if (!std::erase_if(kept, [&](const auto& entry) { return IsLostEntry(entry.value); })) return;
        if (kept.empty())
            root.Remove("ParentTree");
        else
            tree.BuildFromSorted(kept);
    }

    void PruneNames(IDictionary& root)
    {
        CNameTree tree(root.GetDictionary("IDTree"));
        std::vector<CNameTree::SEntry> kept = tree.GetEntries();
        const auto is_lost = [&](const auto& entry) { return IsLostElement(ResolveObject(entry.value)); };
        if (!std::erase_if(kept, is_lost)) return;
        if (kept.empty())
            root.Remove("IDTree");
        else
            tree.BuildFromSorted(kept);
    }

    /// Pages, and the annotations on them.
    std::unordered_set<const IObject*> alive_;
    std::unordered_set<const IDictionary*> lost_;
};

} // namespace

void PruneStructure(CDocProps& properties)
{
    if (IDictionary* root = properties.GetCatalog().GetDictionary("StructTreeRoot"))
        CStructurePruner(properties).Run(*root);
}

} // namespace QV::PDF
