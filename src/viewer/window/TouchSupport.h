// Gestures as zooming, moving and turning.
#pragma once

#include "base/RefObject.h"
#include "system/Gesture.h"

namespace QV::Viewer {

/// Points are pixels of the window. Each answer says whether it was used.
class ITouchCallback {
public:
    /// For windows that lie elsewhere than their gestures say. False when the point is right as it is.
    virtual bool MapPoint(std::int32_t& x, std::int32_t& y) = 0;
    /// Since the last call, about a point.
    virtual bool OnZoom(double factor, std::int32_t x, std::int32_t y) = 0;
    virtual bool OnPan(std::int32_t dx, std::int32_t dy) = 0;
    /// Since the gesture began, in radians, clockwise.
    virtual bool OnRotate(double angle, std::int32_t x, std::int32_t y) = 0;

protected:
    ~ITouchCallback() = default;
};

/// For hosts with windows of their own; those that the library makes have one.
class ITouchSupport : public IRefObject {
public:
    /// False without a callback.
    virtual bool HandleGesture(const OS::Gesture& gesture) = 0;
    /// Not counted; null takes it away.
    virtual void SetCallback(ITouchCallback* callback) = 0;
};

class CTouchSupport final : public CRefCounter<ITouchSupport> {
public:
    bool HandleGesture(const OS::Gesture& gesture) override;
    void SetCallback(ITouchCallback* callback) override { callback_ = callback; }

private:
    struct Step {
        std::int32_t x = 0;
        std::int32_t y = 0;
        double argument = 0;
    };
    void Zoom(const Step& step);

    ITouchCallback* callback_ = nullptr;
    // Those of a zoom and of a move are made at the same time.
    Step last_zoom_;
    Step last_pan_;
};

} // namespace QV::Viewer
