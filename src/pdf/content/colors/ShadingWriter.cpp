// Gradients as files hold them.
#include "pdf/content/colors/Shading.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::PDF {

constexpr std::uint32_t MostCopies = 1000;
/// How far colours stand apart that share a place: those of copies of a gradient that follow each other, and at its
/// ends.
constexpr float Seam = 0.000001f;

static IArray* WriteColor(CObjectStorage& storage, const GradientColorStop& stop)
{
    const double rgb[] = {stop.rgb[0], stop.rgb[1], stop.rgb[2]};
    return MakeNumberArray(storage, rgb);
}

IDictionary* WriteExponentialFunction(CObjectStorage& storage, const GradientColorStop& start,
                                      const GradientColorStop& end, double exponent)
{
    IDictionary* function = storage.MakeDictionary();
    function->Set("FunctionType", storage.MakeNumber(2));
    function->Set("C0", WriteColor(storage, start));
    function->Set("C1", WriteColor(storage, end));
    function->Set("N", storage.MakeNumber(exponent));
    function->Set("Domain", MakeNumberArray(storage, std::array{0.0, 1.0}));
    return function;
}

/// What lies before and behind a gradient has its outermost colours, also where others stand at the same place.
static void PartEnds(GradientStops& stops)
{
    const float first = stops.front().position, last = stops.back().position;
    if (last - first < 4 * Seam) return;
    for (std::size_t index = 1; index + 1 < stops.size(); ++index)
        stops[index].position = std::clamp(stops[index].position, first + Seam, last - Seam);
}

IDictionary* WriteStitchingFunction(CObjectStorage& storage, GradientStops stops)
{
    if (stops.size() < 2) return nullptr;
    std::stable_sort(stops.begin(), stops.end(),
                     [](const GradientColorStop& a, const GradientColorStop& b) { return a.position < b.position; });
    PartEnds(stops);
    const GradientColorStop &first = stops.front(), &last = stops.back();
    if (stops.size() == 2 && first.position == 0 && last.position == 1)
        return WriteExponentialFunction(storage, first, last);

    IArray *pieces = storage.MakeArray(), *bounds = storage.MakeArray(), *encode = storage.MakeArray();
    for (std::size_t index = 1; index < stops.size(); ++index) {
        pieces->Add(storage.MakeReference(WriteExponentialFunction(storage, stops[index - 1], stops[index])));
        if (index > 1) bounds->Add(storage.MakeNumber(stops[index - 1].position));
        encode->Add(storage.MakeNumber(0));
        encode->Add(storage.MakeNumber(1));
    }
    IDictionary* function = storage.MakeDictionary();
    function->Set("FunctionType", storage.MakeNumber(3));
    function->Set("Domain", MakeNumberArray(storage, std::array{double(first.position), double(last.position)}));
    function->Set("Bounds", bounds);
    function->Set("Encode", encode);
    function->Set("Functions", storage.MakeReference(pieces));
    return function;
}

IDictionary* WriteShadingPattern(IDictionary& function, int type, double opacity, bool extends)
{
    CObjectStorage& storage = function.GetFactory();
    IDictionary* shading = storage.MakeDictionary();
    shading->Set("ShadingType", storage.MakeNumber(type));
    shading->Set("ColorSpace", storage.MakeName("DeviceRGB"));
    shading->Set("Function", storage.MakeReference(&function));
    if (extends) {
        IArray* ends = storage.MakeArray();
        ends->Add(storage.MakeBoolean(true));
        ends->Add(storage.MakeBoolean(true));
        shading->Set("Extend", ends);
    }
    IDictionary* pattern = storage.MakeDictionary();
    pattern->Set("Type", storage.MakeName("Pattern"));
    pattern->Set("PatternType", storage.MakeNumber(2));
    pattern->Set("Shading", storage.MakeReference(shading));
    if (opacity < 1) {
        IDictionary* state = storage.MakeDictionary();
        state->Set("Type", storage.MakeName("ExtGState"));
        state->Set("CA", storage.MakeNumber(opacity));
        state->Set("ca", storage.MakeNumber(opacity));
        pattern->Set("ExtGState", state);
    }
    return pattern;
}

/// Puts copies behind each other; `is_reversed` tells which of them are turned round.
template<class IsReversed>
static void FillWithCopies(GradientStops& stops, std::uint32_t copies, IsReversed is_reversed)
{
    if (stops.empty()) return;
    const GradientStops original = stops;
    stops.clear();
    for (std::uint32_t copy = 0; copy < copies; ++copy) {
        const float start = copy ? stops.back().position : 0;
        for (std::size_t index = 0; index < original.size(); ++index) {
            const bool turns = is_reversed(copy);
            GradientColorStop stop = original[turns ? original.size() - 1 - index : index];
            const float distance = (turns ? 1 - stop.position : stop.position) / float(copies);
            stop.position = start + (copy ? std::max(Seam, distance) : distance);
            stops.push_back(stop);
        }
    }
}

void RepeatGradientStops(GradientStops& stops, std::uint32_t count)
{
    FillWithCopies(stops, std::min(count, MostCopies) + 1, [](std::uint32_t) { return false; });
}

void ReflectGradientStops(GradientStops& stops, std::uint32_t before, std::uint32_t after)
{
    before = std::min(before, MostCopies);
    after = std::min(after, MostCopies - before);
    // The gradient itself runs as it is, so those next to it are turned round.
    FillWithCopies(stops, before + after + 1, [&](std::uint32_t copy) { return (copy + before) % 2 == 1; });
}

} // namespace QV::PDF
