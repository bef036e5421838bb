// Style sheets as CSS Syntax Level 3 reads them: what is malformed goes, and reading goes on where the standard says.
#pragma once

#include "css/Declarations.h"
#include "css/Selectors.h"

namespace QV::CSS {

struct SRule {
    /// None for a font that the sheet brings along (@font-face).
    std::vector<SSelector> selectors;
    std::vector<SDeclaration> declarations;
};

struct SSheet {
    /// Rules inside of @media and all other at-rules are left out.
    std::vector<SRule> rules;
    /// Addresses of the sheets to be read before this one, in UTF-8. Those for other media are left out.
    std::vector<std::string> imports;
};

/// UTF-8. The text must outlive what comes out. Addresses in values count from `folder`, and stay as they are when that
/// is empty.
SSheet ParseSheet(std::string_view text, const CUri& folder = {});
/// UTF-8, such as the value of a "style" attribute.
std::vector<SDeclaration> ParseDeclarations(std::string_view text);

/// Whether sheets for such media, as in "screen, print", count. Those with conditions are meant for telephones and the
/// like.
bool IsForPages(std::string_view media);

} // namespace QV::CSS
