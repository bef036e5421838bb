// One face of an installed font.
#pragma once

#include "base/FontChoice.h"

namespace QV::OS {

struct SFontFace {
    std::u16string family;
    /// Another name of the family: "나눔명조", or "DejaVu Sans Condensed" in programs that allow four styles for each.
    std::u16string win32_family;
    /// The PostScript name.
    std::u16string name;
    StyleWord style = RegularStyle;
    /// As the system takes it.
    std::string file;
    /// Which font of a collection.
    std::uint32_t index = 0;
    bool is_cff = false;
};

} // namespace QV::OS
