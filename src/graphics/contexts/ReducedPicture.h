// Pictures as small as they are drawn.
#pragma once

#include "codecs/images/PictureParts.h"
#include "platform/graphics/BitmapData.h"

namespace QV::Graphics {

struct ReducedPicture {
    /// Null when nothing shows.
    ISmartPtr<Drawing::Bitmap> bitmap;
    PicturePart part;
};

/// The part of a picture that shows on a target, no finer than its pixels; kept for the next time. `place` leads from
/// the picture's pixels to those of the target, of which `visible` show. As a mask, its greys become alpha.
ReducedPicture ReducePicture(IBitmapDataEx& picture, const qv_matrix& place, const Drawing::PixelRect& visible,
                             bool is_mask);

} // namespace QV::Graphics
