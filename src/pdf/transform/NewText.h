// Text that comes onto a page.
#pragma once

#include "base/FontChoice.h"
#include "pdf/core/text/Font.h"

namespace QV::PDF {
class IDOMService;
}

namespace QV::PDF::Content {

/// Codes that the font's builder keeps, so that the file gets their glyphs; nothing when a character is missing.
std::string EncodeNewText(IFontEx& font, std::u16string_view text);
/// A new font of this face for a text, a simple one if it has all of that, with the codes. Null when none has it all.
ISmartPtr<IFontEx> CreateFontFor(IDOMService& service, const SFontChoice& face, std::u16string_view text,
                                 std::string& codes);

} // namespace QV::PDF::Content
