/*
 * Lists the indirect objects that can be reached from a trailer, with the result vector serving as
 * the queue of the walk, and points references at replacement objects.
 */
#include "pdf/transform/cleaning/ObjectList.h"

#include "base/Guards.h"
#include "pdf/core/objects/ObjectStorage.h"

namespace QV::PDF {

namespace {

class CObjectLister final : private IObjectWalker {
public:
    std::vector<IObject*> List(IDictionary& trailer)
    {
        Enter(&trailer);
        for (std::size_t next = 0; next < objects_.size(); ++next) Enter(objects_[next]);
        return std::move(objects_);
    }

private:
    void Enter(IObject* object)
    {
        current_ = object;
        object->Walk(*this, WalkFlag::OneLevel);
    }
    bool OnObject(IObject* object) override
    {
        // The object being entered is gone through although it may be indirect itself. Other
        // indirect ones are queued and not followed here, so that long chains don't nest.
        if (object == current_ || !object->IsIndirect()) return true;
        if (visited_.Enter(object)) objects_.push_back(object);
        return false;
    }

    std::vector<IObject*> objects_;
    CVisitedSet<const IObject*> visited_;
    const IObject* current_ = nullptr;
};

} // namespace

std::vector<IObject*> ListObjects(IDictionary& trailer)
{
    return CObjectLister().List(trailer);
}

void RedirectReferences(CObjectStorage& storage, const std::unordered_map<const IObject*, IObject*>& targets)
{
    for (IIndirect* reference : storage.GetReferences()) {
        // Each reference is looked up once: with pairs A to B and B to C, one that led to A ends
        // at B.
        const auto target = targets.find(reference->GetLoadedTarget());
        if (target != targets.end()) reference->SetTarget(target->second);
    }
}

} // namespace QV::PDF
