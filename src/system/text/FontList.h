// The list of installed fonts as the last process of this user found it.
//
// Asking for it anew takes longer than many documents need to be drawn. It holds as long as the folders and settings
// from which it came are as old as they were.
#pragma once

#include "system/text/FontFace.h"

#include <vector>

namespace QV::OS {

/// False, and nothing changed, when there is none that still holds.
bool ReadFontList(std::vector<SFontFace>& faces);
/// `sources` are the folders and files whose times count, also those that don't exist yet. Where it can't be written,
/// the next process asks again.
void WriteFontList(const std::vector<SFontFace>& faces, const std::vector<std::string>& sources);

} // namespace QV::OS
