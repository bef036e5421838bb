#include "pdf/forms/pictures/Picture.h"

#include "base/Guards.h"
#include "pdf/forms/Limits.h"

#include <algorithm>
#include <span>

namespace QV::PDF {

namespace {

using Pieces = std::vector<SPicturePiece>;
using Kind = SPicturePiece::Kind;

/// Reads one alternative after the other. Each function moves on behind what it has read, and answers false where the
/// alternative can't go on.
class CPictureReader {
public:
    CPictureReader(std::u16string_view picture, OS::ILocale& locale)
        : text_(picture),
          locale_(locale),
          first_locale_(locale.GetName())
    {}

    std::vector<SPictureAlternative> Read();

private:
    bool ReadAlternative();
    bool ReadItem();
    bool ReadCategory(std::u16string_view keyword, PictureCategory category);
    bool ReadFixed(PictureUse use);
    bool ReadLocale();
    bool ReadPattern(PictureCategory category);
    /// Up to the closing brace, or to the end without one.
    bool ReadBody(PictureCategory category, bool in_braces = true);
    bool ReadQuoted(PictureCategory category);

    bool IsAt(char16_t character) const { return !text_.empty() && text_.front() == character; }
    bool Skip(char16_t character)
    {
        if (!IsAt(character)) return false;
        text_.remove_prefix(1);
        return true;
    }
    void Add(Kind kind, PictureCategory category, std::u16string_view text);
    void AddCharacter(PictureCategory category);

    std::u16string_view text_;
    OS::ILocale& locale_;
    std::u16string first_locale_;
    /// A quotation mark or parenthesis has no end: what follows can't be told apart.
    bool is_broken_ = false;
    /// Letters of patterns that may take the place of their names.
    CStepBudget pattern_budget_{Limits::PicturePatterns};

