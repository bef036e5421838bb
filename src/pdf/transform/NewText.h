// Text that comes onto a page.
#pragma once

#include "base/FontChoice.h"
#include "fonts/objects/ShapedText.h"

namespace QV::PDF {
class IDOMService;
}

namespace QV::PDF::Content {

/// Units of a text in one font, with a code for each character, in their order.
struct SCodedText {
    ISmartPtr<IFontEx> font;
    std::uint32_t first = 0, end = 0;
    std::string codes;
};
/// A text in new fonts of this face, or in as few others as have it. What no font has is left out.
std::vector<SCodedText> WriteCharacters(IDOMService& service, const SFontChoice& face, std::u16string_view text);

/// Text as it is shown, from left to right.
struct SNewText {
    ISmartPtr<IFontEx> font;
    std::vector<SRaisedItems> items;
};
/// A line of text in new fonts of this face, and in others for what it lacks. Nothing when no font has some letter.
std::vector<SNewText> WriteNewText(IDOMService& service, const SFontChoice& face, std::u16string_view text);

} // namespace QV::PDF::Content
