// Pictures of glyphs, kept by each thread for itself.
#pragma once

#include "system/drawing/Target.h"

namespace QV::Drawing {

/// Coverage of one glyph at one size, and where it lies from the glyph's origin. Null bitmap: nothing to see.
struct GlyphMask {
    ISmartPtr<Bitmap> coverage;
    std::int32_t left = 0, top = 0;
};

/// Finds or makes the picture, which stays until the next call. `matrix` leads to pixels; its translation is cut to
/// quarter pixels, and `origin` gets the whole pixels. Null for a glyph so large that it is better filled as a path.
/// With `is_aliased` its edges follow pixel centres.
const GlyphMask* GetGlyphMask(const GlyphId& id, const Geometry& outline, const qv_matrix& matrix, bool is_aliased,
                              std::int32_t& origin_x, std::int32_t& origin_y);

} // namespace QV::Drawing
