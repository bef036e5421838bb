/*
 * Parses the colour texts of markup into SColor and turns those into RGB on demand. ParseColor
 * trims the text and picks a parser by its prefix. Hexadecimal and linear colours become RGB at
 * once and have no profile. Context colours keep the components together with their profile, which
 * ToRGB applies later; without a usable profile they become RGB while parsing.
 */
#include "xps/markup/Colors.h"

#include "base/ScreenCurve.h"
#include "platform/text/TextHelpers.h"
#include "xps/Values.h"
#include "xps/markup/References.h"

#include <cmath>

namespace QV::XPS {

namespace {

/// Components without a name for their model.
CColorValue MakeByCount(std::span<const float> components)
{
    CColorValue value(components.size() == 1   ? ColorKind::Gray
                      : components.size() == 4 ? ColorKind::CMYK
                                               : ColorKind::RGB);
    // Copies no more than both sides hold: of five components, taken as RGB, the first three
    // count.
    std::copy_n(components.begin(), std::min<std::size_t>(components.size(), value.GetCount()),
                value.GetFloats().begin());
    return value.ToRGB();
}

std::optional<SColor> ParseHexColor(std::u16string_view text)
{
    std::uint8_t bytes[4];
    const std::size_t count = ParseHexBytes(text, bytes);
    if (count < 3) return std::nullopt;
    const auto get = [&](std::size_t index) { return float(bytes[index]) / 255; };
    // Three bytes are a colour without alpha, so red is at 0; with four, alpha comes first and red
    // is at 1. "80FF0000" gives alpha 128 / 255, about 0.5, and full red.
    const std::size_t red = count - 3;
    return SColor{{ColorKind::RGB, {get(red), get(red + 1), get(red + 2)}}, red ? get(0) : 1, nullptr};
}

/// From light to what screens take for it.
float ToScreen(double light)
{
    return float(ToScreenValue(std::clamp(light, 0.0, 1.0)));
}

std::optional<SColor> ParseLinearColor(std::u16string_view text)
{
    double numbers[4];
    const std::size_t count = ParseNumberList(text, numbers);
    if (count < 3) return std::nullopt;
    const std::size_t red = count - 3;
    // Alpha is a share and no light, so it is clamped but doesn't go through ToScreen.
    const float alpha = red ? float(std::clamp(numbers[0], 0.0, 1.0)) : 1;
    return SColor{{ColorKind::RGB, {ToScreen(numbers[red]), ToScreen(numbers[red + 1]), ToScreen(numbers[red + 2])}},
                  alpha,
                  nullptr};
}

std::optional<SColor> ParseContextColor(CResources& resources, SMarkup place, std::u16string_view text)
{
    constexpr std::size_t most_channels = 15;
    // Text of nothing but spaces finds no position; the minimum then removes all of it and not
    // more than there is.
    text.remove_prefix(std::min(text.find_first_not_of(u' '), text.size()));
    const std::u16string_view name = text.substr(0, text.find(u' '));
    double numbers[1 + most_channels];
    std::size_t count = ParseNumberList(text.substr(name.size()), numbers);
    // One number for alpha and at least one component. A name without a space after it leaves no
    // numbers and ends here too.
    if (count < 2) return std::nullopt;
    std::vector<float> components(numbers + 1, numbers + count);
    for (float& component : components) component = std::clamp(component, 0.0f, 1.0f);
    SColor color{{}, float(std::clamp(numbers[0], 0.0, 1.0)), nullptr};
    const ISmartPtr<CColorTransformer> profile =
        resources.GetColorTransformer(resources.ResolvePartName(place.folder, name));
    const std::uint32_t channels = profile ? profile->GetChannelCount() : 0;
    if (channels) {
        // Short lists are filled up with zeros in files, and cut here.
        components.resize(channels);
        color.value = CColorValue::FromComponents(components);
        color.profile = profile;
    } else {
        // The profile stays null, which tells ToRGB that the value is RGB already.
        color.value = MakeByCount(components);
    }
    return color;
}

} // namespace

CColorValue SColor::ToRGB() const
{
    CColorValue rgb(ColorKind::RGB);
    if (!profile) return value;
    // If the profile fails to transform, the number of components decides: one is taken as grey,
    // four as CMYK.
    return profile->Transform(value.GetFloats(), rgb) ? rgb : MakeByCount(value.GetFloats());
}

std::optional<SColor> ParseColor(CResources& resources, SMarkup place, std::u16string_view text)
{
    text = TrimLeft(TrimRight(text));
    constexpr std::u16string_view linear = u"sc#";
    if (text.starts_with(u'#')) return ParseHexColor(text.substr(1));
    if (text.starts_with(linear)) return ParseLinearColor(text.substr(linear.size()));
    if (text.starts_with(ContextColor)) return ParseContextColor(resources, place, text.substr(ContextColor.size()));
    return std::nullopt;
}

} // namespace QV::XPS
