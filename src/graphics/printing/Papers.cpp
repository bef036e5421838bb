#include "graphics/printing/Papers.h"

#include <cstdint>
#include <optional>

namespace QV::Print {

namespace {

/// In millimetres.
constexpr struct {
    std::uint16_t width, height;
} papers[] = {
    // ISO A, the most usual first.
    {210, 297},
    {1682, 2378},
    {1189, 1682},
    {841, 1189},
    {594, 841},
    {420, 594},
    {297, 420},
    {148, 210},
    {105, 148},
    {74, 105},
    {52, 74},
    {37, 52},
    {26, 37},
    // ISO B.
    {2000, 2828},
    {1414, 2000},
    {1000, 1414},
    {707, 1000},
    {500, 707},
    {353, 500},
    {250, 353},
    {176, 250},
    {125, 176},
    {88, 125},
    {62, 88},
    {44, 62},
    {31, 44},
    // JIS B.
    {1030, 1456},
    {728, 1030},
    {515, 728},
    {364, 515},
    {257, 364},
    {182, 257},
    {128, 182},
    {91, 128},
    {64, 91},
    {45, 64},
    {32, 45},
    // ISO C.
    {917, 1297},
    {648, 917},
    {458, 648},
    {324, 458},
    {229, 324},
    {162, 229},
    {114, 162},
    {81, 114},
    {57, 81},
    {40, 57},
    {28, 40},
    // Letter, ANSI B to E, legal, 5 x 8 inches, executive.
    {216, 279},
    {279, 432},
    {432, 559},
    {559, 864},
    {864, 1118},
    {216, 356},
    {127, 203},
    {184, 267},
    // Architects' A to E, E1 to E3.
    {229, 305},
    {305, 457},
    {457, 610},
    {610, 914},
    {914, 1219},
    {762, 1067},
    {660, 965},
    {686, 991},
};

/// What remains free, of each side, or nothing where the page doesn't fit.
std::optional<double> GetWaste(const qv_size& page, const qv_size& paper)
{
    if (page.width > paper.width || page.height > paper.height) return std::nullopt;
    return (paper.height - page.height) / paper.height * ((paper.width - page.width) / paper.width);
}

} // namespace

qv_size ChoosePaper(const qv_size& page, bool rotates)
{
    constexpr double units_per_millimetre = 96 / 25.4;
    const auto is_same = [](const qv_size& size, const qv_size& other) {
        return std::trunc(size.width) == std::trunc(other.width) && std::trunc(size.height) == std::trunc(other.height);
    };
    double least_waste = 1;
    qv_size best = page;
    for (const auto& [width, height] : papers) {
        const qv_size upright(width * units_per_millimetre, height * units_per_millimetre);
        const qv_size lying(upright.height, upright.width);
        if (is_same(page, upright)) return upright;
        if (is_same(page, lying)) return rotates ? upright : lying;
        if (const auto waste = GetWaste(page, upright); waste && *waste < least_waste) {
            least_waste = *waste;
            best = upright;
        }
        if (const auto waste = GetWaste(page, lying); waste && *waste < least_waste) {
            least_waste = *waste;
            best = rotates ? upright : lying;
        }
    }
    return best;
}

} // namespace QV::Print
