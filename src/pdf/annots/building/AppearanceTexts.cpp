// The texts of appearances.
#include "pdf/annots/building/AppearanceBuilder.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/text/FontRequest.h"
#include "platform/text/RichText.h"
#include "platform/text/TextHelpers.h"

namespace QV::PDF {

namespace {

/// From the height of a line to the size of letters that fill it.
constexpr double LineFactor = 1.35;

STextRun MakeRun(IDOMService& service, std::u16string text, const SDefaultAppearance& look, double size)
{
    STextRun run;
    run.text = std::move(text);
    run.font = FindDefaultFont(service, look.font);
    if (run.font) run.face = GetFaceOf(*run.font);
    run.size = size;
    run.color = look.color;
    return run;
}

qv_rect MoveAndScale(const qv_rect& box, const qv_point& origin, double scale)
{
    return {origin.x + box.x * scale, origin.y + box.y * scale, box.width * scale, box.height * scale};
}

STextRun MakeRun(IDOMService& service, const XHTML::TextRun& source)
{
    const XHTML::IRichTextStyle& style = *source.style;
    STextRun run;
    run.text = source.text;
    run.face = GetFaceOf(style);
    // Others get a font that has their letters.
    if (source.has_simple_letters) run.font = service.CreateFont({.face = run.face});
    run.size = style.GetFontSize();
    run.color = style.GetColor();
    run.line_height = style.GetLineHeight().ToPoints(run.size);
    run.letter_spacing = style.GetLetterSpacing();
    run.rise = style.GetVerticalAlign();
    run.is_underlined = style.IsUnderline();
    run.is_struck_out = style.IsStrikeOut();
    return run;
}

HorizontalPlace GetPlace(const XHTML::IRichTextStyle& style)
{
    return style.GetAlign() == TextAlignment::Center  ? HorizontalPlace::Center
           : style.GetAlign() == TextAlignment::Right ? HorizontalPlace::Right
                                                      : HorizontalPlace::Left;
}

} // namespace

qv_rect CAppearanceBuilder::DrawTextBox(std::u16string_view text, const qv_rect& box, const SDefaultAppearance& look,
                                        const SLinePlace& place)
{
    if (text.empty() || !(box.width > 0) || !(box.height > 0)) return {};
    const bool is_fitted = look.size < 1;
    const double size = is_fitted ? box.height / LineFactor : look.size;
    const STextRun run = MakeRun(service_, ReplaceLineEnds(text, u" "), look, size);
    if (place.comb_cells) return DrawComb(run, box, place);
    CTextLines line(service_);
    line.AddParagraph({run}, HorizontalPlace::Left, 0, false);
    const qv_rect bounds = line.GetBounds();
    const double scale = is_fitted && bounds.width > box.width ? box.width / bounds.width : 1;
    const double space = box.width - bounds.width * scale;
    qv_point origin = box.GetOrigin();
    if (place.horizontal != HorizontalPlace::Left)
        origin.x += place.horizontal == HorizontalPlace::Center ? space / 2 : space;
    if (place.is_centered_vertically) origin.y += (box.height - bounds.height * scale) / 2;
    origin.y -= bounds.y * scale;
    line.Draw(*graphics_, origin, scale);
    return MoveAndScale(bounds, origin, scale);
}

qv_rect CAppearanceBuilder::DrawComb(const STextRun& text, const qv_rect& box, const SLinePlace& place)
{
    const double pitch = (box.width + place.comb_gap) / place.comb_cells;
    const double cell = pitch - place.comb_gap;
    qv_rect drawn;
    std::uint32_t count = 0;
    for (std::size_t index = 0; index < text.text.size() && count < place.comb_cells; ++count) {
        const std::size_t length = (text.text[index] & 0xFC00) == 0xD800 ? 2 : 1;
        STextRun letter = text;
        letter.text = text.text.substr(index, length);
        index += length;
        CTextLines line(service_);
        line.AddParagraph({letter}, HorizontalPlace::Center, cell, false);
        const qv_rect bounds = line.GetBounds();
        const double space = place.is_centered_vertically ? (box.height - bounds.height) / 2 : 0;
        const qv_point origin(box.x + pitch * count, box.y + space - bounds.y);
        line.Draw(*graphics_, origin);
        drawn.UnionNonEmpty(MoveAndScale(bounds, origin, 1));
    }
    return drawn;
}

qv_rect CAppearanceBuilder::DrawTextBlock(std::u16string_view text, const qv_rect& box, const SDefaultAppearance& look,
                                          HorizontalPlace horizontal, bool wrap, VerticalAnchor anchor)
{
    const double size = look.size < 3 ? 12 : look.size;
    STextRun run = MakeRun(service_, ReplaceLineEnds(text), look, size);
    run.line_height = 1.5 * size;
    CTextLines lines(service_);
    lines.AddText(run, horizontal, box.width, wrap);
    const qv_rect bounds = lines.GetBounds();
    const double raised = anchor == VerticalAnchor::Middle   ? bounds.height / 2
                          : anchor == VerticalAnchor::Bottom ? bounds.height
                                                             : 0;
    const qv_point origin(box.x, box.GetMaxY() - bounds.GetMaxY() + raised);
    lines.Draw(*graphics_, origin);
    return MoveAndScale(bounds, origin, 1);
}

CTextLines CAppearanceBuilder::ComposeRichText(XHTML::IRichTextEx& text, std::optional<double> width, bool wraps)
{
    CTextLines lines(service_);
    for (std::uint32_t position = 0; position < text.GetLength();) {
        const std::uint32_t start = position;
        std::vector<STextRun> runs;
        HorizontalPlace place = HorizontalPlace::Left;
        for (const XHTML::TextRun& run : text.GetParagraphRuns(position)) {
            if (runs.empty()) place = GetPlace(*run.style);
            runs.push_back(MakeRun(service_, run));
        }
        if (position == start) break;
        lines.AddParagraph(std::move(runs), width ? place : HorizontalPlace::Left, width.value_or(0), width && wraps);
    }
    return lines;
}

qv_rect CAppearanceBuilder::DrawRichTextBlock(XHTML::IRichTextEx& text, const qv_rect& box, bool is_centered)
{
    const CTextLines lines = ComposeRichText(text, box.width);
    const qv_rect bounds = lines.GetBounds();
    qv_point origin(box.x, box.GetMaxY());
    if (is_centered) origin += {(box.width - bounds.width) / 2 - bounds.x, (bounds.height - box.height) / 2};
    lines.Draw(*graphics_, origin);
    return MoveAndScale(bounds, origin, 1);
}

void CAppearanceBuilder::DrawRichTextLine(XHTML::IRichTextEx& text, const qv_rect& box)
{
    const CTextLines lines = ComposeRichText(text, box.width, false);
    lines.Draw(*graphics_, {box.x, box.GetMaxY() - (box.height - lines.GetBounds().height) / 2});
}

qv_size CAppearanceBuilder::MeasureTextLine(std::u16string_view text, const SDefaultAppearance& look)
{
    if (text.empty() || look.size < 1) return {};
    CTextLines line(service_);
    line.AddParagraph({MakeRun(service_, ReplaceLineEnds(text, u" "), look, look.size)}, HorizontalPlace::Left, 0,
                      false);
    return line.GetBounds().GetSize();
}

} // namespace QV::PDF
