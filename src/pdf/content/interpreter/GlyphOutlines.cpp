#include "pdf/content/interpreter/GlyphOutlines.h"

#include "system/drawing/Shapes.h"

namespace QV::PDF::Content {

namespace {

class COutlineBuilder final : public CRefCounter<IGlyphBuilder> {
public:
    void BeginGlyph(std::uint16_t) override {}
    void MoveTo(double x, double y) override
    {
        path_.Close();
        path_.MoveTo(x, y);
    }
    void LineTo(double x, double y) override { path_.LineTo(x, y); }
    void QuadTo(double cx, double cy, double x, double y) override { path_.QuadraticTo(cx, cy, x, y); }
    void CubicTo(double x1, double y1, double x2, double y2, double x, double y) override
    {
        path_.CubicTo(x1, y1, x2, y2, x, y);
    }
    void ClosePath() override { path_.Close(); }
    void EndGlyph() override { path_.Close(); }

    Drawing::GeometryPtr Finish() { return path_.Finish(); }

private:
    Drawing::GeometryBuilder path_;
};

/// For fonts that ask for a bold face where there is none.
Drawing::GeometryPtr Embolden(const Drawing::Geometry& outline)
{
    constexpr double tolerance = 0.0005;
    return Drawing::Combine(outline, *Drawing::Widen(outline, FontStyle::BoldPen, {}, tolerance),
                            Drawing::CombineMode::Union, tolerance);
}

} // namespace

qv_matrix GetOutlineMatrix(const ShownGlyph& glyph)
{
    const bool leans = !glyph.font.IsEmbedded() && glyph.font.GetStyle() & FontStyle::Italic;
    return leans ? qv_matrix(1, 0, FontStyle::Slant, 1, 0, 0) * glyph.matrix : glyph.matrix;
}

Drawing::GeometryPtr MakeGlyphOutline(const IFontFile& program, std::uint16_t glyph, double width, bool is_bold)
{
    const ISmartPtr<COutlineBuilder> builder = MakeRef<COutlineBuilder>();
    program.GetGlyphOutline(glyph, *builder, width);
    const Drawing::GeometryPtr outline = builder->Finish();
    return is_bold ? Embolden(*outline) : outline;
}

GlyphOutline CGlyphOutlines::Get(IFontEx& font, std::uint32_t code, double width)
{
    Font& known = fonts_[&font];
    if (!known.font) {
        known.font = ISmartPtr<IFontEx>(&font);
        known.number = Drawing::GetNextFontNumber();
    }
    const auto [place, is_new] = known.codes.try_emplace(code);
    GlyphOutline& outline = place->second;
    // Asked each time: a font may let go of its program, and have glyphs with other numbers when it is read again.
    const ISmartPtr<IFontFile> program = is_new ? font.GetFontProgram(Substitutes::Allowed) : nullptr;
    if (program) {
        const std::uint16_t glyph = font.GetEncoding().GetGlyphIndex(code);
        // Codes that mean nothing to the font that stands in would show as boxes there.
        const bool is_unknown = glyph == 0 && !font.IsComposite() && !font.GetFontProgram(Substitutes::Refused);
        const bool is_bold = !font.IsEmbedded() && font.GetStyle() & FontStyle::Bold;
        outline = {is_unknown ? Drawing::GeometryBuilder().Finish() : MakeGlyphOutline(*program, glyph, width, is_bold),
                   {known.number, code}};
    }
    return outline;
}

} // namespace QV::PDF::Content
