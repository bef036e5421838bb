// Pictures of objects, wherever they lie.
#pragma once

#include "content/Paint.h"
#include "graphics/pages/ContentPainter.h"

namespace QV::Graphics {

struct ObjectPicture {
    /// An image of the document, or pixels in memory.
    ISmartPtr<IRefObject> image;
    /// Comes before the image.
    ISmartPtr<Content::ISharedBitmap> shared;

    /// Null for all but images of the document.
    PDF::IStreamObject* GetStream() const;
    /// Null when there are none, or when they can't be read.
    ISmartPtr<IBitmapDataEx> GetPixels() const;
};

/// What says where a picture shows.
struct PictureMask {
    /// The one that the picture brings itself, if any.
    bool is_own = true;
    /// Else this; null for none.
    const ObjectPicture* picture = nullptr;
};

/// Into the unit square of the state's user space, whose y axis points up. A stencil paints the state's colour where
/// the picture is dark.
void PaintObjectPicture(CContentPainter& painter, const PDF::Content::GraphicsState& state,
                        const ObjectPicture& picture, const PictureMask& mask = {}, bool is_stencil = false);

} // namespace QV::Graphics
