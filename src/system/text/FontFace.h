// One face of an installed font.
#pragma once

#include <cstdint>
#include <string>

namespace QV::OS {

struct SFontStyle {
    /// 100 to 950; 400 is normal.
    std::uint16_t weight = 400;
    /// 1 to 9; 5 is normal, less is condensed.
    std::uint8_t stretch = 5;
    /// 0 upright, 1 oblique, 2 italic.
    std::uint8_t slant = 0;

    bool operator==(const SFontStyle&) const = default;
};

struct SFontFace {
    std::u16string family;
    /// The family by which programs know it that allow four styles for each, such as "DejaVu Sans Condensed".
    std::u16string win32_family;
    /// The PostScript name.
    std::u16string name;
    SFontStyle style;
    /// As the system takes it.
    std::string file;
    /// Which font of a collection.
    std::uint32_t index = 0;
    bool is_cff = false;
};

} // namespace QV::OS
