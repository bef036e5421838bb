// The fonts of the one look-up as faces for measuring, shaping and drawing text: the same files, so the same glyphs, as
// `CApp` and `CFontSubstitution` give to those who embed fonts.
#pragma once

#include "base/FontChoice.h"
#include "platform/streams/Stream.h"
#include "system/text/Layout.h"

namespace QV::OS {

/// The bytes of a font's stream, in place when they are in memory.
Text::FontData GetFontData(const StreamPtr& font);
/// Null for what is no font. The stream may be a collection.
Text::FacePtr CreateFontFaceFromStream(const StreamPtr& font, std::uint32_t index = 0);

/// An installed font or one of the host, in the nearest style; Arial for an unknown family, and `choice` then says so.
/// One face for all who ask on the same thread. Null only where there are no fonts at all.
Text::FacePtr FindSystemFont(SFontChoice& choice);
/// For text layouts.
ISmartPtr<Text::FaceSource> GetSystemFaces();

/// Writes the whole file of the nearest style of a family; false, and nothing written, when the family is not
/// installed. `index` tells which font of a collection it is.
bool ReadSystemFontFile(const SFontChoice& choice, IStream& target, std::uint32_t& index);
/// The same for the installed font whose ten numbers of classification are nearest.
bool ReadFontFileByPanose(std::span<const std::uint8_t, 10> panose, IStream& target, std::uint32_t& index);
/// How many units of a text an installed font can show; 0 when the family is not installed.
std::uint32_t CountSupportedChars(std::u16string_view text, const SFontChoice& choice);

/// Whether any part of a paragraph runs from right to left. `levels` gets one for each unit.
bool HasRightToLeft(std::u16string_view text, bool right_to_left, std::vector<std::uint8_t>* levels = nullptr);

} // namespace QV::OS
