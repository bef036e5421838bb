/*
 * Helpers that turn colours and blend modes from the file into what painting works with. Both
 * blend functions answer with a mode's number, or -1 for Normal.
 */
#include "pdf/content/operators/GraphicsState.h"

namespace QV::PDF::Content {

void ColorState::Convert(float (&rgb)[3], RenderingIntent intent) const
{
    // Black is the answer when there is no space to convert from.
    rgb[0] = rgb[1] = rgb[2] = 0;
    if (space) space->Convert({components, count}, rgb, intent);
}

std::int8_t BlendModeFromName(std::string_view name)
{
    static constexpr std::pair<std::string_view, std::int8_t> modes[] = {
        {"Multiply", 0},   {"Screen", 1},   {"Darken", 2},      {"Lighten", 3},    {"ColorBurn", 5},
        {"ColorDodge", 9}, {"Overlay", 11}, {"SoftLight", 12},  {"HardLight", 13}, {"Difference", 18},
        {"Exclusion", 19}, {"Hue", 20},     {"Saturation", 21}, {"Color", 22},     {"Luminosity", 23}};
    for (const auto& [known, number] : modes)
        if (known == name) return number;
    return -1;
}

std::int8_t ReadBlendMode(IObject* object)
{
    if (IArray* modes = As<IArray>(object)) {
        for (std::uint32_t index = 0; index < modes->GetCount(); ++index) {
            const IName* name = modes->GetName(index);
            if (!name) continue;
            const std::int8_t mode = BlendModeFromName(name->GetName());
            // The number -1 alone can't tell Normal from an unknown name, so the names that mean
            // Normal are compared here. [/Foo /Multiply] gives 0, while [/Foo /Normal /Multiply]
            // stops at -1.
            if (mode != -1 || name->GetName() == "Normal" || name->GetName() == "Compatible") return mode;
        }
        return -1;
    }
    const IName* name = As<IName>(object);
    return name ? BlendModeFromName(name->GetName()) : -1;
}

} // namespace QV::PDF::Content
