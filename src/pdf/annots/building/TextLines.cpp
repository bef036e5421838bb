#include "pdf/annots/building/TextLines.h"

#include "fonts/matching/FaceStretches.h"
#include "pdf/annots/Limits.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/text/FontRequest.h"
#include "platform/App.h"
#include "system/text/Analysis.h"

namespace QV::PDF {

using Content::TextItem;

namespace {

bool IsBlank(char16_t character)
{
    return character == ' ' || character == '\t' || character == 0x3000;
}

} // namespace

std::pair<double, double> GetExtent(IFontEx* font)
{
    constexpr std::pair usual(0.9, 0.22);
    if (!font) return usual;
    double ascent = 0, descent = 0;
    if (font->GetAscentDescent(ascent, descent) && ascent > 0) return {ascent, std::fabs(descent)};
    const ISmartPtr<IFontFile> program = font->GetFontProgram(Substitutes::Allowed);
    // Others only know a box around all their letters, even the oddest.
    const bool has_lines = program && program->GetFontKind() == FontKind::TrueType && program->GetAscent() > 0;
    return has_lines ? std::pair(program->GetAscent(), std::fabs(program->GetDescent())) : usual;
}

SFontChoice GetFaceOf(IFontEx& font)
{
    if (const auto known = CApp::Instance().FindCustomFont(font.GetName(), true)) return *known;
    const std::uint32_t style = font.GetStyle();
    return {u"Arial", MakeSimpleStyle(style & FontStyle::Bold, style & FontStyle::Italic)};
}

/// Finds fonts, breaks lines and puts letters in order, for one paragraph.
class CParagraphComposer {
public:
    CParagraphComposer(CTextLines& lines, std::span<const STextRun*> runs) : lines_(lines)
    {
        for (const STextRun* run : runs) text_ += run->text;
        levels_ = Text::GetBidiLevels(text_, is_right_to_left_ = Text::StartsRightToLeft(text_));
        boundaries_ = Text::GetBoundaries(text_);
        std::uint32_t first = 0;
        for (const STextRun* run : runs) {
            const std::uint32_t end = first + std::uint32_t(run->text.size());
            ChooseFonts(*run, first, end);
            first = end;
        }
        CutAtDirections();
    }

    void Compose(HorizontalPlace place, double width, bool wrap, const STextRun& first_run)
    {
        if (wrap) MeasureUnits();
        std::uint32_t first = 0;
        do {
            const std::uint32_t end = wrap ? FindLineEnd(first, width) : std::uint32_t(text_.size());
            AddLine(first, end, place, width, wrap, first_run);
            first = end;
        } while (first < text_.size());
    }

private:
    struct SPart {
        std::uint32_t first, end;
        const STextRun* run;
        ISmartPtr<IFontEx> font;
        /// For fonts that were made for this text; others show their letters as they are.
        Text::FacePtr face;
    };

    static bool CanShow(IFontEx* font, std::u16string_view text)
    {
        return font && font->GetEncoding().CanEncodeText(text, &font->GetGlyphMetrics());
    }

    void ChooseFonts(const STextRun& run, std::uint32_t first, std::uint32_t end)
    {
        const auto shows = [&](std::uint32_t start, std::uint32_t behind) {
            return CanShow(run.font.Get(), std::u16string_view(text_).substr(start, behind - start));
        };
        while (first < end) {
            const auto [next, is_shown] = Text::FindStretch(text_, boundaries_, first, end, shows);
            if (is_shown)
                parts_.push_back({first, next, &run, run.font, nullptr});
            else
                FindOtherFonts(run, first, next);
            first = next;
        }
    }

    void FindOtherFonts(const STextRun& run, std::uint32_t first, std::uint32_t end)
    {
        for (const SFaceStretch& stretch : FindFaces(text_, boundaries_, first, end, run.face))
            if (const ISmartPtr<IFontEx> font = lines_.service_.CreateFont({stretch.choice, true}))
                parts_.push_back(
                    {stretch.first, stretch.end, &run, font, stretch.face ? stretch.face->GetTextFace() : nullptr});
    }

    void CutAtDirections()
    {
        std::vector<SPart> cut;
        const std::vector<std::uint32_t> end = Text::GetRunEnds(text_, levels_);
        auto next = end.begin();
        for (SPart part : parts_) {
            for (; next != end.end() && *next <= part.first;) ++next;
            for (; next != end.end() && *next < part.end; ++next) {
                cut.push_back(part);
                cut.back().end = part.first = *next;
            }
            cut.push_back(part);
        }
        parts_ = std::move(cut);
    }

    // Letters

