#include "pdf/transform/TextMoves.h"

namespace QV::PDF::Content {

void CReplacedGlyphs::Stretch::Add(const Stretch& other)
{
    left = std::min(left, other.left);
    right = std::max(right, other.right);
}

/// Seen from the first one.
CReplacedGlyphs::Stretch CReplacedGlyphs::GetPlace(const ShownGlyph& glyph) const
{
    const qv_matrix& base = first_->matrix;
    const auto project = [&](double x, double y) {
        return (x * base.a + y * base.b) / (base.a * base.a + base.b * base.b);
    };
    const double left = project(glyph.matrix.e - base.e, glyph.matrix.f - base.f);
    return {left, left + glyph.width * project(glyph.matrix.a, glyph.matrix.b)};
}

void CReplacedGlyphs::Add(const ShownGlyph& glyph, bool is_replaced)
{
    if (is_replaced) {
        if (!first_) first_.emplace(glyph);
        all_.Add(last_ = GetPlace(glyph));
        behind_.reset();
    } else if (!first_) {
        before_.emplace(glyph);
    } else if (!behind_) {
        behind_.emplace(glyph);
    }
}

TextMoves CReplacedGlyphs::MakeRoom(double width) const
{
    if (!first_ || (first_->matrix.a == 0 && first_->matrix.b == 0)) return {};
    const double center = (all_.left + all_.right) / 2;
    const bool is_from_right = !before_ || GetPlace(*before_).left > center;
    const bool is_to_left = !behind_ || GetPlace(*behind_).right < center;
    const auto to_left = [](double distance) { return std::round(distance * 1e5) / 100; };
    if (is_from_right && is_to_left && (before_ || behind_ || last_.left < 0))
        return {to_left(width - all_.right), to_left(width + all_.left - last_.right)};
    // A Hebrew word in an English line is drawn from its right end, too.
    return {to_left(-all_.left), to_left(all_.right - last_.right)};
}

} // namespace QV::PDF::Content
