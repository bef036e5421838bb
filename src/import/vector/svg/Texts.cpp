// Text in drawings.
#include "graphics/shapes/PathHelper.h"
#include "import/vector/svg/Importer.h"
#include "import/vector/svg/TextLayout.h"
#include "platform/text/FontFile.h"

namespace QV::PDF {

using Content::TextItem;
using SVG::SPlacedText;

/// From the lowest to the highest point that letters usually reach.
static qv_rect GetTextBox(const SPlacedText& text)
{
    const Text::FontMetrics& metrics = text.face->GetMetrics();
    const double unit = text.span->style->GetFontSize() / metrics.units_per_em;
    qv_rect box(0, -metrics.descent * unit, text.width, (metrics.ascent + metrics.descent) * unit);
    box.Transform(text.matrix);
    return box;
}

/// The glyphs from `first` on that stand at one height.
static std::size_t FindLevelEnd(const SPlacedText& text, std::size_t first)
{
    std::size_t end = first + 1;
    while (end < text.glyphs.size() && text.glyphs[end].offset_y == text.glyphs[first].offset_y) ++end;
    return end;
}

static std::vector<TextItem> EncodeText(const SPlacedText& text, std::size_t first, std::size_t end)
{
    const ISmartPtr<IFontFile> program = text.font->GetFontProgram(Substitutes::Allowed);
    const ISmartPtr<IFontBuilder> builder = text.font->GetFontBuilder();
    std::vector<TextItem> items(1);
    for (std::size_t index = first; index < end; ++index) {
        const Text::ShapedGlyph& glyph = text.glyphs[index];
        const ShapedGlyph written{glyph.glyph, text.texts[index]};
        const double own_advance = program ? program->GetAdvanceWidth(glyph.glyph) : glyph.advance;
        if (glyph.offset_x != 0) {
            items.back().adjustment -= 1000 * glyph.offset_x;
            items.emplace_back();
        }
        builder->EncodeGlyphs({&written, 1}, items.back().bytes);
        const double adjustment = 1000 * (own_advance + glyph.offset_x - glyph.advance);
        if (IsNearZero(adjustment, 0.01)) continue;
        items.back().adjustment += adjustment;
        items.emplace_back();
    }
    if (items.back().bytes.empty()) items.pop_back();
    return items;
}

/// The lines that go with a text, in its own units.
static std::vector<qv_rect> GetDecorations(const SPlacedText& text)
{
    constexpr double thickness = 0.0498046875;
    const std::string& words = text.span->style->GetTextDecoration();
    if (words == "none") return {};
    const Text::FontMetrics& metrics = text.face->GetMetrics();
    const double em = text.span->style->GetFontSize(), unit = 1. / metrics.units_per_em;
    const double descent = -double(metrics.descent) / std::max(metrics.ascent + metrics.descent, 1);
    std::vector<qv_rect> lines;
    const auto add = [&](const char* word, double place, double height) {
        if (words.find(word) != words.npos) lines.push_back({0, place * em, text.width, height * em});
    };
    add("underline", descent, thickness);
    add("overline", descent + 1, thickness);
    add("line-through", metrics.strikeout_position * unit, metrics.strikeout_thickness * unit);
    return lines;
}

void CSVGImporter::PaintText(const SPlacedText& text, const SElementContext& context, const qv_rect& box)
{
    const SVG::CStyle& style = *text.span->style;
    if (!style.IsVisible()) return;
    Content::CPDFGraphics& graphics = context.GetGraphics();
    const SElementContext inner{context.surface, context.viewport, context.opacity * text.span->opacity, context.style};
    const SPainting painting = ApplyPaint(inner, style, box);
    // Letters that aren't painted can still be found.
    constexpr int invisible = 3;
    const int mode = painting.mode == Graphics::PathEnd::Fill            ? 0
                     : painting.mode == Graphics::PathEnd::Stroke        ? 1
                     : painting.mode == Graphics::PathEnd::FillAndStroke ? 2
                                                                         : invisible;
    graphics.BeginText();
    graphics.SetTextRenderMode(mode);
    graphics.SetFont(*text.font, style.GetFontSize());
    graphics.SetTextMatrix(text.matrix);
    for (std::size_t first = 0; first < text.glyphs.size();) {
        const std::size_t end = FindLevelEnd(text, first);
        graphics.SetTextRise(text.glyphs[first].offset_y * style.GetFontSize());
        graphics.ShowTextAdjusted(EncodeText(text, first, end));
        first = end;
    }
    graphics.EndText();
    fonts_.insert(text.font.Get());
    if (mode == invisible) return;
    for (const qv_rect& line : GetDecorations(text)) {
        ReplayGeometry(*Drawing::Geometry::CreateRectangle(line), text.matrix, graphics);
        graphics.EndPath(painting.mode);
    }
}

void CSVGImporter::DrawText(XML::Node& element, const SElementContext& context)
{
    const SVG::StylePtr style = tree_.MakeElementStyle(context.style, element);
    if (!style->IsDisplayed()) return;
    const SVG::CTextSource source(tree_, element, style, GetLengths(context, *style));
    budget_.Take(source.GetText().size());
    const std::vector<SPlacedText> texts = SVG::LayOutText(document_, source);
    if (texts.empty()) return;
    qv_rect box = GetTextBox(texts.front());
    for (const SPlacedText& text : texts) box.UnionInPlace(GetTextBox(text));

    Content::CPDFGraphics& graphics = context.GetGraphics();
    graphics.SaveState();
    graphics.ConcatTransform(SVG::ReadTransformAttribute(element));
    ApplyClipAndMask({context.surface, context.viewport, context.opacity, style}, *style, box,
                     [&](const SElementContext& inner) {
                         for (const SPlacedText& text : texts) PaintText(text, inner, box);
                     });
    graphics.RestoreState();
}

Drawing::GeometryPtr CSVGImporter::OutlineText(XML::Node& element, const SVG::StylePtr& style,
                                               const SVG::SLengths& lengths)
{
    const SVG::CTextSource source(tree_, element, style, lengths);
    Drawing::GeometryBuilder builder;
    for (const SPlacedText& text : SVG::LayOutText(document_, source)) {
        const double em = text.span->style->GetFontSize();
        double pen = 0;
        for (const Text::ShapedGlyph& glyph : text.glyphs) {
            const qv_matrix place =
                qv_matrix::Translation(pen + glyph.offset_x, glyph.offset_y) * qv_matrix::Scaling(em, em) * text.matrix;
            builder.Append(text.face->GetOutline(glyph.glyph), place);
            pen += glyph.advance;
        }
        for (const qv_rect& line : GetDecorations(text))
            builder.Append(*Drawing::Geometry::CreateRectangle(line), text.matrix);
    }
    return builder.IsEmpty() ? nullptr : builder.Finish();
}

void CSVGImporter::FinishFonts()
{
    for (IFontEx* font : fonts_)
        if (const ISmartPtr<IFontBuilder> builder = font->GetFontBuilder(); builder->HasNewText())
            builder->Finish(true);
}

} // namespace QV::PDF
