// Fonts that style sheets bring along (@font-face).
#pragma once

#include "base/FontChoice.h"
#include "css/Declarations.h"

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace QV::CSS {

class CFontFaces {
public:
    /// From the declarations of one @font-face rule. Only TrueType files are taken.
    void Add(const std::vector<SDeclaration>& declarations);
    /// The file of a family whose style is nearest; null when there is none of that name.
    const std::u16string* Find(std::u16string_view family, StyleWord style) const;

private:
    struct SFace {
        std::u16string file;
        StyleWord style;
    };
    /// By family in small letters.
    std::unordered_map<std::u16string, std::vector<SFace>> faces_;
};

} // namespace QV::CSS
