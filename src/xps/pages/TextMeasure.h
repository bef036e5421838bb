// Where the letters of elements stand.
#pragma once

#include "graphics/text/GlyphsMeasure.h"
#include "xps/markup/Dictionaries.h"

namespace QV::XPS {

class CTextMeasure final : public Graphics::XPSGlyphsMeasure {
public:
    explicit CTextMeasure(CResources& resources) : XPSGlyphsMeasure(&resources) {}

    /// In the element's units. Letters whose font is missing stand roughly where they should.
    std::vector<Graphics::CharacterBox> Measure(SMarkup element);
    std::string GetFontKey() const override { return folder_; }

private:
    std::string folder_;
};

} // namespace QV::XPS
