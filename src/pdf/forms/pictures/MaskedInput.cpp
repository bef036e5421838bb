// What fields with pictures take while somebody types into them.
#include "pdf/forms/pictures/NumberPictures.h"
#include "pdf/forms/pictures/TextPictures.h"

#include <algorithm>
#include <limits>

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

private:
    std::size_t integer_digits_ = 15;
    std::size_t fraction_digits_ = 53;
};

void CMaskedNumber::SetPicture(std::u16string_view picture, OS::ILocale& locale)
{
    if (picture.empty()) {
        *this = CMaskedNumber();
        return;
    }
    const std::optional<SNumberRoom> room = GetNumberRoom(picture, locale);
    integer_digits_ = room ? room->integer_digits : 0;
    fraction_digits_ = room ? room->fraction_digits : std::numeric_limits<std::size_t>::max();
    if (!room || !room->is_percent) return;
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
    bool has_minus = text.starts_with(u'-');
    if (position < std::size_t(has_minus)) return 0;
    const std::size_t point = std::min(text.find(u'.'), text.size());
    bool has_point = point < text.size();
    bool is_in_fraction = has_point && position > point;
    std::size_t integers = point - has_minus;
    std::size_t fractions = has_point ? text.size() - point - 1 : 0;

    for (std::size_t index = 0; index < insert.size(); ++index) {
        const char16_t character = insert[index];
        if (Ascii::IsDigit(character)) {
            std::size_t& count = is_in_fraction ? fractions : integers;
            if (count >= (is_in_fraction ? fraction_digits_ : integer_digits_)) return index;
            ++count;
        } else if (character == u'.') {
            // The digits behind it go to the fraction.
            const std::size_t moved = text.size() - std::min(position, text.size());
            if (has_point || moved > fraction_digits_) return index;
            integers -= moved;
            fractions = moved;
            has_point = is_in_fraction = true;
        } else if (character == u'-' && !has_minus && position == 0 && index == 0) {
            has_minus = true;
        } else {
            return index;
        }
    }
    return insert.size();
}

class CMaskedText final : public IMaskedInput {
public:
    void SetPicture(std::u16string_view picture, OS::ILocale& locale) override;
    std::size_t TextToDisplay(std::u16string_view text, std::size_t position) const override;
    std::size_t DisplayToText(std::u16string_view text, std::size_t position) const override;
    std::size_t AcceptInsert(std::u16string_view text, std::u16string_view insert, std::size_t position) const override;
    std::u16string GetDisplayText(std::u16string_view text) const override;
    bool IsComplete(std::u16string_view text) const override;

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
