// The fonts that every reader has, so that documents need not carry them.
#pragma once

#include "fonts/programs/Type1Font.h"

namespace QV {

/// By its name, such as "Helvetica-Bold"; null when the packs don't have it. Parsed once for all who ask on a thread:
/// documents often bring a font dictionary for each page.
ISmartPtr<IFontFile> OpenStandardFont(std::u16string_view name);
/// Any font of the packs, made to stand in for another one; null when it isn't there.
ISmartPtr<IFontFile> OpenPackFont(std::u16string_view name, Type1Options options = {});

} // namespace QV
