// Pictures of a page as pixels for drawing.
#pragma once

#include "pdf/content/colors/DeviceSpaces.h"
#include "pdf/content/operators/ContentStream.h"
#include "pdf/core/DOMService.h"
#include "system/drawing/Bitmap.h"

namespace QV::PDF {

/// What was decoded of a picture, and where it lies in its unit square, with y down.
struct ImagePart {
    ISmartPtr<Drawing::Bitmap> bitmap;
    qv_rect region;
};

struct ImageRaster {
    /// Opaque colours, or nothing when the picture is a stencil.
    ImagePart colors;
    /// Alpha of the picture or the stencil itself, of its own size; nothing when everything is opaque.
    ImagePart mask;
    /// The picture says itself how opaque it is, which replaces the soft mask of the graphics state.
    bool has_own_alpha = false;
};

/// Decodes an image for drawing on pixels, of which some are visible: large ones are averaged on the way, and of very
/// large ones only that part comes. `device` leads from the unit square, with y up, to pixels. Null bitmaps for what
/// leaves no marks. Code 0x4005 for sizes beyond all reason. `spaces` may be null.
ImageRaster DecodeImage(IStreamObject& image, IDOMService& service, const qv_matrix& device,
                        const Drawing::PixelRect& visible, const DeviceSpacesPtr& spaces = nullptr);

/// An inline image as the image object that it stands for, with the long names and colour spaces from the resources.
/// Equal ones share an object.
IStreamObject* GetImageObject(const Content::Operator_BI& op, IDOMService& service, IDictionary* resources);

/// The way back. `color_space` is the name that the resources have for a space which can't stand in content.
void AddInlineImage(Content::CContentStream& content, IStreamObject& image, std::string_view color_space);

} // namespace QV::PDF
