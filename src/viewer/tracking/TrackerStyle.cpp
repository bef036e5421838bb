/*
 * Checks a look and raises its sizes before keeping it, and turns one of its lines into a style
 * that only strokes.
 */
#include "viewer/tracking/TrackerStyle.h"

namespace QV::Viewer {

void CTrackerStyle::SetLook(const TrackerLook& look)
{
    constexpr double smallest = 0.1;
    // Negated so that NaN is refused too, before `look_` is touched.
    if (!(look.minimum_size.width >= smallest && look.minimum_size.height >= smallest)) ThrowError(Error::InvalidParam);
    look_ = look;
    const auto raise = [](double& value, double least) { value = std::max(value, least); };
    raise(look_.editing_frame.width, 1);
    raise(look_.curve_lines.width, 1);
    raise(look_.editing_handles.size, 1);
    raise(look_.curve_handles.size, 2);
    raise(look_.rotation_handle.size, 3);
    // Needs the raised handle size: size 1 and distance 0 both become 3.
    raise(look_.rotation_distance, look_.rotation_handle.size);
}

Graphics::ShapeStyle ToShapeStyle(const LineLook& line)
{
    return {.color = line.color, .opacity = line.opacity, .strokes = true, .width = line.width, .dash = line.dash};
}

} // namespace QV::Viewer
