// Styles of letters as the style attributes of XHTML name them, in the part of CSS that notes and fields use.
#pragma once

#include "platform/text/RichText.h"

namespace QV::XHTML {

/// Sets what the text names; the last declaration of a property counts.
void ApplyStyleText(IRichTextStyle& style, std::u16string_view css);
/// The declarations of these `StylePart`s.
std::u16string FormatStyleText(const IRichTextStyle& style, std::uint32_t parts);

} // namespace QV::XHTML
