#include "pdf/transform/NewText.h"

#include "base/Unicode.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/text/FontRequest.h"

namespace QV::PDF::Content {

std::string EncodeNewText(IFontEx& font, std::u16string_view text)
{
    std::string bytes;
    const ISmartPtr<IFontBuilder> builder = font.GetFontBuilder();
    if (!font.IsComposite()) {
        if (!font.GetEncoding().CanEncodeText(text, nullptr)) return {};
        for (const char16_t character : text) bytes += char(builder->AddCharacter(character));
        return bytes.find('\0') == bytes.npos ? bytes : std::string();
    }
    const ISmartPtr<IFontFile> program = font.GetFontProgram(Substitutes::Allowed);
    std::vector<ShapedGlyph> glyphs;
    for (std::size_t end = 0; program && end < text.size();) {
        const std::size_t begin = end;
        const std::uint16_t glyph = program->GetGlyphIndex(NextCodePoint(text, end));
        if (glyph == 0) return {};
        glyphs.push_back({glyph, text.substr(begin, end - begin)});
    }
    builder->EncodeGlyphs(glyphs, bytes);
    return bytes;
}

ISmartPtr<IFontEx> CreateFontFor(IDOMService& service, const SFontChoice& face, std::u16string_view text,
                                 std::string& codes)
{
    SFontRequest request;
    request.face = face;
    for (const bool is_composite : {false, true}) {
        request.is_composite = is_composite;
        const ISmartPtr<IFontEx> font = service.CreateFont(request);
        if (font) codes = EncodeNewText(*font, text);
        if (!codes.empty()) return font;
    }
    return nullptr;
}

} // namespace QV::PDF::Content
