/*
 * Turns JBIG2 halftone data into bitmaps in two separate stages. The first reads one wide bitmap
 * and cuts it into patterns of equal size. The second reads a number for each point of a slanted
 * grid, one bit plane after another, and draws the pattern with that number at the point. In both,
 * the lowest flag bit chooses between fax coding and arithmetic coding, and the work is charged to
 * the caller's budget.
 */
#include "codecs/jbig2/Halftone.h"

#include "codecs/Limits.h"
#include "codecs/jbig2/SymbolDictionary.h"

namespace QV::Jbig2 {

std::vector<BitmapPtr> ReadPatternDictionary(std::span<const std::uint8_t> data, CStepBudget& pixels)
{
    CBits bits(data);
    const std::uint32_t flags = bits.Read(8), width = bits.Read(8), height = bits.Read(8), last = bits.Read(32);
    // `last` is the highest index, not the count, so a dictionary holds `last + 1` patterns.
    // Patterns without area are refused.
    if (last >= Limits::Jbig2Symbols || width == 0 || height == 0) ThrowError(Error::InvalidFormat);
    // All patterns side by side.
    GenericParams params;
    params.width = (last + 1) * width;
    params.height = height;
    params.kind = flags >> 1 & 3;
    params.neighbours = GenericParams::GetUsualNeighbours(params.kind);
    // The first free pixel looks at the same spot of the pattern to the left, as patterns in a
    // dictionary tend to be alike. A width of 8 gives {-8, 0}.
    params.neighbours[0] = {std::int8_t(-int(width)), 0};
    const auto read = [&] {
        std::uint64_t used;
        // A single bitmap is read here, so the count of used bytes goes nowhere.
        if (flags & 1) return ReadFax(params.width, height, bits.GetRest(), used, pixels);
        CArithmeticDecoder decoder(bits.GetRest());
        Contexts contexts(GetGenericContextCount());
        return ReadGeneric(params, decoder, contexts, pixels);
    };
    const CBitmap all = read();
    std::vector<BitmapPtr> patterns;
    // With `last` 16 and a width of 4, the wide bitmap has 68 columns and pattern 16 is cut from
    // column 64.
    for (std::uint32_t index = 0; index <= last; ++index)
        patterns.push_back(std::make_shared<CBitmap>(all.Cut(std::int64_t(index) * width, 0, width, height)));
    return patterns;
}

namespace {

/// Where the patterns stand: steps of 1/256 pixel along two directions.
struct Grid {
    std::uint32_t width, height;
    std::int32_t x, y;
    std::uint16_t step_x, step_y;

