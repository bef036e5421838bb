#include "content/objects/ContentWalk.h"

#include "content/objects/RichGroup.h"

#include <unordered_set>

namespace QV::Content {

void VisitObjects(const CRichCollection& objects, const std::function<void(CBaseObject&)>& visit)
{
    std::vector<CBaseObject*> pending(objects.GetList().rbegin(), objects.GetList().rend());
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
