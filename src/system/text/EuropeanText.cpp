#include "system/text/EuropeanText.h"

#include "base/Ascii.h"

#include <array>
#include <utility>

namespace QV::Text {

namespace {

/// What the rules for line ends (Unicode, annex 14) tell apart among these characters.
enum Kind : std::uint8_t {
    Letter,
    Digit,
    Blank,
    LineEnd,
    /// Holds both neighbours, as a blank that doesn't break.
    Glue,
    Quote,
    Opening,
    Closing,
    ClosingParenthesis,
    Exclamation,
    /// Full stops, commas and colons, which stand in numbers, too.
    Infix,
    Slash,
    Hyphen,
    /// Lines end behind these, as behind tabs and short dashes.
    EndsLine,
    BeginsLine,
    LongDash,
    Ellipsis,
    /// Signs before and behind numbers.
    Prefix,
    Postfix,
    /// Stands for a picture.
    Object,
    Foreign
};

constexpr std::uint32_t Set(auto... kinds)
{
    return (0u | ... | (1u << kinds));
}

constexpr std::array<Kind, 256> LatinKinds = [] {
    std::array<Kind, 256> kinds{};
    const auto set = [&](std::u16string_view characters, Kind kind) {
        for (const char16_t character : characters) kinds[character] = kind;
    };
    for (int control = 0; control < 0x20; ++control) kinds[std::size_t(control)] = Foreign;
    for (int control = 0x7F; control < 0xA0; ++control) kinds[std::size_t(control)] = Foreign;
    set(u"0123456789", Digit);
    set(u" ", Blank);
    set(u"\n\r", LineEnd);
    set(u"\u00A0", Glue);
    set(u"\"'\u00AB\u00BB", Quote);
    set(u"([{\u00A1\u00BF", Opening);
    set(u"}", Closing);
    set(u")]", ClosingParenthesis);
    set(u"!?", Exclamation);
    set(u",.:;", Infix);
    set(u"/", Slash);
    set(u"-", Hyphen);
    set(u"\t|\u00AD", EndsLine);
    set(u"\u00B4", BeginsLine);
    set(u"$+\\\u00A3\u00A4\u00A5\u00B1", Prefix);
    set(u"%\u00A2\u00B0", Postfix);
    return kinds;
}();

Kind GetKind(char16_t character)
{
    if (character < LatinKinds.size()) return LatinKinds[character];
    const auto is_between = [&](char16_t first, char16_t last) { return character >= first && character <= last; };
    if (is_between(0x100, 0x24F) || is_between(0x3A3, 0x3F5) || is_between(0x400, 0x481) || is_between(0x48A, 0x52F) ||
        is_between(0x2190, 0x21FF))
        return Letter;
    if (is_between(0x388, 0x3A1)) return character == 0x38B || character == 0x38D ? Foreign : Letter;
    switch (character) {
    case 0x2013: return EndsLine;
    case 0x2014: return LongDash;
    case 0x2018:
    case 0x2019:
    case 0x201C:
    case 0x201D: return Quote;
    case 0x201A:
    case 0x201E: return Opening;
    case 0x2026: return Ellipsis;
    case 0x20AC: return Prefix;
    // Signs before the items of lists.
    case 0x2020:
    case 0x2021:
    case 0x2022:
    case 0x25AA:
    case 0x25E6: return Letter;
    case 0xFFFC: return Object;
    default: return Foreign;
    }
}

/// What no line may begin with, even behind blanks.
constexpr std::uint32_t NeverFirst = Set(Blank, LineEnd, Closing, ClosingParenthesis, Exclamation, Infix, Slash);
/// What no line may begin with directly behind anything else.
constexpr std::uint32_t NeverApart = NeverFirst | Set(Quote, Hyphen, EndsLine, Ellipsis);

/// What stays on the line of each kind, directly behind it.
constexpr std::array<std::uint32_t, Foreign> Followers = [] {
    std::array<std::uint32_t, Foreign> followers{};
    followers.fill(NeverApart | Set(Glue));
    followers[Letter] |= Set(Letter, Digit, Opening, Prefix, Postfix);
    followers[Digit] |= Set(Letter, Digit, Opening, Prefix, Postfix);
    followers[ClosingParenthesis] |= Set(Letter, Digit);
    followers[Infix] |= Set(Letter, Digit);
    followers[Prefix] |= Set(Letter, Digit);
    followers[Postfix] |= Set(Letter, Digit);
    followers[Hyphen] |= Set(Digit);
    followers[Hyphen] &= ~Set(Glue);
    followers[EndsLine] &= ~Set(Glue);
    followers[LongDash] |= Set(LongDash);
    followers[Glue] = followers[Quote] = followers[Opening] = ~0u;
    followers[BeginsLine] = ~Set(Object);
    followers[Object] = NeverFirst | Set(Quote, Glue);
    return followers;
}();

bool IsWithin(Kind kind, std::uint32_t set)
{
    return set >> kind & 1;
}

/// Goes from unit to unit and tells whether a line may end before it.
class CLineEnds {
public:
    explicit CLineEnds(std::u16string_view text) : text_(text) {}

