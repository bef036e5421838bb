// Values between points where they are known.
#pragma once

#include "base/Geometry.h"

#include <span>
#include <vector>

namespace QV::PDF {

/// Exact at the known points; between them the nearer ones count more. What lies evenly stays even, beyond them too.
class CInterpolation {
public:
    /// Of points in the same place the first one counts.
    CInterpolation(std::span<const qv_point> positions, std::span<const qv_point> values);
    /// Not finite when the known points allow none.
    qv_point GetValue(const qv_point& position) const;

private:
    std::vector<qv_point> positions_;
    /// One for each position, one for the constant part, and those of x and y unless the positions lie on a line.
    std::vector<qv_point> weights_;
};

} // namespace QV::PDF
