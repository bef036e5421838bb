// Text that comes onto a page.
#pragma once

#include "base/FontChoice.h"
#include "fonts/objects/ShapedText.h"

namespace QV::PDF {
class IDOMService;
}

namespace QV::PDF::Content {

/// A new font for a text, with a code for each character, in their order. It has this face if that has them all, else
/// another one; null when no font does.
ISmartPtr<IFontEx> CreateFontFor(IDOMService& service, const SFontChoice& face, std::u16string_view text,
                                 std::string& codes);

/// Text as it is shown, from left to right.
struct SNewText {
    ISmartPtr<IFontEx> font;
    std::vector<SRaisedItems> items;
};
/// A line of text in new fonts of this face, and in others for what it lacks. Nothing when no font has some letter.
std::vector<SNewText> WriteNewText(IDOMService& service, const SFontChoice& face, std::u16string_view text);

} // namespace QV::PDF::Content
