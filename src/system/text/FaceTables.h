// What layouts ask a font for each letter, read from its tables without any library.
#pragma once

#include "system/text/TTFCharacterMap.h"

#include <array>
#include <atomic>
#include <optional>
#include <span>

namespace QV::Text {

/// In units of the font; `units_per_em` of them make the font size.
struct FontMetrics {
    std::uint32_t units_per_em = 1000;
    std::int32_t ascent = 0;
    /// Positive below the baseline.
    std::int32_t descent = 0;
    std::int32_t line_gap = 0;
    /// Upper edges of the lines, above the baseline when positive.
    std::int32_t underline_position = 0;
    std::int32_t underline_thickness = 0;
    std::int32_t strikeout_position = 0;
    std::int32_t strikeout_thickness = 0;
};

/// Fonts of the usual make: one map of Unicode characters, complete measures, no variations. Of these it says the same
/// as the module for text, which takes longer to open than a small book to lay out.
class CFaceTables {
public:
    /// Nothing for fonts of any other make, and for what is no font. The data must outlive the tables.
    static std::optional<CFaceTables> Read(std::span<const std::uint8_t> font, std::uint32_t index);

    FontMetrics GetMetrics() const;
    /// 0 for a missing character.
    std::uint16_t GetGlyph(char32_t character) const
    {
        const std::atomic_ref known(known_[character % known_.size()]);
        std::uint64_t pair = known.load(std::memory_order_relaxed);
        if (char32_t(pair) != character) {
            pair = std::uint64_t(characters_.Find(character)) << 32 | character;
            known.store(pair, std::memory_order_relaxed);
        }
        return std::uint16_t(pair >> 32);
    }
    std::int32_t GetAdvance(std::uint16_t glyph) const;

private:
    CFaceTables() { known_.fill(0xFFFFFFFF); }

    CTTFCharacterMap characters_;
    /// Texts ask for the same letters again and again. A character, and above it its glyph: one number each, since
    /// several threads may ask.
    mutable std::array<std::uint64_t, 256> known_;
    CFontData head_, hhea_, hmtx_, os2_, post_;
    std::uint16_t glyph_count_ = 0;
};

} // namespace QV::Text
