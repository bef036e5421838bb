#include "content/objects/ContentWalk.h"

#include "content/Limits.h"
#include "content/objects/RichComposite.h"
#include "content/objects/RichGroup.h"

#include <unordered_set>

namespace QV::Content {

/// The last one comes first.
static void VisitPending(std::vector<CBaseObject*> pending, const std::function<void(CBaseObject&)>& visit)
{
    while (!pending.empty()) {
        CBaseObject& object = *pending.back();
        pending.pop_back();
        visit(object);
        if (CBaseObject* mask = object.GetLook().mask) pending.push_back(mask);
        if (object.GetObjectType() != ObjectType::Group) continue;
        const auto& children = static_cast<CRichGroup&>(object).GetChildList().GetList();
        pending.insert(pending.end(), children.rbegin(), children.rend());
    }
}

void VisitObjects(const CRichCollection& objects, const std::function<void(CBaseObject&)>& visit)
{
    VisitPending({objects.GetList().rbegin(), objects.GetList().rend()}, visit);
}

void VisitObject(CBaseObject& object, const std::function<void(CBaseObject&)>& visit)
{
    VisitPending({&object}, visit);
}

void VisitPlaced(CRichContent& root, const std::function<void(CBaseObject&, const qv_matrix&)>& visit)
{
    struct Level {
        const CRichCollection* objects;
        qv_matrix matrix;
        /// Keeps the list of a form.
        ISmartPtr<CRichContent> content{};
        std::uint32_t next = 0;
    };
    std::vector<Level> levels{{&root.GetCollection(), root.GetViewMatrix()}};
    std::uint32_t seen_in_forms = 0;
    while (!levels.empty()) {
        Level& level = levels.back();
        if (level.next >= level.objects->GetCount()) {
            levels.pop_back();
            continue;
        }
        CBaseObject& object = level.objects->At(level.next++);
        const qv_matrix matrix = object.GetOwnMatrix() * level.matrix;
        visit(object, matrix);
        if (object.GetObjectType() == ObjectType::Group) {
            levels.push_back({&static_cast<CRichGroup&>(object).GetChildList(), matrix});
        } else if (object.GetObjectType() == ObjectType::Composite && seen_in_forms < Limits::SearchedInForms) {
            const ISmartPtr<CRichContent> inner = static_cast<CRichComposite&>(object).Enter();
            if (!inner) continue;
            const CRichCollection& objects = inner->GetCollection();
            seen_in_forms += objects.GetCount() + 1;
            levels.push_back({&objects, inner->GetBaseMatrix() * matrix, inner});
        }
    }
}

std::vector<ISmartPtr<CRichContent>> ListContents(CRichContent& root, Unopened unopened)
{
    std::vector<ISmartPtr<CRichContent>> contents{ISmartPtr<CRichContent>(&root)};
    std::unordered_set<const CRichContent*> known{&root};
    for (std::size_t index = 0; index < contents.size(); ++index) {
        const ISmartPtr<CRichContent> content = contents[index];
        const CRichCollection* objects =
            unopened == Unopened::Open ? &content->GetCollection() : content->GetLoadedCollection();
        if (!objects) continue;
        InnerContents inner;
        VisitObjects(*objects, [&](CBaseObject& object) { object.AddInner(inner, unopened == Unopened::Open); });
        for (const SInnerContent& one : inner)
            if (one.content && known.insert(one.content.Get()).second) contents.push_back(one.content);
    }
    return contents;
}

} // namespace QV::Content
