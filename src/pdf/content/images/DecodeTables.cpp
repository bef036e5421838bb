#include "pdf/content/images/DecodeTables.h"

#include "base/Numbers.h"
#include "pdf/content/colors/Function.h"

namespace QV::PDF {

CDecodeTables::CDecodeTables(IArray* decode, const ImageLayout& layout, std::uint32_t largest)
{
    const std::uint32_t components = layout.space ? layout.space->GetComponentCount() : 1;
    std::vector<float> usual(2 * components);
    if (layout.space)
        layout.space->GetDefaultDecode(layout.bits, usual);
    else
        usual = {0, 1};
    const FunctionNumbers wanted = ReadNumbers(decode);
    const bool is_indexed = layout.space && layout.space->GetFamily() == ColorSpaceFamily::Indexed;
    tables_.resize(components);
    for (std::uint32_t component = 0; component < components; ++component) {
        const std::size_t pair = 2 * component;
        const float low = usual[pair], range = usual[pair + 1] - low;
        const bool is_given = pair + 1 < wanted.size();
        const float from = is_given ? wanted[pair] : low, to = is_given ? wanted[pair + 1] : usual[pair + 1];
        for (std::uint32_t sample = 0; sample < 256; ++sample) {
            const float value = from + (to - from) * float(std::min(sample, largest)) / float(largest);
            const float byte = is_indexed ? value : range == 0 ? 0 : (value - low) / range * 255;
            tables_[component][sample] = ClampTo<std::uint8_t>(byte + 0.5f);
            is_plain_ = is_plain_ && tables_[component][sample] == sample;
        }
    }
}

void CDecodeTables::Apply(const std::uint8_t* samples, std::uint32_t pixels, std::uint32_t step, std::uint32_t skipped,
                          std::uint8_t* out) const
{
    const std::uint32_t components = GetComponents();
    for (; pixels; --pixels, samples += step)
        for (std::uint32_t component = 0; component < components; ++component)
            *out++ = tables_[component][samples[component + (component >= skipped ? 1 : 0)]];
}

} // namespace QV::PDF