    /// What shows the units from `first` to `end` of a part, in the order of display. `width` grows by it.
    std::vector<SRaisedItems> ShowPart(const SPart& part, std::uint32_t first, std::uint32_t end, double& width)
    {
        if (!part.face) return {{0, ShowPlain(part, first, end, width)}};
        std::vector<Text::ShapedGlyph> glyphs = Shape(part, first, end);
        const std::vector<std::u16string_view> texts = GetGlyphTexts(glyphs, text_, end);
        AddSpacing(*part.run, glyphs);
        for (const Text::ShapedGlyph& glyph : glyphs) width += glyph.advance * part.run->size;
        return EncodeGlyphs(*part.font, glyphs, texts);
    }

    void MeasurePart(const SPart& part)
    {
        if (!part.face)
            for (std::uint32_t unit = part.first; unit < part.end; ++unit) widths_[unit] = GetPlainWidth(part, unit);
        if (!part.face) return;
        std::vector<Text::ShapedGlyph> glyphs = Shape(part, part.first, part.end);
        AddSpacing(*part.run, glyphs);
        for (const Text::ShapedGlyph& glyph : glyphs) widths_[glyph.cluster] += glyph.advance * part.run->size;
    }

    double GetPlainWidth(const SPart& part, std::uint32_t unit) const
    {
        const EncodedCode code = part.font->GetEncoding().FindCode(text_[unit]);
        if (!code.length) return 0;
        return part.font->GetGlyphMetrics().GetWidth(code.code) * part.run->size + part.run->letter_spacing;
    }

    std::vector<TextItem> ShowPlain(const SPart& part, std::uint32_t first, std::uint32_t end, double& width) const
    {
        std::vector<TextItem> items;
        const double spacing = -part.run->letter_spacing / part.run->size * 1000;
        for (std::uint32_t index = first; index < end; ++index) {
            const std::uint32_t unit = levels_[first] & 1 ? first + end - 1 - index : index;
            const EncodedCode code = part.font->GetEncoding().FindCode(text_[unit]);
            if (!code.length) continue;
            width += GetPlainWidth(part, unit);
            if (items.empty() || spacing != 0) items.emplace_back();
            for (std::uint32_t byte = 0; byte < code.length; ++byte) items.back().bytes += char(code.code >> 8 * byte);
            items.back().adjustment = spacing;
        }
        return items;
    }

    std::vector<Text::ShapedGlyph> Shape(const SPart& part, std::uint32_t first, std::uint32_t end) const
    {
        std::vector<Text::ShapedGlyph> glyphs;
        Text::ShapeRun(*part.face, text_, first, end, levels_[first] & 1, glyphs);
        return glyphs;
    }

    /// Once for all glyphs of a letter.
    static void AddSpacing(const STextRun& run, std::vector<Text::ShapedGlyph>& glyphs)
    {
        for (std::size_t index = 0; index < glyphs.size(); ++index)
            if (index + 1 == glyphs.size() || glyphs[index + 1].cluster != glyphs[index].cluster)
                glyphs[index].advance += float(run.letter_spacing / run.size);
    }

    // Lines

    void MeasureUnits()
    {
        widths_.assign(text_.size(), 0);
        for (const SPart& part : parts_) MeasurePart(part);
    }

    std::uint32_t FindLineEnd(std::uint32_t first, double width) const
    {
        // What was measured once must fit into a box that was made for it.
        constexpr double tolerance = 0.01;
        double reached = 0;
        std::uint32_t best = first;
        for (std::uint32_t index = first; index < text_.size(); ++index) {
            if (index > first && boundaries_[index].may_break_line) best = index;
            reached += widths_[index];
            if (reached <= width + tolerance || IsBlank(text_[index])) continue;
            if (best > first) return best;
            // A word that is longer than the line.
            std::uint32_t end = index;
            while (end > first && !boundaries_[end].begins_character) --end;
            return end > first ? end : Text::FindCharacterEnd(boundaries_, first);
        }
        return std::uint32_t(text_.size());
    }

