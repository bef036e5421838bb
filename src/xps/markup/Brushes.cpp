/*
 * Reads brushes from markup into plain SBrush values. ReadBrush goes through ReadSoundBrush, which
 * takes colour text as a solid brush at once and otherwise looks up an element for
 * ReadBrushElement. That one picks a reader by local name; the readers fill the same SBrush and
 * return false where nothing would paint, which drops it. Opacity and transform follow for all
 * kinds. Damaged values throw: ReadBrush catches that, while direct callers of ReadBrushElement
 * have to do so themselves.
 */
#include "xps/markup/Brushes.h"

#include "platform/Log.h"
#include "xps/Values.h"

#include <algorithm>

namespace QV::XPS {

namespace {

// A missing attribute gives `missing`, while one that is there but can't be parsed throws, so that
// ReadBrush drops the whole brush.
qv_point ReadPoint(SMarkup element, std::u16string_view attribute, const qv_point& missing = {})
{
    if (!element.Has(attribute)) return missing;
    const auto point = ParsePoint(element.Get(attribute));
    if (!point) ThrowError(Error::InvalidFormat);
    return *point;
}

TileMode ReadTileMode(SMarkup brush)
{
    static constexpr std::pair<std::u16string_view, TileMode> modes[] = {{u"Tile", TileMode::Tile},
                                                                         {u"FlipX", TileMode::FlipX},
                                                                         {u"FlipY", TileMode::FlipY},
                                                                         {u"FlipXY", TileMode::FlipXY}};
    for (const auto& [name, mode] : modes)
        if (brush.Get(u"TileMode") == name) return mode;
    return TileMode::None;
}

// A colour that can't be parsed becomes transparent black instead of a failure, so a gradient
// keeps the place of that stop.
SColor ReadColor(const CResourceStack& scope, SMarkup element)
{
    const auto color = ParseColor(scope.GetResources(), element, element.Get(u"Color"));
    return color ? *color : SColor{{ColorKind::RGB, {0, 0, 0}}, 0, nullptr};
}

/// False without stops.
bool ReadStops(const CResourceStack& scope, SMarkup element, SBrush& brush)
{
    XML::Node* list = FindPropertyElement(*element.node, u"GradientStops");
    for (XML::Node* stop = list ? list->GetFirstChild() : nullptr; stop; stop = stop->GetNextSibling())
        brush.stops.push_back(
            {ParseNumberText(stop->GetAttributeValue(u"Offset")), ReadColor(scope, {stop, element.folder})});
    // Stable, since stops with equal offsets make a hard edge: with red and then blue at 0.5, red
    // has to end the first stretch and blue to begin the next.
    std::ranges::stable_sort(brush.stops, {}, &SBrushStop::offset);
    const std::u16string_view spread = element.Get(u"SpreadMethod"), mode = element.Get(u"ColorInterpolationMode");
    if (spread == u"Reflect") brush.spread = SpreadMethod::Reflect;
    if (spread == u"Repeat") brush.spread = SpreadMethod::Repeat;
    brush.mixes_light = !mode.empty() && mode != u"SRgbLinearInterpolation";
    return !brush.stops.empty();
}

bool ReadLinear(const CResourceStack& scope, SMarkup element, SBrush& brush)
{
    brush.start = ReadPoint(element, u"StartPoint");
    brush.end = ReadPoint(element, u"EndPoint");
    return ReadStops(scope, element, brush);
}

bool ReadRadial(const CResourceStack& scope, SMarkup element, SBrush& brush)
{
    brush.end = ReadPoint(element, u"Center");
    // The centre has to be read before, as a gradient without an origin of its own begins there.
    brush.start = ReadPoint(element, u"GradientOrigin", brush.end);
    brush.radii = {ParseNumberText(element.Get(u"RadiusX")), ParseNumberText(element.Get(u"RadiusY"))};
    return ReadStops(scope, element, brush);
}

/// False for a tile without area.
bool ReadTile(SMarkup element, SBrush& brush)
{
    brush.viewbox = ParseRect(element.Get(u"Viewbox")).value_or(qv_rect());
    brush.viewport = ParseRect(element.Get(u"Viewport")).value_or(qv_rect());
    brush.tile_mode = ReadTileMode(element);
    const auto has_area = [](const qv_rect& rect) { return rect.width > 0 && rect.height > 0; };
    // GetTilePlace divides by the size of the viewbox, so empty ones must end here. A viewbox
    // 0,0,96,96 with a viewport 10,10,48,48 scales by 0.5 and brings the point 96,96 to 58,58.
    return has_area(brush.viewbox) && has_area(brush.viewport);
}

bool ReadImage(const CResourceStack& scope, SMarkup element, SBrush& brush)
{
    std::u16string_view source = element.Get(u"ImageSource");
    if (const auto converted = ParseColorConvertedBitmap(source)) {
        source = converted->image;
        brush.profile = scope.ResolvePath(element, converted->profile);
    }
    brush.image = scope.ResolvePath(element, source);
    return !source.empty() && ReadTile(element, brush);
}

bool ReadVisual(const CResourceStack& scope, SMarkup element, SBrush& brush)
{
    // The property element is kept as a container whose children are shown; a reference leads to
    // the visual itself, and the flag tells the two apart. An unknown key leaves `visual` null,
    // which fails below.
    if (XML::Node* content = FindPropertyElement(*element.node, u"Visual"))
        brush.visual = {content, element.folder};
    else
        brush.visual = scope.FindReference(element.Get(u"Visual")), brush.is_visual_element = true;
    return brush.visual && ReadTile(element, brush);
}

} // namespace

std::optional<SBrush> ReadBrushElement(const CResourceStack& scope, SMarkup element)
{
    SBrush brush;
    // The comma operators set the kind first and then return what the reader says.
    const auto read = [&] {
        const std::u16string_view name = element.node->GetLocalName();
        if (name == u"SolidColorBrush") return brush.color = ReadColor(scope, element), true;
        if (name == u"LinearGradientBrush") return brush.kind = BrushKind::Linear, ReadLinear(scope, element, brush);
        if (name == u"RadialGradientBrush") return brush.kind = BrushKind::Radial, ReadRadial(scope, element, brush);
        if (name == u"ImageBrush") return brush.kind = BrushKind::Image, ReadImage(scope, element, brush);
        if (name == u"VisualBrush") return brush.kind = BrushKind::Visual, ReadVisual(scope, element, brush);
        return false;
    };
    if (!read()) return std::nullopt;
    brush.opacity = std::clamp(ParseNumberText(element.Get(u"Opacity"), 1), 0.0, 1.0);
    if (const auto matrix = scope.ReadTransform(element, u"Transform")) brush.matrix = *matrix;
    return brush;
}

static std::optional<SBrush> ReadSoundBrush(const CResourceStack& scope, SMarkup element, std::u16string_view property)
{
    const std::u16string_view text = element.Get(property);
    // Text that is no reference has to be a colour: when it can't be read as one, the property
    // element isn't tried.
    if (!text.empty() && !text.starts_with(u'{')) {
        const auto color = ParseColor(scope.GetResources(), element, text);
        if (!color) return std::nullopt;
        SBrush brush;
        brush.color = *color;
        return brush;
    }
    const SMarkup brush = scope.FindValue(element, property);
    return brush ? ReadBrushElement(scope, brush) : std::nullopt;
}

std::optional<SBrush> ReadBrush(const CResourceStack& scope, SMarkup element, std::u16string_view property)
{
    try {
        return ReadSoundBrush(scope, element, property);
    } catch (const CException&) {
        Log::WriteLine(2, "XPS: a damaged brush is left out: ", property);
        return std::nullopt;
    }
}

double GetBrushAlpha(const CResourceStack& scope, SMarkup element, std::u16string_view property)
{
    const auto brush = ReadBrush(scope, element, property);
    if (!brush) return 1;
    // An opacity of 0.5 with the colour #80000000 gives 0.5 * 128 / 255, about 0.25. Gradients and
    // tiles count with the opacity of the brush alone, whatever their stops or pictures hold.
    return brush->opacity * (brush->kind == BrushKind::Solid ? brush->color.alpha : 1);
}

} // namespace QV::XPS
