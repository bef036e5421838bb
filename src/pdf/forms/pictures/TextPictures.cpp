#include "pdf/forms/pictures/TextPictures.h"

#include "base/Unicode.h"
#include "system/CodePages.h"

namespace QV::PDF {

bool IsTextSign(char16_t sign)
{
    return std::u16string_view(u"AXO90").find(sign) != std::u16string_view::npos;
}

bool AcceptsText(char16_t sign, char32_t character)
{
    if (sign == u'X') return true;
    using OS::CharacterKind;
    const CharacterKind kind = OS::GetCharacterKind(character);
    const bool is_letter = kind == CharacterKind::Letter || kind == CharacterKind::Capital;
    switch (sign) {
    case u'A': return is_letter;
    case u'O': return kind == CharacterKind::Digit || kind == CharacterKind::Capital;
    case u'9': return kind == CharacterKind::Digit;
    case u'0': return is_letter || kind == CharacterKind::Digit;
    default: return false;
    }
}

namespace {

/// Writing and reading go the same way through the picture: only what stands between the letters differs.
std::optional<std::u16string> ApplyText(const SPictureAlternative& alternative, std::u16string_view text, bool write)
{
    if (alternative.use != PictureUse::All) return std::nullopt;
    CPictureInput input(text);
    std::u16string result;
    const auto pass = [&](std::u16string_view literal) {
        if (write)
            result += literal;
        else
            input.Skip(literal);
    };
    for (const SPicturePiece& piece : alternative.pieces) {
        if (piece.kind == SPicturePiece::Kind::Locale) continue;
        if (piece.kind != SPicturePiece::Kind::Symbols) {
            pass(piece.text);
            continue;
        }
        for (const char16_t sign : piece.text) {
            if (IsFiller(sign)) {
                pass(u" ");
                continue;
            }
            const std::u16string_view rest = input.GetRest();
            std::size_t length = 0;
            if (rest.empty() || !AcceptsText(sign, NextCodePoint(rest, length))) return std::nullopt;
            result += rest.substr(0, length);
            input = CPictureInput(rest.substr(length));
        }
    }
    return input.IsRead() ? std::optional(result) : std::nullopt;
}

std::optional<std::u16string> ApplyText(const std::vector<SPictureAlternative>& alternatives, std::u16string_view text,
                                        bool write)
{
    for (const SPictureAlternative& alternative : alternatives)
        if (auto result = ApplyText(alternative, text, write)) return result;
    return std::nullopt;
}

} // namespace

std::optional<std::u16string> FormatTextPicture(std::u16string_view text, std::u16string_view picture,
                                                OS::ILocale& locale)
{
    if (picture.empty()) return std::u16string(text);
    const CLocaleGuard guard(locale);
    const std::vector<SPictureAlternative> alternatives = ReadPicture(picture, locale);
    if (text.empty()) return GetFixedText(alternatives, PictureUse::Null).value_or(u"");
    if (text == u"0")
        if (auto zero = GetFixedText(alternatives, PictureUse::Zero)) return zero;
    return ApplyText(alternatives, text, true);
}

std::optional<std::u16string> ReadTextPicture(std::u16string_view text, std::u16string_view picture,
                                              OS::ILocale& locale)
{
    if (text.empty()) return u"";
    const CLocaleGuard guard(locale);
    const std::vector<SPictureAlternative> alternatives = ReadPicture(picture, locale);
    if (auto fixed = ReadFixedText(alternatives, text)) return fixed;
    return ApplyText(alternatives, text, false);
}

} // namespace QV::PDF
