// How far drawings may drive their import.
#pragma once

#include <cstdint>

namespace QV::SVG::Limits {

/// Elements inside each other, references counted. Real drawings have some tens.
constexpr std::uint32_t DrawingDepth = 200;
/// What references may add to the elements of a drawing: each is drawn so many times on average, besides what the whole
/// document has to spare.
constexpr std::uint64_t DrawnPerElement = 10;
/// Points of an outline, and letters of an attribute, that count as much as one more element.
constexpr std::uint64_t PointsOfElement = 10;
/// Gradients and patterns that take from each other, one after the other, what they don't say themselves.
constexpr std::size_t Templates = 50;
/// Drawings that are pictures in each other.
constexpr std::uint32_t NestedDrawings = 4;
/// Bytes of a drawing of a CAD program, which is read as a whole.
constexpr std::uint64_t DxfSize = 1 << 30;
/// Numbers beyond it have no place on any page, and products of some of them none in a file.
constexpr double LargestNumber = 1e12;

} // namespace QV::SVG::Limits
