/*
 * Turns a line of text into shaped parts and those into the strings and moves of text operators.
 * ShapeLine splits the line by font and direction and shapes each part; GetGlyphTexts then says
 * which characters each glyph stands for. EncodeGlyphs and EncodeLetters take both and differ in
 * how they get codes and widths, while WriteItems does the positioning for them.
 */
#include "fonts/objects/ShapedText.h"

#include "base/Unicode.h"
#include "fonts/matching/FaceStretches.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/text/FontRequest.h"

#include <map>
#include <numeric>

namespace QV::PDF {

using Content::TextItem;

std::vector<SShapedPart> ShapeLine(IDOMService& document, std::u16string_view line, const SFontChoice& wanted,
                                   bool right_to_left)
{
    const std::vector<std::uint8_t> levels = Text::GetBidiLevels(line, right_to_left);
    const std::vector<std::uint32_t> run_ends = Text::GetRunEnds(line, levels);
    const std::vector<Text::Boundary> boundaries = Text::GetBoundaries(line);
    std::vector<SShapedPart> parts;
    std::vector<std::uint8_t> part_levels;
    // Only moves forward, which relies on the stretches coming in ascending order.
    auto run_end = run_ends.begin();
    for (const SFaceStretch& stretch : FindFaces(line, boundaries, 0, std::uint32_t(line.size()), wanted)) {
        const ISmartPtr<IFontEx> font = document.CreateFont({stretch.choice, true});
        const Text::FacePtr face = stretch.face ? stretch.face->GetTextFace() : nullptr;
        for (std::uint32_t first = stretch.first; first < stretch.end;) {
            while (*run_end <= first) ++run_end;
            // A part ends where the run or the stretch does, whichever is first: a stretch from 0
            // to 10 over runs that end at 4 and 10 gives the parts 0 to 4 and 4 to 10.
            const std::uint32_t end = std::min(*run_end, stretch.end);
            // Units without a font or face make no part. Both lists grow together here, since the
            // visual order found from the levels is used to index the parts.
            if (font && face) {
                SShapedPart& part = parts.emplace_back(SShapedPart{font, face, first, end, {}});
                // Odd levels run from right to left.
                Text::ShapeRun(*face, line, first, end, levels[first] & 1, part.glyphs);
                part_levels.push_back(levels[first]);
            }
            first = end;
        }
    }
    std::vector<SShapedPart> shown;
    for (const std::uint32_t index : Text::GetVisualOrder(part_levels)) shown.push_back(std::move(parts[index]));
    return shown;
}

// Counts the boundaries behind the last one that begins a character; without such a one it counts
// them all.
static std::size_t CountLastAccents(std::u16string_view text)
{
    const std::vector<Text::Boundary> boundaries = Text::GetBoundaries(text);
    const auto letter = std::find_if(boundaries.rbegin(), boundaries.rend(),
                                     [](const Text::Boundary& boundary) { return boundary.begins_character; });
    return std::size_t(letter - boundaries.rbegin());
}

// Hands out the characters by count first, the widest glyphs being served first, and then cuts the
// text in reading order by these counts. Text that isn't empty needs at least one glyph, which
// GetGlyphTexts ensures, as a cluster exists only through its glyphs.
std::vector<SGlyphText> ShareText(std::span<const Text::ShapedGlyph> glyphs, std::u16string_view text)
{
    std::vector<SGlyphText> shared;
    for (std::size_t glyph = 0; glyph < glyphs.size(); ++glyph) shared.push_back({glyph, {}});
    const auto get_advance = [&](std::size_t place) { return std::fabs(glyphs[shared[place].glyph].advance); };
    std::size_t holders = shared.size();
    if (glyphs.size() > 1 && Text::StartsRightToLeft(text)) {
        std::ranges::reverse(shared);
        // One glyph may show letters before and behind the accent of the first.
        holders = std::size_t(std::ranges::count_if(glyphs, [](const auto& glyph) { return glyph.advance != 0; })) +
                  CountLastAccents(text);
        // The upper bound keeps the index into widest_first in range: 2 glyphs with an advance and
        // 3 last accents make 5, which becomes 3 when there are 3 glyphs.
        holders = std::clamp<std::size_t>(holders, 1, shared.size());
    }
    std::vector<std::size_t> widest_first(shared.size());
    std::iota(widest_first.begin(), widest_first.end(), 0);
    // Stable, so glyphs of equal width are served in reading order.
    std::ranges::stable_sort(widest_first, std::greater(), get_advance);
    std::vector<std::size_t> characters(shared.size());
    std::size_t count = 0;
    for (std::size_t index = 0; index < text.size(); ++count) {
        NextCodePoint(text, index);
        // What exceeds the holders goes to the widest glyph. With advances 0.3 and 0.6 and three
        // characters, the second glyph gets one, the first gets one and the second gets the last:
        // the counts are 1 and 2.
        ++characters[widest_first[count < holders ? count : 0]];
    }
    std::size_t end = 0;
    for (std::size_t place = 0; place < shared.size(); ++place) {
        const std::size_t begin = end;
        // Steps by code points, so a surrogate pair is never split between glyphs.
        for (; characters[place] > 0; --characters[place]) NextCodePoint(text, end);
        shared[place].text = text.substr(begin, end - begin);
    }
    return shared;
}

std::vector<std::u16string_view> GetGlyphTexts(std::span<const Text::ShapedGlyph> glyphs, std::u16string_view text,
                                               std::uint32_t end)
{
    // By the first unit of the characters.
    std::map<std::uint32_t, std::vector<std::size_t>> clusters;
    // The map sorts the clusters by their place in the text, whatever the order of display, so the
    // next key is where a cluster's text ends. Clusters 0, 2 and 2 with an end of 5 give the first
    // glyph units 0 and 1, and the other two share units 2 to 4.
    for (std::size_t index = 0; index < glyphs.size(); ++index) clusters[glyphs[index].cluster].push_back(index);
    std::vector<std::u16string_view> texts(glyphs.size());
    for (auto cluster = clusters.begin(); cluster != clusters.end(); ++cluster) {
        const auto next = std::next(cluster);
        const std::uint32_t behind = next == clusters.end() ? end : next->first;
        std::vector<Text::ShapedGlyph> own;
        // ShareText answers indices into this copy; cluster->second leads back to those of the
        // line.
        for (const std::size_t index : cluster->second) own.push_back(glyphs[index]);
        for (const SGlyphText& shared : ShareText(own, text.substr(cluster->first, behind - cluster->first)))
            texts[cluster->second[shared.glyph]] = shared.text;
    }
    return texts;
}

std::string EncodeGlyph(IFontEx& font, std::uint16_t glyph, std::u16string_view text)
{
    std::string bytes;
    const ShapedGlyph shown{glyph, text};
    font.GetFontBuilder()->EncodeGlyphs({&shown, 1}, bytes);
    return bytes;
}

/// Codes behind a move begin an item of their own.
static void AddItem(std::vector<TextItem>& items, std::string_view bytes, double adjustment)
{
    // A tiny rest becomes exactly 0, or the next codes would needlessly begin a new item.
    if (IsNearZero(adjustment, 0.01)) adjustment = 0;
    if (items.empty() || (items.back().adjustment != 0 && !bytes.empty())) items.emplace_back();
    items.back().bytes += bytes;
    items.back().adjustment += adjustment;
}

namespace {

struct SShownCodes {
    std::string bytes;
    /// How far they move the text by themselves, in em.
    double advance = 0;
};

/// `encode` answers the codes for one of the glyphs. Moves are multiples of `least`, in thousandths of an em; what is
/// left goes to the next one.
template<class Encode>
std::vector<SRaisedItems> WriteItems(std::span<const Text::ShapedGlyph> glyphs, double least, Encode encode)
{
    std::vector<SRaisedItems> lines;
    double waiting = 0;
    for (std::size_t index = 0; index < glyphs.size(); ++index) {
        const Text::ShapedGlyph& glyph = glyphs[index];
        if (lines.empty() || lines.back().rise != glyph.offset_y) lines.push_back({glyph.offset_y, {}});
        std::vector<TextItem>& items = lines.back().items;
        const SShownCodes codes = encode(index);
        // Shifts the glyph before it is shown. Positive adjustments move back, hence the minus.
        if (glyph.offset_x != 0) AddItem(items, {}, -1000 * glyph.offset_x);
        // Takes back the shift and the difference between the two advances. Codes that move by 0.5
        // em for a glyph that wants 0.45, shifted by 0.1, get -100 before and 150 behind, together
        // 50 back.
        waiting += 1000 * (codes.advance + glyph.offset_x - glyph.advance);
        // With a least move of 2, a waiting 1.5 stays for later, while 5.2 becomes 6 and leaves
        // -0.8 for the next glyph, so errors don't add up along the line.
        const double moved = std::fabs(waiting) < least ? 0 : least * std::round(waiting / least);
        AddItem(items, codes.bytes, moved);
        waiting -= moved;
    }
    return lines;
}

} // namespace

std::vector<SRaisedItems> EncodeGlyphs(IFontEx& font, std::span<const Text::ShapedGlyph> glyphs,
                                       std::span<const std::u16string_view> texts)
{
    const ISmartPtr<IFontFile> program = font.GetFontProgram(Substitutes::Allowed);
    constexpr double least = 0.01;
    return WriteItems(glyphs, least, [&](std::size_t index) {
        const Text::ShapedGlyph& glyph = glyphs[index];
        // Without a program the glyph's own advance stands in, so no difference arises.
        return SShownCodes{EncodeGlyph(font, glyph.glyph, texts[index]),
                           program ? program->GetAdvanceWidth(glyph.glyph) : glyph.advance};
    });
}

std::vector<SRaisedItems> EncodeLetters(IFontEx& font, std::span<const Text::ShapedGlyph> glyphs,
                                        std::span<const std::u16string_view> texts)
{
    // Widths in files are whole numbers, and nobody sees as little as this.
    constexpr double least = 2;
    return WriteItems(glyphs, least, [&](std::size_t index) {
        SShownCodes shown;
        for (const char16_t unit : texts[index]) {
            const EncodedCode code = font.GetEncoding().FindCode(unit);
            // A unit without a code adds neither bytes nor width; WriteItems then makes up for its
            // advance with a move.
            if (!code.length) continue;
            // The lowest byte goes first: 0x1234 of length 2 is written as 0x34, 0x12.
            for (std::uint32_t byte = 0; byte < code.length; ++byte) shown.bytes += char(code.code >> 8 * byte);
            shown.advance += font.GetGlyphMetrics().GetWidth(code.code);
        }
        return shown;
    });
}

} // namespace QV::PDF
