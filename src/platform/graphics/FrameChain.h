// Pictures that belong together, such as the frames of one file.
#pragma once

#include "platform/graphics/BitmapData.h"

namespace QV::Graphics {

/// Each frame hangs on the one before; whoever has the first one has all.
class CFrameChain {
public:
    void Add(const ISmartPtr<IBitmapDataEx>& frame)
    {
        if (last_)
            last_->SetAttachment(frame);
        else
            first_ = frame;
        last_ = frame;
    }
    /// Null without any.
    const ISmartPtr<IBitmapDataEx>& GetFirst() const { return first_; }

private:
    ISmartPtr<IBitmapDataEx> first_, last_;
};

} // namespace QV::Graphics
