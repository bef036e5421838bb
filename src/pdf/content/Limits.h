// How far the content of a page may drive those who read it.
#pragma once

#include <cstddef>
#include <cstdint>

namespace QV::PDF::Content::Limits {

/// Forms, glyphs and patterns inside each other.
constexpr std::uint32_t ContentDepth = 30;
/// Operators and letters of one page with everything that it shows. Real pages have some millions at most.
constexpr std::uint64_t OperatorsOfPage = 20'000'000;
/// What a form counts among them: showing one costs more than its operators.
constexpr std::uint64_t OperatorsOfForm = 100;
/// Bytes that the operators of one page or form may take: some ten millions of them.
constexpr std::uint64_t ContentMemory = 384 << 20;
/// Values in the pages that a document shows once more in another place.
constexpr std::uint64_t RepeatedValues = 1'000'000;
/// Words that are compared to find what a document repeats of a page.
constexpr std::uint64_t ComparedWords = 100'000'000;
/// Lines of recognised text that its marked words are compared with. A newspaper takes some ten millions.
constexpr std::uint64_t ComparedLines = 500'000'000;
/// Places at which the forms of one page are changed each for itself.
constexpr std::uint64_t PlacedForms = 30'000;
/// Of forms that redaction copies, since they lose something in one place alone.
constexpr std::uint64_t OperatorsOfOwnForms = 1'000'000;
/// Values in a dictionary that is written into content.
constexpr std::uint64_t OperandsOfOperator = 100'000;
/// Bytes that come out of the inline images of one page while their ends are looked for.
constexpr std::uint64_t InlineOutput = 256 << 20;
/// Bytes of content that are read once more for the same reason.
constexpr std::uint64_t DoubtfulBytes = 16 << 20;
/// Letters of one page that are kept as they come; of those behind them each place has one, and there are so many.
constexpr std::uint64_t UncheckedGlyphs = 500'000, FurtherGlyphs = 1'000'000;
/// `q` without its `Q`.
constexpr std::uint32_t SavedStates = 10'000;
/// Bytes of content that are kept read for each document.
constexpr std::uint64_t SharedContent = 4 << 20;
/// Bytes of glyph outlines that are kept for each document.
constexpr std::size_t KeptOutlines = 16 << 20;
/// Pixels of one image; scans of the largest plans have more than a thousand million.
constexpr std::uint32_t ImagePixels = 1u << 31;

} // namespace QV::PDF::Content::Limits
