// Text of fields and notes, broken into lines.
#include "fonts/matching/SystemFaces.h"
#include "graphics/PDFRenderOptions.h"
#include "graphics/appearance/controls/CaretLine.h"
#include "graphics/appearance/controls/ControlLook.h"
#include "graphics/appearance/controls/TextEffect.h"
#include "platform/App.h"
#include "platform/text/TextHelpers.h"

#include <array>

namespace QV::Controls {

namespace {

/// Letters of one style.
struct Letters {
    std::uint32_t end = 0;
    SFontChoice font;
    double size = 0;
    /// 0 for what the font wants.
    double line_height = 0;
    double rise = 0;
    bool is_underlined = false;
    bool is_struck_out = false;
    std::array<float, 3> color{};

    bool operator==(const Letters&) const = default;
};

/// All that the lines depend on.
struct Source {
    std::u16string text;
    /// None for plain text.
    std::vector<Letters> letters;
    SFontChoice font;
    double size = 0;
    double width = 0;
    /// As shares of the size; nothing for lines as high as their fonts.
    std::optional<std::pair<double, double>> spacing;
    Text::Alignment alignment = Text::Alignment::Leading;
    bool is_right_to_left = false;
    bool wraps = false;

    bool operator==(const Source&) const = default;
};

class CTextBlock final : public CRefCounter<ITextLayout> {
public:
    CTextBlock(bool multiline, TextAlignment alignment) : is_multiline_(multiline), alignment_(alignment) {}

    void SetLook(const ControlLook& look) override { look_ = look; }
    bool LayoutRichText(XHTML::IRichText& text, bool in_pixels) override;
    bool LayoutPlainText(std::u16string_view text, double scale) override;
    void SetTextFormat(const qv_rect& rect, double size, std::u16string_view font,
                       const std::optional<Text::LineSpacing>& spacing) override;
    const qv_rect& GetRect() const override { return rect_; }
    void SetRect(const qv_rect& rect) override { rect_ = rect; }
    bool IsMultiline() const override { return is_multiline_; }
    void SetMultiline(bool multiline) override { is_multiline_ = multiline; }
    void SetAlignment(TextAlignment alignment) override { alignment_ = alignment; }
    void SetStyledLines(bool on) override { has_styled_lines_ = on; }

    const std::u16string& GetText() override { return source_.text; }
    qv_size GetSize() const override;
    double GetScaledValue() const override;
    Text::Layout* GetTextLayout() override { return layout_.Get(); }
    std::optional<CaretPlace> GetCaretRect(const CaretPosition& position) override;
    std::optional<CaretPosition> HitTest(const qv_point& point, bool after) override;
    bool IsInside(const qv_point& point) override { return layout_ && layout_->HitTestPoint(point).is_inside; }
    CaretPosition MoveCaret(const CaretPosition& position, CaretMove move) override;

private:
    Letters ReadLetters(const XHTML::IRichTextStyle& style, double scale) const;
    SFontChoice FindFont() const;
    void Build(Source source);
    bool HasOutgrown();
    const CaretLine& GetLine(std::uint32_t number);
    std::uint32_t FindLine(const CaretPosition& position);

    ControlLook look_;
    bool is_multiline_;
    bool has_styled_lines_ = false;
    TextAlignment alignment_;
    qv_rect rect_;
    double size_ = 12;
    std::u16string font_;
    std::optional<Text::LineSpacing> spacing_;

