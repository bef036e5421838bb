/*
 * Finds a colour by binary search, so the included table must stay sorted by name in byte order.
 */
#include "import/vector/ColorNames.h"

namespace QV::SVG {

#include "import/vector/ColorNames.inc"

const SNamedColor* FindNamedColor(std::string_view name)
{
    const auto found = std::ranges::lower_bound(ColorNames, name, std::less<std::string_view>(), &SNamedColor::name);
    return found != std::end(ColorNames) && found->name == name ? found : nullptr;
}

} // namespace QV::SVG
