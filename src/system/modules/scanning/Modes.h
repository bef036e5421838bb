// What drivers call their modes. SANE has words for them, which not all keep to.
#pragma once

#include "system/ScanningModule.h"

#include <algorithm>
#include <string_view>

namespace QV::OS {

inline bool IsHalftone(const std::string& mode)
{
    return mode.find("Halftone") != std::string::npos || mode.find("Diffusion") != std::string::npos;
}

/// Of a driver's texts the one that is best for a mode; empty for none. One that is just the word comes before those
/// that contain it, such as "24bit Color".
inline std::string FindModeText(const std::vector<std::string>& texts, ScanMode mode)
{
    if (mode == ScanMode::Halftone) {
        const auto found = std::find_if(texts.begin(), texts.end(), IsHalftone);
        return found == texts.end() ? std::string() : *found;
    }
    std::vector<std::string_view> words{"Color"};
    if (mode == ScanMode::Grey) words = {"Gray"};
    if (mode == ScanMode::BlackAndWhite)
        words = {"Lineart", "Binary", "Black & White", "Black and White - Line Art", "Monochrome"};
    for (const bool is_part : {false, true})
        for (const std::string_view word : words)
            for (const std::string& text : texts)
                if (!IsHalftone(text) && (is_part ? text.find(word) != text.npos : text == word)) return text;
    return {};
}

} // namespace QV::OS
