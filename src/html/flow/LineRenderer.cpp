/*
 * Puts one finished line of a paragraph onto a page, or holds it back when it would run over the
 * lower edge. CXHTMLLine::Render decides that and hands the line to a CLineRenderer, which settles
 * the alignment and the width of blanks first and then walks the items in reading order with x_ as
 * a pen. Letters go into one shared text object, while backgrounds and link areas gather in boxes_
 * and are drawn after the walk. Items keep their state between calls, so a line that was cut by
 * the end of a page can be rendered again and goes on with what isn't done.
 */
#include "html/flow/LineRenderer.h"

#include "content/objects/TextMarks.h"
#include "html/flow/Layouter.h"

namespace QV::XHTML {

namespace {

/// "font-size: 0" is a usual way to close gaps.
constexpr double LeastFontSize = 0.01;

// Items that fail this put no letters on the page, but RenderText can still give them an area and
// Render still moves on by their width.
bool IsSeen(const CXHTMLTextItem& item)
{
    return !item.GetPart().IsEmpty() && item.GetStyle()->GetFontSize() >= LeastFontSize;
}

} // namespace

// The line decides, the renderer draws

bool CXHTMLLine::MustWait(double top, const SPageArea& page) const
{
    const double height = std::max(GetHeight(), GetFloatHeight());
    // Boxes with a place of their own find their page themselves.
    if (height <= 0 || !page.MayWait(top) || top + height <= page.GetBottom() + GeometryTolerance) return false;
    // Tables are cut between their lines, and so is what no page has room for.
    return std::ranges::none_of(items_, [&](const auto& item) {
        return item->GetObjectType() == ObjectType::Table ||
               (item->GetObjectType() == ObjectType::Context && item->GetRect().height > page.area.height);
    });
}

// The state sums up those of the items: Done if all are, None if none has begun, otherwise Part. A
// line without items is Done, as all_of holds for an empty list.
PlaceState CXHTMLLine::Render(Content::CRichCollection& target, const qv_point& origin, SPageArea& page)
{
    // Only a line that hasn't begun may wait; one with something on an earlier page has to go on
    // here. Leaving before the renderer is made keeps the target as it was.
    if (GetState() == PlaceState::None && MustWait(GetRect().y + origin.y, page)) return PlaceState::None;
    CLineRenderer(*this, target, origin, page).Render();
    const auto has = [&](PlaceState state) { return [=](const auto& item) { return item->GetState() == state; }; };
    if (std::ranges::all_of(items_, has(PlaceState::Done))) return PlaceState::Done;
    return std::ranges::all_of(items_, has(PlaceState::None)) ? PlaceState::None : PlaceState::Part;
}

// index_ is read before the line appends anything, so it counts the objects that come before the
// line's own. The boxes carry it to the functions that draw decorations.
CLineRenderer::CLineRenderer(CXHTMLLine& line, Content::CRichCollection& target, const qv_point& origin,
                             SPageArea& page)
    : line_(line),
      target_(target),
      page_(page),
      place_(line.GetRect().GetOrigin() + origin, line.GetRect().GetSize()),
      index_(target.GetCount())
{}

void CLineRenderer::Render()
{
    is_right_to_left_ = !line_.items_.empty() && line_.GetLeadingStyle().IsRightToLeft();
    // GetX reads the direction and sets word_spacing_, so it has to come after the line above and
    // before the sum below, which includes the changed blanks. GetLeft can mirror places only once
    // end_ is complete.
    x_ = start_ = end_ = GetX();
    for (const auto& item : line_.items_)
        if (!item->IsFloating()) end_ += GetItemWidth(*item);
    for (const auto& item : line_.items_) {
        // Done items are skipped but still move x_, so that the others stand where they would have
        // stood in the first pass.
        const bool is_done = item->GetState() == PlaceState::Done;
        switch (item->GetObjectType()) {
        case ObjectType::Text:
            if (!is_done) RenderText(static_cast<CXHTMLTextItem&>(*item));
            break;
        case ObjectType::Image:
            if (!is_done) RenderImage(static_cast<CXHTMLImageItem&>(*item));
            break;
        case ObjectType::Rule:
            if (!is_done) RenderRule(static_cast<const CHRItem&>(*item));
            item->MarkDone();
            break;
        default:
            if (!is_done) RenderObject(static_cast<CContextItem&>(*item));
        }
        if (!item->IsFloating()) x_ += GetItemWidth(*item);
    }
    // This waits until all letters are there, because one underline may run through several items.
    if (text_) {
        Decorate(true);
        Decorate(false);
    }
    if (!boxes_.empty()) DrawInlineDecorations(target_, boxes_, page_.layouter);
}

/// What may change its width.
std::uint32_t CLineRenderer::CountGaps() const
{
    std::uint32_t gaps = 0;
    for (const auto& item : line_.items_)
        if (item->GetObjectType() == ObjectType::Text) gaps += static_cast<const CXHTMLTextItem&>(*item).GetPart().gaps;
    return gaps;
}

/// Where the first item begins, by the alignment.
double CLineRenderer::GetX()
{
    const double x = place_.x + line_.offset_, room = line_.available_ - line_.used_;
    // The missing width is taken from the gaps in equal shares: 300 available, 306 used and 12
    // gaps make -0.5 for each.
    if (line_.is_squeezed_ && room < 0) {
        const std::uint32_t gaps = CountGaps();
        word_spacing_ = gaps ? room / gaps : 0;
    }
    // A squeezed or overfull line leaves here and begins at the near edge, whatever its alignment.
    if (line_.items_.empty() || room <= 0 || line_.items_.front()->GetObjectType() == ObjectType::Table) return x;
    const IStyle& style = line_.GetLeadingStyle();
    // Only a wrapped line is stretched: 30 of room over 6 gaps adds 5 to each. Without gaps, or if
    // the line ended otherwise, the blanks stay as they are, and text from right to left is moved
    // by the room to reach the right edge.
    if (style.IsJustified()) {
        const std::uint32_t gaps = CountGaps();
        if (line_.is_wrapped_ && gaps) word_spacing_ = room / gaps;
        return is_right_to_left_ && word_spacing_ == 0 ? x + room : x;
    }
    switch (style.GetTextAlign()) {
    case TextAlign::Center: return x + room / 2;
    case TextAlign::Right: return x + room;
    default: return x;
    }
}

// Without a special alignment the item's baseline meets that of the line: with the line's at 20,
// an item that stands 12 above its own begins at 8. Middle puts the centre of the item on the
// baseline instead.
double CLineRenderer::GetTop(const CXHTMLItem& item) const
{
    const double height = item.GetRect().height, baseline = line_.GetBaseline();
    if (item.IsFloating() || item.GetObjectType() == ObjectType::Table) return 0;
    switch (item.GetStyle()->GetVerticalAlign()) {
    case VerticalAlign::Top: return 0;
    case VerticalAlign::Middle: return baseline - height / 2;
    case VerticalAlign::TextBottom: return place_.height - height;
    default: return baseline - item.GetBaseline();
    }
}

// Right only after GetX has set word_spacing_. A part 100 wide with 4 gaps takes 120 at a spacing
// of 5.
double CLineRenderer::GetItemWidth(const CXHTMLItem& item) const
{
    if (item.GetObjectType() != ObjectType::Text) return item.GetRect().width;
    const auto& part = static_cast<const CXHTMLTextItem&>(item).GetPart();
    return part.GetFullWidth() + word_spacing_ * part.gaps;
}

// Text

void CLineRenderer::RenderText(CXHTMLTextItem& item)
{
    if (IsSeen(item)) AddLetters(item);
    if (item.GetAnchor() || HasDecoration(*item.GetStyle(), false, true)) AddArea(item);
    // This holds for items that drew nothing too; otherwise the line could never become Done.
    item.MarkDone();
}

// Later runs simply follow in the line's one text object, so a distance between items, be it
// insets or a picture, has to be written into a run as an adjustment.
void CLineRenderer::AddLetters(const CXHTMLTextItem& item)
{
    const CXHTMLTextItem::Part& part = item.GetPart();
    const double start = x_ + part.leading;
    if (!text_) {
        text_ = &target_.Append<Content::CRichText>();
        // With a width of 0 GetLeft mirrors the point itself, so text from right to left has its
        // origin at its right end.
        text_->InitMatrix(qv_matrix::Translation(GetLeft(start, 0), place_.y + line_.GetBaseline()));
        text_end_ = start;
    }
    const std::uint32_t first = text_->GetLength();
    const bool is_behind_gap = !IsNearZero(start - text_end_);
    const double spacing = part.gaps ? word_spacing_ : 0;
    // The spacing goes either to the blanks or, for a rule, to all letters, never to both.
    const Content::CTextRuns runs = part.text->CloneTo(target_.GetRootContent(), part.first, part.end,
                                                       part.is_rule ? 0 : spacing, part.is_rule ? spacing : 0);
    for (Content::TextRunPtr run : runs.GetList()) {
        // A place where the line might have ended would part a word for those who search it.
        if (run->text == u"\u200B") continue;
        // The first letters say which way all of the text runs.
        if (text_->GetLength() == 0 && run->style->IsRightToLeft() != is_right_to_left_)
            run = run->WithStyle(run->style->WithDirection(is_right_to_left_));
        // The length stays at `first` until a run is really added, so a skipped zero-width space
        // doesn't use up the gap. The run is shared and const, hence the copy. If the last letters
        // ended at 80 and these start at 95, the distance is 15, or -15 from right to left.
        if (is_behind_gap && text_->GetLength() == first) {
            Content::TextRun moved = *run;
            const double distance = is_right_to_left_ ? text_end_ - start : start - text_end_;
            moved.place.adjustment += Content::MakeAdjustment(*run->style, distance);
            text_->AppendRun(std::make_shared<const Content::TextRun>(std::move(moved)));
        } else {
            text_->AppendRun(run);
        }
    }
    page_.layouter.CountRuns(runs.GetCount());
    // The trailing inset is left out, so that the next item sees it as a gap.
    text_end_ = start + part.width + spacing * part.gaps;
    stretches_.push_back({&item, first, text_->GetLength(), is_behind_gap});
    page_.layouter.SetPageHasContent();
}

/// What the element covers in this line, for its background and its link.
void CLineRenderer::AddArea(const CXHTMLTextItem& item)
{
    const CXHTMLTextItem::Part& part = item.GetPart();
    const IStyle& style = *item.GetStyle();
    const double size = style.GetFontSize(), reference = place_.width;
    const double above = style.GetPaddingTop(reference), below = style.GetPaddingBottom(reference);
    // A part without letters gets padding only on a side where it has an inset, so that the
    // closing edge of an element doesn't bring the padding of its start as well.
    const double left = part.leading > 0 || !part.IsEmpty() ? style.GetPaddingLeft(reference) : 0;
    const double right = part.trailing > 0 || !part.IsEmpty() ? style.GetPaddingRight(reference) : 0;
    const double baseline = place_.y + line_.GetBaseline() + style.GetBaselineShift();
    const double width = GetItemWidth(item) - part.leading - part.trailing;
    const double full_width = left + width + right;
    // The height comes from the font size and not from the line: size 10 on a baseline at 50
    // covers 40 to 52 before padding.
    boxes_.push_back({{GetLeft(x_ + part.leading - left, full_width), baseline - size - above, full_width,
                       1.2 * size + above + below},
                      item.GetStylePtr(),
                      index_,
                      item.GetAnchor(),
                      true,
                      part.flags});
}

/// Underlined letters beside each other share a line, unless they differ in size or colour, or are links set apart.
void CLineRenderer::Decorate(bool underline)
{
    const auto is_decorated = [&](const Stretch& stretch) {
        const IStyle& style = *stretch.item->GetStyle();
        return underline ? style.IsUnderline() : style.IsLineThrough();
    };
    const auto belong_together = [](const Stretch& a, const Stretch& b) {
        const IStyle &left = *a.item->GetStyle(), &right = *b.item->GetStyle();
        if (b.is_behind_gap && a.item->GetAnchor() != b.item->GetAnchor()) return false;
        return IsNearZero(left.GetFontSize() - right.GetFontSize()) && left.GetColor().IsEqual(right.GetColor());
    };
    for (auto first = stretches_.begin(); first != stretches_.end();) {
        auto next = std::next(first);
        if (is_decorated(*first)) {
            while (next != stretches_.end() && is_decorated(*next) && belong_together(*first, *next)) ++next;
            // Its style serves for all, since each stretch was compared with the first. Stretches
            // follow each other in the text without holes, so these two ends enclose just their
            // letters.
            DecorateStretch(first->first, std::prev(next)->end, *first->item->GetStyle(), underline);
        }
        first = next;
    }
}

void CLineRenderer::DecorateStretch(std::uint32_t first, std::uint32_t end, const IStyle& style, bool underline)
{
    // Blanks at the ends get no mark: " ab " at 4 to 8 shrinks to 5 to 7, and a stretch of blanks
    // alone to nothing.
    const Content::CTextRuns& runs = text_->GetRuns();
    while (first < end && runs.GetUnit(first) == u' ') ++first;
    while (first < end && runs.GetUnit(end - 1) == u' ') --end;
    if (first == end) return;
    Content::CBaseBrush* color = CreateColorBrush(target_.GetRootContent(), style.GetColor());
    if (!color) return;
    const auto mark = underline ? Content::TextMark::Underline : Content::TextMark::Strikeout;
    Content::MarkLetters(target_, *text_, first, end, mark, color, style.GetFontSize() / 12);
}

// What isn't text

void CLineRenderer::RenderImage(CXHTMLImageItem& item)
{
    const IStyle& style = *item.GetStyle();
    // A float brings its own x, counted from the left edge of the line and never mirrored; other
    // pictures stand at the pen.
    qv_rect box(item.IsFloating() ? place_.x + item.GetRect().x : GetLeft(x_, item.GetRect().width),
                place_.y + GetTop(item), item.GetRect().GetSize());
    // The box of a picture that is a block has these around it.
    const bool is_block = style.GetDisplay() == Display::Block || style.GetDisplay() == Display::ListItem;
    const double reference = place_.width;
    if (!is_block || item.IsFloating()) {
        // From the whole box to the picture: at 50 and 120 wide with insets of 10, the picture
        // stands at 60 and is 100 wide. Padding of 4 is added again below, so the decorated box
        // runs from 56 and is 108 wide.
        const double left = style.GetLeftInset(reference), right = style.GetRightInset(reference);
        const double top = style.GetTopInset(reference), bottom = style.GetBottomInset(reference);
        box = {box.x + left, box.y + top, box.width - left - right, box.height - top - bottom};
    }
    // Before the size is checked, so that a picture with no room left inside its insets doesn't
    // keep the line unfinished.
    item.MarkDone();
    if (box.width <= 0 || box.height <= 0) return;
    DrawPicture(target_, item.GetImage(), box);
    const double left = style.GetPaddingLeft(reference), top = style.GetPaddingTop(reference);
    box = {box.x - left, box.y - top, box.width + left + style.GetPaddingRight(reference),
           box.height + top + style.GetPaddingBottom(reference)};
    boxes_.push_back(
        {box, item.GetStylePtr(), index_, item.GetAnchor(), true, FragmentFlag::Opens | FragmentFlag::Closes});
    page_.layouter.SetPageHasContent();
}

void CLineRenderer::RenderRule(const CHRItem& item)
{
    const IStyle& style = *item.GetStyle();
    const double reference = place_.width, room = reference - style.GetWidth(reference);
    const double left = style.GetBorderLeftWidth(), right = style.GetBorderRightWidth();
    const double padding = style.GetPaddingLeft(reference), padding_top = style.GetPaddingTop(reference);
    const double shift = style.GetTextAlign() == TextAlign::Center  ? room / 2
                         : style.GetTextAlign() == TextAlign::Right ? room
                                                                    : 0;
    // Borders lie within the rule's width and padding outside it: a rule of 200 centred in 400 is
    // shifted by 100, and with borders of 1 and no padding its box starts at 101 and is 198 wide.
    const qv_rect box(place_.x + line_.offset_ + shift + left - padding,
                      place_.y + style.GetBorderTopWidth() - padding_top,
                      style.GetWidth(reference) + padding + style.GetPaddingRight(reference) - left - right,
                      style.GetHeight(1) + padding_top + style.GetPaddingBottom(reference));
    DrawBoxDecoration(target_, {box, item.GetStylePtr(), index_, nullptr}, &page_.layouter, Edge::All,
                      BorderPlace::BelowContent);
    page_.layouter.SetPageHasContent();
}

void CLineRenderer::RenderObject(CContextItem& item)
{
    // Tables stand in the text.
    if (item.GetStyle()->GetPosition() == Position::Absolute && item.GetObjectType() == ObjectType::Context) {
        // Where the box would stand if it were part of the line, for GetPositionedPlace to start
        // from.
        const qv_point usual(GetLeft(x_, 0), place_.y);
        const PlacedObjectPtr box(&item.GetObject());
        // How wide the element around it is isn't known.
        const qv_rect own(usual, qv_size(box->GetRect().width, place_.height));
        const qv_rect container = IsPositionedInText(*item.GetStyle()) ? own : page_.container;
        // The box is only noted in the page's list here, and the item counts as done even if there
        // is no list.
        if (page_.positioned) page_.positioned->push_back({box, GetPositionedPlace(*box, container, usual)});
        return item.MarkDone();
    }
    const double x = item.IsFloating() ? place_.x + item.GetRect().x : GetLeft(x_, item.GetRect().width);
    const PlaceState state = item.GetObject().Place(target_, {x, place_.y + GetTop(item)}, page_);
    // The old state stays, so an object that was begun on an earlier page remains Part.
    if (state == PlaceState::None) return;
    item.SetState(state);
    if (!item.GetAnchor()) return;
    qv_rect area({x, place_.y + GetTop(item)}, item.GetRect().GetSize());
    // An object that goes on across pages gets a link area only for what lies on this one.
    ClipBoxToArea(area, page_.area);
    boxes_.push_back({area, item.GetStylePtr(), index_, item.GetAnchor(), false});
}

} // namespace QV::XHTML
