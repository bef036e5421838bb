// Glyphs in a row, ready to be drawn.
#pragma once

#include "system/text/Face.h"

#include <functional>
#include <vector>

namespace QV::Text {

struct GlyphRun {
    struct Offset {
        /// Onwards in the direction of the run.
        float along = 0;
        float up = 0;
    };

    FacePtr face;
    double em_size = 0;
    std::vector<std::uint16_t> glyphs;
    /// None: those of the font.
    std::vector<float> advances;
    /// None, or one for each glyph.
    std::vector<Offset> offsets;
    /// None, or for each glyph the first unit of the characters that it belongs to.
    std::vector<std::uint32_t> clusters;
    /// Behind the last of them.
    std::uint32_t text_end = 0;
    /// Each glyph is turned by 90 degrees anticlockwise about its vertical origin, and takes its height as its advance.
    bool is_sideways = false;
    /// With an odd level the pen moves to the left, and each glyph stands left of it.
    std::uint32_t bidi_level = 0;
};

/// Calls `use` with each glyph and the matrix that leads from its outline to the run's place: y down, the origin on the
/// baseline.
void PlaceGlyphs(const GlyphRun& run, const qv_point& origin,
                 const std::function<void(std::uint16_t glyph, const qv_matrix& matrix)>& use);

void DrawGlyphRun(Drawing::Target& target, const qv_point& origin, const GlyphRun& run, const Drawing::Brush& brush);
/// All outlines as one shape.
Drawing::GeometryPtr GetRunOutline(const GlyphRun& run, const qv_point& origin = {});

} // namespace QV::Text
