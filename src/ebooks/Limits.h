// How far e-books may drive their readers. See `base/Guards.h` for the guards.
#pragma once

#include <cstdint>

namespace QV::OCF::Limits {

/// See `ZIP::Archive::Entry::TakeText`. Style sheets stay in memory; chapters go once they are laid out. Some programs
/// give each chapter a sheet of its own, with the same six hundred rules.
constexpr std::uint32_t ChapterWeight = 1, StyleSheetWeight = 5;

} // namespace QV::OCF::Limits

namespace QV::PALM::Limits {

/// Of a table of contents; what lies deeper joins the level above.
constexpr std::uint32_t OutlineDepth = 100;

/// What a book may unpack to, at least, and for each of its own bytes.
constexpr std::uint64_t UnpackedBase = std::uint64_t(16) << 20;
constexpr std::uint64_t UnpackedShare = 100;

/// Phrases of a dictionary that are made of others. Real ones are a few words.
constexpr std::uint32_t PhraseDepth = 20;
constexpr std::uint64_t PhraseMemory = std::uint64_t(64) << 20;

} // namespace QV::PALM::Limits
