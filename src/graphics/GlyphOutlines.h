// Outlines of the glyphs that a page shows, made once each.
#pragma once

#include "pdf/core/Font.h"
#include "system/drawing/Target.h"

#include <unordered_map>

namespace QV::Graphics {

/// A glyph's outline in em, y up, and its name for the pictures that the drawing layer keeps.
struct GlyphOutline {
    Drawing::GeometryPtr geometry;
    Drawing::GlyphId id;
};

class CGlyphOutlines {
public:
    /// Null geometry when the font has no outlines or no such glyph.
    GlyphOutline Get(PDF::IFontEx& font, std::uint32_t code, double width);

private:
    struct Font {
        ISmartPtr<PDF::IFontEx> font;
        ISmartPtr<IFontFile> program;
        std::uint64_t number;
        std::unordered_map<std::uint32_t, GlyphOutline> codes;
    };
    std::unordered_map<PDF::IFontEx*, Font> fonts_;
};

} // namespace QV::Graphics
