// What the module for text offers to `system/text`: font files as their tables say, shaping, and the properties of
// characters.
#pragma once

#include "system/text/Analysis.h"

namespace QV::Text {

/// Takes an outline in units of the font, y up.
class OutlineSink {
public:
    virtual void MoveTo(float x, float y) = 0;
    virtual void LineTo(float x, float y) = 0;
    virtual void QuadraticTo(float x1, float y1, float x2, float y2) = 0;
    virtual void CubicTo(float x1, float y1, float x2, float y2, float x3, float y3) = 0;
    virtual void Close() = 0;

protected:
    ~OutlineSink() = default;
};

/// Scripts are tags of ISO 15924. None of the functions throws but for want of memory.
struct TextModule {
    static constexpr const char* Name = "text";
    static constexpr std::uint32_t Version = 2;

    std::uint32_t version;
    /// Null for what is no font. The data stay where they are until `close_face`.
    void* (*open_face)(std::span<const std::uint8_t> data, std::uint32_t index);
    void (*close_face)(void* face);
    FontMetrics (*get_metrics)(void* face);
    std::uint16_t (*get_glyph)(void* face, char32_t character);
    std::int32_t (*get_advance)(void* face, std::uint16_t glyph);
    GlyphMetrics (*get_glyph_metrics)(void* face, std::uint16_t glyph);
    std::uint16_t (*get_vertical_glyph)(void* face, std::uint16_t glyph);
    void (*draw_outline)(void* face, std::uint16_t glyph, OutlineSink& sink);
    /// Appends; advances and offsets are in units of the font.
    void (*shape)(void* face, std::u16string_view text, std::uint32_t first, std::uint32_t end, bool right_to_left,
                  std::uint32_t shaping, std::vector<ShapedGlyph>& glyphs);

    void (*get_levels)(std::u16string_view text, bool right_to_left, std::span<std::uint8_t> levels);
    void (*get_scripts)(std::u16string_view text, std::span<std::uint32_t> scripts);
    void (*get_boundaries)(std::u16string_view text, std::span<Boundary> boundaries);
};

} // namespace QV::Text
