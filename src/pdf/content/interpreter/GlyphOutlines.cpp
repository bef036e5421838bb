#include "pdf/content/interpreter/GlyphOutlines.h"

#include "pdf/content/Limits.h"
#include "pdf/core/objects/DocObject.h"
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

static bool Leans(const IFontEx& font)
{
    return !font.IsEmbedded() && font.GetStyle() & FontStyle::Italic;
}

qv_matrix GetOutlineMatrix(const ShownGlyph& glyph, bool leans)
{
    return leans ? qv_matrix(1, 0, FontStyle::Slant, 1, 0, 0) * glyph.matrix : glyph.matrix;
}

qv_matrix GetOutlineMatrix(const ShownGlyph& glyph)
{
    return GetOutlineMatrix(glyph, Leans(glyph.font));
}

Drawing::GeometryPtr MakeGlyphOutline(const IFontFile& program, std::uint16_t glyph, double width, bool is_bold)
{
    const ISmartPtr<COutlineBuilder> builder = MakeRef<COutlineBuilder>();
    program.GetGlyphOutline(glyph, *builder, width);
    const Drawing::GeometryPtr outline = builder->Finish();
    return is_bold ? Embolden(*outline) : outline;
}

/// The last change of a font's dictionary, or of what decides there which glyphs it has.
static std::uint64_t GetLastChange(IObject* object, std::uint32_t depth = 0)
{
    constexpr std::uint32_t deepest = 4;
    if (!object || !object->IsContainer() || depth > deepest) return 0;
    std::uint64_t change = static_cast<CContainer*>(object)->GetLastChange();
    if (const IArray* array = As<IArray>(object))
        return std::max(change, array->GetCount() ? GetLastChange(array->Get(0), depth + 1) : 0);
    if (const IDictionary* dictionary = AsDictionary(object))
        for (const char* key :
             {"DescendantFonts", "Encoding", "CIDToGIDMap", "FontDescriptor", "FontFile", "FontFile2", "FontFile3"})
            change = std::max(change, GetLastChange(dictionary->Get(key), depth + 1));
    return change;
}

CGlyphOutlines::Font& CGlyphOutlines::GetFont(IFontEx& font)
{
    const auto is_current = [&](const Font& known) { return known.last_look == known.document->GetChangeNumber(); };
    if (current_ && current_->font == &font && is_current(*current_)) return *current_;
    Font& known = fonts_[&font];
    if (!known.font || !is_current(known)) {
        IDictionary& dictionary = QueryInterface<IDocObject>(&font)->GetObject();
        const std::uint64_t change = GetLastChange(&dictionary);
        if (!known.font || known.change != change)
            known = {.font = ISmartPtr<IFontEx>(&font),
                     .number = Drawing::GetNextFontNumber(),
                     .leans = Leans(font),
                     .document = ISmartPtr<CLifeMark>(&dictionary.GetFactory().GetLifeMark()),
                     .last_look = 0,
                     .change = change,
                     .codes = {}};
        known.last_look = known.document->GetChangeNumber();
    }
    current_ = &known;
    return known;
}

GlyphOutline CGlyphOutlines::Get(IFontEx& font, std::uint32_t code, double width)
{
    if (memory_ > Limits::KeptOutlines) {
        fonts_.clear();
        current_ = nullptr;
        memory_ = 0;
    }
    Font& known = GetFont(font);
    const auto found = known.codes.find(code);
    if (found != known.codes.end()) return found->second;
    const GlyphOutline outline = Make(known, code, width);
    memory_ += sizeof(GlyphOutline) + 128;
    if (outline.geometry) memory_ += outline.geometry->GetPath().points.size() * 9;
    known.codes.emplace(code, outline);
    return outline;
}

GlyphOutline CGlyphOutlines::Make(Font& known, std::uint32_t code, double width)
{
    IFontEx& font = *known.font;
    if (font.GetFontType() == FontType::Type3) return {Drawing::GeometryBuilder().Finish(), {known.number, code}};
    // Asked each time: a font may let go of its program, and have glyphs with other numbers when it is read again.
    const ISmartPtr<IFontFile> program = font.GetFontProgram(Substitutes::Allowed);
    if (!program) return {};
    const std::uint16_t glyph = font.GetEncoding().GetGlyphIndex(code);
    // Codes that mean nothing to the font that stands in would show as boxes there.
    const bool is_unknown = glyph == 0 && !font.IsComposite() && !font.GetFontProgram(Substitutes::Refused);
    const bool is_bold = !font.IsEmbedded() && font.GetStyle() & FontStyle::Bold;
    return {is_unknown ? Drawing::GeometryBuilder().Finish() : MakeGlyphOutline(*program, glyph, width, is_bold),
            {known.number, code},
            known.leans};
}

} // namespace QV::PDF::Content
