// A question to the user, in a small window of its own.
#pragma once

#include <cstdint>
#include <string_view>

namespace QV::OS {

/// What the buttons answer.
namespace MessageAnswer {
constexpr std::uint32_t OK = 0;
constexpr std::uint32_t Cancel = 1;
constexpr std::uint32_t Yes = 2;
constexpr std::uint32_t No = 4;
constexpr std::uint32_t Retry = 8;
constexpr std::uint32_t Ignore = 16;
constexpr std::uint32_t Abort = 32;
} // namespace MessageAnswer

/// Which buttons there are, and a sign beside the text: add one of each.
namespace MessageStyle {
constexpr std::uint32_t OKCancel = 1;
constexpr std::uint32_t YesNo = 6;
constexpr std::uint32_t YesNoCancel = 7;
constexpr std::uint32_t RetryCancel = 9;
constexpr std::uint32_t AbortRetryIgnore = 25;
constexpr std::uint32_t Stop = 0x100;
constexpr std::uint32_t Information = 0x200;
constexpr std::uint32_t Question = 0x300;
constexpr std::uint32_t Warning = 0x400;
} // namespace MessageStyle

/// Waits for the answer. A host without a screen never waits: the text goes to the log, and the answer is `Ignore`.
std::uint32_t ShowMessage(std::u16string_view text, std::u16string_view caption, std::uint32_t style);

} // namespace QV::OS
