// Installed fonts and those of the resource packs, for fonts that a document names but doesn't carry.
#pragma once

#include "platform/FontFile.h"

#include <optional>

namespace QV::FontLookup {

/// A face: its family, and its style in one number: weight / 50 in bits 0 to 7, width class in bits 8 to 11, 2 in bits
/// 12 and 13 for a slanted one.
struct Face {
    std::u16string family;
    std::uint32_t style = 0x508;
};

/// The face that goes by this PostScript name; nothing for an unknown one.
std::optional<Face> FindName(std::u16string_view name);
/// The face of a family that comes nearest; nothing for an unknown family.
std::optional<Face> FindNearest(const Face& face);
/// The PostScript name of a face; empty for an unknown one.
std::u16string GetName(const Face& face);
/// Null when the file can't be read.
ISmartPtr<IFontFile> Open(const Face& face, bool is_symbolic);

/// "Helvetica-Bold" and the like, and "Serif" and "Sans" for all fonts that can't be had. Null without resource packs.
StreamPtr OpenStandardFont(std::u16string_view name);

} // namespace QV::FontLookup