    bool MayBreakBefore(std::size_t index, Kind kind)
    {
        const bool may_break = index != 0 && Decide(index, kind);
        // "Number" goes on through what may stand in it, and ends with one bracket.
        if (kind == Digit)
            number_ = InNumber;
        else if (number_ == InNumber && IsWithin(kind, Set(Closing, ClosingParenthesis)))
            number_ = BehindNumber;
        else if (number_ != InNumber || !IsWithin(kind, Set(Infix, Slash)))
            number_ = NoNumber;
        if (kind == Blank) {
            has_blanks_ = true;
        } else {
            is_lone_hyphen_ = kind == Hyphen && (index == 0 || may_break || (last_ == LineEnd && !has_blanks_));
            has_blanks_ = false;
            last_ = kind;
        }
        return may_break;
    }

private:
    Kind GetKindAt(std::size_t index) const { return index < text_.size() ? GetKind(text_[index]) : Foreign; }

    bool Decide(std::size_t index, Kind kind) const
    {
        if (has_blanks_) {
            if (last_ == Opening || (last_ == Quote && kind == Opening)) return false;
            if (last_ == LongDash && kind == LongDash) return false;
            // ".5" is a number.
            return !IsWithin(kind, NeverFirst) || (kind == Infix && GetKindAt(index + 1) == Digit);
        }
        if (IsWithin(kind, Followers[last_])) return false;
        if (number_ == InNumber && kind == Digit) return false;
        if (number_ != NoNumber && IsWithin(kind, Set(Prefix, Postfix))) return false;
        if (IsWithin(last_, Set(Prefix, Postfix)) && kind == Opening) return !BeginsNumber(index + 1);
        return !(is_lone_hyphen_ && kind == Letter);
    }

    bool BeginsNumber(std::size_t index) const
    {
        return GetKindAt(index) == Digit || (GetKindAt(index) == Infix && GetKindAt(index + 1) == Digit);
    }

    enum Number { NoNumber, InNumber, BehindNumber };

    std::u16string_view text_;
    Kind last_ = LineEnd;
    bool has_blanks_ = false;
    /// A hyphen that begins a line holds the word behind it.
    bool is_lone_hyphen_ = false;
    Number number_ = NoNumber;
};

/// Mail addresses are words, too.
bool IsPartOfWord(char16_t character, Kind kind)
{
    if (kind == Digit || character == '@' || character == '_') return true;
    if (kind != Letter) return false;
    if (character < 0x80) return Ascii::IsLetter(character);
    if (character < 0xC0) return character == 0xAA || character == 0xB5 || character == 0xBA;
    return character != 0xD7 && character != 0xF7 && character < 0x2000;
}

/// Goes from unit to unit and tells where words begin.
class CWordStarts {
public:
    /// `next` is the character behind this one. An underscore alone is no word.
    bool Begins(char16_t character, Kind kind, char16_t next)
    {
        constexpr char16_t soft_hyphen = 0xAD;
        if (character == soft_hyphen) return false;
        const bool is_in_word = IsPartOfWord(character, kind);
        const bool begins = is_in_word && !IsPartOfWord(last_, GetKind(last_)) && !IsHeldTogether(character, kind) &&
                            (character != '_' || IsPartOfWord(next, GetKind(next)));
        before_last_ = std::exchange(last_, character);
        return begins;
    }

private:
    /// Signs stand within words and numbers, as in "don't" and "3.14".
    bool IsHeldTogether(char16_t character, Kind kind) const
    {
        if (character == '_' || before_last_ == '_') return false;
        const Kind before = GetKind(before_last_);
        if (!IsPartOfWord(before_last_, before) || (before == Digit) != (kind == Digit)) return false;
        const std::u16string_view signs = kind == Digit ? u"'.\u2018\u2019,;" : u"'.\u2018\u2019\u00B7";
        return signs.find(last_) != signs.npos;
    }

    char16_t last_ = 0, before_last_ = 0;
};

} // namespace

bool FindEuropeanBoundaries(std::u16string_view text, std::span<Boundary> boundaries)
{
    CLineEnds lines(text);
    CWordStarts words;
    for (std::size_t index = 0; index < text.size(); ++index) {
        const Kind kind = GetKind(text[index]);
        const char16_t next = index + 1 < text.size() ? text[index + 1] : u'\0';
        // What a soft hyphen does to an underscore isn't worth a rule.
        if (kind == Foreign || (text[index] == '_' && next == 0xAD)) return false;
        Boundary& boundary = boundaries[index];
        const char16_t before = index == 0 ? u'\0' : text[index - 1];
        const bool is_pair = before == '\r' && text[index] == '\n';
        boundary.begins_character = !is_pair;
        boundary.begins_word = words.Begins(text[index], kind, next);
        boundary.must_break_line = !is_pair && (before == '\n' || before == '\r');
        boundary.may_break_line = lines.MayBreakBefore(index, kind) || boundary.must_break_line;
    }
    return true;
}

} // namespace QV::Text
