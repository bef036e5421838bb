/*
 * Changes packed rows of samples into rows with fewer pixels, with fewer bits or with the colours
 * behind palette numbers. Rows are read in order from a stream that is rewound first, unpacked to
 * one byte a sample, worked on and written to a new stream, so the input samples stay as they
 * were. Scaling goes through one grey bitmap for each component, as the resizer works on bitmaps.
 * Palette numbers must go through the lookup before they are scaled, because the mean of two
 * numbers is the number of some unrelated colour.
 */
#include "pdf/content/images/SampleScaling.h"

#include "codecs/images/Samples.h"
#include "codecs/images/StreamBitmap.h"

namespace QV::PDF {

using namespace Graphics;

namespace {

/// The samples of one row as whole bytes, from 0 to 255.
void ReadRow(const SSampleRows& rows, std::vector<std::uint8_t>& packed, std::vector<std::uint8_t>& samples)
{
    rows.data->Read(packed.data(), std::uint32_t(packed.size()));
    if (rows.bits == 16) {
        // The higher byte comes first in 16-bit samples, so 0x12FF becomes 0x12; the lower byte is
        // dropped without rounding.
        for (std::size_t index = 0; index < samples.size(); ++index) samples[index] = packed[2 * index];
        return;
    }
    UnpackSamples(packed.data(), 0, samples.size(), rows.bits, samples.data());
    const std::uint32_t levels = (1u << rows.bits) - 1;
    // Stretches short samples to the full range: with 4 bits the step is 17, so 15 becomes 255,
    // and with 1 bit only 0 and 255 come out.
    if (rows.bits < 8)
        for (std::uint8_t& sample : samples) sample = std::uint8_t(sample * 255 / levels);
}

/// One grey picture for each component.
std::vector<ISmartPtr<IBitmapData>> SplitComponents(const SSampleRows& rows)
{
    std::vector<ISmartPtr<CStreamBitmap>> planes;
    for (std::uint32_t component = 0; component < rows.components; ++component)
        planes.push_back(CStreamBitmap::Create(rows.width, rows.height, PixelGrey8));
    std::vector<std::uint8_t> packed(rows.GetStride()), samples(std::size_t(rows.width) * rows.components);
    rows.data->Rewind();
    for (std::uint32_t y = 0; y < rows.height; ++y) {
        ReadRow(rows, packed, samples);
        for (std::uint32_t component = 0; component < rows.components; ++component) {
            std::uint8_t* target = planes[component]->GetRow(y);
            for (std::size_t x = 0; x < rows.width; ++x) target[x] = samples[x * rows.components + component];
            planes[component]->CommitRow(y);
        }
    }
    for (const auto& plane : planes) plane->GetRow(IBitmapData::ReleaseRow);
    return {planes.begin(), planes.end()};
}

} // namespace

SSampleRows ScaleSamples(const SSampleRows& rows, double factor, std::int32_t filter)
{
    std::vector<ISmartPtr<IBitmapData>> planes = SplitComponents(rows);
    for (ISmartPtr<IBitmapData>& plane : planes)
        if (plane = plane->Scale(factor, filter); !plane) ThrowError(Error::InvalidParam);

    SSampleRows scaled{CreatePixelStream(), planes[0]->GetWidth(), planes[0]->GetHeight(), rows.components,
                       std::min(rows.bits, 8u)};
    const std::uint32_t levels = (1u << scaled.bits) - 1;
    std::vector<std::uint8_t> packed(scaled.GetStride()), samples(std::size_t(scaled.width) * scaled.components);
    for (std::uint32_t y = 0; y < scaled.height; ++y) {
        for (std::uint32_t component = 0; component < scaled.components; ++component) {
            const std::uint8_t* source = planes[component]->GetRow(y);
            // Goes back from 0..255 to the depth of the samples, rounded to the nearest: with 4
            // bits, 128 gives (128 * 15 * 2 + 255) / 510 = 8. With 1 bit the border lies between
            // 127 and 128.
            for (std::size_t x = 0; x < scaled.width; ++x)
                samples[x * scaled.components + component] = std::uint8_t((source[x] * levels * 2 + 255) / 510);
        }
        PackSamples(samples.data(), samples.size(), scaled.bits, packed.data());
        scaled.data->Write(packed.data(), std::uint32_t(packed.size()));
    }
    return scaled;
}

SSampleRows HalveDepth(const SSampleRows& rows)
{
    SSampleRows halved{CreatePixelStream(), rows.width, rows.height, rows.components, 8};
    std::vector<std::uint8_t> packed(rows.GetStride()), samples(halved.GetStride());
    rows.data->Rewind();
    for (std::uint32_t y = 0; y < rows.height; ++y) {
        ReadRow(rows, packed, samples);
        halved.data->Write(samples.data(), std::uint32_t(samples.size()));
    }
    return halved;
}

SSampleRows LookUpColors(const SSampleRows& rows, const IndexedColors& colors)
{
    const std::uint32_t components = colors.base.GetComponentCount();
    const std::size_t count = colors.entries.size() / components;
    // An empty list has no entry to fall back on, so it is refused here; `count - 1` below relies
    // on that.
    if (rows.components != 1 || rows.bits > 8 || !count) ThrowError(Error::InvalidParam);
    SSampleRows found{CreatePixelStream(), rows.width, rows.height, components, 8};
    std::vector<std::uint8_t> packed(rows.GetStride()), numbers(rows.width), samples(found.GetStride());
    rows.data->Rewind();
    for (std::uint32_t y = 0; y < rows.height; ++y) {
        rows.data->Read(packed.data(), std::uint32_t(packed.size()));
        // `ReadRow` would stretch the numbers to 0..255, but they must stay the numbers of
        // entries.
        UnpackSamples(packed.data(), 0, numbers.size(), rows.bits, numbers.data());
        for (std::size_t x = 0; x < numbers.size(); ++x) {
            // A number beyond the list takes its last entry: 15 in a list of 10 gives entry 9.
            const std::size_t entry = std::min<std::size_t>(numbers[x], count - 1);
            std::copy_n(colors.entries.data() + entry * components, components, samples.data() + x * components);
        }
        found.data->Write(samples.data(), std::uint32_t(samples.size()));
    }
    return found;
}

} // namespace QV::PDF
