// The video that plays on a page.
#pragma once

#include "media/Player.h"
#include "viewer/Viewers.h"

namespace QV::Viewer {

class CCanvas;

/// Keeps the window of the video over its place while the view moves. Belongs to its canvas.
class CMediaPlace {
public:
    explicit CMediaPlace(CCanvas& canvas) : canvas_(canvas) {}

    /// Stops the one that plays and shows this one; null for none. Code 0x4008 for a player without a clip.
    void Activate(Media::IPlayerEx* player, std::int32_t page, const qv_rect* rect);
    void UpdatePosition();

private:
    void Stop();
    void Forget();

    CCanvas& canvas_;
    ISmartPtr<Media::IPlayerEx> player_;
    std::int32_t page_ = -1;
    qv_rect rect_;
};

} // namespace QV::Viewer
