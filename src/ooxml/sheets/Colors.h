// Colours as workbooks name them: by their value, by a number in a list, or by their part in the theme.
#pragma once

#include "ooxml/Markup.h"
#include "ooxml/Values.h"

#include <array>
#include <vector>

namespace QV::OOXML::Excel {

class CPalette {
public:
    /// `theme`: the root of its part; `colors`: those of the styles. Either may be null.
    CPalette(const XML::Node* theme, const XML::Node* colors);

    /// Nothing for automatic colours. Nobody sees through cells, whatever a file says: many write 0 for opaque.
    std::optional<SHexColor> Read(const XML::Node* element) const;

private:
    void ReadTheme(const XML::Node& scheme);

    std::vector<SHexColor> indexed_;
    /// As cells count them: light colours in front of dark ones, and then as in the theme.
    std::array<SHexColor, 12> theme_;
};

} // namespace QV::OOXML::Excel
