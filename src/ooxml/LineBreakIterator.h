// Where a line of a paragraph may end.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

namespace QV::OOXML {

/// Positions count from `begin`, which is that of the first unit. Code 0x4003 for those outside of the text.
///
/// A break lies in front of the first character of the next line: behind white space and hyphens, and between Chinese
/// characters, but never within a number, a date, or a character of several units. The ends of the text count, too.
class CLineBreakIterator {
public:
    explicit CLineBreakIterator(std::u16string_view text, std::uint32_t begin = 0);

    /// The next break behind a position; nothing at the end.
    std::optional<std::uint32_t> Following(std::uint32_t position);
    /// The last one before it; nothing at the beginning.
    std::optional<std::uint32_t> Preceding(std::uint32_t position);
    /// The one before where the last call has led.
    std::optional<std::uint32_t> Previous();
    /// Goes to the end.
    std::uint32_t Last();
    bool IsBoundary(std::uint32_t position) const;

private:
    std::uint32_t GetIndex(std::uint32_t position) const;

    std::uint32_t begin_;
    std::uint32_t current_ = 0;
    /// One for each unit, and one for the end.
    std::vector<bool> is_break_;
};

} // namespace QV::OOXML
