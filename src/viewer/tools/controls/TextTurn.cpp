#include "viewer/tools/controls/TextTurn.h"

namespace QV::Controls {

qv_matrix GetTextTurn(const qv_matrix& view, const qv_rect& box, std::int32_t rotation)
{
    const bool is_level = std::fabs(view.c) < 0.0001;
    const std::int32_t page = is_level ? (view.d < 0 ? 0 : 180) : view.c > 0 ? 90 : -90;
    qv_matrix turn;
    turn.RotateAt(box.GetCenter(), page - rotation, true);
    return turn;
}

} // namespace QV::Controls
