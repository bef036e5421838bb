// Pictures of objects as image objects of a document.
#pragma once

#include "base/RefObject.h"

namespace QV::PDF {
class IDOMService;
class IStreamObject;
class IXOImage;
} // namespace QV::PDF

namespace QV::Content {

class ISharedBitmap;

/// The image object of a picture that many show, one for each document and mask. The mask may be null, and so is the
/// answer when there is no picture.
PDF::IStreamObject* WriteSharedImage(PDF::IDOMService& document, ISharedBitmap& picture, ISharedBitmap* mask,
                                     bool is_stencil = false);
/// What that made of a picture without a mask; null when nothing shows it.
PDF::IStreamObject* FindSharedImage(PDF::IDOMService& document, const ISharedBitmap& picture);

/// The same picture with another mask, or none: others may show the first one.
PDF::IStreamObject* CopyWithMask(PDF::IStreamObject& image, PDF::IXOImage* mask);

/// The object of an image; null for pixels in memory.
PDF::IStreamObject* GetImageStream(const ISmartPtr<IRefObject>& image);

} // namespace QV::Content
