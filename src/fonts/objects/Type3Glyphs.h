// The program of a Type 3 font, whose glyphs are content streams.
#pragma once

#include "fonts/Font.h"
#include "fonts/programs/FontFile.h"

namespace QV::PDF {

class CType3Glyphs final : public CFontFileDefaults<IType3Glyphs> {
public:
    /// The font calls `Forget` before it goes.
    explicit CType3Glyphs(CFont& font) : font_(&font), name_(font.GetName()) {}
    void Forget() { font_ = nullptr; }

    IStreamObject* GetGlyphProcedure(std::uint32_t code) override;

    bool IsValid() const override { return true; }
    FontKind GetFontKind() const override { return FontKind::Type3; }
    std::u16string GetName() const override { return name_; }
    std::u16string GetFullName() const override { return name_; }
    std::uint16_t FindGlyph(std::uint32_t, std::string_view, char32_t) const override { return 0; }
    std::uint16_t GetGlyphCount() const override { return 256; }
    void GetGlyphOutline(std::uint16_t, IGlyphBuilder&, double) const override {}
    double GetAdvanceWidth(std::uint16_t) const override { return 0; }

private:
    CFont* font_;
    std::u16string name_;
};

} // namespace QV::PDF
