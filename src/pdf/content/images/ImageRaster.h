// Pictures of a page as pixels for drawing.
#pragma once

#include "pdf/content/operators/Operators.h"
#include "pdf/core/DOMService.h"
#include "system/drawing/Bitmap.h"

namespace QV::PDF {

struct ImageRaster {
    /// Opaque colours, or nothing when the picture is a stencil.
    ISmartPtr<Drawing::Bitmap> colors;
    /// Alpha of the picture or the stencil itself, of its own size; null when everything is opaque.
    ISmartPtr<Drawing::Bitmap> mask;
};

/// Decodes an image for drawing at about this size in pixels: larger ones are averaged on the way. Null bitmaps for
/// what can't be read. Code 0x4005 for sizes beyond all reason.
ImageRaster DecodeImage(IStreamObject& image, IDOMService& service, double width, double height);

/// An inline image as the image object that it stands for, with the long names and colour spaces from the resources.
/// Equal ones share an object.
IStreamObject* GetImageObject(const Content::Operator_BI& op, IDOMService& service, IDictionary* resources);

} // namespace QV::PDF
