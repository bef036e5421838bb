// The layers of a document with their dictionaries.
#pragma once

#include "pdf/core/Layers.h"
#include "pdf/core/objects/DocObject.h"

#include <array>

namespace QV::PDF {

/// Calls `action` (group, layer) for each layer; passes over what is none.
template<class Action>
void ForEachLayer(ILayersEx* layers, Action action)
{
    const auto* holder = QueryInterface<IDocObject>(layers);
    IArray* groups = holder ? holder->GetObject().GetArray("OCGs") : nullptr;
    for (std::uint32_t index = 0; groups && index < groups->GetCount(); ++index) {
        IDictionary* group = groups->GetDictionary(index);
        const ISmartPtr<ILayer> layer = group ? layers->GetLayerOf(*group) : nullptr;
        if (auto* named = QueryInterface<INamedLayer>(layer.Get())) action(*group, *named);
    }
}

/// Where the file lets a layer show, whatever was switched in the view: on screens, on paper, and in other formats.
std::array<bool, 3> GetLayerPlaces(INamedLayer& layer);

} // namespace QV::PDF
