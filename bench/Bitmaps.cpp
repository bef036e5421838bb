// Resampling a photograph of 12 megapixels to a page, beside pixman with a filter of the same quality.
#include "codecs/images/ResizeEngine.h"
#include "codecs/images/StreamBitmap.h"

#include <benchmark/benchmark.h>
#include <pixman.h>
#include <random>

using namespace QV::Graphics;

namespace {

// Both sides shrink by the same factor, 4000 / 1240 = 3000 / 930, about 3.226, which is why one
// scale can serve both axes below.
constexpr ResizeSize Photograph{4000, 3000}, Page{1240, 930};

// The 48,000,000 bytes, four for each pixel, are made at the first call and kept. The fixed seed
// gives the same noise in each run, so results can be compared.
const std::vector<std::uint8_t>& GetPhotograph()
{
    static const std::vector<std::uint8_t> pixels = [] {
        std::mt19937 random(1);
        std::vector<std::uint8_t> bytes(std::size_t(Photograph.width) * Photograph.height * 4);
        for (std::uint8_t& byte : bytes) byte = std::uint8_t(random());
        return bytes;
    }();
    return pixels;
}

// The benchmark's argument is cast straight to ResizeFilter. Engine, target and source are made
// before the loop, so only Resize is timed.
void ResizeOurs(benchmark::State& state)
{
    std::vector<std::uint8_t> page(std::size_t(Page.width) * Page.height * 4);
    CResizeEngine engine{ResizeFilter(state.range(0))};
    const std::uint8_t* photograph = GetPhotograph().data();
    for (auto _ : state) engine.Resize(photograph, Photograph, page.data(), Page, 32);
}

void ResizePixman(benchmark::State& state)
{
    std::vector<std::uint8_t> page(std::size_t(Page.width) * Page.height * 4);
    // Pixman takes a pointer to words that aren't const. The picture is only the source of the
    // composition, so the shared bytes stay as they are.
    auto* bits = reinterpret_cast<std::uint32_t*>(const_cast<std::uint8_t*>(GetPhotograph().data()));
    // The last argument is the length of a row in bytes: 4000 * 4 = 16000 here and 1240 * 4 = 4960
    // for the target. Both must follow the sizes above.
    pixman_image_t* source =
        pixman_image_create_bits(PIXMAN_a8r8g8b8, int(Photograph.width), int(Photograph.height), bits, 16000);
    pixman_image_t* target = pixman_image_create_bits(PIXMAN_a8r8g8b8, int(Page.width), int(Page.height),
                                                      reinterpret_cast<std::uint32_t*>(page.data()), 4960);
    // A pixman transform leads from target to source, so shrinking needs a factor above 1.
    const double scale = double(Photograph.width) / Page.width;
    pixman_transform_t transform;
    pixman_transform_init_scale(&transform, pixman_double_to_fixed(scale), pixman_double_to_fixed(scale));
    pixman_image_set_transform(source, &transform);
    // With 1, the kernels are stretched by the scale and weigh all the source pixels under a
    // target pixel. With 0, four neighbours are read, which at this scale passes over many pixels.
    if (state.range(0)) {
        int count;
        pixman_fixed_t* weights = pixman_filter_create_separable_convolution(
            &count, pixman_double_to_fixed(scale), pixman_double_to_fixed(scale), PIXMAN_KERNEL_LINEAR,
            PIXMAN_KERNEL_LINEAR, PIXMAN_KERNEL_BOX, PIXMAN_KERNEL_BOX, 4, 4);
        pixman_image_set_filter(source, PIXMAN_FILTER_SEPARABLE_CONVOLUTION, weights, count);
    } else {
        pixman_image_set_filter(source, PIXMAN_FILTER_BILINEAR, nullptr, 0);
    }
    for (auto _ : state)
        pixman_image_composite32(PIXMAN_OP_SRC, source, nullptr, target, 0, 0, 0, 0, 0, 0, int(Page.width),
                                 int(Page.height));
    pixman_image_unref(source);
    pixman_image_unref(target);
}

BENCHMARK(ResizeOurs)->Arg(1)->Arg(2)->Arg(4)->Unit(benchmark::kMillisecond);
BENCHMARK(ResizePixman)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

} // namespace
