// How far this folder lets outside data go. See `base/Guards.h` for the guards.
#pragma once

#include <cstdint>

namespace QV::Limits {

constexpr std::uint32_t XmlDepth = 1000;
/// Entities that a text may put in place of their names while it is held against schemas.
constexpr std::uint32_t XmlEntities = 1000;
/// The bytes of one answer from a web server.
constexpr std::uint64_t HttpAnswer = std::uint64_t(1) << 30;

// What a document may take while it is laid out and converted, see `SConversionBudget`, and what each byte of its files
// adds.

constexpr std::uint64_t DrawingSteps = 1'000'000, StepsAround = 200'000'000, StyleSteps = 200'000'000;
/// Pictures of plain colour have a thousand bytes for each of their own, windows of programs up to two hundred; most
/// documents stay below a hundred.
constexpr std::uint64_t PixelBytes = 420'000'000, PixelBytesOfByte = 200;
constexpr std::uint64_t TablePlaces = 20'000'000, TablePlacesOfByte = 10;
constexpr std::uint64_t AddedText = 2'000'000, AddedTextOfByte = 2;
/// Of packed files: an entry of a table of contents takes some ten bytes and brings a line of dots.
constexpr std::uint64_t AddedTextOfPackedByte = 20;
/// A page of text has some thousand bytes. A few cells with heights would make a million pages.
constexpr std::uint64_t LaidOutPages = 1000, BytesOfPage = 50;
/// Of packed files, which may hold a thousand pages that are all alike.
constexpr std::uint64_t PackedPages = 4000, PackedBytesOfPage = 10;
/// A letterhead has some hundred letters, also on the pages of a long report.
constexpr std::uint64_t MarginLetters = 10'000'000, MarginLettersOfByte = 20;
/// As many as fit on one, so that no usual header ends before its document does.
constexpr std::uint64_t MarginLettersOfPage = 5000;
/// Every program writes where a cell is, which takes a byte or more however alike they are.
constexpr std::uint64_t SheetCells = 5'000'000, SheetCellsOfByte = 2;
/// Lines of text, or parts of them with a font of their own, which take some hundred bytes each as long as their pages
/// are there. A page has a hundred; columns a finger wide make one of each word.
constexpr std::uint64_t TextParts = 500'000;
/// How many bytes of a source bring another one, and of a file that is packed.
constexpr std::uint64_t BytesOfTextPart = 5, PackedBytesOfTextPart = 2;
constexpr std::uint64_t DrawnText = 4 << 20, DrawnTextOfByte = 50;

} // namespace QV::Limits
