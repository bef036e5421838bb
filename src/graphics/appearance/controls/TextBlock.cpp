// Text of fields and notes, broken into lines.
#include "fonts/matching/SystemFaces.h"
#include "graphics/PDFRenderOptions.h"
#include "graphics/appearance/controls/CaretLine.h"
#include "graphics/appearance/controls/ControlLook.h"
#include "pdf/annots/building/BoxText.h"
#include "platform/App.h"
#include "platform/text/TextHelpers.h"

namespace QV::Controls {

namespace {

// The setters only store what they are given; nothing is composed until LayoutRichText or
// LayoutPlainText gathers a source and hands it to Build. Build keeps the old layout when the
// source is equal, and HasOutgrown then measures the result against the rectangle. Carets and
// clicks are answered from that layout, so a new width shows in them only after the next layout
// call.
class CTextBlock final : public CRefCounter<ITextLayout> {
public:
    CTextBlock(bool multiline, TextAlignment alignment) : is_multiline_(multiline), alignment_(alignment) {}

    void SetLook(const ControlLook& look) override { look_ = look; }
    bool LayoutRichText(XHTML::IRichText& text, bool in_pixels) override;
    bool LayoutPlainText(std::u16string_view text, double scale) override;
    void SetTextFormat(const qv_rect& rect, double size, std::u16string_view font,
                       const std::optional<Text::LineSpacing>& spacing) override;
    void SetFaces(const ISmartPtr<Text::FaceSource>& faces, const std::optional<SFontChoice>& face) override;
    void SetOverhang(double overhang) override { overhang_ = overhang; }
    void SetComb(const std::optional<Text::Comb>& comb) override { comb_ = comb; }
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
    SFontChoice FindFont() const;
    void Build(PDF::SBoxText source);
    double GetFullWidth() const;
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
    ISmartPtr<Text::FaceSource> faces_;
    std::optional<SFontChoice> face_;
    std::optional<Text::Comb> comb_;
    double overhang_ = 0;

