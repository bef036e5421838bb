// Fonts that come with documents or from the host, by keys of their owner's choice.
#pragma once

#include "system/text/Face.h"

#include <map>
#include <string>

namespace QV::Text {

class MemoryFonts final : public CRefCounter<IRefObject> {
public:
    /// Takes the place of the font that had this key. Faces that were handed out keep theirs.
    void AddFont(const std::string& key, FontData data);
    bool HasFont(const std::string& key) const { return fonts_.contains(key); }
    /// One face for all who ask; null for an unknown key and for what is no font.
    FacePtr GetFontFace(const std::string& key, std::uint32_t simulations = NoSimulation, std::uint32_t index = 0);

private:
    struct Font {
        FontData data;
        std::map<std::pair<std::uint32_t, std::uint32_t>, FacePtr> faces;
    };
    std::map<std::string, Font> fonts_;
};

} // namespace QV::Text
