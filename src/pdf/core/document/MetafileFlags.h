// How metafiles are read.
#pragma once

#include <cstdint>

namespace QV::PDF {

/// How `IDocResources::ImportEMF` reads metafiles. What begins with "Refuse" makes it fail, with 0x4005, where the form
/// would differ from the drawing.
namespace MetafileFlag {
/// Fonts that can't be had are replaced otherwise.
constexpr std::uint32_t RefuseOtherFonts = 0x1;
constexpr std::uint32_t RefuseRasterOperations = 0x2;
/// Pictures that are metafiles of the kind before EMF.
constexpr std::uint32_t RefuseOldMetafiles = 0x4;
constexpr std::uint32_t RefuseLostImages = 0x8;
constexpr std::uint32_t RefuseImageAttributes = 0x10;
/// Several raster operations in turn show what they mean together.
constexpr std::uint32_t RasterSequences = 0x1000;
/// Arabic, Hebrew and the like are shaped.
constexpr std::uint32_t ComplexText = 0x2000;
/// Lines of one pixel are as thin as can be.
constexpr std::uint32_t ThinLines = 0x4000;
/// Dashes don't grow with the units.
constexpr std::uint32_t ScaledDashes = 0x8000;
/// Regions of many rectangles clip as one outline.
constexpr std::uint32_t MergedRegions = 0x10000;
/// EMF+ records count, not what stands beside them for older programs.
constexpr std::uint32_t EMFPlus = 0x100000;
/// All that a plain caller wants.
constexpr std::uint32_t Usual = RasterSequences | ComplexText | MergedRegions | EMFPlus;
} // namespace MetafileFlag

} // namespace QV::PDF