    void AddLine(std::uint32_t first, std::uint32_t end, HorizontalPlace place, double box_width, bool wrap,
                 const STextRun& empty_run)
    {
        std::uint32_t text_end = end;
        if (wrap)
            while (text_end > first && IsBlank(text_[text_end - 1])) --text_end;
        std::vector<const SPart*> shown;
        std::vector<std::uint8_t> levels;
        for (const SPart& part : parts_) {
            if (part.first >= text_end || part.end <= first) continue;
            shown.push_back(&part);
            levels.push_back(levels_[std::max(part.first, first)]);
        }
        const std::size_t old_count = lines_.texts_.size();
        double width = 0, ascent = 0, descent = 0, height = 0;
        const auto measure = [&](const STextRun& run, IFontEx* font) {
            const auto [up, down] = GetExtent(font);
            ascent = std::max(ascent, up * run.size + run.rise);
            descent = std::max(descent, down * run.size - run.rise);
            height = std::max(height, run.line_height > 0 ? run.line_height : 1.2 * run.size);
        };
        if (shown.empty()) measure(empty_run, empty_run.font.Get());
        for (const std::uint32_t index : Text::GetVisualOrder(levels)) {
            const SPart& part = *shown[index];
            measure(*part.run, part.font.Get());
            CTextLines::SPlacedText text{part.run, part.font, {width, part.run->rise}, 0, {}};
            text.shown = ShowPart(part, std::max(part.first, first), std::min(part.end, text_end), text.width);
            width += text.width;
            lines_.texts_.push_back(std::move(text));
        }
        const double baseline = lines_.baseline_ ? *lines_.baseline_ - height : -ascent;
        if (place == HorizontalPlace::Left && is_right_to_left_ && wrap) place = HorizontalPlace::Right;
        const double space = box_width - width;
        const double left = place == HorizontalPlace::Left ? 0 : place == HorizontalPlace::Right ? space : space / 2;
        for (std::size_t index = old_count; index < lines_.texts_.size(); ++index)
            lines_.texts_[index].origin += {left, baseline};
        const qv_rect box(left, baseline - descent, width, ascent + descent);
        if (lines_.baseline_)
            lines_.bounds_.UnionInPlace(box);
        else
            lines_.bounds_ = box;
        lines_.baseline_ = baseline;
    }

    CTextLines& lines_;
    std::u16string text_;
    std::vector<std::uint8_t> levels_;
    std::vector<Text::Boundary> boundaries_;
    std::vector<SPart> parts_;
    std::vector<double> widths_;
    bool is_right_to_left_ = false;
};

void CTextLines::AddParagraph(std::vector<STextRun> runs, HorizontalPlace place, double width, bool wrap)
{
    std::vector<const STextRun*> kept;
    for (STextRun& run : runs) {
        if (!(run.size > 0) || run.size > Limits::FontSize) run.size = 12;
        if (run.text.size() > Limits::DrawnLetters) run.text.resize(Limits::DrawnLetters);
        runs_.push_back(std::move(run));
        kept.push_back(&runs_.back());
    }
    if (!kept.empty()) CParagraphComposer(*this, kept).Compose(place, width, wrap, *kept.front());
}

void CTextLines::AddText(const STextRun& run, HorizontalPlace place, double width, bool wrap)
{
    const std::u16string_view text = std::u16string_view(run.text).substr(0, Limits::DrawnLetters);
    for (std::size_t first = 0; first <= text.size();) {
        const std::size_t end = std::min(text.find(u'\n', first), text.size());
        STextRun line = run;
        line.text = text.substr(first, end - first);
        AddParagraph({line}, place, width, wrap);
        first = end + 1;
    }
}

/// Gives the font the letters that were written with it. That is no edit of its own, so undo leaves it alone: fonts
/// only grow.
static void FinishFont(IDOMService& service, IFontEx& font)
{
    const ISmartPtr<IFontBuilder> builder = font.IsComposite() ? font.GetFontBuilder() : nullptr;
    if (builder && builder->HasNewText()) {
        const CQuietEdits quiet(service);
        builder->Finish(true);
    }
    const auto* object = QueryInterface<IDocObject>(&font);
    if (!service.IsEditingQuietly() && object->GetObject().HasFlag(ObjectFlag::QuietlyChanged))
        service.CommitQuietEdits();
}

void CTextLines::Draw(Content::CPDFGraphics& graphics, const qv_point& origin, double scale) const
{
    std::vector<std::pair<qv_rect, CColorValue>> lines;
    for (const SPlacedText& text : texts_) {
        if (text.shown.empty()) continue;
        const STextRun& run = *text.run;
        const qv_point place(origin.x + text.origin.x * scale, origin.y + text.origin.y * scale);
        FinishFont(service_, *text.font);
        graphics.BeginText();
        graphics.SetFont(*text.font, run.size * scale);
        graphics.SetColor(run.color, false);
        graphics.SetTextMatrix(qv_matrix::Translation(place.x, place.y));
        for (const SRaisedItems& part : text.shown) {
            graphics.SetTextRise(part.rise * run.size * scale);
            graphics.ShowTextAdjusted(part.items);
        }
        graphics.SetTextRise(0);
        const double em = run.size * scale, width = text.width * scale;
        if (run.is_underlined) lines.push_back({{place.x, place.y - 0.12 * em, width, 0.06 * em}, run.color});
        if (run.is_struck_out) lines.push_back({{place.x, place.y + 0.25 * em, width, 0.06 * em}, run.color});
    }
    graphics.EndText();
    for (const auto& [line, color] : lines) {
        graphics.SetColor(color, false);
        graphics.AddRectangle(line);
        graphics.EndPath(Graphics::PathEnd::Fill);
    }
}

} // namespace QV::PDF
