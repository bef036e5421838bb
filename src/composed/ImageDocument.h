// Pictures that behave like documents: photographs, faxes, scans.
#pragma once

#include "platform/documents/Document.h"

namespace QV {

namespace Graphics {
class IBitmapDataEx;
}

/// Each frame of the picture is a page. Viewable forms go on to show the picture that they were made for.
class IImageDocument : public IBaseDocument {
public:
    /// The first frame; null without a picture.
    virtual ISmartPtr<Graphics::IBitmapDataEx> GetImage() const = 0;
    /// All frames get this resolution; a host may give them others afterwards. Code 0x4007 outside 16 to 65536 dots per
    /// inch.
    virtual void SetImage(const ISmartPtr<Graphics::IBitmapDataEx>& picture, std::uint32_t dots_per_inch) = 0;
};

} // namespace QV
