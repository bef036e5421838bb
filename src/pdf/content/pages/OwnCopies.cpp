#include "pdf/content/pages/OwnCopies.h"

#include "base/Guards.h"
#include "pdf/content/Limits.h"
#include "pdf/content/operators/ContentResources.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/objects/OwnParts.h"

#include <set>

namespace QV::PDF {

namespace {

/// Something that content can draw by a name of its resources.
struct SDrawn {
    Resource category;
    std::string_view name;
    IStreamObject* object;
    /// That of a soft mask stands in a dictionary of settings.
    IDictionary* settings = nullptr;
};

std::vector<SDrawn> ListDrawn(const IDictionary& resources)
{
    std::vector<SDrawn> drawn;
    const auto for_each = [&](std::string_view category, auto action) {
        if (IDictionary* entries = resources.GetDictionary(category))
            for (const auto& entry : entries->GetEntries()) action(entry.key, ResolveObject(entry.value));
    };
    for (const auto& [key, category] : {std::pair("XObject", Resource::XObject), {"Pattern", Resource::Pattern}})
        for_each(key, [&](std::string_view name, IObject* value) {
            if (IStreamObject* object = As<IStreamObject>(value)) drawn.push_back({category, name, object});
        });
    for_each("ExtGState", [&](std::string_view name, IObject* value) {
        IDictionary* settings = As<IDictionary>(value);
        const IDictionary* mask = settings ? settings->GetDictionary("SMask") : nullptr;
        if (IStreamObject* group = mask ? mask->GetStream("G") : nullptr)
            drawn.push_back({Resource::ExtGState, name, group, settings});
    });
    return drawn;
}

/// Calls `action` for each appearance of the page's annotations, with the dictionary and the key that hold it. `get`
/// answers the dictionary under a key.
template<class Get, class Action>
void ForEachAppearance(const IDictionary& page, Get get, Action action)
{
    const auto visit = [&](IDictionary& holder) {
        for (std::uint32_t index = 0; index < holder.GetCount(); ++index) {
            const std::string_view key = holder.GetKey(index);
            if (IStreamObject* form = holder.GetStream(key)) action(holder, key, *form);
        }
    };
    const IArray* annotations = page.GetArray("Annots");
    for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
        IDictionary* annotation = annotations->GetDictionary(index);
        IDictionary* appearances = annotation ? get(*annotation, "AP") : nullptr;
        if (!appearances) continue;
        visit(*appearances);
        for (const std::string_view kind : {"N", "R", "D"})
            if (IDictionary* states = get(*appearances, kind)) visit(*states);
    }
}

IDictionary* GetAny(IDictionary& owner, std::string_view key)
{
    return owner.GetDictionary(key);
}

/// Learnt in one walk over all pages, which holds until something changes.
class CPagesOfObjects final : public CBaseMemObject {
public:
    bool IsShared(IDOMService& service, const IObject& object)
    {
        const std::uint64_t stamp = service.GetObjectStorage().GetLifeMark().GetChangeNumber();
        if (stamp_ != stamp) Read(service);
        stamp_ = stamp;
        const auto found = pages_.find(&object);
        return found != pages_.end() && !found->second;
    }

private:
    void Read(IDOMService& service)
    {
        pages_.clear();
        for (IDictionary* page : service.GetDocProps().GetPageList()) {
            for (IDictionary* resources : CContentResources::ListDictionaries(*page)) Visit(resources, page);
            ForEachAppearance(*page, GetAny,
                              [&](IDictionary&, std::string_view, IStreamObject& form) { Visit(&form, page); });
        }
    }

    /// Each object is met twice at most: by its first page, and by the next one, for which all further ones stand.
    void Visit(IDictionary* first, const IDictionary* page)
    {
        std::vector<std::pair<IDictionary*, const IDictionary*>> pending = {{first, page}};
        while (!pending.empty()) {
            const auto [object, by_page] = pending.back();
            pending.pop_back();
            const auto [known, is_new] = pages_.try_emplace(object, by_page);
            if (!is_new && (!known->second || known->second == by_page)) continue;
            if (!is_new) known->second = nullptr;
            const IDictionary* const drawing_page = known->second;
            if (object->GetType() == ObjectType::Stream) {
                if (IDictionary* own = object->GetDictionary("Resources")) pending.emplace_back(own, drawing_page);
            } else {
                for (const SDrawn& drawn : ListDrawn(*object)) pending.emplace_back(drawn.object, drawing_page);
            }
        }
    }

    std::optional<std::uint64_t> stamp_;
    /// Null for what several pages can draw.
    std::unordered_map<const IObject*, const IDictionary*> pages_;
};

class CCopying {
public:
    CCopying(IDOMService& service, const std::unordered_set<IStreamObject*>& objects, const OwnCopies& ready)
        : service_(service),
          objects_(objects),
          ready_(ready)
    {}