    Source source_;
    ISmartPtr<Text::Layout> layout_;
    /// How many lines fitted last; nothing before the first layout.
    std::optional<std::uint32_t> fitting_lines_;
    /// The one where the caret was last.
    std::optional<std::uint32_t> caret_line_number_;
    CaretLine caret_line_;
};

/// Text from right to left begins at the right.
void Align(Source& source, TextAlignment alignment)
{
    source.is_right_to_left = Text::StartsRightToLeft(source.text);
    const bool begins = alignment == TextAlignment::Right ? source.is_right_to_left : !source.is_right_to_left;
    source.alignment = alignment == TextAlignment::Center ? Text::Alignment::Center
                       : begins                           ? Text::Alignment::Leading
                                                          : Text::Alignment::Trailing;
}

/// Of a font, see `Source::spacing`.
std::optional<std::pair<double, double>> FindNaturalSpacing(const SFontChoice& font)
{
    const Text::FacePtr face = OS::GetSystemFaces()->GetFace(font);
    if (!face) return {};
    const Text::FontMetrics& metrics = face->GetMetrics();
    const double em = metrics.units_per_em;
    return std::pair((metrics.ascent + metrics.descent + metrics.line_gap) / em, metrics.ascent / em);
}

Letters CTextBlock::ReadLetters(const XHTML::IRichTextStyle& style, double scale) const
{
    Letters letters;
    letters.font = GetFaceOf(style);
    letters.size = style.GetFontSize() * scale;
    if (has_styled_lines_) letters.line_height = style.GetLineHeight().ToPoints(style.GetFontSize()) * scale;
    letters.rise = style.GetVerticalAlign() * scale;
    letters.is_underlined = style.IsUnderline();
    letters.is_struck_out = style.IsStrikeOut();
    const bool has_one_color = look_.flags & Graphics::PDFRenderFlag::OutlineText;
    const CColorValue color = (has_one_color ? look_.text_color : style.GetColor()).ToRGB();
    std::ranges::copy(color.GetFloats(), letters.color.begin());
    return letters;
}

bool CTextBlock::LayoutRichText(XHTML::IRichText& text, bool in_pixels)
{
    const double scale = size_ * (in_pixels ? look_.resolution / 72.0 : 1);
    const XHTML::RichTextStylePtr base = text.GetEndStyle();
    Source source;
    source.text = text.GetText();
    source.width = rect_.width;
    source.wraps = is_multiline_;
    const Letters base_letters = ReadLetters(*base, scale);
    source.font = base_letters.font;
    source.size = base_letters.size;
    alignment_ = base->GetAlign();
    Align(source, alignment_);

    XHTML::RichTextStylePtr last;
    for (std::uint32_t unit = 0; unit < source.text.size(); ++unit) {
        const XHTML::RichTextStylePtr style = text.GetStyleAt(unit);
        if (style != last) source.letters.push_back(ReadLetters(*style, scale));
        source.letters.back().end = unit + 1;
        last = style;
    }
    const auto has_other_lines = [&](const Letters& one) {
        const Letters& first = source.letters.front();
        return one.size != first.size || one.line_height != first.line_height;
    };
    if (source.size > 0 && !source.letters.empty() && std::ranges::none_of(source.letters, has_other_lines)) {
        const Letters& all = source.letters.front();
        const auto natural = all.line_height > 0 ? FindNaturalSpacing(all.font) : std::nullopt;
        if (natural)
            source.spacing = std::pair(all.line_height / source.size, natural->second * all.size / source.size);
    }
    Build(std::move(source));
    return HasOutgrown();
}

SFontChoice CTextBlock::FindFont() const
{
    CApp& app = CApp::Instance();
    if (!font_.empty()) {
        if (const std::optional<SFontChoice> known = app.FindCustomFont(font_, false)) return *known;
        SFontChoice family{font_, RegularStyle};
        if (app.FindFontWithArialFallback(family, FontMethod::System)) return family;
    }
    return {look_.note_font, RegularStyle};
}

bool CTextBlock::LayoutPlainText(std::u16string_view text, double scale)
{
    const double usual_size = look_.note_font_size != 0 ? look_.note_font_size : 10;
    Source source;
    source.text = text;
    source.font = FindFont();
    source.size = scale * (size_ != 0 ? size_ : usual_size);
    source.width = rect_.width;
    source.wraps = is_multiline_;
    Align(source, alignment_);
    if (spacing_)
        source.spacing = std::pair(spacing_->height, spacing_->baseline);
    else
        source.spacing = FindNaturalSpacing(source.font);
    Build(std::move(source));
    return HasOutgrown();
}

void CTextBlock::SetTextFormat(const qv_rect& rect, double size, std::u16string_view font,
                               const std::optional<Text::LineSpacing>& spacing)
{
    rect_ = rect;
    size_ = size;
    font_ = font;
    spacing_ = spacing;
}

void CTextBlock::Build(Source source)
{
    if (layout_ && source == source_) return;
    source_ = std::move(source);
    Text::Format format;
    format.font = source_.font;
    format.size = source_.size;
    format.alignment = source_.alignment;
    format.is_right_to_left = source_.is_right_to_left;
    format.wraps = source_.wraps;
    if (source_.spacing)
        format.line_spacing = {source_.spacing->first * source_.size, source_.spacing->second * source_.size};
    layout_ = MakeRef<Text::Layout>(source_.text, format, source_.width, INFINITY, OS::GetSystemFaces());
    caret_line_number_.reset();

    std::uint32_t first = 0;
    for (const Letters& letters : source_.letters) {
        const CColorValue color(ColorKind::RGB, {letters.color[0], letters.color[1], letters.color[2]});
        layout_->SetStyle(first, letters.end,
                          {letters.font, letters.size, letters.is_underlined, letters.is_struck_out,
                           MakeRef<CTextEffect>(color, letters.rise)});
        first = letters.end;
    }
}

/// Only what grows can outgrow its rectangle: a text that was too high from the beginning may be edited.
bool CTextBlock::HasOutgrown()
{
    const Text::Layout::Metrics metrics = layout_->GetMetrics();
    const double width = is_multiline_ ? metrics.width : metrics.full_width;
    const bool has_more_lines = is_multiline_ && fitting_lines_ && metrics.line_count > *fitting_lines_;
    constexpr double room_below = 1;
    const bool has_outgrown =
        width > rect_.width + GeometryTolerance || (has_more_lines && metrics.height - rect_.height > room_below);
    if (!has_outgrown || !fitting_lines_) fitting_lines_ = metrics.line_count;
    return has_outgrown;
}

qv_size CTextBlock::GetSize() const
{
    if (!layout_) return {};
    const Text::Layout::Metrics metrics = layout_->GetMetrics();
    return {metrics.full_width, metrics.height};
}

double CTextBlock::GetScaledValue() const
{
    return layout_ ? layout_->GetLines().front().height : 0;
}

const CaretLine& CTextBlock::GetLine(std::uint32_t number)
{
    if (caret_line_number_ == number) return caret_line_;
    const std::vector<Text::Layout::Line>& lines = layout_->GetLines();
    const Text::Layout::Line& line = lines[number];
    caret_line_ = {};
    caret_line_.cells = layout_->GetCells(number);
    caret_line_.first = line.first;
    caret_line_.end = line.first + line.length - line.break_length;
    const bool goes_on_below = !line.break_length && number + 1 < lines.size() && !caret_line_.cells.empty();
    const bool ends_in_blank =
        goes_on_below && TrimLeft(source_.text.substr(caret_line_.cells.back().first, 1)).empty();
    if (ends_in_blank) caret_line_.end = caret_line_.cells.back().first;
    caret_line_.goes_on = goes_on_below && !ends_in_blank;
    caret_line_.is_right_to_left = source_.is_right_to_left;
    caret_line_.start = layout_->HitTestPosition(line.first).box;
    caret_line_number_ = number;
    return caret_line_;
}

std::uint32_t CTextBlock::FindLine(const CaretPosition& position)
{
    const std::uint32_t number = layout_->FindLine(position.index);
    return position.follows && number > 0 && GetLine(number - 1).EndsAt(position) ? number - 1 : number;
}

std::optional<CaretPlace> CTextBlock::GetCaretRect(const CaretPosition& position)
{
    if (!layout_) return {};
    CaretPlace place = GetLine(FindLine(position)).PlaceCaret(position.index);
    place.box.x += rect_.x;
    place.box.y += rect_.y;
    return place;
}

std::optional<CaretPosition> CTextBlock::HitTest(const qv_point& point, bool after)
{
    if (!layout_) return {};
    if (!after) return layout_->HitTestPoint(point).cell.first;
    return GetLine(layout_->FindLineAt(point.y)).FindCaret(point.x);
}

CaretPosition CTextBlock::MoveCaret(const CaretPosition& position, CaretMove move)
{
    if (!layout_) return position;
    const std::uint32_t number = FindLine(position);
    const std::uint32_t count = std::uint32_t(layout_->GetLines().size());
    const CaretLine& line = GetLine(number);
    switch (move) {
    case CaretMove::LineStart: return line.first;
    case CaretMove::LineEnd: return line.GetEnd();
    case CaretMove::Left: return position.index == 0 ? 0 : layout_->HitTestPosition(position.index - 1).first;
    case CaretMove::Right: {
        const Text::Layout::Cell cell = layout_->HitTestPosition(position.index);
        return cell.first + cell.length;
    }
    case CaretMove::Up:
    case CaretMove::Down: break;
    }
    const bool is_up = move == CaretMove::Up;
    if (is_up ? number == 0 : number + 1 == count) return position;
    const double x = GetCaretX(line.PlaceCaret(position.index));
    return GetLine(is_up ? number - 1 : number + 1).FindCaret(x);
}

} // namespace

TextLayoutPtr CreateTextLayout(bool multiline, TextAlignment alignment)
{
    return MakeRef<CTextBlock>(multiline, alignment);
}

} // namespace QV::Controls
