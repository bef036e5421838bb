#include "ooxml/sheets/FormatCode.h"

#include "base/Ascii.h"
#include "base/Exception.h"
#include "base/Numbers.h"
#include "ooxml/Values.h"

#include <algorithm>

namespace QV::OOXML::Excel {

namespace {

constexpr std::size_t MostSections = 4;

class CReader {
public:
    explicit CReader(std::u16string_view code) : code_(code) {}

    std::vector<SFormatSection> Read()
    {
        while (position_ < code_.size()) {
            if (code_[position_] == u';' && sections_.size() < MostSections) {
                ++position_;
                sections_.emplace_back();
            } else {
                ReadToken();
            }
        }
        return std::move(sections_);
    }

private:
    SFormatSection& Section() { return sections_.back(); }
    void Add(SFormatToken token) { Section().tokens.push_back(std::move(token)); }
    void AddLiteral(std::u16string_view text) { Add({TokenKind::Literal, 0, 1, std::u16string(text)}); }

    /// What follows a sign that needs it.
    char16_t TakeNext()
    {
        if (position_ >= code_.size()) ThrowError(Error::InvalidFormat);
        return code_[position_++];
    }
    std::u16string_view TakeUntil(char16_t end)
    {
        const std::size_t found = code_.find(end, position_);
        if (found == code_.npos) ThrowError(Error::InvalidFormat);
        const std::u16string_view text = code_.substr(position_, found - position_);
        position_ = found + 1;
        return text;
    }
    bool TakeWord(std::u16string_view word)
    {
        const std::u16string_view next = code_.substr(position_, word.size());
        if (!std::ranges::equal(next, word, {}, [](char16_t unit) { return Ascii::ToLower(unit); })) return false;
        position_ += word.size();
        return true;
    }

    void ReadToken()
    {
        if (TakeWord(u"general")) return AddValue(u'g');
        if (TakeWord(u"am/pm") || TakeWord(u"a/p")) return Add({TokenKind::Meridiem});
        const char16_t unit = code_[position_++];
        switch (unit) {
        case u'"': return AddLiteral(TakeUntil(u'"'));
        case u'\\': return AddLiteral(std::u16string(1, TakeNext()));
        case u'_': TakeNext(); return AddLiteral(u" ");
        case u'*': return Add({TokenKind::Fill, TakeNext()});
        case u'[': return ReadGroup(TakeUntil(u']'));
        case u'0':
        case u'#':
        case u'?': return Add({TokenKind::Digit, unit});
        case u'.': return Add({TokenKind::Point});
        case u',': return Add({TokenKind::Comma});
        case u'%': return Add({TokenKind::Percent});
        case u'@': return AddValue(unit);
        default: break;
        }
        if (!Ascii::IsLetter(unit)) return AddLiteral(std::u16string(1, unit));
        if (Ascii::ToLower(unit) == u'e' && position_ < code_.size() &&
            (code_[position_] == u'+' || code_[position_] == u'-'))
            return ReadExponent();
        ReadLetters(unit);
    }

    void AddValue(char16_t sign)
    {
        Section().has_value = true;
        Add({TokenKind::Value, sign});
    }

    void ReadExponent()
    {
        ++position_;
        const std::size_t end = std::min(code_.find_first_not_of(u"0#?", position_), code_.size());
        Add({TokenKind::Exponent, 0, std::uint32_t(end - position_)});
        Section().digits.is_scientific = true;
        position_ = end;
    }

    void ReadLetters(char16_t first)
    {
        const std::size_t start = position_ - 1;
        const char16_t letter = Ascii::ToLower(first);
        while (position_ < code_.size() && Ascii::ToLower(code_[position_]) == letter) ++position_;
        const std::u16string_view text = code_.substr(start, position_ - start);
        Add({TokenKind::Letters, letter, std::uint32_t(text.size()), std::u16string(text)});
        if (std::u16string_view(u"dhmsy").find(letter) != std::u16string_view::npos) Section().is_date = true;
    }

    void ReadGroup(std::u16string_view group)
    {
        if (group.empty()) return;
        const char16_t letter = Ascii::ToLower(group.front());
        const bool is_run = std::ranges::all_of(group, [&](char16_t unit) { return Ascii::ToLower(unit) == letter; });
        if (is_run && (letter == u'h' || letter == u'm' || letter == u's')) {
            Section().is_date = true;
            return Add({TokenKind::Elapsed, letter, std::uint32_t(group.size())});
        }
        if (letter == u'$') return ReadCurrency(group.substr(1));
        ReadCondition(group);
        // Whatever else stands there is a colour, or a set of digits.
    }

    void ReadCurrency(std::u16string_view group)
    {
        const std::size_t dash = std::min(group.find(u'-'), group.size());
        if (dash) AddLiteral(group.substr(0, dash));
        if (dash == group.size()) return;
        const std::uint32_t locale = ParseHexNumber(group.substr(dash + 1)) & 0xFFFF;
        // Below are "the user's" and the like; the other two mean the user's own forms of dates and times.
        Section().locale = locale < 0x400 || locale == 0xF400 || locale == 0xF800 ? 0 : locale;
    }

    void ReadCondition(std::u16string_view group)
    {
        using Operator = SFormatSection::Operator;
        constexpr std::pair<std::u16string_view, Operator> operators[] = {
            {u"<=", Operator::LessEqual}, {u"<>", Operator::NotEqual}, {u">=", Operator::GreaterEqual},
            {u"<", Operator::Less},       {u">", Operator::Greater},   {u"=", Operator::Equal}};
        for (const auto& [sign, condition] : operators) {
            if (!group.starts_with(sign)) continue;
            const std::u16string_view number = group.substr(sign.size());
            Section().condition = condition;
            Section().limit = ParseNumber<double>(std::string(number.begin(), number.end())).value_or(0);
            return;
        }
    }

