// Directions, scripts and boundaries of text, and the table of this module.
#include "Faces.h"
#include "base/Unicode.h"

#include <memory>
#include <unicode/ubidi.h>
#include <unicode/ubrk.h>

namespace QV::Text::Module {

namespace {

void GetLevels(std::u16string_view text, bool right_to_left, std::span<std::uint8_t> levels)
{
    const std::unique_ptr<UBiDi, decltype(&ubidi_close)> paragraph(ubidi_open(), &ubidi_close);
    UErrorCode status = U_ZERO_ERROR;
    ubidi_setPara(paragraph.get(), text.data(), std::int32_t(text.size()), right_to_left ? 1 : 0, nullptr, &status);
    const UBiDiLevel* found = ubidi_getLevels(paragraph.get(), &status);
    if (U_SUCCESS(status)) std::copy_n(found, levels.size(), levels.data());
}

/// Blanks, digits, signs and accents belong to the script before them; at the start to that behind them.
void GetScripts(std::u16string_view text, std::span<std::uint32_t> scripts)
{
    hb_unicode_funcs_t* characters = hb_unicode_funcs_get_default();
    std::uint32_t script = HB_SCRIPT_COMMON;
    for (std::size_t index = 0; index < text.size();) {
        const std::size_t start = index;
        const std::uint32_t own = hb_unicode_script(characters, NextCodePoint(text, index));
        const bool is_neutral = own == HB_SCRIPT_COMMON || own == HB_SCRIPT_INHERITED || own == HB_SCRIPT_UNKNOWN;
        if (!is_neutral) {
            if (script == HB_SCRIPT_COMMON) std::fill_n(scripts.begin(), start, own);
            script = own;
        }
        std::fill(scripts.begin() + std::ptrdiff_t(start), scripts.begin() + std::ptrdiff_t(index), script);
    }
}

using Breaker = std::unique_ptr<UBreakIterator, decltype(&ubrk_close)>;

/// Calls `use` with the start, the end and the kind of each part. Opening one costs as much as breaking pages of text,
/// so each thread keeps its own.
template<class Use>
void ForEachPart(Breaker& breaker, UBreakIteratorType type, std::u16string_view text, Use use)
{
    UErrorCode status = U_ZERO_ERROR;
    if (!breaker) breaker.reset(ubrk_open(type, "", nullptr, 0, &status));
    if (!breaker) return;
    ubrk_setText(breaker.get(), text.data(), std::int32_t(text.size()), &status);
    if (U_FAILURE(status)) return;
    std::int32_t start = ubrk_first(breaker.get());
    for (std::int32_t end = ubrk_next(breaker.get()); end != UBRK_DONE; end = ubrk_next(breaker.get())) {
        use(std::size_t(start), std::size_t(end), ubrk_getRuleStatus(breaker.get()));
        start = end;
    }
}

void GetBoundaries(std::u16string_view text, std::span<Boundary> boundaries)
{
    thread_local Breaker characters(nullptr, &ubrk_close), words(nullptr, &ubrk_close), lines(nullptr, &ubrk_close);
    ForEachPart(characters, UBRK_CHARACTER, text,
                [&](std::size_t start, std::size_t, std::int32_t) { boundaries[start].begins_character = true; });
    ForEachPart(words, UBRK_WORD, text, [&](std::size_t start, std::size_t, std::int32_t kind) {
        if (kind >= UBRK_WORD_NONE_LIMIT) boundaries[start].begins_word = true;
    });
    ForEachPart(lines, UBRK_LINE, text, [&](std::size_t, std::size_t end, std::int32_t kind) {
        if (end == text.size()) return;
        boundaries[end].may_break_line = true;
        boundaries[end].must_break_line = kind >= UBRK_LINE_HARD;
    });
}

} // namespace

} // namespace QV::Text::Module

extern "C" __attribute__((visibility("default"))) const QV::Text::TextModule* GetModuleTable()
{
    using namespace QV::Text::Module;
    static constexpr QV::Text::TextModule table{QV::Text::TextModule::Version,
                                                &OpenFace,
                                                &CloseFace,
                                                &GetMetrics,
                                                &GetGlyph,
                                                &GetAdvance,
                                                &GetGlyphMetrics,
                                                &GetVerticalGlyph,
                                                &DrawOutline,
                                                &Shape,
                                                &GetLevels,
                                                &GetScripts,
                                                &GetBoundaries};
    return &table;
}
