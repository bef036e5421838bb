// Texts in pictures: "text{999-99-9999}". "A" is a letter, "9" a digit, "0" either, "O" a digit or capital, "X"
// anything.
#pragma once

#include "pdf/forms/pictures/Picture.h"

#include <memory>

namespace QV::PDF {

/// An empty text is null. Without a picture the text stays as it is. Answers nothing when the text doesn't fit.
std::optional<std::u16string> FormatTextPicture(std::u16string_view text, std::u16string_view picture,
                                                OS::ILocale& locale);
/// What stands in the places of the letters.
std::optional<std::u16string> ReadTextPicture(std::u16string_view text, std::u16string_view picture,
                                              OS::ILocale& locale);

/// Whether it stands for a character of the text.
bool IsTextSign(char16_t sign);
bool AcceptsText(char16_t sign, char32_t character);

/// Helps while somebody types into a field with a picture. Positions are those between UTF-16 units; the text is what
/// has been typed so far.
class IMaskedInput {
public:
    virtual ~IMaskedInput() = default;
    virtual void SetPicture(std::u16string_view picture, OS::ILocale& locale) = 0;
    /// Where a place in the text is shown, and back.
    virtual std::size_t TextToDisplay(std::u16string_view text, std::size_t position) const = 0;
    virtual std::size_t DisplayToText(std::u16string_view text, std::size_t position) const = 0;
    /// How much of what was typed or pasted may go into the text there.
    virtual std::size_t AcceptInsert(std::u16string_view text, std::u16string_view insert,
                                     std::size_t position) const = 0;
    /// With "_" where something is still to come.
    virtual std::u16string GetDisplayText(std::u16string_view text) const = 0;
    virtual bool IsComplete(std::u16string_view text) const = 0;
    /// Whether each letter has a place of its own, so that typing doesn't push others out of theirs.
    virtual bool HasPlaces() const = 0;
    /// What is typed for a value as forms store it, and back. Nothing for what can't be stored, such as half a number.
    virtual std::u16string FromStored(std::u16string_view stored) const = 0;
    virtual std::optional<std::u16string> ToStored(std::u16string_view text) const = 0;
};

/// For numbers only their length is limited. They are typed as the locale writes them, with or without groups.
std::unique_ptr<IMaskedInput> CreateMaskedInput(bool is_number);

} // namespace QV::PDF
