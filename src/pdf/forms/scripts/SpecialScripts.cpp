// Postal codes, phone numbers and whatever else has a fixed form.
#include "base/Ascii.h"
#include "pdf/forms/scripts/FormScripts.h"

namespace QV::PDF {

namespace {

/// 9 is a digit. Of a keystroke's form, "~" may be a blank, a hyphen or nothing, and parentheses may be missing.
struct SSpecialForm {
    std::u16string_view format, keystroke;
};

std::optional<SSpecialForm> GetForm(const SFormScript& script)
{
    constexpr SSpecialForm forms[] = {{u"99999", u"99999"},
                                      {u"99999-9999", u"99999-9999"},
                                      {u"(999) 999-9999", u"(999)~999~9999"},
                                      {u"999-99-9999", u"999~99~9999"}};
    constexpr std::int32_t phone = 2;
    constexpr std::size_t with_area_code = 10;
    const std::int32_t style = script.call.GetInteger(0);
    if (style < 0 || style >= std::int32_t(std::size(forms))) return {};
    if (style == phone && script.event.GetValue().size() < with_area_code)
        return SSpecialForm{u"999-9999", u"999~9999"};
    return forms[style];
}

// AFSpecial_Format (form)
ScriptResult DoSpecialFormat(const SFormScript& script)
{
    const std::optional<SSpecialForm> form = GetForm(script);
    if (!form) return ScriptResult::Unknown;
    std::u16string digits = script.event.GetValue(), text;
    std::erase_if(digits, [](char16_t letter) { return !Ascii::IsDigit(letter); });
    std::size_t next = 0;
    for (const char16_t letter : form->format) {
        if (letter == '9' && next == digits.size()) break;
        text += letter == '9' ? digits[next++] : letter;
    }
    script.event.SetValue(text);
    return ScriptResult::Done;
}

bool Matches(std::u16string_view text, std::u16string_view form)
{
    std::size_t next = 0;
    for (const char16_t letter : form) {
        const char16_t present = next < text.size() ? text[next] : u'\0';
        const bool is_gap = letter == '~' && (present == ' ' || present == 0xA0 || present == '-');
        const bool fits = letter == '9' ? Ascii::IsDigit(present) : is_gap || present == letter;
        if (!fits && letter != '~' && letter != '(' && letter != ')') return false;
        next += fits;
    }
    return next == text.size();
}

// AFSpecial_Keystroke (form)
ScriptResult DoSpecialKeystroke(const SFormScript& script)
{
    const std::optional<SSpecialForm> form = GetForm(script);
    if (!form) return ScriptResult::Unknown;
    return Matches(script.event.GetValue(), form->keystroke) ? ScriptResult::Done : script.Reject();
}

bool FitsMask(char16_t letter, char16_t mask)
{
    const bool is_letter = Ascii::IsLetter(letter) || letter >= 0xC0;
    switch (mask) {
    case '9': return Ascii::IsDigit(letter);
    case 'A': return is_letter;
    case 'O': return is_letter || Ascii::IsDigit(letter);
    case 'X': return true;
    default: return letter == mask;
    }
}

// AFSpecial_KeystrokeEx (mask)
ScriptResult DoMaskKeystroke(const SFormScript& script)
{
    const std::u16string mask = script.call.GetText(0), text = script.event.GetValue();
    if (mask.empty()) return ScriptResult::Done;
    if (text.size() != mask.size()) return script.Reject();
    if (std::ranges::equal(text, mask, FitsMask)) return ScriptResult::Done;
    script.event.SetLimitTexts({}, mask);
    return script.Reject();
}

} // namespace

std::span<const SFormScriptFunction> GetSpecialFunctions()
{
    static constexpr SFormScriptFunction functions[] = {
        {u"AFSpecial_Format", ActionTrigger::Format, DoSpecialFormat},
        {u"AFSpecial_Keystroke", ActionTrigger::Keystroke, DoSpecialKeystroke},
        {u"AFSpecial_KeystrokeEx", ActionTrigger::Keystroke, DoMaskKeystroke}};
    return functions;
}

} // namespace QV::PDF
