// The line where typed text appears.
#pragma once

#include "base/Geometry.h"
#include "system/Timer.h"
#include "system/drawing/Bitmap.h"

namespace QV::Viewer {

class ICaretOwner {
public:
    /// It is to be taken off or put on.
    virtual void OnBlink() = 0;

protected:
    ~ICaretOwner() = default;
};

/// Turns the pixels below it into their opposites, so that the same again takes it off. After some seconds without a
/// new place it stays on, and costs nothing.
class CCaret final : private OS::ITimer {
public:
    explicit CCaret(ICaretOwner& owner) : owner_(owner) {}

    /// Turned about the upper left corner by degrees, clockwise. Without area there is none.
    void SetPlace(const qv_rect& place, double angle);

    /// Both return what they have changed.
    Drawing::PixelRect TakeOff(Drawing::Bitmap& picture);
    /// Nothing while it is dark. `limits` is where it may show.
    Drawing::PixelRect PutOn(Drawing::Bitmap& picture, const Drawing::PixelRect& limits);
    /// The picture that had it is no more.
    void Forget() { drawn_ = {}; }

private:
    void OnTimer() override;
    void Invert(Drawing::Bitmap& picture, const Drawing::PixelRect& box) const;

    ICaretOwner& owner_;
    qv_rect place_;
    double angle_ = 0;
    bool is_lit_ = false;
    std::uint32_t blinks_ = 0;
    ISmartPtr<IRefObject> timer_;

    Drawing::PixelRect drawn_;
    qv_rect drawn_place_;
    double drawn_angle_ = 0;
};

} // namespace QV::Viewer
