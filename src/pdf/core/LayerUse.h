// Layers that come and go by themselves.
#pragma once

#include <cstdint>

namespace QV::PDF {

class IDictionary;
class IDOMService;
class ILayer;

/// What a page is shown for. Files may let layers come and go with it, such as watermarks that are for paper only.
struct SLayerUse {
    enum class Event : std::uint8_t { None, View, Print, Export };

    /// Without one, layers are as `ILayer::IsVisible` says.
    Event event = Event::None;
    /// 1 for pages as large as on paper; 0 when that isn't known.
    double zoom = 0;

    bool operator==(const SLayerUse&) const = default;
};
inline constexpr SLayerUse OnScreen{SLayerUse::Event::View}, OnExport{SLayerUse::Event::Export};

/// Whether a layer shows there. Null always does.
bool IsLayerShown(ILayer* layer, const SLayerUse& use);
/// The same for what has this "OC" entry.
bool IsContentShown(IDOMService& service, IDictionary* layer, const SLayerUse& use);

} // namespace QV::PDF
