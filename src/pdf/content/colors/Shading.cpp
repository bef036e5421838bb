#include "pdf/content/colors/Shading.h"

#include "pdf/content/colors/Function.h"

#include <cmath>

namespace QV::PDF {

namespace {

/// One function for all components, or one for each.
class CShadingFunction {
public:
    explicit CShadingFunction(IObject* object)
    {
        IArray* array = As<IArray>(object);
        if (!array) functions_.push_back(CPDFFunction::Create(object));
        for (std::uint32_t index = 0; array && index < array->GetCount(); ++index)
            functions_.push_back(CPDFFunction::Create(array->Get(index)));
    }
    bool IsUsable() const { return !functions_.empty() && functions_[0]; }
    const CPDFFunction& GetFirst() const { return *functions_[0]; }

    void Evaluate(std::span<const float> inputs, FunctionNumbers& components)
    {
        if (functions_.size() == 1) {
            functions_[0]->Evaluate(inputs, components);
            return;
        }
        components.assign(functions_.size(), 0);
        for (std::size_t index = 0; index < functions_.size(); ++index)
            if (functions_[index] && functions_[index]->Evaluate(inputs, output_) && !output_.empty())
                components[index] = output_[0];
    }

private:
    std::vector<std::unique_ptr<CPDFFunction>> functions_;
    FunctionNumbers output_;
};

/// Where pieces meet the colour may jump: both sides get a stop.
void AddBounds(const CPDFFunction& function, float low, float high, std::vector<float>& inputs)
{
    if (function.GetType() != CPDFFunction::Type::Stitching) return;
    for (const float bound : static_cast<const CPDFFunctionStitching&>(function).GetBounds()) {
        if (!(bound > low && bound < high)) continue;
        inputs.push_back(std::nextafter(bound, low));
        inputs.push_back(bound);
    }
}

} // namespace

GradientStops ReadShadingColorStops(IDictionary& shading, const ICSTransformer& space, RenderingIntent intent,
                                    std::uint32_t count)
{
    CShadingFunction function(shading.Get("Function"));
    if (!function.IsUsable()) return {};
    const FunctionNumbers domain = ReadNumbers(shading.GetArray("Domain"));
    const float low = domain.size() > 1 ? domain[0] : 0, high = domain.size() > 1 ? domain[1] : 1;
    std::vector<float> inputs;
    count = std::max(count, 2u);
    for (std::uint32_t index = 0; index < count; ++index)
        inputs.push_back(low + (high - low) * float(index) / float(count - 1));
    AddBounds(function.GetFirst(), std::min(low, high), std::max(low, high), inputs);
    std::sort(inputs.begin(), inputs.end());
    if (high < low) std::reverse(inputs.begin(), inputs.end());

    GradientStops stops;
    // An input that the function can't take has the colour of the one before.
    FunctionNumbers components;
    for (const float input : inputs) {
        function.Evaluate({&input, 1}, components);
        components.resize(space.GetComponentCount());
        GradientColorStop stop{high == low ? 0 : (input - low) / (high - low), {}};
        space.Convert(components, stop.rgb, intent);
        stops.push_back(stop);
    }
    return stops;
}

bool ReadMiddleColor(IDictionary& shading, const ICSTransformer& space, RenderingIntent intent, float (&rgb)[3])
{
    CShadingFunction function(shading.Get("Function"));
    if (!function.IsUsable()) return false;
    FunctionNumbers domain = ReadNumbers(shading.GetArray("Domain"));
    if (domain.size() < 4) domain = {0, 1, 0, 1};
    const float middle[] = {(domain[0] + domain[1]) / 2, (domain[2] + domain[3]) / 2};
    FunctionNumbers components(space.GetComponentCount());
    function.Evaluate(middle, components);
    space.Convert(components, rgb, intent);
    return true;
}

} // namespace QV::PDF
