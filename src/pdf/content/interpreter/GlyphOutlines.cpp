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

std::optional<std::uint16_t> FindShownGlyph(IFontEx& font, std::uint32_t code)
{
    const std::uint16_t glyph = font.GetEncoding().GetGlyphIndex(code);
    const bool is_unknown = glyph == 0 && !font.IsComposite() && !font.GetFontProgram(Substitutes::Refused);
    return is_unknown ? std::nullopt : std::optional(glyph);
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

CGlyphOutlines::CFont::CFont(IFontEx& font, std::size_t& memory)
    : font_(&font),
      number_(Drawing::GetNextFontNumber()),
      leans_(Content::Leans(font)),
      memory_(memory)
{
    IDictionary& dictionary = QueryInterface<IDocObject>(&font)->GetObject();
    document_ = ISmartPtr<CLifeMark>(&dictionary.GetFactory().GetLifeMark());
    change_ = GetLastChange(&dictionary);
    last_look_ = document_->GetChangeNumber();
    memory_ += sizeof(CFont);
}

bool CGlyphOutlines::CFont::LookAgain()
{
    last_look_ = document_->GetChangeNumber();
    return change_ == GetLastChange(&QueryInterface<IDocObject>(font_.Get())->GetObject());
}

CGlyphOutlines::CFont& CGlyphOutlines::Open(IFontEx& font)
{
    if (memory_ > Limits::KeptOutlines) {
        fonts_.clear();
        current_ = nullptr;
        memory_ = 0;
    }
    if (current_ && current_font_ == &font && current_->IsCurrent()) return *current_;
    current_ = nullptr;
    auto known = fonts_.find(&font);
    if (known != fonts_.end() && !known->second.IsCurrent() && !known->second.LookAgain()) {
        fonts_.erase(known);
        known = fonts_.end();
    }
    if (known == fonts_.end())
        known = fonts_.emplace(std::piecewise_construct, std::tuple(&font), std::tie(font, memory_)).first;
    current_font_ = &font;
    return *(current_ = &known->second);
}

const Drawing::GeometryPtr& CGlyphOutlines::CFont::Find(std::uint32_t code, double width)
{
    auto known = codes_.find(code);
    if (known == codes_.end()) {
        Drawing::GeometryPtr outline;
        try {
            outline = Make(code, width);
        } catch (const CException& error) {
            // One damaged glyph must not take the rest of its line along.
            if (error.GetCode() == Error::OutOfMemory) throw;
        }
        known = codes_.emplace(code, std::move(outline)).first;
        memory_ += sizeof(GlyphOutline) + 128;
        if (known->second) memory_ += known->second->GetPath().points.size() * 9;
    }
    if (code < std::size(simple_)) simple_[code] = &known->second;
    return known->second;
}

Drawing::GeometryPtr CGlyphOutlines::CFont::Make(std::uint32_t code, double width) const
{
    IFontEx& font = *font_;
    if (font.GetFontType() == FontType::Type3) return Drawing::GeometryBuilder().Finish();
    // Asked each time: a font may let go of its program, and have glyphs with other numbers when it is read again.
    const ISmartPtr<IFontFile> program = font.GetFontProgram(Substitutes::Allowed);
    if (!program) return nullptr;
    const std::optional<std::uint16_t> glyph = FindShownGlyph(font, code);
    const bool is_bold = !font.IsEmbedded() && font.GetStyle() & FontStyle::Bold;
    return glyph ? MakeGlyphOutline(*program, *glyph, width, is_bold) : Drawing::GeometryBuilder().Finish();
}

} // namespace QV::PDF::Content
