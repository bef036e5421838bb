// Boxes whose content is turned by quarters.
#pragma once

#include "base/Matrix.h"

namespace QV::PDF {

/// Upright, with the sides of the turned one: whoever draws in it draws as if nothing were turned.
struct STurnedBox {
    STurnedBox(const qv_rect& rect, std::int32_t degrees)
    {
        const std::int32_t quarter = std::int32_t(std::lround(degrees / 90.0)) & 3;
        box = quarter & 1 ? qv_rect(rect.x, rect.y, rect.height, rect.width) : rect;
        if (!quarter) return;
        const qv_point from = box.GetCenter(), to = rect.GetCenter();
        matrix = qv_matrix::Translation(-from.x, -from.y) * qv_matrix::Rotation(90 * quarter) *
                 qv_matrix::Translation(to.x, to.y);
    }

    qv_rect box;
    /// To where it lies.
    qv_matrix matrix;
};

} // namespace QV::PDF
