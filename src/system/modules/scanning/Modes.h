// What drivers call their modes. SANE has words for them, which not all keep to.
#pragma once

#include "base/Ascii.h"
#include "system/ScanningModule.h"

#include <algorithm>
#include <string_view>

namespace QV::OS {

inline bool HasWord(std::string_view mode, std::string_view word)
{
    const auto is_same = [](char a, char b) { return Ascii::ToLower(a) == Ascii::ToLower(b); };
    return std::search(mode.begin(), mode.end(), word.begin(), word.end(), is_same) != mode.end();
}

inline bool IsHalftone(std::string_view mode)
{
    return HasWord(mode, "Halftone") || HasWord(mode, "Diffusion") || HasWord(mode, "Dither");
}

/// Of a driver's texts the one that is best for a mode; empty for none. One that is just the word comes before those
/// that contain it, such as "24bit Color".
inline std::string FindModeText(const std::vector<std::string>& texts, ScanMode mode)
{
    if (mode == ScanMode::Halftone) {
        const auto found = std::find_if(texts.begin(), texts.end(), IsHalftone);
        return found == texts.end() ? std::string() : *found;
    }
    std::vector<std::string_view> words{"Color", "RGB"};
    if (mode == ScanMode::Grey) words = {"Gray", "Grey"};
    if (mode == ScanMode::BlackAndWhite)
        words = {"Lineart", "Line art", "Binary", "Black & White", "Black and White", "Mono", "BW"};
    for (const bool is_part : {false, true})
        for (const std::string_view word : words)
            for (const std::string& text : texts)
                if (!IsHalftone(text) && (is_part || text.size() == word.size()) && HasWord(text, word)) return text;
    return {};
}

} // namespace QV::OS
