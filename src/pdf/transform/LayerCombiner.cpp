/*
 * Brings the layers of one document into another, together with a cloner that copies the objects.
 * `Join` goes through the source layers and either maps a group to a matching one of the target or
 * copies it and hands it to `Take`, which registers the copy and finds its place. `TakeCopied`
 * does the same for groups that the cloner has copied by other ways, so it belongs after the
 * copying.
 */
#include "pdf/transform/LayerCombiner.h"

#include "pdf/content/copying/LayerList.h"
#include "pdf/core/DocProps.h"

#include <map>

namespace QV::PDF {

CLayerCombiner::CLayerCombiner(IDOMService& source, IDOMService& target, CTreeCloner& cloner)
    : source_(source.GetDocProps().GetLayers()),
      target_(target.GetDocProps().GetLayers()),
      cloner_(cloner)
{}

/// In the order in which panels show them, those above in front of those below; then the ones that panels don't show.
static std::vector<ISmartPtr<INamedLayer>> ListLayers(ILayersEx& layers)
{
    std::vector<ISmartPtr<INamedLayer>> list;
    CVisitedSet<const INamedLayer*> listed;
    const auto add = [&](INamedLayer& layer) {
        if (listed.Enter(&layer)) list.emplace_back(&layer);
    };
    ILayersOrderEx& order = layers.GetOrder();
    ISmartPtr<INamedLayer> layer = order.GetNextItem(nullptr, nullptr);
    while (layer) {
        add(*layer);
        ISmartPtr<INamedLayer> next = order.GetNextItem(nullptr, layer.Get());
        // Without children the walk tries the next sibling, then that of the parent, and so on
        // upwards. At the top the parent is null, so the last try looks for the next root and ends
        // the climb.
        while (!next && layer) {
            const ISmartPtr<INamedLayer> parent = order.GetParent(*layer);
            next = order.GetNextItem(layer.Get(), parent.Get());
            layer = parent;
        }
        layer = next;
    }
    ForEachLayer(&layers, [&](IDictionary&, INamedLayer& other) { add(other); });
    return list;
}

void CLayerCombiner::Join(bool all, bool reuse)
{
    if (!source_ || !target_ || !source_->GetLayerCount()) return;
    std::map<std::pair<std::u16string, bool>, IDictionary*> known;
    if (reuse)
        ForEachLayer(target_.Get(), [&](IDictionary& group, INamedLayer& layer) {
            // The state is part of the key: a layer that is on never merges with one of the same
            // path that is off. Of several equal ones the first stays.
            known.emplace(std::pair(target_->GetPath(layer), layer.IsOn()), &group);
        });
    for (const ISmartPtr<INamedLayer>& layer : ListLayers(*source_)) {
        if (!all && layer->IsOn()) continue;
        IDictionary& group = QueryInterface<IDocObject>(layer.Get())->GetObject();
        const auto same = known.find({source_->GetPath(*layer), layer->IsOn()});
        if (same != known.end())
            cloner_.AddMapping(&group, same->second);
        else
            Take(*layer, *AsDictionary(cloner_.Copy(&group)));
    }
}

void CLayerCombiner::Take(INamedLayer& layer, IDictionary& copy)
{
    target_->TakeLayer(copy, layer.IsOn(), layer.IsLocked());
    const std::u16string path = source_->GetPath(layer), name = layer.GetName();
    // That is where it stands now.
    if (path.size() == name.size() + 1) return;
    const auto own = QueryInterface<INamedLayer>(target_->GetLayerOf(copy));
    // Users are not to see all of them.
    if (path == name)
        target_->GetOrder().RemoveFromOrder(*own);
    else
        target_->PlaceByPath(path, *own);
}

void CLayerCombiner::TakeCopied()
{
    ForEachLayer(source_.Get(), [&](IDictionary& group, INamedLayer& layer) {
        IDictionary* copy = AsDictionary(cloner_.FindCopy(&group));
        // Groups that `Join` has registered or mapped already have a layer in the target and are
        // passed over.
        if (copy && !target_->GetLayerOf(*copy)) Take(layer, *copy);
    });
}

} // namespace QV::PDF
