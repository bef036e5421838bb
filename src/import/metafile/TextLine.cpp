#include "import/metafile/TextLine.h"

#include "fonts/FontTables.h"
#include "fonts/SymbolCharacters.h"
#include "fonts/matching/SharedFace.h"
#include "fonts/objects/ShapedText.h"
#include "fonts/programs/TrueTypeFont.h"
#include "pdf/core/document/MetafileFlags.h"
#include "pdf/core/text/FontRequest.h"
#include "platform/App.h"
#include "platform/Log.h"
#include "system/CodePages.h"

#include <numeric>
#include <set>

namespace QV::Metafile {

using Drawing::GeometryBuilder;

namespace {

std::u16string ToSmallLetters(std::u16string text)
{
    OS::ChangeCase(text, false);
    return text;
}

/// Fonts whose glyphs have the same numbers on most machines.
bool IsUsualFont(std::u16string_view family)
{
    constexpr std::u16string_view names[] = {u"arial", u"times new roman", u"courier new"};
    return std::ranges::count(names, ToSmallLetters(std::u16string(family)));
}

class COutline final : public CRefCounter<IGlyphBuilder> {
public:
    COutline(GeometryBuilder& path, const qv_matrix& matrix) : path_(path), matrix_(matrix) {}

    void BeginGlyph(std::uint16_t) override {}
    void MoveTo(double x, double y) override
    {
        ClosePath();
        const qv_point start = Map(x, y);
        path_.MoveTo(start.x, start.y);
        is_open_ = true;
    }
    void LineTo(double x, double y) override
    {
        const qv_point end = Map(x, y);
        path_.LineTo(end.x, end.y);
    }
    void QuadTo(double control_x, double control_y, double x, double y) override
    {
        const qv_point control = Map(control_x, control_y), end = Map(x, y);
        path_.QuadraticTo(control.x, control.y, end.x, end.y);
    }
    void CubicTo(double x1, double y1, double x2, double y2, double x, double y) override
    {
        const qv_point control1 = Map(x1, y1), control2 = Map(x2, y2), end = Map(x, y);
        path_.CubicTo(control1.x, control1.y, control2.x, control2.y, end.x, end.y);
    }
    void ClosePath() override
    {
        if (std::exchange(is_open_, false)) path_.Close();
    }
    void EndGlyph() override { ClosePath(); }

private:
    qv_point Map(double x, double y) const { return qv_point(x, y).Transformed(matrix_); }

