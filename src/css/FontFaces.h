// Fonts that style sheets bring along (@font-face).
#pragma once

#include "css/Declarations.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace QV::CSS {

/// Weight, stretch and style of a font in one number, as the lookup of installed fonts takes it, too.
struct SFontVariant {
    std::uint32_t Pack() const { return weight / 50 | stretch << 8 | style << 12; }
    static SFontVariant Unpack(std::uint32_t key) { return {(key & 255) * 50, key >> 8 & 15, key >> 12 & 3}; }

    /// 100 to 900.
    std::uint32_t weight = 400;
    /// 1 to 9; 5 is normal.
    std::uint32_t stretch = 5;
    /// 0 normal, 1 oblique, 2 italic.
    std::uint32_t style = 0;
};

class CFontFaces {
public:
    /// From the declarations of one @font-face rule; the addresses count from the folder of the sheet. Only TrueType
    /// files are taken.
    void Add(const std::vector<SDeclaration>& declarations, std::u16string_view sheet_name);
    /// The nearest variant of a family; null when there is none of that name.
    const std::u16string* Find(std::u16string_view family, std::uint32_t variant) const;

private:
    struct SFace {
        std::u16string file;
        SFontVariant variant;
    };
    /// By family in small letters.
    std::unordered_map<std::u16string, std::vector<SFace>> faces_;
};

} // namespace QV::CSS
