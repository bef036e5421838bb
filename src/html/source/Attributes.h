// Looks that elements get by attributes of their own, as before there were style sheets: bgcolor, align, border.
#pragma once

#include "html/source/Entity.h"

namespace QV::XHTML {

/// As declarations of the element's style: stronger than those of its kind, weaker than those of the page's sheets.
void ApplyAttributes(CEntity& element, CXHTMLProvider& provider);

/// What an attribute such as "bgcolor" says, as style sheets write it: old pages leave the "#" out.
std::string GetColorText(CEntity& element, std::u16string_view attribute);

/// An address as attributes hold it: blanks around it, and line ends within, don't count.
std::u16string ReadAddress(std::u16string_view text);

/// The name by which elements are known: that of the source, but for "mbp:pagebreak" and its kin, whose colon no
/// selector could have.
std::u16string GetElementName(const XML::Node& element);

} // namespace QV::XHTML
