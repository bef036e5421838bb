#include "content/convert/PaintReader.h"

#include "pdf/content/colors/Shading.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::Content {

using PDF::RenderingIntent;
using PDF::Content::ColorState;
using PDF::Content::GraphicsState;
using PDF::Content::StrokeState;

static bool IsSame(const ColorState& a, const ColorState& b)
{
    return a.space == b.space && a.source == b.source && a.pattern == b.pattern && a.count == b.count &&
           std::equal(a.components, a.components + a.count, b.components);
}

CBaseBrush* CPaintReader::GetBrush(const GraphicsState& state, bool stroking)
{
    const ColorState& color = stroking ? state.stroke_color : state.fill_color;
    const float alpha = stroking ? state.stroke_alpha : state.fill_alpha;
    Last& last = last_[stroking];
    if (last.is_known && last.alpha == alpha && last.intent == state.intent && IsSame(last.color, color))
        return last.brush;
    last = {color, state.intent, alpha, MakeBrush(color, state.intent, alpha), true};
    return last.brush;
}

static void SetOpacity(CBaseBrush* brush, float alpha)
{
    if (brush && alpha < 1) brush->GetInterface().SetOpacity(alpha);
}

CBaseBrush* CPaintReader::MakeBrush(const ColorState& color, RenderingIntent intent, float alpha)
{
    const bool has_own_colors = color.pattern && color.pattern->GetNumber("PaintType", 1) != 2;
    CBaseBrush** known = has_own_colors ? &patterns_[{color.pattern, alpha}] : nullptr;
    if (known && *known) return *known;
    CBaseBrush* brush = color.pattern                                                ? MakePatternBrush(color, intent)
                        : color.space->GetFamily() == PDF::ColorSpaceFamily::Pattern ? nullptr
                                                                                     : &MakeSolidBrush(color, intent);
    SetOpacity(brush, alpha);
    if (known) *known = brush;
    return brush;
}

CSolidBrush& CPaintReader::MakeSolidBrush(const ColorState& color, RenderingIntent intent)
{
    const std::span<const float> parts(color.components, color.count);
    const auto finish = [&](const CColorValue& value) -> CSolidBrush& {
        CSolidBrush& brush = CSolidBrush::Create(target_, value);
        if (intent != RenderingIntent::RelativeColorimetric) brush.SetRenderingIntent(intent);
        return brush;
    };
    if (parts.empty()) {
        CSolidBrush& brush = finish(CColorValue(ColorKind::Gray));
        brush.SetOriginalColor({});
        target_.SetInheritsColors(true);
        return brush;
    }
    if (!color.source && !color.pattern) {
        if (parts.size() == 1) return finish(CColorValue(ColorKind::Gray, {parts[0]}));
        if (parts.size() == 3) return finish(CColorValue(ColorKind::RGB, {parts[0], parts[1], parts[2]}));
        if (parts.size() == 4) return finish(CColorValue(ColorKind::CMYK, {parts[0], parts[1], parts[2], parts[3]}));
    }
    float rgb[3] = {};
    color.Convert(rgb, intent);
    CSolidBrush& brush = finish(CColorValue(ColorKind::RGB, {rgb[0], rgb[1], rgb[2]}));
    const CStoredColor components(CColorValue::FromComponents(parts), target_.GetHeap());
    brush.SetOriginalColor({components, color.source, color.pattern});
    return brush;
}

CBaseBrush* CPaintReader::MakePatternBrush(const ColorState& color, RenderingIntent intent)
{
    PDF::IDictionary& pattern = *color.pattern;
    CBaseBrush* brush = nullptr;
    if (pattern.GetNumber("PatternType", 0) != 2) {
        brush = MakeTilingBrush(pattern, color, intent);
    } else if (PDF::IDictionary* shading = PDF::AsDictionary(pattern.Get("Shading"))) {
        brush = &MakeGradientBrush(*shading, &pattern, intent);
    }
    if (const qv_matrix matrix = PDF::ArrayToMatrix(pattern.GetArray("Matrix")); brush && matrix.IsInvertible())
        brush->GetInterface().SetMatrix(matrix);
    return brush;
}

