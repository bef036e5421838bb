// Font files by HarfBuzz.
#pragma once

#include "system/TextModule.h"

#include <hb-ot.h>
#include <hb.h>

namespace QV::Text::Module {

void* OpenFace(std::span<const std::uint8_t> data, std::uint32_t index);
void CloseFace(void* face);
FontMetrics GetMetrics(void* face);
std::uint16_t GetGlyph(void* face, char32_t character);
std::int32_t GetAdvance(void* face, std::uint16_t glyph);
GlyphMetrics GetGlyphMetrics(void* face, std::uint16_t glyph);
std::uint16_t GetVerticalGlyph(void* face, std::uint16_t glyph);
void DrawOutline(void* face, std::uint16_t glyph, OutlineSink& sink);
void Shape(void* face, std::u16string_view text, std::uint32_t first, std::uint32_t end, bool right_to_left,
           std::uint32_t shaping, std::vector<ShapedGlyph>& glyphs);

} // namespace QV::Text::Module
