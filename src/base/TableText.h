// Texts of constant tables.
#pragma once

#include "base/Ascii.h"

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace QV {

/// A text of at most `Size` characters that lies in the table itself. Tables of `std::string_view` consist of
/// addresses, and each program that loads the library spends time on putting these in: use this for tables of some
/// hundred rows.
template<class Character, std::size_t Size>
class TableText {
    static_assert(Size < 256);

public:
    template<std::size_t Length>
    requires(Length <= Size + 1) constexpr TableText(const Character (&text)[Length]) : length_(Length - 1)
    {
        for (std::size_t index = 0; index < length_; ++index) characters_[index] = text[index];
    }
    /// A to Z in small letters.
    constexpr TableText ToLower() const
    {
        TableText lower = *this;
        for (Character& character : lower.characters_) character = Ascii::ToLower(character);
        return lower;
    }
    constexpr operator std::basic_string_view<Character>() const { return {characters_, length_}; }

private:
    std::uint8_t length_;
    Character characters_[Size] = {};
};

} // namespace QV
