// A bold or leaning style, put into outlines.
#pragma once

#include "fonts/programs/FontFile.h"

namespace QV::PDF {

/// Draws the glyphs of a program as pages show them where a font asks for a style that no face has: a program in a file
/// must hold them so, since nobody changes the letters of those. For writing outlines; knows nothing else of its font.
class CStyledProgram final : public CFontFileDefaults<IFontFile> {
public:
    /// Made on the stack. `style` is one of `FontStyle`, or both.
    CStyledProgram(const IFontFile& program, std::uint32_t style) : program_(program), style_(style) {}

    bool IsValid() const override { return program_.IsValid(); }
    FontKind GetFontKind() const override { return program_.GetFontKind(); }
    std::u16string GetName() const override { return program_.GetName(); }
    std::u16string GetFullName() const override { return program_.GetFullName(); }
    std::uint16_t FindGlyph(std::uint32_t, std::string_view, char32_t) const override { return 0; }
    std::uint16_t GetGlyphCount() const override { return program_.GetGlyphCount(); }
    double GetAdvanceWidth(std::uint16_t glyph) const override { return program_.GetAdvanceWidth(glyph); }
    double GetAscent() const override { return program_.GetAscent(); }
    double GetDescent() const override { return program_.GetDescent(); }
    void GetGlyphOutline(std::uint16_t glyph, IGlyphBuilder& builder, double width = 0) const override;

private:
    const IFontFile& program_;
    std::uint32_t style_;
};

} // namespace QV::PDF
