// Kriging with the distance as variogram and a plane as trend, in its dual form: solved once, each value is a plain
// sum.
#include "geo/Interpolation.h"

namespace QV::PDF {

static double Cross(const qv_point& a, const qv_point& b)
{
    return a.x * b.y - a.y * b.x;
}

/// A plane through them would have no slope across the line.
static bool LieOnLine(const std::vector<qv_point>& points)
{
    qv_point longest;
    for (const qv_point& point : points)
        if ((point - points[0]).GetLength() > longest.GetLength()) longest = point - points[0];
    const double tolerance = 1e-6 * longest.GetLength() * longest.GetLength();
    return std::all_of(points.begin(), points.end(), [&](const qv_point& point) {
        return std::fabs(Cross(longest, point - points[0])) <= tolerance;
    });
}

/// Gauss's elimination. `rows` is a square matrix, which is used up; the result takes the place of `values`.
static void Solve(std::vector<double>& rows, std::vector<qv_point>& values)
{
    const std::size_t size = values.size();
    const auto row = [&](std::size_t index) { return rows.data() + index * size; };
    for (std::size_t column = 0; column < size; ++column) {
        std::size_t pivot = column;
        for (std::size_t index = column + 1; index < size; ++index)
            if (std::fabs(row(index)[column]) > std::fabs(row(pivot)[column])) pivot = index;
        std::swap_ranges(row(column), row(column) + size, row(pivot));
        std::swap(values[column], values[pivot]);
        for (std::size_t index = column + 1; index < size; ++index) {
            const double factor = row(index)[column] / row(column)[column];
            if (factor == 0) continue;
            for (std::size_t next = column; next < size; ++next) row(index)[next] -= factor * row(column)[next];
            values[index] = values[index] - qv_point(factor * values[column].x, factor * values[column].y);
        }
    }
    for (std::size_t index = size; index-- > 0;) {
        qv_point rest = values[index];
        for (std::size_t next = index + 1; next < size; ++next)
            rest = rest - qv_point(row(index)[next] * values[next].x, row(index)[next] * values[next].y);
        values[index] = {rest.x / row(index)[index], rest.y / row(index)[index]};
    }
}

CInterpolation::CInterpolation(std::span<const qv_point> positions, std::span<const qv_point> values)
{
    for (std::size_t index = 0; index < positions.size(); ++index) {
        const auto is_here = [&](const qv_point& other) { return (other - positions[index]).GetLength() < 1e-9; };
        if (std::any_of(positions_.begin(), positions_.end(), is_here)) continue;
        positions_.push_back(positions[index]);
        weights_.push_back(values[index]);
    }
    const std::size_t count = positions_.size();
    if (count == 0) return;
    weights_.resize(count + (LieOnLine(positions_) ? 1 : 3));
    const std::size_t size = weights_.size();
    std::vector<double> rows(size * size);
    for (std::size_t index = 0; index < count; ++index) {
        const double trend[] = {1, positions_[index].x, positions_[index].y};
        for (std::size_t other = 0; other < count; ++other)
            rows[index * size + other] = (positions_[index] - positions_[other]).GetLength();
        for (std::size_t other = count; other < size; ++other)
            rows[index * size + other] = rows[other * size + index] = trend[other - count];
    }
    Solve(rows, weights_);
}

qv_point CInterpolation::GetValue(const qv_point& position) const
{
    qv_point value;
    const double trend[] = {1, position.x, position.y};
    for (std::size_t index = 0; index < weights_.size(); ++index) {
        const double factor =
            index < positions_.size() ? (position - positions_[index]).GetLength() : trend[index - positions_.size()];
        value += {factor * weights_[index].x, factor * weights_[index].y};
    }
    return value;
}

} // namespace QV::PDF
