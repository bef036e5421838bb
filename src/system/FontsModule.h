// What the module for installed fonts offers to `CSystemFonts`.
#pragma once

#include "system/text/FontFace.h"

#include <vector>

namespace QV::OS {

struct SFontsModule {
    static constexpr const char* Name = "fonts";
    static constexpr std::uint32_t Version = 3;

    std::uint32_t version;
    /// All outline fonts of this machine, as the system orders them, and the folders and files that decide which these
    /// are. Neither function throws.
    void (*list_faces)(std::vector<SFontFace>& faces, std::vector<std::string>& sources);
    /// The nearest face that has a character; false when none has it.
    bool (*find_for_character)(char32_t character, StyleWord style, SFontFace& face);
};

} // namespace QV::OS
