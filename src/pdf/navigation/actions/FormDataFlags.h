// What goes along when the data of a form are sent or exported.
#pragma once

#include <cstdint>

namespace QV::PDF {

namespace FormDataFlag {
/// The list names the fields that stay out.
constexpr std::uint32_t Exclude = 0x1;
constexpr std::uint32_t IncludeNoValueFields = 0x2;
/// HTML forms only: the values stand behind the address.
constexpr std::uint32_t GetMethod = 0x4;
constexpr std::uint32_t SubmitCoordinates = 0x8;
constexpr std::uint32_t IncludeAppendSaves = 0x10;
constexpr std::uint32_t IncludeAnnotations = 0x20;
/// Only the annotations of the user who sends it.
constexpr std::uint32_t ExclNonUserAnnots = 0x40;
/// Without the name of the document.
constexpr std::uint32_t ExclFKey = 0x80;
/// Means nothing so far, but is kept.
constexpr std::uint32_t Reserved = 0x100;

// Beside what actions can say.

/// Stamps with a picture of their own keep it.
constexpr std::uint32_t IncludeStampAppearance = 0x10000;
/// Of comments that were spoken; XFDF only.
constexpr std::uint32_t IncludeSoundData = 0x20000;
} // namespace FormDataFlag

} // namespace QV::PDF
