// Pictures of a page as pixels for drawing.
#pragma once

#include "pdf/content/colors/DeviceSpaces.h"
#include "pdf/content/operators/Operators.h"
#include "pdf/core/DOMService.h"
#include "system/drawing/Bitmap.h"

namespace QV::PDF {

struct ImageRaster {
    /// Opaque colours, or nothing when the picture is a stencil.
    ISmartPtr<Drawing::Bitmap> colors;
    /// Alpha of the picture or the stencil itself, of its own size; null when everything is opaque.
    ISmartPtr<Drawing::Bitmap> mask;
    /// The picture says itself how opaque it is, which replaces the soft mask of the graphics state.
    bool has_own_alpha = false;
};

/// Decodes an image for drawing at about this size in pixels: larger ones are averaged on the way. Null bitmaps for
/// what leaves no marks. Code 0x4005 for sizes beyond all reason. `spaces` may be null.
ImageRaster DecodeImage(IStreamObject& image, IDOMService& service, double width, double height,
                        const DeviceSpacesPtr& spaces = nullptr);

/// An inline image as the image object that it stands for, with the long names and colour spaces from the resources.
/// Equal ones share an object.
IStreamObject* GetImageObject(const Content::Operator_BI& op, IDOMService& service, IDictionary* resources);

} // namespace QV::PDF
