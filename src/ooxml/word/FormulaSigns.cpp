#include "ooxml/word/FormulaSigns.h"

#include "system/CodePages.h"
#include "system/text/LetterForms.h"

#include <algorithm>

namespace QV::OOXML::Word {

SignKind GetSignKind(char16_t sign)
{
    constexpr std::u16string_view opening = u"([{⟨⌈⌊", closing = u")]}⟩⌉⌋";
    constexpr std::u16string_view marks = u"|‖√∂∇∞∑∏∫∬∭∮", suffixes = u".,!%°'′″";
    if (opening.find(sign) != opening.npos) return SignKind::Opening;
    if (closing.find(sign) != closing.npos) return SignKind::Closing;
    if (marks.find(sign) != marks.npos) return SignKind::Mark;
    if (suffixes.find(sign) != suffixes.npos) return SignKind::Suffix;
    // Letters in the styles that formulas have for them are pairs.
    if (sign >= 0xD800 && sign < 0xE000) return sign < 0xDC00 ? SignKind::Letter : SignKind::Mark;
    switch (OS::GetCharacterKind(sign)) {
    case OS::CharacterKind::Other: return SignKind::Operator;
    case OS::CharacterKind::Digit: return SignKind::Digit;
    case OS::CharacterKind::Mark: return SignKind::Mark;
    default: return SignKind::Letter;
    }
}

bool IsDivision(char16_t sign)
{
    return sign == u'/' || sign == u'÷' || sign == u':';
}

bool IsInvisible(char16_t sign)
{
    return sign == u'\u200B' || (sign >= u'\u2061' && sign <= u'\u2064');
}

char16_t GetAccent(char16_t sign)
{
    // Signs of the keyboard, and the line that stands over text.
    constexpr std::u16string_view typed = u"^~‾", accents = u"ˆ˜¯";
    const std::size_t found = typed.find(sign);
    const char16_t mark = Text::GetMark(found == typed.npos ? sign : accents[found]);
    return mark ? mark : sign;
}

bool IsFunctionName(std::u16string_view text)
{
    constexpr std::u16string_view names[] = {
        u"sin",    u"cos", u"tan", u"cot", u"sec",  u"csc",  u"ln",   u"lg",     u"log",
        u"exp",    u"lim", u"max", u"min", u"sinh", u"cosh", u"tanh", u"arcsin", u"arccos",
        u"arctan", u"sup", u"inf", u"det", u"dim",  u"ker",  u"gcd",
    };
    return std::ranges::find(names, text) != std::end(names);
}

} // namespace QV::OOXML::Word