CBaseBrush* CPaintReader::MakeTilingBrush(PDF::IDictionary& pattern, const ColorState& color, RenderingIntent intent)
{
    const qv_size step(std::fabs(pattern.GetNumber("XStep", 0)), std::fabs(pattern.GetNumber("YStep", 0)));
    if (!PDF::As<PDF::IStreamObject>(&pattern) || !(step.width > 0) || !(step.height > 0)) return nullptr;
    CPatternBrush& brush = *target_.GetHeap().New<CPatternBrush>(target_);
    CPatternBrush::State state;
    state.source = &pattern;
    state.tile_size = step;
    state.mode = TileMode::Tile;
    brush.SetState(state);
    if (pattern.GetNumber("PaintType", 1) == 2) brush.SetNestedBrush(&MakeSolidBrush(color, intent));
    return &brush;
}

/// Either end that goes on makes the whole gradient go on: the model knows no more.
static bool Extends(PDF::IDictionary& shading)
{
    PDF::IArray* extend = shading.GetArray("Extend");
    for (std::uint32_t index = 0; extend && index < std::min(extend->GetCount(), 2u); ++index)
        if (const auto* flag = PDF::As<PDF::IBoolean>(extend->Get(index)); flag && flag->GetValue()) return true;
    return false;
}

/// Null when there are none that can be read.
static CColorStops* ReadStops(CRichContent& target, PDF::IDictionary& shading, const PDF::ICSTransformer& space,
                              RenderingIntent intent)
{
    constexpr std::uint32_t samples = 20;
    try {
        const PDF::GradientStops read = PDF::ReadShadingColorStops(shading, space, intent, samples);
        if (read.empty()) return nullptr;
        CColorStops& stops = CColorStops::Create(target);
        for (const PDF::GradientColorStop& stop : read)
            stops.AddStop(std::clamp(stop.position, 0.f, 1.f),
                          CColorValue(ColorKind::RGB, {stop.rgb[0], stop.rgb[1], stop.rgb[2]}), 1);
        stops.SetState({stops.GetState().stops, true});
        return &stops;
    } catch (const CException& error) {
        if (error.GetCode() == Error::OutOfMemory) throw;
        return nullptr;
    }
}

/// Some shadings name a colour space of the page, whose resources are about to go: they get a copy that has it.
PDF::IDictionary& CPaintReader::ResolveSpace(PDF::IDictionary& shading) const
{
    PDF::IDictionary* resources = target_.GetFallbackResources();
    PDF::IDictionary* spaces = resources ? resources->GetDictionary("ColorSpace") : nullptr;
    const std::string_view name = shading.GetNameValue("ColorSpace");
    PDF::IObject* space = spaces && !name.empty() ? spaces->Get(name) : nullptr;
    if (!space || !space->IsContainer()) return shading;
    PDF::IDictionary& copy = *PDF::AsDictionary(shading.IObject::Clone(shading.GetFactory()));
    copy.Set("ColorSpace", shading.GetFactory().MakeReference(space));
    return copy;
}

CBaseBrush& CPaintReader::MakeGradientBrush(PDF::IDictionary& given, PDF::IDictionary* pattern, RenderingIntent intent)
{
    PDF::IDictionary& shading = ResolveSpace(given);
    if (pattern && &shading != &given) {
        pattern = PDF::AsDictionary(pattern->IObject::Clone(pattern->GetFactory()));
        pattern->Set("Shading", pattern->GetFactory().MakeReference(&shading));
    }
    constexpr std::size_t most_numbers = 6;
    PDF::IArray* array = shading.GetArray("Coords");
    double coords[most_numbers] = {};
    for (std::uint32_t index = 0; array && index < std::min<std::uint32_t>(array->GetCount(), most_numbers); ++index)
        if (const PDF::INumeric* number = array->GetNumeric(index)) coords[index] = number->GetValue();

    // Those that the model doesn't know are written as they are, too.
    CColorStops* stops = nullptr;
    const double type = shading.GetNumber("ShadingType", 0);
    const ISmartPtr<PDF::ICSTransformer> space =
        service_.GetColorSpace(PDF::ColorSpaceFamily::Unknown, shading.Get("ColorSpace"));
    if (space && (type == 2 || type == 3)) {
        const auto [known, is_new] = stops_.try_emplace(&given);
        if (is_new) known->second = ReadStops(target_, shading, *space, intent);
        stops = known->second;
    }
    const auto fill = [&](auto& brush, auto&& set_place) -> CBaseBrush& {
        auto state = brush.GetState();
        state.stops = stops;
        state.extends = Extends(shading);
        state.source = {pattern, &shading};
        set_place(state);
        brush.SetState(state);
        return brush;
    };
    if (type == 3)
        return fill(*target_.GetHeap().New<CRadialGradientBrush>(target_), [&](SRadialValues& state) {
            state.first = {{coords[0], coords[1]}, coords[2]};
            state.second = {{coords[3], coords[4]}, coords[5]};
        });
    return fill(*target_.GetHeap().New<CLinearGradientBrush>(target_), [&](SLinearValues& state) {
        state.start = {float(coords[0]), float(coords[1])};
        state.end = {float(coords[2]), float(coords[3])};
    });
}

