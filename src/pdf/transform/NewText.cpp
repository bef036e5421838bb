/*
 * Turns text into codes for newly made fonts, along two ways. `WriteCharacters` gives codes by
 * character in text order, from the whole text down to single characters until some font fits, and
 * leaves out the rest. `WriteNewText` makes a line ready to show, by a simple font or else by
 * shaping, and gives all of it or nothing. Both rely on `EncodeNewText`, where an empty string
 * means failure.
 */
#include "pdf/transform/NewText.h"

#include "base/Unicode.h"
#include "fonts/matching/FaceStretches.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/text/FontRequest.h"
#include "platform/App.h"

namespace QV::PDF::Content {

/// Codes that the font's builder keeps, so that the file gets their glyphs; nothing when a character is missing.
static std::string EncodeNewText(IFontEx& font, std::u16string_view text)
{
    std::string bytes;
    const ISmartPtr<IFontBuilder> builder = font.GetFontBuilder();
    if (!font.IsComposite()) {
        if (!font.GetEncoding().CanEncodeText(text, nullptr)) return {};
        for (const char16_t character : text) bytes += char(builder->AddCharacter(character));
        // A zero among the codes makes the whole text fail, not just its character.
        return bytes.find('\0') == bytes.npos ? bytes : std::string();
    }
    const ISmartPtr<IFontFile> program = font.GetFontProgram(Substitutes::Allowed);
    std::vector<ShapedGlyph> glyphs;
    for (std::size_t end = 0; program && end < text.size();) {
        const std::size_t begin = end;
        const std::uint16_t glyph = program->GetGlyphIndex(NextCodePoint(text, end));
        // Glyph 0 is the one that fonts show for missing characters.
        if (glyph == 0) return {};
        // The text of a glyph is one unit or, for a surrogate pair, two.
        glyphs.push_back({glyph, text.substr(begin, end - begin)});
    }
    builder->EncodeGlyphs(glyphs, bytes);
    return bytes;
}

/// A simple font if it has all of the text.
static ISmartPtr<IFontEx> CreateFontOf(IDOMService& service, const SFontChoice& face, std::u16string_view text,
                                       std::string& codes)
{
    // `codes` stays empty after a failed try, which leads on to the composite font.
    for (const bool is_composite : {false, true}) {
        const ISmartPtr<IFontEx> font = service.CreateFont({face, is_composite});
        if (font) codes = EncodeNewText(*font, text);
        if (!codes.empty()) return font;
    }
    return nullptr;
}

std::vector<SCodedText> WriteCharacters(IDOMService& service, const SFontChoice& face, std::u16string_view text)
{
    std::vector<SCodedText> parts;
    const auto add = [&](const SFontChoice& choice, std::uint32_t first, std::uint32_t end) {
        std::string codes;
        const ISmartPtr<IFontEx> font = CreateFontOf(service, choice, text.substr(first, end - first), codes);
        if (font) parts.push_back({font, first, end, codes});
        return bool(font);
    };
    const auto size = std::uint32_t(text.size());
    SFontChoice other = face;
    // From left to right: the face itself, then a fallback for the whole text.
    // `FindFontWithFallback` puts its find into `other`, so it has to run before the second `add`.
    if (add(face, 0, size) || (CApp::Instance().FindFontWithFallback(other, text) && add(other, 0, size))) return parts;
    for (const SFaceStretch& stretch : FindFaces(text, Text::GetBoundaries(text), 0, size, face)) {
        if (add(stretch.choice, stretch.first, stretch.end)) continue;
        // No font took the stretch as a whole, so each character is tried alone. For units 4 to 7
        // that begin with a surrogate pair, these are 4 to 6 and 6 to 7. Failures are passed over
        // on purpose of the loop: the next character still gets its chance.
        for (std::size_t end = stretch.first; end < stretch.end;) {
            const auto first = std::uint32_t(end);
            NextCodePoint(text, end);
            add(stretch.choice, first, std::uint32_t(end));
        }
    }
    return parts;
}

std::vector<SNewText> WriteNewText(IDOMService& service, const SFontChoice& face, std::u16string_view text)
{
    const ISmartPtr<IFontEx> simple = service.CreateFont({face});
    // If one simple font has everything, no shaping is needed.
    if (const std::string codes = simple ? EncodeNewText(*simple, text) : std::string(); !codes.empty())
        return {{simple, {{0, {{codes}}}}}};
    std::vector<SNewText> shown;
    std::size_t size = 0;
    for (const SShapedPart& part : ShapeLine(service, text, face, Text::StartsRightToLeft(text))) {
        if (std::ranges::any_of(part.glyphs, [](const Text::ShapedGlyph& glyph) { return glyph.glyph == 0; }))
            return {};
        shown.push_back({part.font, EncodeGlyphs(*part.font, part.glyphs, GetGlyphTexts(part.glyphs, text, part.end))});
        size += part.end - part.first;
    }
    // Parts come in the order of display, so their lengths are added up instead of looking at the
    // last end. If 10 units yield parts of 6 and 3, the sum is 9 and the result is empty.
    return size == text.size() ? shown : std::vector<SNewText>();
}

} // namespace QV::PDF::Content
