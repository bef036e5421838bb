// What comes along with the pages of converted documents.
#pragma once

#include <cstdint>

namespace QV::PDF {

namespace ConvertFlag {
/// Links and bookmarks lead to places with names, as far as these have some.
constexpr std::uint32_t NamedPlaces = 0x01;
constexpr std::uint32_t Outline = 0x02;
/// Without them bookmarks lead nowhere, but for those of XPS documents.
constexpr std::uint32_t Links = 0x10;
/// Fonts that this machine lacks, and those that it has, are embedded.
constexpr std::uint32_t EmbedUnknownFonts = 0x100;
constexpr std::uint32_t EmbedKnownFonts = 0x200;
} // namespace ConvertFlag

} // namespace QV::PDF