    /// `sharing` is asked before anything changes.
    bool FindShared(IDictionary& page)
    {
        CPagesOfObjects& pages = service_.GetCache<CPagesOfObjects>();
        Collect(page, pages);
        ForEachAppearance(page, GetAny,
                          [&](IDictionary&, std::string_view, IStreamObject& form) { LeadsThere(form, pages); });
        return !shared_.empty();
    }

    void CopyFor(IDictionary& owner)
    {
        std::set<std::pair<Resource, std::string>> done;
        CContentResources own(owner);
        for (const IDictionary* resources : CContentResources::ListDictionaries(owner))
            for (const SDrawn& drawn : ListDrawn(*resources)) {
                // A name counts where it stands nearest.
                if (!done.emplace(drawn.category, drawn.name).second || !leads_there_[drawn.object]) continue;
                IStreamObject& copy = Take(*drawn.object);
                if (&copy == drawn.object) continue;
                own.ReplaceResource(drawn.category, drawn.name,
                                    drawn.settings ? CopySettings(*drawn.settings, copy) : copy);
            }
    }
    void CopyAppearances(IDictionary& page)
    {
        // Annotations of other pages may name the same dictionaries.
        ForEachAppearance(page, GetOwn<IDictionary, IDictionary, std::string_view>,
                          [&](IDictionary& holder, std::string_view key, IStreamObject& form) {
                              if (!leads_there_[&form]) return;
                              IStreamObject& copy = Take(form);
                              if (&copy != &form) holder.Set(key, holder.GetFactory().MakeReference(&copy));
                          });
    }

    OwnCopies copies;

private:
    bool Collect(IDictionary& owner, CPagesOfObjects& pages)
    {
        bool leads_there = false;
        for (const IDictionary* resources : CContentResources::ListDictionaries(owner))
            for (const SDrawn& drawn : ListDrawn(*resources)) leads_there |= LeadsThere(*drawn.object, pages);
        return leads_there;
    }
    /// To one of the objects, or is one.
    bool LeadsThere(IStreamObject& object, CPagesOfObjects& pages)
    {
        const auto [known, is_new] = leads_there_.emplace(&object, objects_.contains(&object));
        if (!is_new || depth_ >= Content::Limits::ContentDepth) return known->second;
        const CDepthGuard guard(depth_, Content::Limits::ContentDepth);
        const bool leads_there = (object.GetDictionary("Resources") && Collect(object, pages)) || known->second;
        leads_there_[&object] = leads_there;
        if (leads_there && (ready_.contains(&object) || pages.IsShared(service_, object))) shared_.insert(&object);
        return leads_there;
    }

    IStreamObject& Take(IStreamObject& object)
    {
        const auto [known, is_new] = taken_.emplace(&object, &object);
        if (!is_new) return *known->second;
        IStreamObject* own = &object;
        if (const auto ready = ready_.find(&object); ready != ready_.end()) {
            copies.emplace(&object, own = ready->second);
        } else if (shared_.contains(&object)) {
            if (auto* wrapper = QueryInterface<IDocObject>(object.GetDocObject())) wrapper->Flush();
            own = &Copy(object);
            // Masks are changed with their picture.
            for (const std::string_view key : {"SMask", "Mask"})
                if (IStreamObject* mask = own->GetStream(key))
                    own->Set(key, own->GetFactory().MakeReference(&Copy(*mask)));
            copies.emplace(&object, own);
        }
        taken_[&object] = own;
        if (own->GetDictionary("Resources")) CopyFor(*own);
        return *own;
    }
    IStreamObject& Copy(IStreamObject& object)
    {
        return static_cast<IStreamObject&>(*object.IObject::Clone(service_.GetObjectStorage()));
    }
    IDictionary& CopySettings(IDictionary& settings, IStreamObject& group)
    {
        CObjectStorage& storage = service_.GetObjectStorage();
        auto& copy = static_cast<IDictionary&>(*settings.IObject::Clone(storage));
        IObject* mask = settings.GetDictionary("SMask")->IObject::Clone(storage);
        static_cast<IDictionary*>(mask)->Set("G", storage.MakeReference(&group));
        copy.Set("SMask", mask);
        return copy;
    }

    IDOMService& service_;
    const std::unordered_set<IStreamObject*>& objects_;
    const OwnCopies& ready_;
    std::unordered_map<const IStreamObject*, bool> leads_there_;
    std::unordered_set<const IStreamObject*> shared_;
    std::unordered_map<IStreamObject*, IStreamObject*> taken_;
    std::uint32_t depth_ = 0;
};

} // namespace

OwnCopies TakeOwnCopies(IDictionary& page, const std::unordered_set<IStreamObject*>& objects, const OwnCopies& ready)
{
    if (objects.empty()) return {};
    CCopying copying(page.GetOwner(), objects, ready);
    if (!copying.FindShared(page)) return {};
    copying.CopyFor(page);
    copying.CopyAppearances(page);
    return std::move(copying.copies);
}

bool IsSharedByPages(IStreamObject& object)
{
    IDOMService& service = object.GetOwner();
    return service.GetCache<CPagesOfObjects>().IsShared(service, object);
}

} // namespace QV::PDF
