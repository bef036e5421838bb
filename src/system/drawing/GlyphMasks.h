// Pictures of glyphs, kept by each thread for itself.
#pragma once

#include "system/drawing/Target.h"

namespace QV::Drawing {

/// Coverage of one glyph at one size, and where it lies from the glyph's origin. Null bitmap: nothing to see.
struct GlyphMask {
    ISmartPtr<Bitmap> coverage;
    std::int32_t left = 0, top = 0;
};

/// The pictures of one font at one size and angle, for one string.
class GlyphMasks {
public:
    /// `matrix` leads from outlines to pixels. With `is_aliased` edges follow pixel centres.
    GlyphMasks(std::uint64_t font, const qv_matrix& matrix, bool is_aliased);

    /// Finds or makes a picture, which stays until the next call. `place` is where the glyph's origin lies, in pixels:
    /// it is cut to quarters of them, and `origin` gets the whole ones. Null for a glyph so large that it is better
    /// filled as a path.
    const GlyphMask* Get(std::uint32_t glyph, const Geometry& outline, const qv_point& place, std::int32_t& origin_x,
                         std::int32_t& origin_y) const;

private:
    /// The 2 × 2 part counts.
    qv_matrix matrix_;
    bool is_aliased_;
    class GlyphMaskCache& cache_;
    /// That of font, matrix and edges in the cache.
    std::uint32_t size_;
};

} // namespace QV::Drawing
