#include "pdf/transform/TextMoves.h"

namespace QV::PDF::Content {

namespace {

/// Along a line, in em.
struct Stretch {
    double left = std::numeric_limits<double>::infinity(), right = -left;

    void Add(const Stretch& other)
    {
        left = std::min(left, other.left);
        right = std::max(right, other.right);
    }
};

/// Where a glyph stands, seen from another one with this matrix.
Stretch GetPlace(const ShownGlyph& glyph, const qv_matrix& base)
{
    const auto project = [&](double x, double y) {
        return (x * base.a + y * base.b) / (base.a * base.a + base.b * base.b);
    };
    const double left = project(glyph.matrix.e - base.e, glyph.matrix.f - base.f);
    return {left, left + glyph.width * project(glyph.matrix.a, glyph.matrix.b)};
}

} // namespace

TextMoves MakeRoom(std::span<const ShownGlyph> line, const std::function<bool(const TextOrigin&)>& is_replaced,
                   double width)
{
    const auto first = std::ranges::find_if(line, is_replaced, &ShownGlyph::origin);
    if (first == line.end() || (first->matrix.a == 0 && first->matrix.b == 0)) return {};
    Stretch old, last;
    auto next = first;
    for (auto glyph = first; glyph != line.end(); ++glyph) {
        if (!is_replaced(glyph->origin)) continue;
        old.Add(last = GetPlace(*glyph, first->matrix));
        next = glyph + 1;
    }
    const double center = (old.left + old.right) / 2;
    const bool is_first = first == line.begin(), is_last = next == line.end();
    const bool is_from_right = is_first || GetPlace(*(first - 1), first->matrix).left > center;
    const bool is_to_left = is_last || GetPlace(*next, first->matrix).right < center;
    const auto to_left = [](double distance) { return std::round(distance * 1e5) / 100; };
    if (is_from_right && is_to_left && !(is_first && is_last && last.left >= 0))
        return {to_left(width - old.right), to_left(width + old.left - last.right)};
    // A Hebrew word in an English line is drawn from its right end, too.
    return {to_left(-old.left), to_left(old.right - last.right)};
}

} // namespace QV::PDF::Content
