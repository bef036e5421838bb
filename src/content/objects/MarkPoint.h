// A mark between the objects, which shows nothing.
#pragma once

#include "content/objects/RichCollection.h"

namespace QV::Content {

class CMarkPoint final : public CRichObject<IRichObject> {
public:
    static constexpr ObjectType Type = ObjectType::Point;

    explicit CMarkPoint(CRichCollection& owner) : CRichObject(owner) {}

    ObjectType GetObjectType() const override { return Type; }
    qv_rect GetOwnBounds() override { return {}; }
    CBaseObject& Clone(CRichCollection& owner) override
    {
        CMarkPoint& copy = *owner.GetRootContent().GetHeap().New<CMarkPoint>(owner);
        CopyTo(copy);
        return copy;
    }
};

} // namespace QV::Content