    // With x and y 0, step_x 1024 and step_y 256, column 2 of row 3 stands at (768 + 2048) >> 8 =
    // 11 across and (3072 - 512) >> 8 = 10 down. The 64-bit arguments keep the products from
    // overflowing, and the shift rounds down for negative positions too.
    std::int64_t GetX(std::int64_t column, std::int64_t row) const { return (x + row * step_y + column * step_x) >> 8; }
    std::int64_t GetY(std::int64_t column, std::int64_t row) const { return (y + row * step_x - column * step_y) >> 8; }
};

/// The number of a pattern for each point, written one bit after the other for all of them.
std::vector<std::uint32_t> ReadNumbers(const Grid& grid, std::uint32_t flags, std::uint32_t depth,
                                       const CBitmap* skipped, std::span<const std::uint8_t> data, CStepBudget& pixels)
{
    GenericParams params;
    params.width = grid.width;
    params.height = grid.height;
    params.kind = flags >> 1 & 3;
    params.neighbours = GenericParams::GetUsualNeighbours(params.kind);
    params.skipped = skipped;
    // Decoder and contexts outlive the loop, because all planes share one arithmetic stream and go
    // on with the statistics learned so far.
    std::optional<CArithmeticDecoder> decoder;
    if (!(flags & 1)) decoder.emplace(data);
    Contexts contexts(GetGenericContextCount());
    std::vector<std::uint32_t> numbers(std::size_t(grid.width) * grid.height);
    std::vector<std::uint8_t> row(grid.width);
    // The highest plane comes first. A depth of 0 reads nothing and leaves each number 0.
    for (std::uint32_t bit = depth; bit; --bit) {
        std::uint64_t used = 0;
        const CBitmap plane = decoder ? ReadGeneric(params, *decoder, contexts, pixels)
                                      : ReadFax(grid.width, grid.height, data, used, pixels);
        // Fax planes lie one behind the other, so the next one begins where this one ended. With
        // arithmetic coding `used` stays 0 and `data` does not move.
        data = data.subspan(std::size_t(std::min<std::uint64_t>(used, data.size())));
        for (std::uint32_t y = 0; y < grid.height; ++y) {
            plane.UnpackRow(0, y, grid.width, row.data());
            // The lowest bit of a number is still the bit found in the plane before. Pixels 1, 1,
            // 0 make the number 1, then 2, then 4.
            std::uint32_t* number = numbers.data() + std::size_t(y) * grid.width;
            // Neighbouring numbers differ in one bit: each bit says whether it differs from the one before.
            for (const std::uint8_t pixel : row) {
                *number = *number << 1 | ((*number & 1) ^ pixel);
                ++number;
            }
        }
    }
    return numbers;
}

} // namespace

CBitmap ReadHalftone(std::uint32_t width, std::uint32_t height, std::span<const std::uint8_t> data,
                     const std::vector<BitmapPtr>& patterns, CStepBudget& pixels)
{
    // The size taken from patterns[0] and the clamp to the last index below both need at least one
    // pattern.
    if (patterns.empty()) ThrowError(Error::InvalidFormat);
    CBits bits(data);
    const std::uint32_t flags = bits.Read(8);
    Grid grid{};
    grid.width = bits.Read(32);
    grid.height = bits.Read(32);
    grid.x = std::int32_t(bits.Read(32));
    grid.y = std::int32_t(bits.Read(32));
    grid.step_x = std::uint16_t(bits.Read(16));
    grid.step_y = std::uint16_t(bits.Read(16));
    const std::uint64_t points = std::uint64_t(grid.width) * grid.height;
    // The product of two 32-bit sizes fits 64 bits, so this bound holds before anything is
    // allocated for the grid.
    if (points > Limits::Jbig2Memory / sizeof(std::uint32_t)) ThrowError(Error::InvalidFormat);
    pixels.Take(points + GetCost(width, height) / 8);

    CBitmap bitmap(width, height, flags >> 7 & 1);
    const std::int64_t pattern_width = patterns[0]->GetWidth(), pattern_height = patterns[0]->GetHeight();
    std::optional<CBitmap> skipped;
    // Marks the points whose pattern would lie wholly outside the region. The arithmetic data hold
    // no bits for them, so a wrong mark would shift all that follows. A pattern 8 wide is skipped
    // at left -8 but not at -7, where one column still shows.
    if (flags >> 3 & 1) {
        skipped.emplace(grid.width, grid.height);
        std::vector<std::uint8_t> row(grid.width);
        for (std::uint32_t y = 0; y < grid.height; ++y) {
            for (std::uint32_t x = 0; x < grid.width; ++x) {
                const std::int64_t left = grid.GetX(x, y), top = grid.GetY(x, y);
                row[x] = left + pattern_width <= 0 || left >= width || top + pattern_height <= 0 || top >= height;
            }
            skipped->PackRow(y, row.data());
        }
    }
    // The header above takes 21 whole bytes, which puts GetRest on the byte boundary it needs.
    const std::vector<std::uint32_t> numbers =
        ReadNumbers(grid, flags, GetNumberBits(patterns.size()), skipped ? &*skipped : nullptr, bits.GetRest(), pixels);
    const Combine operation = Combine(std::min(flags >> 4 & 7, 4u));
    pixels.Take(points * std::uint64_t(patterns[0]->GetStride()) * std::uint64_t(pattern_height));
    std::size_t index = 0;
    for (std::uint32_t y = 0; y < grid.height; ++y)
        for (std::uint32_t x = 0; x < grid.width; ++x, ++index) {
            // A number can exceed the last index when the count of patterns is no power of two. Of
            // 5 patterns, number 7 takes the last one, 4.
            const CBitmap& pattern = *patterns[std::min<std::size_t>(numbers[index], patterns.size() - 1)];
            bitmap.Draw(pattern, grid.GetX(x, y), grid.GetY(x, y), operation);
        }
    return bitmap;
}

} // namespace QV::Jbig2