    GeometryBuilder& path_;
    qv_matrix matrix_;
    bool is_open_ = false;
};

} // namespace

CTextFace::CTextFace(CImport& import, const SFontChoice& choice) : wanted(choice)
{
    loaded = PDF::CLoadedFonts::Find(import.GetDocument(), choice);
    if (loaded) {
        program = PDF::CLoadedFonts::FindProgram(import.GetDocument(), choice);
    } else {
        SFontChoice found = choice;
        if (const SharedFacePtr face = CApp::FindFace(found)) program = face->GetProgram();
    }
    has_name = loaded || (program && ToSmallLetters(program->GetName()) == ToSmallLetters(choice.family));
    if (!program) return;
    if (program->GetAscent() > 0) {
        ascent = program->GetAscent();
        descent = std::fabs(program->GetDescent());
    }
    line_gap = std::max(program->GetLineGap(), 0.);
    strikeout_position = program->GetStrikeoutPosition();
    strikeout_thickness = program->GetStrikeoutThickness();
    lacks_bold = GetWeight(choice.style) > 400 && program->GetWeight() <= 400;
    lacks_slant = GetSlant(choice.style) && !program->IsItalic();
}

const GlyphCharacters& CTextFace::GetCharacters() const
{
    if (!characters_.empty()) return characters_;
    std::vector<char32_t> ranges;
    program->GetUnicodeRanges(ranges);
    // Ranges of damaged fonts overlap.
    char32_t next = 0;
    for (std::size_t index = 0; index + 1 < ranges.size(); index += 2)
        for (next = std::max(next, ranges[index]); next <= std::min<char32_t>(ranges[index + 1], 0xFFFF); ++next)
            characters_.try_emplace(program->GetGlyphIndex(next), char16_t(next));
    return characters_;
}

/// Fonts that came with a file may know no characters, and have no others beside them: each unit is a glyph.
CTextLine::SPart CTextLine::MapGlyphs(const ISmartPtr<PDF::IFontEx>& font, const ISmartPtr<IFontFile>& program,
                                      std::u16string_view units, const GlyphCharacters* shown)
{
    SPart part{font, program, {}, {}};
    for (std::uint32_t index = 0; index < units.size(); ++index) {
        const std::uint16_t glyph = shown ? units[index] : program->GetGlyphIndex(units[index]);
        part.glyphs.push_back({glyph, index, float(program->GetAdvanceWidth(glyph)), 0, 0});
        if (!shown)
            part.texts.emplace_back(1, units[index]);
        else if (const auto known = shown->find(glyph); known != shown->end())
            part.texts.emplace_back(1, known->second);
        else
            part.texts.emplace_back();
    }
    return part;
}

CTextLine CTextLine::FromText(CImport& import, const CTextFace& face, std::u16string_view text, bool right_to_left)
{
    CTextLine line;
    line.length_ = text.size();
    line.has_other_font_ = !face.has_name;
    if (face.loaded && face.program) {
        line.parts_.push_back(MapGlyphs(face.loaded, face.program, text));
        import.UseFont(face.loaded);
        return line;
    }
    std::u16string shown(text);
    if (!face.has_name)
        for (char16_t& unit : shown) unit = GetSymbolCharacter(face.wanted.family, unit).value_or(unit);
    if (!(import.GetFlags() & PDF::MetafileFlag::ComplexText)) right_to_left = false;
    const std::vector<std::uint8_t> levels = Text::GetBidiLevels(shown, right_to_left);
    line.runs_left_ = std::ranges::any_of(levels, [](std::uint8_t level) { return level & 1; });
    for (PDF::SShapedPart& part : PDF::ShapeLine(import.GetDocument(), shown, face.wanted, right_to_left)) {
        const std::vector<std::u16string_view> texts = PDF::GetGlyphTexts(part.glyphs, shown, part.end);
        line.parts_.push_back({part.font,
                               part.font->GetFontProgram(PDF::Substitutes::Allowed),
                               std::move(part.glyphs),
                               {texts.begin(), texts.end()}});
        import.UseFont(part.font);
    }
    return line;
}

CTextLine CTextLine::FromGlyphs(CImport& import, const CTextFace& face, std::u16string_view glyphs)
{
    if (face.has_name && face.program) {
        CTextLine line;
        line.length_ = glyphs.size();
        const ISmartPtr<PDF::IFontEx> font =
            face.loaded ? face.loaded : import.GetDocument().CreateFont({face.wanted, true});
        if (!font) return line;
        // Subsets in spool files have numbers of their own.
        std::vector<std::uint16_t> numbers(glyphs.begin(), glyphs.end());
        const ISmartPtr<IFontFile> spooled = PDF::CLoadedFonts::FindProgram(import.GetDocument(), face.wanted);
        if (const auto* program = dynamic_cast<const CTrueTypeFont*>(spooled.Get())) program->RemapGlyphs(numbers);
        line.parts_.push_back(MapGlyphs(font, font->GetFontProgram(PDF::Substitutes::Allowed),
                                        std::u16string(numbers.begin(), numbers.end()), &face.GetCharacters()));
        import.UseFont(font);
        return line;
    }
    std::u16string text;
    const bool is_usual = IsUsualFont(face.wanted.family);
    for (const char16_t glyph : glyphs) {
        const char32_t character = is_usual ? FontTables::GetSystemFontCharacter(glyph) : 0;
        if (!character)
            Log::WriteLine(3, "Metafile: glyph ", std::uint32_t(glyph), "of a missing font ", face.wanted.family);
        text += character ? char16_t(character) : u' ';
    }
    // They stand in the order of display already.
    return FromText(import, face, text, false);
}

double CTextLine::GetWidth() const
{
    double width = 0;
    for (const SPart& part : parts_)
        for (const Text::ShapedGlyph& glyph : part.glyphs) width += glyph.advance;
    return width * stretch_;
}

std::vector<double> CTextLine::GetUnitWidths() const
{
    std::vector<double> widths(length_);
    for (const SPart& part : parts_)
        for (const Text::ShapedGlyph& glyph : part.glyphs) widths[glyph.cluster] += glyph.advance * stretch_;
    return widths;
}

void CTextLine::SetAdvances(std::span<const double> advances)
{
    if (runs_left_ || advances.size() != length_) return;
    // Whole pixels make a small difference in any font.
    constexpr double usual_difference = 0.9, narrowest = 0.6;
    const double room = std::accumulate(advances.begin(), advances.end(), 0.) / GetWidth();
    if (has_other_font_ && room < usual_difference) Stretch(std::max(room, narrowest));
    std::set<std::uint32_t> clusters{std::uint32_t(length_)};
    for (const SPart& part : parts_)
        for (const Text::ShapedGlyph& glyph : part.glyphs) clusters.insert(glyph.cluster);
    for (SPart& part : parts_)
        for (std::size_t index = 0; index < part.glyphs.size(); ++index) {
            Text::ShapedGlyph& glyph = part.glyphs[index];
            const bool ends_cluster =
                index + 1 == part.glyphs.size() || part.glyphs[index + 1].cluster != glyph.cluster;
            if (!ends_cluster) continue;
            // Accents in front of it have moved on already.
            double left = 0;
            for (std::uint32_t unit = glyph.cluster; unit < *clusters.upper_bound(glyph.cluster); ++unit)
                left += advances[unit] / stretch_;
            for (std::size_t other = index; other-- > 0 && part.glyphs[other].cluster == glyph.cluster;)
                left -= part.glyphs[other].advance;
            glyph.advance = float(left);
        }
}

void CTextLine::Show(CFormCanvas& canvas, double size, const qv_matrix& matrix) const
{
    double pen = 0;
    for (const SPart& part : parts_) {
        const std::vector<std::u16string_view> texts(part.texts.begin(), part.texts.end());
        canvas->BeginText();
        canvas->SetFont(*part.font, size);
        canvas->SetTextMatrix(qv_matrix::Translation(pen * size, 0) * qv_matrix::Scaling(stretch_, 1) * matrix);
        for (const PDF::SRaisedItems& items : PDF::EncodeGlyphs(*part.font, part.glyphs, texts)) {
            canvas->SetTextRise(items.rise * size);
            canvas->ShowTextAdjusted(items.items);
        }
        for (const Text::ShapedGlyph& glyph : part.glyphs) pen += glyph.advance;
    }
    canvas->SetTextRise(0);
    canvas->EndText();
}

void CTextLine::AddOutlines(GeometryBuilder& path, const qv_matrix& matrix) const
{
    double pen = 0;
    for (const SPart& part : parts_)
        for (const Text::ShapedGlyph& glyph : part.glyphs) {
            const auto place =
                qv_matrix::Translation(pen + glyph.offset_x, glyph.offset_y) * qv_matrix::Scaling(stretch_, 1) * matrix;
            if (part.program) part.program->GetGlyphOutline(glyph.glyph, *MakeRef<COutline>(path, place));
            pen += glyph.advance;
        }
}

} // namespace QV::Metafile
