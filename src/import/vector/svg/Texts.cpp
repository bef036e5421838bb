// Text in drawings.
#include "fonts/objects/ShapedText.h"
#include "graphics/shapes/PathHelper.h"
#include "import/vector/svg/Importer.h"
#include "import/vector/svg/TextLayout.h"

namespace QV::PDF {

using Graphics::PathEnd;
using SVG::SPlacedText;

/// From the lowest to the highest point that letters usually reach.
static qv_rect GetTextBox(const SPlacedText& text)
{
    // The descent counts as positive downwards: with 800 above, 200 below, 1000 units per em and
    // size 10, the box starts at -2 and is 10 high. The matrix then takes it to the drawing.
    const Text::FontMetrics& metrics = text.face->GetMetrics();
    const double unit = text.span->style->GetFontSize() / metrics.units_per_em;
    qv_rect box(0, -metrics.descent * unit, text.width, (metrics.ascent + metrics.descent) * unit);
    box.Transform(text.matrix);
    return box;
}

/// The lines that go with a text, in its own units.
static std::vector<qv_rect> GetDecorations(const SPlacedText& text)
{
    constexpr double thickness = 0.0498046875;
    const std::string& words = text.span->style->GetTextDecoration();
    if (words == "none") return {};
    const Text::FontMetrics& metrics = text.face->GetMetrics();
    const double em = text.span->style->GetFontSize(), unit = 1. / metrics.units_per_em;
    // As a share of the whole height, so that underline and overline are exactly one em apart: 800
    // above and 200 below give -0.2 and 0.8. The lower bound of 1 prevents a division by zero for
    // fonts without a height.
    const double descent = -double(metrics.descent) / std::max(metrics.ascent + metrics.descent, 1);
    std::vector<qv_rect> lines;
    const auto add = [&](const char* word, double place, double height) {
        // The value may name several lines, as in "underline overline", so each word is searched
        // for on its own.
        if (words.find(word) != words.npos) lines.push_back({0, place * em, text.width, height * em});
    };
    add("underline", descent, thickness);
    add("overline", descent + 1, thickness);
    add("line-through", metrics.strikeout_position * unit, metrics.strikeout_thickness * unit);
    return lines;
}

static int GetRenderMode(PathEnd mode)
{
    // Letters that aren't painted can still be found.
    constexpr int invisible = 3;
    // The numbers are the text rendering modes of PDF.
    return mode == PathEnd::Fill ? 0 : mode == PathEnd::Stroke ? 1 : mode == PathEnd::FillAndStroke ? 2 : invisible;
}

/// The letters as shapes, with the lines that go with them.
static void AppendOutline(const SPlacedText& text, Drawing::GeometryBuilder& builder)
{
    const double em = text.span->style->GetFontSize();
    double pen = 0;
    for (const Text::ShapedGlyph& glyph : text.glyphs) {
        // Pen and offsets are in ems and are scaled along with the outline: after an advance of
        // 0.5 at size 10, the next letter starts at 5. The decorations below are in text units
        // already and need the matrix alone.
        const qv_matrix place =
            qv_matrix::Translation(pen + glyph.offset_x, glyph.offset_y) * qv_matrix::Scaling(em, em) * text.matrix;
        builder.Append(text.face->GetOutline(glyph.glyph), place);
        pen += glyph.advance;
    }
    for (const qv_rect& line : GetDecorations(text))
        builder.Append(*Drawing::Geometry::CreateRectangle(line), text.matrix);
}

void CSVGImporter::PaintText(const SPlacedText& text, const SElementContext& context, PathEnd mode)
{
    const double em = text.span->style->GetFontSize();
    Content::CPDFGraphics& graphics = context.GetGraphics();
    graphics.BeginText();
    graphics.SetTextRenderMode(GetRenderMode(mode));
    graphics.SetFont(*text.font, em);
    graphics.SetTextMatrix(text.matrix);
    for (const SRaisedItems& part : EncodeGlyphs(*text.font, text.glyphs, text.texts)) {
        // EncodeGlyphs gives the rise in ems, while PDF wants it in units of the text, not scaled
        // by the font size.
        graphics.SetTextRise(part.rise * em);
        graphics.ShowTextAdjusted(part.items);
    }
    graphics.EndText();
    // Remembered for FinishFonts, once for each font however many texts use it.
    fonts_.try_emplace(text.font.Get(), text.font);
    // The letters had to be written even so, to be found, but a line without paint would be of no
    // use. Lines come after EndText because PDF allows no paths within a text object.
    if (mode == PathEnd::Discard) return;
    for (const qv_rect& line : GetDecorations(text)) {
        ReplayGeometry(*Drawing::Geometry::CreateRectangle(line), text.matrix, graphics);
        graphics.EndPath(mode);
    }
}

// As shapes: letters that are written again would be found twice.
void CSVGImporter::StrokeTexts(std::span<const SPlacedText> texts, const SElementContext& context)
{
    Drawing::GeometryBuilder letters;
    // One path for all letters, so where strokes of neighbours overlap, a translucent paint isn't
    // laid on twice.
    for (const SPlacedText& text : texts) AppendOutline(text, letters);
    if (letters.IsEmpty()) return;
    const Drawing::GeometryPtr outline = letters.Finish();
    TakePoints(*outline);
    // AppendOutline has applied the matrix of each text already, hence none here.
    ReplayGeometry(*outline, {}, context.GetGraphics());
    context.GetGraphics().EndPath(PathEnd::Stroke);
}

void CSVGImporter::PaintTexts(std::span<const SPlacedText> texts, const SElementContext& context, const qv_rect& box)
{
    while (!texts.empty()) {
        // Letters on a line stand alone, but are painted alike: no outline covers the letter before it.
        const SVG::STextSpan& span = *texts.front().span;
        // Compares addresses, not looks: texts from the same span point to the same object in the
        // source. The first text always matches itself, so each round takes at least one and the
        // loop ends.
        const auto next = std::ranges::find_if(texts, [&](const SPlacedText& text) { return text.span != &span; });
        const auto alike = texts.first(std::size_t(next - texts.begin()));
        texts = texts.subspan(alike.size());
        if (!span.style->IsVisible()) continue;
        const SPainting painting = ApplyPaint(
            {context.surface, context.viewport, context.opacity * span.opacity, context.style}, *span.style, box);
        const bool is_stroke_first = painting.second == PathEnd::Fill;
        // A stroke that goes below the fill needs three steps in this order: outlines, then
        // letters filled only. With the stroke on top, the letters come first and StrokeTexts
        // follows them. Otherwise the letters are painted once, in the one mode for both.
        if (is_stroke_first) StrokeTexts(alike, context);
        for (const SPlacedText& text : alike)
            PaintText(text, context, is_stroke_first ? painting.second : painting.mode);
        if (painting.second == PathEnd::Stroke) StrokeTexts(alike, context);
    }
}

void CSVGImporter::DrawText(XML::Node& element, const SElementContext& context)
{
    const SVG::StylePtr style = tree_.MakeElementStyle(context.style, element);
    const qv_matrix matrix = SVG::ReadTransformAttribute(element);
    // A matrix that can't be inverted, such as a scale of 0, squeezes the text to nothing.
    if (!style->IsDisplayed() || !matrix.IsInvertible()) return;
    // Has to outlive `texts`, whose spans point into it.
    const SVG::CTextSource source(tree_, element, style, GetLengths(context, *style));
    // Taken before the costly layout: a text of 250 units takes 1 + 2 = 3.
    budget_.drawing.Take(1 + source.GetText().size() / 100);
    const std::vector<SPlacedText> texts = SVG::LayOutText(document_, source);
    if (texts.empty()) return;
    // Starts with a real box, since an empty one at the origin might stretch the union to (0, 0).
    // It covers the whole element, so all spans share one box for paint, clip and mask.
    qv_rect box = GetTextBox(texts.front());
    for (const SPlacedText& text : texts) box.UnionInPlace(GetTextBox(text));

    Content::CPDFGraphics& graphics = context.GetGraphics();
    graphics.SaveState();
    graphics.ConcatTransform(matrix);
    // Paints with the context that is handed in, which may differ from the one outside.
    ApplyClipAndMask({context.surface, context.viewport, context.opacity, style}, *style, box,
                     [&](const SElementContext& inner) { PaintTexts(texts, inner, box); });
    graphics.RestoreState();
}

Drawing::GeometryPtr CSVGImporter::OutlineText(XML::Node& element, const SVG::StylePtr& style,
                                               const SVG::SLengths& lengths)
{
    const SVG::CTextSource source(tree_, element, style, lengths);
    Drawing::GeometryBuilder builder;
    // Outlines stay in the coordinates of the element: unlike DrawText, this doesn't read its
    // transform. Null means that no text left a shape.
    for (const SPlacedText& text : SVG::LayOutText(document_, source)) AppendOutline(text, builder);
    return builder.IsEmpty() ? nullptr : builder.Finish();
}

void CSVGImporter::FinishFonts()
{
    // To be called after the last text: it sees just the fonts that PaintText has collected by
    // then. Those without new text are left as they are.
    for (const auto& [address, font] : fonts_)
        if (const ISmartPtr<IFontBuilder> builder = font->GetFontBuilder(); builder->HasNewText())
            builder->Finish(true);
}

} // namespace QV::PDF
