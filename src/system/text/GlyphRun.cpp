#include "system/text/GlyphRun.h"

#include "base/Unicode.h"

namespace QV::Text {

namespace {

/// The slant of letters that only lean: 20 degrees.
constexpr double ObliqueShear = 0.363970234;

} // namespace

void PlaceGlyphs(const GlyphRun& run, const qv_point& origin,
                 const std::function<void(std::uint16_t glyph, const qv_matrix& matrix)>& use)
{
    if (!run.face) return;
    const double unit = run.em_size / run.face->GetMetrics().units_per_em;
    const double direction = run.bidi_level & 1 ? -1 : 1;
    const double shear = run.face->GetSimulations() & SimulatedOblique ? run.em_size * ObliqueShear : 0;
    double pen = origin.x;
    for (std::size_t index = 0; index < run.glyphs.size(); ++index) {
        const std::uint16_t glyph = run.glyphs[index];
        GlyphMetrics metrics;
        if (run.is_sideways) metrics = run.face->GetGlyphMetrics(glyph);
        const std::int32_t own_advance = run.is_sideways ? metrics.advance_height : run.face->GetAdvance(glyph);
        const double advance = index < run.advances.size() ? run.advances[index] : own_advance * unit;
        double x = direction < 0 ? pen - advance : pen, y = origin.y;
        if (index < run.offsets.size()) {
            x += run.offsets[index].along * direction;
            y -= run.offsets[index].up;
        }
        if (run.is_sideways)
            // Turned about the middle of its upper edge, where vertical writing begins it. It leans before it is
            // turned.
            use(glyph, {0, -run.em_size, -run.em_size, -shear, x + metrics.vertical_origin * unit,
                        y + metrics.advance_width * unit / 2});
        else
            use(glyph, {run.em_size, 0, shear, -run.em_size, x, y});
        pen += advance * direction;
    }
}

static void DrawGlyphs(Drawing::Target& target, const qv_point& origin, const GlyphRun& run,
                       const Drawing::Brush& brush)
{
    const double unit = run.face ? 1.0 / run.face->GetMetrics().units_per_em : 0;
    std::vector<Drawing::GlyphString::Letter> letters;
    letters.reserve(run.glyphs.size());
    // All glyphs have the same but for their places.
    Drawing::GlyphString string;
    PlaceGlyphs(run, origin, [&](std::uint16_t glyph, const qv_matrix& matrix) {
        const Drawing::Geometry& outline = run.face->GetOutline(glyph);
        if (outline.IsEmpty()) return;
        const Drawing::GlyphId id = run.face->GetGlyphId(glyph);
        string.font = id.font;
        string.matrix = matrix;
        letters.push_back({id.glyph, &outline, {matrix.e, matrix.f}});
        if (!target.IsNamed(id)) {
            std::u16string text;
            if (const char32_t character = run.face->FindCharacter(glyph)) AppendCodePoint(text, character);
            target.NameGlyph(id, text, run.is_sideways ? 0 : run.face->GetAdvance(glyph) * unit);
        }
    });
    string.letters = letters;
    if (!letters.empty()) target.FillGlyphs(string, brush);
}

void DrawGlyphRun(Drawing::Target& target, const qv_point& origin, const GlyphRun& run, const Drawing::Brush& brush)
{
    const bool is_solid = brush.GetBrushKind() == Drawing::Brush::Kind::Solid;
    const float opacity = brush.GetOpacity() * (is_solid ? brush.GetColor().alpha : 1);
    if (opacity >= 1) return DrawGlyphs(target, origin, run, brush);
    // Letters that reach over each other must not darken there.
    if (!target.KeepsText() || !is_solid) return target.FillGeometry(*GetRunOutline(run, origin), brush);
    const Drawing::Color& color = brush.GetColor();
    const Drawing::LayerGuard group(target, nullptr, opacity);
    DrawGlyphs(target, origin, run, *Drawing::Brush::CreateSolid({color.red, color.green, color.blue, 1}));
}

Drawing::GeometryPtr GetRunOutline(const GlyphRun& run, const qv_point& origin)
{
    Drawing::GeometryBuilder path;
    PlaceGlyphs(run, origin, [&](std::uint16_t glyph, const qv_matrix& matrix) {
        path.Append(run.face->GetOutline(glyph), matrix);
    });
    return path.Finish();
}

} // namespace QV::Text
