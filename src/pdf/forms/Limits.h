// How much a form may ask for.
#pragma once

#include <cstddef>
#include <cstdint>

namespace QV::PDF::Limits {

/// Groups inside each other; deeper ones are left alone.
constexpr std::uint32_t FieldDepth = 500;
/// Letters of a field's name with the names of all groups around it. Longer ones are not found by name.
constexpr std::size_t FieldName = 10'000;
constexpr std::int32_t CombCells = 10'000;
/// Widgets of one button whose names are compared, to give new ones another name.
constexpr std::size_t DistinctStates = 1000;
/// Entries that are looked at to join fields of the same name, in all lists together; the rest stays as it is.
constexpr std::uint64_t MergeSteps = 50'000'000;
/// Fields that are read for the totals after one change.
constexpr std::uint64_t CalculationSteps = 2'000'000;
/// Places among elements of one name in XML forms.
constexpr std::int32_t XFAIndex = 10'000;
/// Parts of such a form in the file; one with more isn't read.
constexpr std::uint32_t XFAPackets = 1000;
/// Bytes of a packed value.
constexpr std::uint64_t PackedValue = 16 << 20;
/// Letters of a language's patterns that a picture asks for by name.
constexpr std::uint64_t PicturePatterns = 100'000;
/// Of the pictures of all stamps that go into form data together: values, and bytes of their streams.
constexpr std::uint64_t AppearanceElements = 500'000;
constexpr std::uint64_t AppearanceBytes = 32 << 20;

} // namespace QV::PDF::Limits