    // What layout_ was composed from. Build compares against it, and the positions in the layout
    // are indices into its text, so the two have to change together.
    PDF::SBoxText source_;
    ISmartPtr<Text::Layout> layout_;
    /// How many lines fitted last; nothing before the first layout.
    std::optional<std::uint32_t> fitting_lines_;
    /// The one where the caret was last.
    std::optional<std::uint32_t> caret_line_number_;
    // Holds good only while caret_line_number_ has a value. There is a single one, so loading
    // another line overwrites it.
    CaretLine caret_line_;
};

/// As shares of the size.
std::optional<Text::LineSpacing> FindNaturalSpacing(const SFontChoice& font)
{
    const Text::FacePtr face = OS::GetSystemFaces()->GetFace(font);
    if (!face) return {};
    const Text::FontMetrics& metrics = face->GetMetrics();
    const double em = metrics.units_per_em;
    // Ascent 900, descent 200 and gap 100 in an em of 1000 give a height of 1.2 and a baseline at
    // 0.9.
    return Text::LineSpacing{(metrics.ascent + metrics.descent + metrics.line_gap) / em, metrics.ascent / em};
}

bool CTextBlock::LayoutRichText(XHTML::IRichText& text, bool in_pixels)
{
    // A size of 12 at a resolution of 144 becomes 12 * 144 / 72 = 24 with in_pixels, and stays 12
    // without.
    PDF::SBoxText source = PDF::ReadBoxText(text, size_ * (in_pixels ? look_.resolution / 72.0 : 1));
    for (PDF::SLetters& letters : source.letters) {
        if (!has_styled_lines_) letters.line_height = 0;
        if (look_.flags & Graphics::PDFRenderFlag::OutlineText) letters.color = look_.text_color;
    }
    Build(std::move(source));
    return HasOutgrown();
}

SFontChoice CTextBlock::FindFont() const
{
    // The first that is there wins: the face that was set, a custom font of that name, a system
    // family, and at last the font for notes, which is also taken when no name was given.
    if (face_) return *face_;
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
    // A size of 0 means that none was set. With note_font_size 0 as well, a scale of 1.5 gives 1.5
    // * 10 = 15.
    const double usual_size = look_.note_font_size != 0 ? look_.note_font_size : 10;
    const double size = scale * (size_ != 0 ? size_ : usual_size);
    const SFontChoice font = FindFont();
    const PDF::HorizontalPlace place = alignment_ == TextAlignment::Center  ? PDF::HorizontalPlace::Center
                                       : alignment_ == TextAlignment::Right ? PDF::HorizontalPlace::Right
                                                                            : PDF::HorizontalPlace::Left;
    PDF::SBoxText source = PDF::MakeBoxText(std::u16string(text), {.face = font, .size = size}, place);
    source.has_looks = false;
    source.spacing = spacing_ ? spacing_ : FindNaturalSpacing(font);
    // Up to here the spacing is a share of the font size, whether it was set or comes from the
    // face. At size 10 a height of 1.2 and a baseline of 0.9 become 12 and 9.
    if (source.spacing) source.spacing = {source.spacing->height * size, source.spacing->baseline * size};
    source.comb = comb_;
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

void CTextBlock::SetFaces(const ISmartPtr<Text::FaceSource>& faces, const std::optional<SFontChoice>& face)
{
    // The faces aren't part of the source that Build compares, so an unchanged text would keep its
    // letters from the old ones unless the layout is dropped here. The single face needs no such
    // step, as it reaches the source through FindFont.
    if (faces != faces_) layout_ = nullptr;
    faces_ = faces;
    face_ = face;
}

void CTextBlock::Build(PDF::SBoxText source)
{
    source.width = rect_.width;
    source.wraps = is_multiline_;
    source.overhang = overhang_;
    // Width, wrapping and overhang have to be filled in before this comparison, or a change in
    // them would go unnoticed. The height of the rectangle isn't put in; HasOutgrown reads it
    // afresh after each layout.
    if (layout_ && source == source_) return;
    source_ = std::move(source);
    layout_ = PDF::ComposeBoxText(source_, faces_ ? faces_ : OS::GetSystemFaces());
    // The same number may now stand for a line with other cells.
    caret_line_number_.reset();
}

/// Behind the last cell of a comb is no gap.
double CTextBlock::GetFullWidth() const
{
    // With a pitch of 20 and cells of 15, the 5 behind the last cell are taken off. Needs a
    // layout, as HasOutgrown does.
    return layout_->GetMetrics().full_width - (comb_ ? comb_->pitch - comb_->cell : 0);
}

/// Only what grows can outgrow its rectangle: a text that was too high from the beginning may be edited.
bool CTextBlock::HasOutgrown()
{
    const Text::Layout::Metrics metrics = layout_->GetMetrics();
    const double width = is_multiline_ ? metrics.width : GetFullWidth();
    // The first layout has nothing to compare with, so only its width can make it outgrow.
    const bool has_more_lines = is_multiline_ && fitting_lines_ && metrics.line_count > *fitting_lines_;
    constexpr double room_below = 1;
    const bool has_outgrown =
        width > rect_.width + GeometryTolerance || (has_more_lines && metrics.height - rect_.height > room_below);
    // Say 3 lines were laid out first. A fourth that makes the text 8 too high is reported, and
    // the count stays at 3, so the next layout reports it again until a line goes or the rectangle
    // grows. Had the fourth fitted, 4 would be the new measure.
    if (!has_outgrown || !fitting_lines_) fitting_lines_ = metrics.line_count;
    return has_outgrown;
}

qv_size CTextBlock::GetSize() const
{
    if (!layout_) return {};
    return {GetFullWidth(), layout_->GetMetrics().height};
}

double CTextBlock::GetScaledValue() const
{
    return layout_ ? layout_->GetLines().front().height : 0;
}

const CaretLine& CTextBlock::GetLine(std::uint32_t number)
{
    // An empty number equals none, so after a reset the line is always read anew.
    if (caret_line_number_ == number) return caret_line_;
    const std::vector<Text::Layout::Line>& lines = layout_->GetLines();
    const Text::Layout::Line& line = lines[number];
    caret_line_ = {};
    caret_line_.cells = layout_->GetCells(number);
    caret_line_.first = line.first;
    // A line from 10 with 6 units, 1 of them its break, ends at 15, before the break.
    caret_line_.end = line.first + line.length - line.break_length;
    const bool goes_on_below = !line.break_length && number + 1 < lines.size() && !caret_line_.cells.empty();
    const bool ends_in_blank =
        goes_on_below && TrimLeft(source_.text.substr(caret_line_.cells.back().first, 1)).empty();
    // A line from 10 with 6 units that wraps at a blank ends at 15, before the blank, while the
    // next begins at 16. Without the blank both places are 16, and goes_on marks that one index
    // then stands for two places.
    if (ends_in_blank) caret_line_.end = caret_line_.cells.back().first;
    caret_line_.goes_on = goes_on_below && !ends_in_blank;
    caret_line_.is_right_to_left = line.is_right_to_left;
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
    // The layout counts from its own corner, so the rectangle's origin is added to the box.
    // line_top stays as it is, since it counts from the upper edge of the text.
    place.box.x += rect_.x;
    place.box.y += rect_.y;
    return place;
}

std::optional<CaretPosition> CTextBlock::HitTest(const qv_point& point, bool after)
{
    if (!layout_) return {};
    if (!after) return layout_->HitTestPoint(point).cell.first;
    // The height alone chooses the line, so a point beside a line still finds a caret in it.
    return GetLine(layout_->FindLineAt(point.y)).FindCaret(point.x);
}

CaretPosition CTextBlock::MoveCaret(const CaretPosition& position, CaretMove move)
{
    if (!layout_) return position;
    const std::uint32_t number = FindLine(position);
    const std::uint32_t count = std::uint32_t(layout_->GetLines().size());
    // Has to come after FindLine, which may load the line above into the one place that this
    // reference points to.
    const CaretLine& line = GetLine(number);
    switch (move) {
    case CaretMove::LineStart: return line.first;
    case CaretMove::LineEnd: return line.GetEnd();
    // Goes by whole cells: if one covers units 4 and 5, a caret at 6 asks for position 5 and lands
    // on 4. Left and Right follow the order of the text, whatever the direction of the line.
    case CaretMove::Left: return position.index == 0 ? 0 : layout_->HitTestPosition(position.index - 1).first;
    case CaretMove::Right: {
        const Text::Layout::Cell cell = layout_->HitTestPosition(position.index);
        return cell.first + cell.length;
    }
    case CaretMove::Up:
    case CaretMove::Down: break;
    }
    const bool is_up = move == CaretMove::Up;
    // On the first line Up leaves the caret where it is, and so does Down on the last; this also
    // keeps the line numbers below within range.
    if (is_up ? number == 0 : number + 1 == count) return position;
    // Must be worked out before the next GetLine, which overwrites what line refers to.
    const double x = GetCaretX(line.PlaceCaret(position.index));
    return GetLine(is_up ? number - 1 : number + 1).FindCaret(x);
}

} // namespace

TextLayoutPtr CreateTextLayout(bool multiline, TextAlignment alignment)
{
    return MakeRef<CTextBlock>(multiline, alignment);
}

} // namespace QV::Controls
