/*
 * Resizes pictures of one or four bytes per pixel in up to two passes, one along the rows and one
 * across them. For each pass `CResizeWeights` works out once which source pixels make each output
 * pixel and with what weights; `ResizeRow` and `MixRows` then add up the weighted bytes. When both
 * sides change, the first pass writes to `between_`, which belongs to the engine, so calls on one
 * engine must not overlap. Sums are kept within 0 and 255 at the end of each pass, as some kernels
 * have negative weights.
 */
#include "codecs/images/ResizeEngine.h"

#include "base/Exception.h"
#include "base/Guards.h"

#include <cmath>
#include <numbers>

namespace QV::Graphics {

namespace {

struct Kernel {
    /// How far it reaches, in source pixels at the original size.
    float width;
    // Takes the distance in units of the kernel, after any stretching for smaller output.
    float (*weigh)(float distance);
};

float GetSinc(float x)
{
    // 0 / 0 would give NaN, and dividing by the sum would spread it over the whole window.
    if (x == 0) return 1;
    const float angle = std::numbers::pi_v<float> * x;
    return std::sin(angle) / angle;
}

/// After Mitchell and Netravali, with a third of blur and a third of ringing.
float WeighBicubic(float x)
{
    constexpr float b = 1.0f / 3, c = 1.0f / 3;
    const float a = std::abs(x);
    // Gives 8/9 at 0 and 1/18 at 1, so neighbours count even where an output pixel falls exactly
    // on a source pixel; 1/18 + 8/9 + 1/18 is 1.
    if (a < 1) return (((12 - 9 * b - 6 * c) * a + (-18 + 12 * b + 6 * c)) * a * a + (6 - 2 * b)) / 6;
    if (a < 2) return (((-b - 6 * c) * a + (6 * b + 30 * c)) * a * a + (-12 * b - 48 * c) * a + (8 * b + 24 * c)) / 6;
    return 0;
}

float WeighCatmullRom(float x)
{
    const float a = std::abs(x);
    // 1 at distance 0 and 0 at distance 1: an output pixel that falls exactly on a source pixel
    // keeps its value.
    if (a < 1) return (a * a * (3 * a - 5) + 2) / 2;
    if (a < 2) return (((5 - a) * a - 8) * a + 4) / 2;
    return 0;
}

float WeighBlackman(float x)
{
    if (std::abs(x) > 1) return 0;
    const float angle = std::numbers::pi_v<float> * x;
    // Falls to 0.42 - 0.5 + 0.08 = 0 at the edge, so there is no jump where the kernel ends.
    return 0.42f + 0.5f * std::cos(angle) + 0.08f * std::cos(2 * angle);
}

float WeighBSpline(float x)
{
    const float a = std::abs(x);
    // 2/3 at 0 and 1/6 at 1, and never negative: this one blurs but cannot overshoot.
    if (a < 1) return (a * a * (3 * a - 6) + 4) / 6;
    return a < 2 ? (2 - a) * (2 - a) * (2 - a) / 6 : 0;
}

Kernel GetKernel(ResizeFilter filter)
{
    switch (filter) {
    case ResizeFilter::Box: return {0.5f, [](float x) { return std::abs(x) <= 0.5f ? 1.0f : 0.0f; }};
    case ResizeFilter::Bicubic: return {2, WeighBicubic};
    case ResizeFilter::Blackman: return {1, WeighBlackman};
    case ResizeFilter::CatmullRom: return {2, WeighCatmullRom};
    case ResizeFilter::Lanczos3:
        return {3, [](float x) { return std::abs(x) < 3 ? GetSinc(x) * GetSinc(x / 3) : 0.0f; }};
    // Never reaches 0, so only the window's bounds end it, and `Normalize` finds nothing to trim.
    case ResizeFilter::Gauss: return {0.5f, [](float x) { return std::exp2(-0.05f * x * x); }};
    case ResizeFilter::BSpline: return {2, WeighBSpline};
    default: return {1, [](float x) { return std::max(1 - std::abs(x), 0.0f); }};
    }
}

/// The source pixels that make one output pixel; their weights add up to 1.
struct Window {
    // Counts pixels of a row for `ResizeRow`, but rows for `MixRows`.
    std::uint32_t first;
    std::uint32_t count;
    const float* weights;
};

// The windows point into `weights_` of the same object, so they may be used only as long as it
// lives.
class CResizeWeights {
public:
    CResizeWeights(const Kernel& kernel, std::uint32_t output, std::uint32_t input)
    {
        // For smaller output the kernel is stretched so that no source pixels are skipped. From
        // 100 to 25 pixels `shrink` is 0.25, and a kernel of width 2 reaches 8 pixels each way;
        // for larger output it keeps its width.
        const float scale = float(output) / float(input), shrink = std::min(scale, 1.0f);
        const float reach = kernel.width / shrink;
        const std::uint32_t room = 2 * std::uint32_t(std::ceil(reach)) + 1;
        // Sized once for all windows: growing later could move the array and leave their pointers
        // dangling.
        weights_.resize(std::size_t(output) * room);
        windows_.reserve(output);
        for (std::uint32_t position = 0; position < output; ++position) {
            // Matches the centres of pixels, not their corners. From 100 to 25, output pixel 0
            // lies at 0.5 / 0.25 - 0.5 = 1.5, the middle of source pixels 0 to 3.
            const double center = (position + 0.5) / scale - 0.5;
            const double low = std::max(std::floor(center - reach), 0.0);
            const double high = std::min(std::ceil(center + reach), double(input) - 1);
            // `first` must not pass `high`, because their difference is taken without a sign
            // below.
            std::uint32_t first = std::uint32_t(std::min(low, high));
            float* weights = weights_.data() + std::size_t(position) * room;
            // Of one too many the first is left out: kernels without an edge show which one it was.
            if (std::uint32_t(high) - first >= room) ++first;
            const std::uint32_t count = std::min(std::uint32_t(high) - first + 1, room);
            for (std::uint32_t index = 0; index < count; ++index)
                weights[index] = kernel.weigh(float(center - (first + index)) * shrink);
            // Windows cut off at the picture's edge have lost part of their weights; dividing by
            // the sum keeps the edges from getting darker.
            windows_.push_back(Normalize(first, count, weights));
        }
    }
    const std::vector<Window>& GetWindows() const { return windows_; }

private:
    static Window Normalize(std::uint32_t first, std::uint32_t count, float* weights)
    {
        while (count > 1 && weights[count - 1] == 0) --count;
        while (count > 1 && weights[0] == 0) ++first, ++weights, --count;
        float sum = 0;
        for (std::uint32_t index = 0; index < count; ++index) sum += weights[index];
        // A window whose weights add up to 0 gives 0 instead of a division by zero. Halving with
        // the box, weights of 1, 1 and 0 are first trimmed to two and then become 0.5 each.
        for (std::uint32_t index = 0; index < count; ++index) weights[index] = sum == 0 ? 0 : weights[index] / sum;
        return {first, count, weights};
    }

