// What fields with pictures take while somebody types into them.
#include "pdf/forms/pictures/NumberPictures.h"
#include "pdf/forms/pictures/TextPictures.h"

#include <algorithm>

namespace QV::PDF {

namespace {

class CMaskedNumber final : public IMaskedInput {
public:
    void SetPicture(std::u16string_view picture, OS::ILocale& locale) override;
    std::size_t TextToDisplay(std::u16string_view, std::size_t position) const override { return position; }
    std::size_t DisplayToText(std::u16string_view, std::size_t position) const override { return position; }
    std::size_t AcceptInsert(std::u16string_view text, std::u16string_view insert, std::size_t position) const override;
    std::u16string GetDisplayText(std::u16string_view text) const override { return std::u16string(text); }
    bool IsComplete(std::u16string_view) const override { return true; }
    bool HasPlaces() const override { return false; }
    std::u16string FromStored(std::u16string_view stored) const override;
    std::optional<std::u16string> ToStored(std::u16string_view text) const override;

private:
    void SetRoom(const SNumberRoom& room);
    bool IsMinus(char16_t character) const { return character == u'-' || character == minus_; }
    bool IsGroup(char16_t character) const
    {
        // No keyboard has the narrow blanks that some languages write there.
        const bool is_blank = character == u' ' && (group_ == u'\u00A0' || group_ == u'\u202F');
        return character != point_ && (character == group_ || is_blank);
    }

    std::size_t integer_digits_ = 15;
    std::size_t fraction_digits_ = 53;
    char16_t point_ = u'.', group_ = u',', minus_ = u'-';
};

std::size_t CountDigits(std::u16string_view text)
{
    return std::size_t(std::ranges::count_if(text, [](char16_t character) { return Ascii::IsDigit(character); }));
}

void CMaskedNumber::SetPicture(std::u16string_view picture, OS::ILocale& locale)
{
    *this = CMaskedNumber();
    const auto read = [&](std::uint32_t kind, char16_t& symbol) {
        const std::optional<std::u16string> text = locale.GetNumberSymbol(kind);
        if (text && text->size() == 1) symbol = text->front();
    };
    read(0, point_);
    read(1, group_);
    read(3, minus_);
    // Nobody could fill in a field whose picture is none for numbers.
    if (const auto room = picture.empty() ? std::nullopt : GetNumberRoom(picture, locale)) SetRoom(*room);
}

void CMaskedNumber::SetRoom(const SNumberRoom& room)
{
    integer_digits_ = room.integer_digits;
    fraction_digits_ = room.fraction_digits;
    if (!room.is_percent) return;
    // 25 % is typed as 0.25.
    if (fraction_digits_ == 0) {
        fraction_digits_ = std::min<std::size_t>(integer_digits_, 2);
        integer_digits_ -= fraction_digits_;
    } else if (integer_digits_ == 0) {
        integer_digits_ = 1;
        --fraction_digits_;
    }
}

std::size_t CMaskedNumber::AcceptInsert(std::u16string_view text, std::u16string_view insert,
                                        std::size_t position) const
{
    bool has_minus = !text.empty() && IsMinus(text.front());
    if (position < std::size_t(has_minus)) return 0;
    const std::size_t point = std::min(text.find(point_), text.size());
    bool has_point = point < text.size();
    bool is_in_fraction = has_point && position > point;
    std::size_t integers = CountDigits(text.substr(0, point));
    std::size_t fractions = CountDigits(text.substr(point));

    for (std::size_t index = 0; index < insert.size(); ++index) {
        const char16_t character = insert[index];
        if (Ascii::IsDigit(character)) {
            std::size_t& count = is_in_fraction ? fractions : integers;
            if (count >= (is_in_fraction ? fraction_digits_ : integer_digits_)) return index;
            ++count;
        } else if (character == point_) {
            // The digits behind it go to the fraction.
            const std::size_t moved = CountDigits(text.substr(std::min(position, text.size())));
            if (has_point || moved > fraction_digits_) return index;
            integers -= moved;
            fractions = moved;
            has_point = is_in_fraction = true;
        } else if (IsMinus(character) && !has_minus && position == 0 && index == 0) {
            has_minus = true;
        } else if (!IsGroup(character) || is_in_fraction || integers == 0) {
            return index;
        }
    }
    return insert.size();
}

std::u16string CMaskedNumber::FromStored(std::u16string_view stored) const
{
    std::u16string text(stored);
    const std::size_t point = text.find(u'.');
    if (point == text.npos) return text;
    text[point] = point_;
    // Many forms store "12.50000000".
    text.erase(text.find_last_not_of(u'0') + 1);
    if (text.size() == point + 1) text.pop_back();
    return text;
}

std::optional<std::u16string> CMaskedNumber::ToStored(std::u16string_view text) const
{
    std::u16string stored;
    std::optional<std::size_t> last_group;
    for (const char16_t character : text) {
        if (IsGroup(character))
            last_group = stored.size();
        else
            stored += character == point_ ? u'.' : IsMinus(character) ? u'-' : character;
    }
    // Who types "12.5" where the point is a comma doesn't mean 125.
    const bool has_wrong_group = last_group && std::min(stored.find(u'.'), stored.size()) != *last_group + 3;
    if (has_wrong_group || (!text.empty() && CountDigits(text) == 0)) return std::nullopt;
    return stored;
}

class CMaskedText final : public IMaskedInput {
public:
    void SetPicture(std::u16string_view picture, OS::ILocale& locale) override;
    std::size_t TextToDisplay(std::u16string_view text, std::size_t position) const override;
    std::size_t DisplayToText(std::u16string_view text, std::size_t position) const override;
    std::size_t AcceptInsert(std::u16string_view text, std::u16string_view insert, std::size_t position) const override;
    std::u16string GetDisplayText(std::u16string_view text) const override;
    bool IsComplete(std::u16string_view text) const override;
    bool HasPlaces() const override { return true; }
    std::u16string FromStored(std::u16string_view stored) const override { return std::u16string(stored); }
    std::optional<std::u16string> ToStored(std::u16string_view text) const override { return std::u16string(text); }

private:
    struct SCell {
        /// 0 for what is always the same.
        char16_t sign;
        char16_t shown;
    };
    /// How many characters from the front fit the cells from there on.
    std::size_t CountFitting(std::u16string_view text, std::size_t cell) const;