    PictureUse use_ = PictureUse::All;
    Pieces pieces_;
    /// The same for negative numbers, when the pattern of the language has a form of its own for them.
    std::optional<Pieces> negative_pieces_;
};

std::vector<SPictureAlternative> CPictureReader::Read()
{
    std::vector<SPictureAlternative> alternatives;
    for (bool is_last = text_.empty(); !is_last && !is_broken_;) {
        use_ = PictureUse::All;
        pieces_.clear();
        negative_pieces_.reset();
        locale_.SelectLocale(first_locale_);
        Add(Kind::Locale, PictureCategory::None, first_locale_);
        if (ReadAlternative()) {
            if (negative_pieces_) use_ = PictureUse::Positive;
            alternatives.push_back({use_, std::move(pieces_)});
            if (negative_pieces_) alternatives.push_back({PictureUse::Negative, std::move(*negative_pieces_)});
        }
        is_last = !Skip(u'|');
    }
    locale_.SelectLocale(first_locale_);
    return alternatives;
}

/// Stops at the "|" behind it, whether it can be read or not.
bool CPictureReader::ReadAlternative()
{
    bool is_good = true;
    while (is_good && !is_broken_ && !text_.empty() && !IsAt(u'|')) is_good = ReadItem();
    while (!is_broken_ && !text_.empty() && !IsAt(u'|')) {
        if (IsAt(u'\''))
            ReadQuoted(PictureCategory::None);
        else
            text_.remove_prefix(1);
    }
    return is_good && !is_broken_;
}

bool CPictureReader::ReadItem()
{
    constexpr struct {
        std::u16string_view keyword;
        PictureCategory category;
    } categories[] = {{u"num", PictureCategory::Number},
                      {u"text", PictureCategory::Text},
                      {u"date", PictureCategory::Date},
                      {u"time", PictureCategory::Time}};
    if (IsAt(u'\'')) return ReadQuoted(PictureCategory::None);
    for (const auto& row : categories)
        if (text_.starts_with(row.keyword)) return ReadCategory(row.keyword, row.category);
    if (text_.starts_with(u"null")) return ReadFixed(PictureUse::Null);
    if (text_.starts_with(u"zero")) return ReadFixed(PictureUse::Zero);
    AddCharacter(PictureCategory::None);
    return true;
}

bool CPictureReader::ReadCategory(std::u16string_view keyword, PictureCategory category)
{
    text_.remove_prefix(keyword.size());
    if (Skip(u'(') && !ReadLocale()) return false;
    if (Skip(u'.') && !ReadPattern(category)) return false;
    return Skip(u'{') && ReadBody(category);
}

bool CPictureReader::ReadFixed(PictureUse use)
{
    text_.remove_prefix(4);
    use_ = use;
    const std::size_t first = pieces_.size();
    if (!Skip(u'{') || !ReadBody(PictureCategory::None)) return false;
    return std::none_of(pieces_.begin() + std::ptrdiff_t(first), pieces_.end(),
                        [](const SPicturePiece& piece) { return piece.kind == Kind::Symbols; });
}

// What the form doesn't have is shown in the language that is selected.
bool CPictureReader::ReadLocale()
{
    const std::size_t end = text_.find(u')');
    is_broken_ = end == text_.npos;
    if (is_broken_) return false;
    Add(Kind::Locale, PictureCategory::None, text_.substr(0, end));
    locale_.SelectLocale(text_.substr(0, end));
    text_.remove_prefix(end + 1);
    return true;
}

bool CPictureReader::ReadPattern(PictureCategory category)
{
    constexpr std::u16string_view number_names[] = {u"integer", u"decimal", u"currency", u"percent"};
    constexpr std::u16string_view date_names[] = {u"full", u"long", u"medium", u"short", u"default"};
    std::span<const std::u16string_view> names;
    if (category == PictureCategory::Number) names = number_names;
    if (category == PictureCategory::Date || category == PictureCategory::Time) names = date_names;
    const auto name = std::ranges::find_if(names, [&](auto one) { return text_.starts_with(one); });
    if (name == names.end()) return false;
    text_.remove_prefix(name->size());

    const std::uint32_t style = std::uint32_t(name - names.begin());
    const std::u16string pattern = category == PictureCategory::Number ? locale_.GetNumberPattern(style)
                                   : category == PictureCategory::Date ? locale_.GetDatePattern(style)
                                                                       : locale_.GetTimePattern(style);
    is_broken_ = !pattern_budget_.TryTake(pattern.size() + 1);
    if (is_broken_) return false;

    const std::u16string_view rest = text_;
    const bool has_negative = !negative_pieces_ && pattern.find(u'|') != pattern.npos;
    Pieces negative = has_negative ? pieces_ : Pieces();
    text_ = pattern;
    bool is_good = ReadBody(category, false);
    if (is_good && has_negative && Skip(u'|')) {
        std::swap(pieces_, negative);
        is_good = ReadBody(category, false);
        std::swap(pieces_, negative);
        negative_pieces_ = std::move(negative);
    }
    text_ = rest;
    return is_good;
}

bool CPictureReader::ReadBody(PictureCategory category, bool in_braces)
{
    while (!text_.empty() && !IsAt(u'|')) {
        if (in_braces && Skip(u'}')) return true;
        if (!IsAt(u'\''))
            AddCharacter(category);
        else if (!ReadQuoted(category))
            return false;
    }
    return !in_braces;
}

/// Two quotation marks within stand for one.
bool CPictureReader::ReadQuoted(PictureCategory category)
{
    std::u16string text;
    for (std::size_t index = 1; index < text_.size(); ++index) {
        if (text_[index] != u'\'') {
            text += text_[index];
        } else if (index + 1 < text_.size() && text_[index + 1] == u'\'') {
            text += text_[index++];
        } else {
            Add(Kind::Literal, category, text);
            text_.remove_prefix(index + 1);
            return true;
        }
    }
    is_broken_ = true;
    return false;
}

void CPictureReader::AddCharacter(PictureCategory category)
{
    Add(IsSeparator(text_.front()) ? Kind::Separator : Kind::Symbols, category, text_.substr(0, 1));
    text_.remove_prefix(1);
}

void CPictureReader::Add(Kind kind, PictureCategory category, std::u16string_view text)
{
    const auto add = [&](Pieces& pieces) {
        const bool goes_on = kind == Kind::Symbols && !pieces.empty() && pieces.back().kind == kind &&
                             pieces.back().category == category;
        if (goes_on)
            pieces.back().text += text;
        else
            pieces.push_back({kind, category, std::u16string(text)});
    };
    add(pieces_);
    if (negative_pieces_) add(*negative_pieces_);
}

bool IsBlank(char16_t character)
{
    return character == u' ' || character == u'\t' || character == u'\u00A0' || character == u'\u202F' ||
           character == u'\u2009' || character == u'\n' || character == u'\r';
}

} // namespace

std::vector<SPictureAlternative> ReadPicture(std::u16string_view picture, OS::ILocale& locale)
{
    return CPictureReader(picture, locale).Read();
}

std::optional<std::u16string> GetFixedText(const std::vector<SPictureAlternative>& alternatives, PictureUse use)
{
    const auto found = std::ranges::find(alternatives, use, &SPictureAlternative::use);
    if (found == alternatives.end()) return std::nullopt;
    std::u16string text;
    for (const SPicturePiece& piece : found->pieces)
        if (piece.kind == Kind::Literal || piece.kind == Kind::Separator) text += piece.text;
    return text;
}

std::optional<std::u16string> ReadFixedText(const std::vector<SPictureAlternative>& alternatives,
                                            std::u16string_view shown)
{
    if (GetFixedText(alternatives, PictureUse::Null) == shown) return u"";
    if (GetFixedText(alternatives, PictureUse::Zero) == shown) return u"0";
    return std::nullopt;
}

bool CPictureInput::Skip(std::u16string_view text)
{
    const auto is_same = [](char16_t one, char16_t other) { return one == other || (IsBlank(one) && IsBlank(other)); };
    if (text.empty() || text.size() > text_.size() || !std::equal(text.begin(), text.end(), text_.begin(), is_same))
        return false;
    text_.remove_prefix(text.size());
    return true;
}

bool CPictureInput::SkipSeparator()
{
    if (!IsSeparator(Peek())) return false;
    text_.remove_prefix(1);
    return true;
}

char16_t CPictureInput::Take()
{
    const char16_t character = Peek();
    if (!text_.empty()) text_.remove_prefix(1);
    return character;
}

bool CPictureInput::IsRead() const
{
    return std::ranges::all_of(text_, IsBlank);
}

bool IsSeparator(char16_t character)
{
    return character != 0 && std::u16string_view(u",-:/. ").find(character) != std::u16string_view::npos;
}

bool IsFiller(char16_t sign)
{
    return sign == u'*' || sign == u'+' || sign == u'?';
}

std::size_t CountRepeats(std::u16string_view text, std::size_t most)
{
    std::size_t count = 0;
    while (count < std::min(text.size(), most) && text[count] == text.front()) ++count;
    return count;
}

} // namespace QV::PDF
