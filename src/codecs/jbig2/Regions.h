// The ways in which JBIG2 writes a rectangle of pixels.
#pragma once

#include "base/Guards.h"
#include "codecs/jbig2/Arithmetic.h"
#include "codecs/jbig2/Bitmap.h"
#include "codecs/jbig2/Huffman.h"

namespace QV::Jbig2 {

/// What a number costs beside pixels, so that data without any end too.
constexpr std::uint64_t StepPixels = 256;
/// What a rectangle costs: its pixels, and the rows that are needed for them even when it is flat.
constexpr std::uint64_t GetCost(std::uint32_t width, std::uint32_t height)
{
    return StepPixels + (std::uint64_t(width) + 16) * (std::uint64_t(height) + 4);
}

/// A pixel that the next one is predicted from, seen from there.
struct Neighbour {
    std::int8_t x;
    std::int8_t y;
};

struct GenericParams {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint8_t kind = 0;
    /// Rows may say that they are like the one above.
    bool has_repeated_rows = false;
    std::array<Neighbour, 4> neighbours{};
    /// Pixels that are left white; may be null.
    const CBitmap* skipped = nullptr;

    /// Where neighbours stand unless the data say otherwise.
    static std::array<Neighbour, 4> GetUsualNeighbours(std::uint8_t kind);
};
std::size_t GetGenericContextCount();
CBitmap ReadGeneric(const GenericParams& params, CArithmeticDecoder& decoder, Contexts& contexts, CStepBudget& pixels);
/// The same as a fax. Answers how many bytes it took in `used`.
CBitmap ReadFax(std::uint32_t width, std::uint32_t height, std::span<const std::uint8_t> data, std::uint64_t& used,
                CStepBudget& pixels);

struct RefinementParams {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::uint8_t kind = 0;
    bool has_predicted_rows = false;
    std::array<Neighbour, 2> neighbours{{{-1, -1}, {-1, -1}}};
    const CBitmap* reference = nullptr;
    /// Where the reference lies.
    std::int32_t x = 0;
    std::int32_t y = 0;
};
std::size_t GetRefinementContextCount();
CBitmap ReadRefinement(const RefinementParams& params, CArithmeticDecoder& decoder, Contexts& contexts,
                       CStepBudget& pixels);

} // namespace QV::Jbig2