    std::vector<float> weights_;
    std::vector<Window> windows_;
};

using Bytes4 = std::uint8_t __attribute__((vector_size(4)));
using Ints4 = std::int32_t __attribute__((vector_size(16)));
using Floats4 = float __attribute__((vector_size(16)));

Floats4 Load(const std::uint8_t* bytes)
{
    Bytes4 packed;
    // Copied since the bytes need not be aligned for a vector.
    std::memcpy(&packed, bytes, sizeof packed);
    return __builtin_convertvector(__builtin_convertvector(packed, Ints4), Floats4);
}

/// Sums are cut, not rounded; the little that is added makes up for weights that are not exact.
constexpr float Exactness = 1.0f / 256;

void Store(Floats4 sums, std::uint8_t* bytes)
{
    // A white area that sums to 254.9999 would be cut to 254; with 1/256 added it becomes 255.
    sums += Exactness;
    Ints4 values = __builtin_convertvector(sums, Ints4);
    // Limits come before the narrowing, which keeps just the low 8 bits: 256 would turn into 0.
    values = values < 0 ? Ints4{} : values;
    values = values > 255 ? Ints4{} + 255 : values;
    const Bytes4 packed = __builtin_convertvector(values, Bytes4);
    std::memcpy(bytes, &packed, sizeof packed);
}

std::uint8_t ToByte(float sum)
{
    // Clamped while still a float, as converting one outside the range of a byte is undefined.
    // Uses the same addition and limits as `Store`, so single bytes come out like those in
    // vectors.
    return std::uint8_t(std::clamp(sum + Exactness, 0.0f, 255.0f));
}

void ResizeRow(const std::uint8_t* source, std::uint8_t* target, const std::vector<Window>& windows,
               std::uint32_t channels)
{
    // All four channels get the same weights, whatever their order. `target` must not overlap
    // `source`, whose pixels are still needed for later windows.
    if (channels == 4) {
        for (const Window& window : windows) {
            const std::uint8_t* pixel = source + std::size_t(window.first) * 4;
            Floats4 sums{};
            for (std::uint32_t index = 0; index < window.count; ++index, pixel += 4)
                sums += Load(pixel) * window.weights[index];
            Store(sums, target);
            target += 4;
        }
        return;
    }
    for (const Window& window : windows) {
        float sum = 0;
        for (std::uint32_t index = 0; index < window.count; ++index)
            sum += source[window.first + index] * window.weights[index];
        *target++ = ToByte(sum);
    }
}

/// One output row from the rows of its window. Works along the rows, since columns lie far apart in memory.
void MixRows(const std::uint8_t* source, std::size_t stride, const Window& window, std::uint8_t* target)
{
    source += window.first * stride;
    std::size_t column = 0;
    // Bytes of one column stay together whatever channel they are, so the number of channels does
    // not matter. A row of 20 bytes takes one round here and leaves 4 to the loop below.
    for (; column + 16 <= stride; column += 16) {
        Floats4 sums[4] = {};
        const std::uint8_t* bytes = source + column;
        for (std::uint32_t index = 0; index < window.count; ++index, bytes += stride)
            for (int part = 0; part < 4; ++part) sums[part] += Load(bytes + 4 * part) * window.weights[index];
        for (int part = 0; part < 4; ++part) Store(sums[part], target + column + 4 * part);
    }
    for (; column < stride; ++column) {
        float sum = 0;
        for (std::uint32_t index = 0; index < window.count; ++index)
            sum += source[column + index * stride] * window.weights[index];
        target[column] = ToByte(sum);
    }
}

} // namespace

bool CResizeEngine::Resize(const std::uint8_t* source, ResizeSize from, std::uint8_t* target, ResizeSize to,
                           std::uint32_t bits_per_pixel)
{
    const bool is_empty = !from.width || !from.height || !to.width || !to.height;
    // Checked before anything is written; the weights also rely on sizes above 0, as they divide
    // by `input` and take `input` - 1.
    if (!source || !target || is_empty || (bits_per_pixel != 8 && bits_per_pixel != 32))
        ThrowError(Error::InvalidParam);
    const std::uint32_t channels = bits_per_pixel / 8;
    const auto get_stride = [&](std::uint32_t width) { return std::size_t(width) * channels; };
    // Nothing to resample: the bytes are copied as they are, and false tells the caller so.
    if (from == to) {
        std::memcpy(target, source, MultiplySizes(get_stride(from.width), from.height));
        return false;
    }
    const Kernel kernel = GetKernel(filter_);
    const auto resize_width = [&](const std::uint8_t* rows, std::uint32_t height, std::uint8_t* out) {
        const CResizeWeights weights(kernel, to.width, from.width);
        for (std::uint32_t y = 0; y < height; ++y)
            ResizeRow(rows + y * get_stride(from.width), out + y * get_stride(to.width), weights.GetWindows(),
                      channels);
    };
    const auto resize_height = [&](const std::uint8_t* rows, std::uint32_t width, std::uint8_t* out) {
        // Weights depend on the heights alone, so one set serves all columns.
        const CResizeWeights weights(kernel, to.height, from.height);
        for (const Window& window : weights.GetWindows()) {
            MixRows(rows, get_stride(width), window, out);
            out += get_stride(width);
        }
    };
    if (from.width == to.width) {
        resize_height(source, to.width, target);
    } else if (from.height == to.height) {
        resize_width(source, to.height, target);
    } else if (from.width < to.width) {
        // The narrower of both widths lies in between.
        between_.resize(MultiplySizes(get_stride(from.width), to.height));
        // From 100 x 100 to 200 x 50, the height goes first and `between_` holds 100 x 50 pixels;
        // the other order would need 200 x 100.
        resize_height(source, from.width, between_.data());
        resize_width(between_.data(), to.height, target);
    } else {
        // From 200 x 100 to 100 x 50, the width goes first and `between_` holds 100 x 100 pixels.
        // `MixRows` then has shorter rows to work through.
        between_.resize(MultiplySizes(get_stride(to.width), from.height));
        resize_width(source, from.height, between_.data());
        resize_height(between_.data(), to.width, target);
    }
    return true;
}

} // namespace QV::Graphics
