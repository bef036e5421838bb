#include "pdf/content/links/OutlineSearch.h"

#include "pdf/content/PagesEx.h"
#include "pdf/content/links/Destination.h"

namespace QV::PDF {

namespace {

class COutlineSearch {
public:
    explicit COutlineSearch(CDocProps& properties) : catalog_(properties.GetCatalog())
    {
        for (IDictionary* page : properties.GetPageList()) pages_.emplace(page, pages_.size());
    }

    IDictionary* Find(std::uint32_t page)
    {
        IDictionary* best = nullptr;
        std::size_t best_distance = pages_.size();
        Walk([&](IDictionary& item, std::optional<std::size_t> target) {
            const bool is_nearer = target && *target <= page && page - *target < best_distance;
            if (is_nearer) best = &item, best_distance = page - *target;
            return best_distance != 0;
        });
        return best;
    }

    std::vector<SOutlineMatch> List(const IDictionary& page)
    {
        std::vector<SOutlineMatch> found;
        const auto number = pages_.find(&page);
        Walk([&](IDictionary& item, std::optional<std::size_t> target) {
            const bool leads_to_page = target && number != pages_.end() && *target == number->second;
            if (leads_to_page || !target) found.push_back({&item, leads_to_page});
            return true;
        });
        return found;
    }

private:
    /// Hands out each item with the page that it leads to, until `visit` answers false. An item comes before its
    /// children, and these before the next item. Files have items in circles.
    template<class Visit>
    void Walk(Visit visit)
    {
        std::vector<IDictionary*> pending = {GetOutlines()};
        while (!pending.empty()) {
            IDictionary* item = pending.back();
            pending.pop_back();
            if (!item || !items_.Enter(item)) continue;
            if (!visit(*item, GetPage(*item))) return;
            pending.push_back(item->GetDictionary("Next"));
            pending.push_back(item->GetDictionary("First"));
        }
    }
    IDictionary* GetOutlines()
    {
        IDictionary* root = catalog_.GetDictionary("Outlines");
        return root ? root->GetDictionary("First") : nullptr;
    }

    std::optional<std::size_t> GetPage(IDictionary& item)
    {
        IArray* destination = FindDestinationArray(catalog_, item.Get("Dest"));
        if (!destination) destination = FindInActions(item.Get("A"));
        if (!destination || destination->GetCount() == 0) return std::nullopt;
        const auto found = pages_.find(destination->Get(0));
        return found == pages_.end() ? std::nullopt : std::optional(found->second);
    }

    /// Of the first action that goes anywhere in this document.
    IArray* FindInActions(IObject* first)
    {
        CVisitedSet<IObject*> actions;
        std::vector<IObject*> pending = {first};
        while (!pending.empty()) {
            IObject* object = pending.back();
            pending.pop_back();
            if (!object || !actions.Enter(object)) continue;
            if (IArray* list = As<IArray>(object))
                for (std::uint32_t index = list->GetCount(); index-- > 0;) pending.push_back(list->Get(index));
            IDictionary* action = As<IDictionary>(object);
            if (!action) continue;
            if (action->GetNameValue("S") == "GoTo")
                if (IArray* destination = FindDestinationArray(catalog_, action->Get("D"))) return destination;
            pending.push_back(action->Get("Next"));
        }
        return nullptr;
    }

    IDictionary& catalog_;
    std::unordered_map<const IObject*, std::size_t> pages_;
    CVisitedSet<IDictionary*> items_;
};

} // namespace

IDictionary* FindOutlineItem(CDocProps& properties, std::uint32_t page)
{
    return COutlineSearch(properties).Find(page);
}

std::vector<SOutlineMatch> ListOutlineItems(CDocProps& properties, const IDictionary& page)
{
    return COutlineSearch(properties).List(page);
}

} // namespace QV::PDF
