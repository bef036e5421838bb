/*
 * Turns the gestures of a window into steps since the last event and hands them to one callback.
 * HandleGesture keeps the last point of a zoom apart from that of a pan, so that both can go on at
 * once; the event that begins a gesture only sets where it starts from. A rotation is passed on as
 * it comes, because its angle already counts from the beginning.
 */
#include "viewer/window/TouchSupport.h"

#include "platform/App.h"
#include "platform/Log.h"

#include <cmath>
#include <numeric>

namespace QV::Viewer {

bool CTouchSupport::HandleGesture(const OS::Gesture& gesture)
{
    if (!callback_) {
        Log::WriteLine(5, "touch handler is not defined");
        return false;
    }
    Step step{gesture.x, gesture.y, gesture.argument};
    if (std::int32_t x = step.x, y = step.y; callback_->MapPoint(x, y)) step.x = x, step.y = y;
    switch (gesture.kind) {
    case OS::GestureKind::Zoom:
        if (!gesture.begins) Zoom(step);
        last_zoom_ = step;
        break;
    case OS::GestureKind::Pan: {
        const Step before = std::exchange(last_pan_, step);
        if (!gesture.begins) callback_->OnPan(step.x - before.x, step.y - before.y);
        break;
    }
    case OS::GestureKind::Rotate:
        if (!gesture.begins && std::isfinite(step.argument)) callback_->OnRotate(step.argument, step.x, step.y);
        break;
    default: Log::WriteLine(5, "touch gesture id: ", std::uint32_t(gesture.kind));
    }
    return true;
}

void CTouchSupport::Zoom(const Step& step)
{
    // Two fingers may begin on one point, from where no zoom leads anywhere.
    const double factor = step.argument / last_zoom_.argument;
    // HandleGesture stores this step all the same, so the next event has a start again: from 0 to
    // 150 there is no factor, then from 150 to 300 it is 2.
    if (!std::isfinite(factor) || factor <= 0) return;
    callback_->OnZoom(factor, std::midpoint(last_zoom_.x, step.x), std::midpoint(last_zoom_.y, step.y));
}

} // namespace QV::Viewer

namespace QV {

ISmartPtr<Viewer::ITouchSupport> CApp::CreateTouchSupport()
{
    return MakeRef<Viewer::CTouchSupport>();
}

} // namespace QV
