// A scroll bar beside the pages, in the same picture.
#pragma once

#include "system/Timer.h"
#include "system/drawing/Bitmap.h"

namespace QV::Viewer {

enum class ScrollCode { LineBack, LineForward, PageBack, PageForward, /** To a position. */ Track, Start, End };

class IScrollBarOwner {
public:
    virtual void OnScroll(bool vertical, ScrollCode code, std::int32_t position) = 0;
    virtual void OnScrollBarChanged() = 0;

protected:
    ~IScrollBarOwner() = default;
};

/// Points and places are pixels of the picture.
class CScrollBar final : private OS::ITimer {
public:
    CScrollBar(IScrollBarOwner& owner, bool vertical) : owner_(owner), is_vertical_(vertical) {}

    /// Empty to hide it.
    void SetPlace(const Drawing::PixelRect& place);
    bool IsShown() const { return !place_.IsEmpty(); }
    /// With `page` of `size` in the view.
    void SetRange(std::int32_t size, std::int32_t page, std::int32_t position);

    bool Contains(std::int32_t x, std::int32_t y) const;
    /// Arrows and the track act again and again until the button is let go; the thumb is dragged.
    void Press(std::int32_t x, std::int32_t y);
    void Move(std::int32_t x, std::int32_t y);
    void Release();
    bool IsPressed() const { return pressed_ != Part::None; }

    /// What has changed since the last time; returns where.
    Drawing::PixelRect Draw(Drawing::Bitmap& picture);
    void Redraw() { is_changed_ = true; }

private:
    enum class Part { None, ArrowBack, TrackBack, Thumb, TrackForward, ArrowForward };
    struct Thumb {
        std::int32_t start;
        std::int32_t length;
    };

    void OnTimer() override;
    void Act();
    std::int32_t GetLength() const { return is_vertical_ ? place_.GetHeight() : place_.GetWidth(); }
    std::int32_t GetThickness() const { return is_vertical_ ? place_.GetWidth() : place_.GetHeight(); }
    std::int32_t GetArrowLength() const { return std::min(GetThickness(), GetLength() / 2); }
    std::int32_t GetAlong(std::int32_t x, std::int32_t y) const
    {
        return is_vertical_ ? y - place_.top : x - place_.left;
    }
    std::int32_t GetLargestPosition() const { return std::max(size_ - page_, 0); }
    Thumb GetThumb() const;
    Part FindPart(std::int32_t along) const;
    Drawing::PixelRect GetPiece(std::int32_t start, std::int32_t length, std::int32_t inset) const;
    void DrawArrow(Drawing::Bitmap& picture, bool forward) const;

    IScrollBarOwner& owner_;
    const bool is_vertical_;
    Drawing::PixelRect place_;
    std::int32_t size_ = 0;
    std::int32_t page_ = 0;
    std::int32_t position_ = 0;
    bool is_changed_ = true;

    Part pressed_ = Part::None;
    /// Where the pointer is, and where it has taken the thumb.
    std::int32_t pointer_ = 0;
    std::int32_t grip_ = 0;
    ISmartPtr<IRefObject> timer_;
    bool is_repeating_ = false;
};

} // namespace QV::Viewer
