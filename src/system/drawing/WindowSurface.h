// A window as drawing sees it.
#pragma once

#include "system/drawing/Bitmap.h"

#include <functional>

namespace QV::Drawing {

/// The pixels of a window, whose alpha nobody looks at, and the function that brings a part of them on screen.
struct WindowSurface {
    ISmartPtr<Bitmap> bitmap;
    /// May be empty, as for pictures that only look like windows.
    std::function<void(const PixelRect& changed)> present;
};

} // namespace QV::Drawing