CBaseBrush* CPaintReader::GetShadingBrush(PDF::IDictionary& shading, const GraphicsState& state)
{
    const double type = shading.GetNumber("ShadingType", 0);
    // Patterns paint their background, the operator doesn't.
    if ((type != 2 && type != 3) || !shading.GetArray("Coords") || shading.Get("Background")) return nullptr;
    CBaseBrush& brush = MakeGradientBrush(shading, nullptr, state.intent);
    brush.GetInterface().SetMatrix(state.matrix);
    SetOpacity(&brush, state.fill_alpha);
    return &brush;
}

CRichPen* CPaintReader::GetPen(const StrokeState& stroke)
{
    const auto get_dashes = [](const StrokeState& state) {
        return state.dashes ? *state.dashes : std::vector<float>();
    };
    const bool has_same_dashes = stroke.dashes == stroke_.dashes || get_dashes(stroke) == get_dashes(stroke_);
    if (pen_ && stroke.width == stroke_.width && stroke.cap == stroke_.cap && stroke.join == stroke_.join &&
        stroke.miter_limit == stroke_.miter_limit && stroke.phase == stroke_.phase && has_same_dashes)
        return pen_;
    stroke_ = stroke;
    pen_ = &CRichPen::Create(target_, stroke.width);
    CRichPen::State state{float(stroke.width), PenCap(stroke.cap), PenJoin(stroke.join), float(stroke.miter_limit)};
    if (stroke.dashes && !stroke.dashes->empty()) {
        state.dashes = &CDashStyle::Create(target_);
        state.dashes->SetState({*stroke.dashes, float(stroke.phase)});
    }
    pen_->SetState(state);
    return pen_;
}

/// What brushes, pens, masks and text have themselves.
static bool IsKeptElsewhere(std::string_view key)
{
    static constexpr std::string_view keys[] = {"CA", "D", "Font", "LC", "LJ", "LW", "ML", "RI", "SMask", "Type", "ca"};
    return std::find(std::begin(keys), std::end(keys), key) != std::end(keys);
}

/// The value with which a page begins.
static bool IsInitial(std::string_view key, PDF::IObject* value)
{
    if (const auto* name = PDF::As<PDF::IName>(value))
        return (key == "BM" && (name->GetName() == "Normal" || name->GetName() == "Compatible")) ||
               ((key == "TR2" || key == "BG2" || key == "UCR2" || key == "HT") && name->GetName() == "Default");
    if (const auto* flag = PDF::As<PDF::IBoolean>(value))
        return flag->GetValue() ? key == "TK" : key == "OP" || key == "op" || key == "SA" || key == "AIS";
    const auto* number = PDF::As<PDF::INumeric>(value);
    return number && key == "OPM" && number->GetValue() == 0;
}

const CRichExtState* CPaintReader::Apply(PDF::IDictionary& settings, const CRichExtState* previous)
{
    const auto [known, is_new] = settings_.try_emplace({&settings, previous});
    if (!is_new) return known->second;
    IRichContentProvider* provider = target_.GetProvider();
    const bool is_page = provider && !provider->GetForm();
    CRichExtState::Entries entries;
    if (previous) entries = previous->GetEntries();
    for (const auto& entry : settings.GetEntries()) {
        PDF::IObject* value = PDF::ResolveObject(entry.value);
        if (!value || IsKeptElsewhere(entry.key)) continue;
        // Without a setting of its own for areas, that for lines counts for them.
        if (entry.key == "OP" && !settings.Get("op")) entries.erase("op");
        if (is_page && IsInitial(entry.key, value))
            entries.erase(std::string(entry.key));
        else
            entries[std::string(entry.key)] = {value, {}};
    }
    if (previous && entries == previous->GetEntries())
        known->second = previous;
    else if (!entries.empty())
        known->second = target_.GetHeap().New<CRichExtState>(std::move(entries));
    return known->second;
}

} // namespace QV::Content