    std::vector<SCell> cells_;
};

void CMaskedText::SetPicture(std::u16string_view picture, OS::ILocale& locale)
{
    const CLocaleGuard guard(locale);
    const std::vector<SPictureAlternative> alternatives = ReadPicture(picture, locale);
    const auto found = std::ranges::find(alternatives, PictureUse::All, &SPictureAlternative::use);
    cells_.clear();
    if (found == alternatives.end()) return;
    for (const SPicturePiece& piece : found->pieces) {
        if (piece.kind == SPicturePiece::Kind::Locale) continue;
        for (const char16_t character : piece.text) {
            if (piece.kind != SPicturePiece::Kind::Symbols)
                cells_.push_back({0, character});
            else if (IsFiller(character))
                cells_.push_back({0, u' '});
            else if (IsTextSign(character))
                cells_.push_back({character, u'_'});
        }
    }
}

std::size_t CMaskedText::TextToDisplay(std::u16string_view, std::size_t position) const
{
    if (cells_.empty()) return position;
    std::size_t cell = 0;
    for (; cell < cells_.size(); ++cell)
        if (cells_[cell].sign && position-- == 0) break;
    return cell;
}

std::size_t CMaskedText::DisplayToText(std::u16string_view text, std::size_t position) const
{
    if (cells_.empty()) return std::min(position, text.size());
    const auto end = cells_.begin() + std::ptrdiff_t(std::min(position, cells_.size()));
    const auto signs = std::count_if(cells_.begin(), end, [](const SCell& cell) { return cell.sign != 0; });
    return std::min(std::size_t(signs), text.size());
}

std::size_t CMaskedText::CountFitting(std::u16string_view text, std::size_t cell) const
{
    std::size_t count = 0;
    for (; cell < cells_.size() && count < text.size(); ++cell) {
        if (!cells_[cell].sign) continue;
        if (!AcceptsText(cells_[cell].sign, text[count])) break;
        ++count;
    }
    return count;
}

std::size_t CMaskedText::AcceptInsert(std::u16string_view text, std::u16string_view insert, std::size_t position) const
{
    return cells_.empty() ? insert.size() : CountFitting(insert, TextToDisplay(text, position));
}

std::u16string CMaskedText::GetDisplayText(std::u16string_view text) const
{
    if (cells_.empty()) return std::u16string(text);
    std::u16string shown;
    std::size_t next = 0;
    for (const SCell& cell : cells_) shown += cell.sign && next < text.size() ? text[next++] : cell.shown;
    return shown;
}

bool CMaskedText::IsComplete(std::u16string_view text) const
{
    const auto signs = std::ranges::count_if(cells_, [](const SCell& cell) { return cell.sign != 0; });
    return CountFitting(text, 0) == std::size_t(signs);
}

} // namespace

std::unique_ptr<IMaskedInput> CreateMaskedInput(bool is_number)
{
    if (is_number) return std::make_unique<CMaskedNumber>();
    return std::make_unique<CMaskedText>();
}

} // namespace QV::PDF