    const std::u16string_view code_;
    std::size_t position_ = 0;
    std::vector<SFormatSection> sections_{1};
};

bool IsDigit(const SFormatToken& token)
{
    return token.kind == TokenKind::Digit;
}

bool IsNumberText(const SFormatToken& token)
{
    return IsDigit(token) ||
           (token.kind == TokenKind::Literal && token.text.size() == 1 && token.text >= u"1" && token.text <= u"9");
}

SDigitPlaces CountDigits(const SFormatSection& section)
{
    SDigitPlaces places = section.digits;
    const std::vector<SFormatToken>& tokens = section.tokens;
    int pending_commas = 0;
    bool is_behind_point = false;
    for (std::size_t index = 0; index < tokens.size(); ++index) {
        const SFormatToken& token = tokens[index];
        if (token.kind == TokenKind::Percent) places.shift += 2;
        if (token.kind == TokenKind::Point) is_behind_point = true;
        const int count = is_behind_point ? places.decimals : places.integers;
        if (token.kind == TokenKind::Comma && count) ++pending_commas;
        if (token.kind == TokenKind::Literal && token.text == u"/" && index && index + 1 < tokens.size() &&
            IsDigit(tokens[index - 1]) && IsNumberText(tokens[index + 1]))
            places.slash = index;
        if (!IsDigit(token)) continue;
        ++(is_behind_point ? places.decimals : places.integers);
        if (is_behind_point) continue;
        // Commas among the digits set thousands apart, those behind them divide by a thousand.
        if (pending_commas && token.letter == u'#') places.is_grouped = true;
        pending_commas = 0;
    }
    places.shift -= 3 * pending_commas;
    return places;
}

} // namespace

bool SFormatSection::HoldsFor(double value) const
{
    constexpr double tolerance = 0.001;
    switch (condition) {
    case Operator::Greater: return value > limit;
    case Operator::Less: return value < limit;
    case Operator::GreaterEqual: return value >= limit;
    case Operator::LessEqual: return value <= limit;
    case Operator::Equal: return std::abs(value - limit) < tolerance;
    case Operator::NotEqual: return !(std::abs(value - limit) < tolerance);
    case Operator::None: break;
    }
    return true;
}

/// Years of eras and days of the week, as East Asian workbooks write them, are too rare to make dates of "0 kg".
static bool IsEastAsianDate(const SFormatSection& section)
{
    bool has_part = false;
    for (const SFormatToken& token : section.tokens) {
        if (token.kind == TokenKind::Digit || token.kind == TokenKind::Value) return false;
        if (token.kind != TokenKind::Letters) continue;
        has_part |= token.letter == u'e' || token.letter == u'g' || (token.letter == u'a' && token.count > 2);
    }
    return has_part;
}

CNumberFormat::CNumberFormat(std::u16string_view code) : sections_(CReader(code).Read()), code_length_(code.size())
{
    for (SFormatSection& section : sections_) {
        section.digits = CountDigits(section);
        section.is_date |= IsEastAsianDate(section);
        has_conditions_ |= section.condition != SFormatSection::Operator::None;
    }
    const std::vector<SFormatToken>& tokens = sections_.front().tokens;
    is_general_ = sections_.size() == 1 && (tokens.empty() || (tokens.size() == 1 && sections_.front().has_value));
}

CNumberFormat::SChoice CNumberFormat::ChooseFor(double value) const
{
    using Operator = SFormatSection::Operator;
    std::size_t count = std::min<std::size_t>(sections_.size(), 3);
    // A last section for texts isn't for negative numbers.
    const auto is_text = [](const SFormatToken& token) {
        return token.kind == TokenKind::Value && token.letter == u'@';
    };
    if (count > 1 && count == sections_.size() && std::ranges::any_of(sections_.back().tokens, is_text)) --count;
    if (!has_conditions_) {
        const bool is_negative = !(value >= 0);
        const std::size_t index = is_negative && count > 1 ? 1 : (value == 0 && count > 2 ? 2 : 0);
        return {&sections_[index], index == 1};
    }
    // Whether all that get here are negative.
    bool are_negative = false;
    for (std::size_t index = 0; index < count; ++index) {
        const SFormatSection& section = sections_[index];
        // The first section says so by "[<0]" alone; behind others any limit will do.
        const bool is_upper_limit = section.condition == Operator::Less || section.condition == Operator::LessEqual;
        const bool takes_negative = is_upper_limit && (index == 0 ? section.limit == 0 : section.limit <= 0);
        if (section.HoldsFor(value)) return {&section, are_negative || takes_negative};
        are_negative |= (section.condition == Operator::GreaterEqual && section.limit <= 0) ||
                        (section.condition == Operator::Greater && section.limit < 0);
    }
    return {nullptr, false};
}

const SFormatSection* CNumberFormat::GetTextSection() const
{
    if (sections_.size() == MostSections) return &sections_.back();
    // "General" is for numbers.
    const bool takes_texts =
        sections_.size() == 1 && std::ranges::any_of(sections_.front().tokens, [](const SFormatToken& token) {
            return token.kind == TokenKind::Value && token.letter == u'@';
        });
    return takes_texts ? &sections_.front() : nullptr;
}

} // namespace QV::OOXML::Excel
