// What the device's colour spaces mean in some content.
#pragma once

#include "pdf/content/colors/ColorSpace.h"

#include <memory>
#include <tuple>

namespace QV::PDF {

class IDOMService;

/// Resources may put exact spaces in the place of the device's own. Each has as many components as the one that it
/// stands for, or is null.
struct DeviceSpaces {
    /// Also of an indexed space, whose colours are meant.
    ColorSpacePtr Get(IDOMService& service, IObject* space) const;
    /// Null for what is no device space.
    const ColorSpacePtr& Get(ColorSpaceFamily family) const;

    /// Some order, for maps.
    bool operator<(const DeviceSpaces& other) const
    {
        const auto spaces = [](const DeviceSpaces& all) {
            return std::tuple(all.gray.Get(), all.rgb.Get(), all.cmyk.Get());
        };
        return spaces(*this) < spaces(other);
    }

    ColorSpacePtr gray, rgb, cmyk;
};
using DeviceSpacesPtr = std::shared_ptr<const DeviceSpaces>;

/// Those of one dictionary of resources; what it doesn't name is as it was `around` it, which may be null.
DeviceSpacesPtr ReadDeviceSpaces(IDOMService& service, IDictionary* resources, const DeviceSpacesPtr& around);
/// New resources for old content give its colours the same meaning. The old ones may be null.
void KeepDeviceSpaces(IDictionary* old, IDictionary& resources);

} // namespace QV::PDF
