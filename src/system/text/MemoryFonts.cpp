#include "system/text/MemoryFonts.h"

namespace QV::Text {

void MemoryFonts::AddFont(const std::string& key, FontData data)
{
    fonts_.insert_or_assign(key, Font{std::move(data), {}});
}

FacePtr MemoryFonts::GetFontFace(const std::string& key, std::uint32_t simulations, std::uint32_t index)
{
    const auto font = fonts_.find(key);
    if (font == fonts_.end()) return nullptr;
    const auto [face, is_new] = font->second.faces.try_emplace({simulations, index});
    if (is_new) face->second = Face::Create(font->second.data, index, simulations);
    return face->second;
}

} // namespace QV::Text
