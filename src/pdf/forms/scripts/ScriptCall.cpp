#include "pdf/forms/scripts/ScriptCall.h"

#include "base/Numbers.h"

#include <algorithm>

namespace QV::PDF {

namespace {

bool IsBlank(char16_t letter)
{
    return letter == ' ' || (letter >= '\t' && letter <= '\r') || letter == 0xA0;
}

class CScriptParser {
public:
    explicit CScriptParser(std::u16string_view text) : text_(text) {}

    void SkipBlanks()
    {
        while (!IsAtEnd() && IsBlank(text_[position_])) ++position_;
    }

    std::u16string_view ReadName()
    {
        const std::size_t start = position_;
        while (!IsAtEnd() && text_[position_] != '(' && !IsBlank(text_[position_])) ++position_;
        return text_.substr(start, position_ - start);
    }

    bool Take(std::u16string_view word)
    {
        if (!text_.substr(position_).starts_with(word)) return false;
        position_ += word.size();
        return true;
    }

    /// Up to the closing bracket, which scripts forget sometimes.
    std::vector<SScriptValue> ReadValues()
    {
        std::vector<SScriptValue> values;
        for (SkipBlanks(); !IsAtEnd() && !IsClosing(text_[position_]); SkipBlanks()) {
            values.push_back(ReadValue());
            if (!IsAtEnd() && text_[position_] == ',') ++position_;
        }
        if (!IsAtEnd()) ++position_;
        return values;
    }

private:
    bool IsAtEnd() const { return position_ >= text_.size(); }
    static bool IsClosing(char16_t letter) { return letter == ')' || letter == ']' || letter == '}'; }
    static bool IsOpening(char16_t letter) { return letter == '(' || letter == '[' || letter == '{'; }
    static bool IsQuote(char16_t letter) { return letter == '"' || letter == '\''; }

    SScriptValue ReadValue()
    {
        const std::size_t start = position_;
        SScriptValue value;
        if (IsQuote(text_[position_])) {
            value.kind = SScriptValue::Kind::Text;
            value.text = ReadString();
        } else if (!is_in_list_ && (Take(u"[") || Take(u"new Array(") || Take(u"new Array ("))) {
            is_in_list_ = true;
            for (SScriptValue& item : ReadValues()) value.items.push_back(std::move(item.text));
            is_in_list_ = false;
            value.kind = SScriptValue::Kind::List;
        }
        SkipBlanks();
        const bool is_whole = IsAtEnd() || text_[position_] == ',' || IsClosing(text_[position_]);
        if (value.kind != SScriptValue::Kind::Other && is_whole) return value;
        SkipExpression();
        return ReadPlain(text_.substr(start, position_ - start));
    }

    static SScriptValue ReadPlain(std::u16string_view text)
    {
        while (!text.empty() && IsBlank(text.back())) text.remove_suffix(1);
        SScriptValue value;
        value.text = text;
        if (text == u"true" || text == u"false") value.kind = SScriptValue::Kind::Flag;
        const std::string ascii(text.begin(), text.begin() + std::ptrdiff_t(std::min<std::size_t>(text.size(), 400)));
        std::size_t used = 0;
        const std::optional<double> number = ParseNumber<double>(ascii, &used);
        if (!number || used != text.size()) return value;
        value.kind = SScriptValue::Kind::Number;
        value.number = *number;
        return value;
    }

    /// To the next comma, or the end of the list around it.
    void SkipExpression()
    {
        for (std::size_t depth = 0; !IsAtEnd(); ++position_) {
            const char16_t letter = text_[position_];
            if (!depth && (letter == ',' || IsClosing(letter))) return;
            if (IsOpening(letter)) ++depth;
            if (IsClosing(letter)) --depth;
            if (!IsQuote(letter)) continue;
            ReadString();
            --position_;
        }
    }

    std::u16string ReadString()
    {
        std::u16string string;
        const char16_t quote = text_[position_++];
        for (; !IsAtEnd() && text_[position_] != quote; ++position_)
            if (text_[position_] != '\\')
                string += text_[position_];
            else if (++position_; !IsAtEnd())
                ReadEscape(string);
        position_ = std::min(position_ + 1, text_.size());
        return string;
    }

    /// At the letter behind the backslash; stays on the last one that belongs to it.
    void ReadEscape(std::u16string& string)
    {
        const char16_t letter = text_[position_];
        const std::size_t count = letter == 'u' ? 4 : letter == 'x' ? 2 : 0;
        const std::u16string_view digits = text_.substr(position_ + 1, count);
        const std::string ascii(digits.begin(), digits.end());
        unsigned code = 0;
        const auto result = std::from_chars(ascii.data(), ascii.data() + ascii.size(), code, 16);
        if (count && digits.size() == count && result.ptr == ascii.data() + count) {
            string += char16_t(code);
            position_ += count;
            return;
        }
        constexpr std::u16string_view names = u"ntrbfv", meanings = u"\n\t\r\b\f\v";
        const std::size_t known = names.find(letter);
        string += known == names.npos ? letter : meanings[known];
    }

    std::u16string_view text_;
    std::size_t position_ = 0;
    bool is_in_list_ = false;
};

} // namespace

std::optional<CScriptCall> CScriptCall::Parse(std::u16string_view script)
{
    CScriptParser parser(script);
    CScriptCall call;
    parser.SkipBlanks();
    call.name_ = parser.ReadName();
    if (call.name_.empty() || !parser.Take(u"(")) return {};
    call.arguments_ = parser.ReadValues();
    return call;
}

const SScriptValue* CScriptCall::Find(std::size_t index, SScriptValue::Kind kind) const
{
    return index < arguments_.size() && arguments_[index].kind == kind ? &arguments_[index] : nullptr;
}

std::int32_t CScriptCall::GetInteger(std::size_t index) const
{
    return ClampTo<std::int32_t>(GetNumber(index));
}

double CScriptCall::GetNumber(std::size_t index) const
{
    const SScriptValue* value = Find(index, SScriptValue::Kind::Number);
    return value ? value->number : 0;
}

bool CScriptCall::GetFlag(std::size_t index) const
{
    const SScriptValue* value = Find(index, SScriptValue::Kind::Flag);
    return value && value->text == u"true";
}

std::u16string CScriptCall::GetText(std::size_t index) const
{
    return index < arguments_.size() ? arguments_[index].text : std::u16string();
}

std::vector<std::u16string> CScriptCall::GetList(std::size_t index) const
{
    const SScriptValue* value = Find(index, SScriptValue::Kind::List);
    return value ? value->items : std::vector<std::u16string>();
}

} // namespace QV::PDF
