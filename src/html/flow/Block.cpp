#include "html/flow/Block.h"

#include "html/Limits.h"

#include "html/flow/Decoration.h"
#include "html/flow/Layouter.h"

#include <limits>

namespace QV::XHTML {

namespace {

CXHTMLLine* AsLine(const BoxPtr& child)
{
    return child && child->GetObjectType() == ObjectType::Line ? static_cast<CXHTMLLine*>(child.Get()) : nullptr;
}

CXHTMLBlock* AsBlock(const BoxPtr& child)
{
    return child && child->GetObjectType() == ObjectType::Block ? static_cast<CXHTMLBlock*>(child.Get()) : nullptr;
}

} // namespace

bool CXHTMLBlock::IsPlain() const
{
    return !HasDecoration(*style_, false, false) && style_->GetPosition() != Position::Relative &&
           (!anchor_ || anchor_->GetLink().empty());
}

void CXHTMLBlock::KeepRoom(double least)
{
    const double insets = GetLeftInset() + GetRightInset();
    if (insets > 0 && width_ - insets < least) inset_share_ = std::clamp((width_ - least) / insets, 0.0, 1.0);
}

CXHTMLLine* CXHTMLBlock::GetLastLine() const
{
    return children_.empty() ? nullptr : AsLine(children_.back());
}

double CXHTMLBlock::GetOuterWidth() const
{
    constexpr double least_width = 10;
    const double insets = GetLeftInset() + GetRightInset();
    if (IsBare()) return width_;
    // That of a rule counts for the line inside.
    double width = role_ == Role::Rule ? 0 : style_->GetWidth(width_);
    if (IsNearZero(width)) width = width_ - insets;
    width = std::max(width, least_width);
    if (const auto most = style_->GetMaxWidth(width_)) width = std::min(width, *most);
    if (const auto least = style_->GetMinWidth(width_)) width = std::max(width, *least);
    // Pages made for a wide window: on paper nobody could move to what stands outside.
    return std::min(width, std::max(width_ - insets, least_width)) + insets;
}

// Places

double CXHTMLBlock::GetExtent() const
{
    double extent = 0;
    for (const BoxPtr& child : children_) {
        if (const CXHTMLLine* line = AsLine(child)) {
            extent = std::max(extent, line->GetUsedWidth() + line->GetFloatWidth());
        } else if (const CXHTMLBlock* block = AsBlock(child)) {
            const bool has_width = block->role_ != Role::Rule && !IsNearZero(block->style_->GetWidth(0));
            const double insets = block->GetLeftInset() + block->GetRightInset();
            extent = std::max(extent, has_width ? block->GetOuterWidth() : block->GetExtent() + insets);
        }
    }
    return extent;
}

bool CXHTMLBlock::HasPageBreak() const
{
    if (style_->GetPageBreakBefore() == PageBreak::Always || style_->GetPageBreakAfter() == PageBreak::Always)
        return true;
    return std::ranges::any_of(children_, [](const BoxPtr& child) {
        const CXHTMLBlock* block = AsBlock(child);
        return block && block->HasPageBreak();
    });
}

void CXHTMLBlock::ShrinkTo(double width)
{
    width_ = width;
    const double inner = GetOuterWidth() - GetLeftInset() - GetRightInset();
    for (const BoxPtr& child : children_) {
        if (CXHTMLLine* line = AsLine(child))
            line->LimitWidth(inner);
        else if (CXHTMLBlock* block = AsBlock(child))
            block->ShrinkTo(inner);
    }
}

/// The marker of a list item stands in front of the first line of its content, however deep that is; so may several, of
/// lists that begin with each other.
void CXHTMLBlock::JoinMarkers()
{
    // No page needs more beside each other.
    for (std::uint32_t left = Limits::JoinedMarkers; left > 0 && children_.size() > 1; --left) {
        CXHTMLLine* marker = AsLine(children_[0]);
        if (!marker || !marker->IsMarkerLine()) return;
        if (CXHTMLBlock* block = AsBlock(children_[1])) {
            if (block->role_ == Role::Rule) return;
            marker->MoveMarkers(block->GetLeftInset());
            block->children_.insert(block->children_.begin(), children_[0]);
        } else {
            AsLine(children_[1])->Prepend(*marker);
        }
        children_.erase(children_.begin());
    }
}

CXHTMLBlock::SEdge CXHTMLBlock::GetTopEdge() const
{
    if (IsBare() || is_continued_) return {};
    return {style_->GetMarginTop(width_), style_->GetBorderTopWidth(), style_->GetPaddingTop(width_)};
}

CXHTMLBlock::SEdge CXHTMLBlock::GetBottomEdge() const
{
    if (IsBare() || goes_on_) return {};
    return {style_->GetMarginBottom(width_), style_->GetBorderBottomWidth(), style_->GetPaddingBottom(width_)};
}

double CXHTMLBlock::GetPositionedHeight() const
{
    // What goes on elsewhere has its height there, too.
    if (positioned_.empty() || is_continued_ || goes_on_) return 0;
    return std::max(style_->GetHeight(0), style_->GetMinHeight(0).value_or(0));
}

void CXHTMLBlock::Arrange(double x, SFlow& flow)
{
    const SEdge top = GetTopEdge(), bottom = GetBottomEdge();
    const double left = GetLeftInset(), width = GetOuterWidth() - left - GetRightInset();
    const SFlow before = flow;
    flow.margin = std::max(flow.margin, top.margin);
    std::optional<double> start;
    if (top.IsThick()) {
        flow.y += flow.margin + top.border + top.padding;
        flow.margin = 0;
        start = flow.y;
    }
    JoinMarkers();
    bool has_content = false;
    for (const BoxPtr& child : children_) {
        const std::optional<double> child_top = ArrangeChild(*child, x + left, width, flow);
        if (!start) start = child_top;
        has_content |= child_top.has_value();
    }

    const double padding_left = IsBare() ? 0 : style_->GetPaddingLeft(width_) * inset_share_;
    const double full_width = width + padding_left + (IsBare() ? 0 : style_->GetPaddingRight(width_) * inset_share_);
    const double least = GetPositionedHeight();
    if (!has_content && least <= 0) {
        // Margins above and below collapse through it.
        flow.y = before.y;
        flow.margin = std::max({before.margin, top.margin, bottom.margin});
        SetRect({x + left - padding_left, flow.y + flow.margin, full_width, 0});
        return;
    }
    if (!start) start = flow.y += std::exchange(flow.margin, 0);
    if (const double more = *start + least - flow.y; more > 0) {
        flow.y += more;
        flow.margin = std::max(flow.margin - more, 0.0);
    }
    if (bottom.IsThick()) flow.y += std::exchange(flow.margin, 0) + bottom.padding;
    SetRect({x + left - padding_left, *start - top.padding, full_width, flow.y - *start + top.padding});
    flow.y += bottom.border;
    flow.margin = std::max(flow.margin, bottom.margin);
}

std::optional<double> CXHTMLBlock::ArrangeChild(CBoxObject& child, double x, double width, SFlow& flow)
{
    if (child.GetObjectType() == ObjectType::Block) {
        auto& block = static_cast<CXHTMLBlock&>(child);
        block.Arrange(x, flow);
        if (block.GetRect().height <= 0) return std::nullopt;
        last_baseline_ = block.last_baseline_;
        return block.GetRect().y - block.style_->GetBorderTopWidth();
    }
    auto& line = static_cast<CXHTMLLine&>(child);
    const double height = line.GetHeight();
    if (height <= 0) {
        // Nothing but anchors.
        line.SetRect({x, flow.y + flow.margin, width, 0});
        return std::nullopt;
    }
    const double top = flow.y += std::exchange(flow.margin, 0);
    line.SetRect({x, top, width, height});
    last_baseline_ = top + line.GetBaseline();
    flow.float_bottom = std::max(flow.float_bottom, top + line.GetFloatHeight());
    flow.y += height;
    return top;
}

// Pages

PlaceState CXHTMLBlock::Render(Content::CRichCollection& target, const qv_point& origin, SPageArea& page,
                               double& bottom)
{
    constexpr std::uint32_t none = std::numeric_limits<std::uint32_t>::max();
    // The first of each.
    std::uint32_t unfinished = none, hidden = none;
    const auto render_hidden = [&] {
        for (std::uint32_t index = hidden; index < next_; ++index)
            if (BoxPtr& child = children_[index]; child && child->GetRect().height <= 0) {
                RenderChild(target, origin, page, bottom, *child);
                child = nullptr;
            }
        hidden = none;
    };
    bool has_placed = false;
    for (; next_ < children_.size(); ++next_) {
        BoxPtr& child = children_[next_];
        if (!child) continue;
        // What can't be seen waits for what follows, since links mean that: an anchor may fit where its heading
        // doesn't.
        // A page break keeps its turn.
        const CXHTMLBlock* block = AsBlock(child);
        if (child->GetRect().height <= 0 && !(block && block->HasPageBreak())) {
            hidden = std::min(hidden, next_);
            continue;
        }
        const PlaceState state = RenderChild(target, origin, page, bottom, *child);
        if (state != PlaceState::None) {
            has_placed = true;
            render_hidden();
        }
        if (state == PlaceState::Done) {
            child = nullptr;
            continue;
        }
        if (state == PlaceState::None) break;
        // Whatever follows goes on beside something that floats on to the next page. Behind a block that is cut itself
        // nothing fits.
        unfinished = std::min(unfinished, next_);
    }
    const bool is_complete = next_ == children_.size() && unfinished == none;
    if (is_complete) {
        render_hidden();
        return PlaceState::Done;
    }
    next_ = std::min({next_, hidden, unfinished});
    return has_placed || next_ > 0 ? PlaceState::Part : PlaceState::None;
}

PlaceState CXHTMLBlock::RenderChild(Content::CRichCollection& target, const qv_point& origin, SPageArea& page,
                                    double& bottom, CBoxObject& child)
{
    const double top = child.GetRect().y + origin.y, height = child.GetRect().height;
    CXHTMLBlock* block = child.GetObjectType() == ObjectType::Block ? static_cast<CXHTMLBlock*>(&child) : nullptr;
    const double outer_top = block ? top - block->style_->GetBorderTopWidth() : top;
    const bool is_started = child.GetState() == PlaceState::Part;
    if (!is_started && height > 0 && top >= page.GetEnd() - GeometryTolerance) {
        page.EndAt(outer_top);
        return PlaceState::None;
    }
    const PlaceState state = block ? RenderBlock(target, origin, page, bottom, *block)
                                   : static_cast<CXHTMLLine&>(child).Render(target, origin, page);
    if (state == PlaceState::Done && !block) bottom = std::max(bottom, top + height);
    if (state == PlaceState::None) page.EndAt(outer_top);
    if (state != PlaceState::None) child.SetState(state);
    return state;
}

PlaceState CXHTMLBlock::RenderBlock(Content::CRichCollection& target, const qv_point& origin, SPageArea& page,
                                    double& bottom, CXHTMLBlock& block)
{
    const bool may_break = block.is_in_body_;
    // Once only: the next page may have something on it that floats on from this one.
    if (may_break && !block.is_continued_ && block.GetState() == PlaceState::None && page.layouter.PageHasContent() &&
        block.style_->GetPageBreakBefore() == PageBreak::Always && !std::exchange(block.has_waited_, true))
        return PlaceState::None;

    const qv_point place = origin + (may_break ? qv_point() : GetRelativeOffset(*block.style_, block.width_));
    const std::uint32_t index = target.GetCount();
    const qv_rect area(block.GetRect().GetOrigin() + place, block.GetRect().GetSize());
    const bool is_container = block.style_->GetPosition() != Position::Static;
    const qv_rect outer = std::exchange(page.container, is_container ? area : page.container);
    const PlaceState state = block.Render(target, place, page, bottom);
    page.container = outer;
    if (state == PlaceState::None) return state;
    block.PassPositioned(area, page);

    CDecorBox box{block.GetRect(), block.style_, index, block.anchor_, block.GetRect().height > 0};
    box.box.x += place.x;
    box.box.y += place.y;
    const double end = box.box.GetMaxY() + block.style_->GetBorderBottomWidth();
    const std::uint32_t edges = ClipBoxToArea(box.box, page.area);
    if (block.role_ == Role::Plain && (block.anchor_ || HasDecoration(*block.style_, false, false)))
        DrawBoxDecoration(target, box, &page.layouter, edges, BorderPlace::BelowContent);
    if (may_break && !block.goes_on_ && state == PlaceState::Done && page.layouter.PageHasContent() &&
        block.style_->GetPageBreakAfter() == PageBreak::Always)
        page.EndAt(end);
    return state;
}

void CXHTMLBlock::PassPositioned(const qv_rect& area, SPageArea& page)
{
    for (const PlacedObjectPtr& box : std::exchange(positioned_, {}))
        if (page.positioned) page.positioned->push_back({box, GetPositionedPlace(*box, area, area.GetOrigin())});
}

bool IsPositionedInText(const IStyle& style)
{
    const IStyle* around = style.GetParent();
    while (around && around->GetPosition() == Position::Static) around = around->GetParent();
    return around && around->GetDisplay() == Display::Inline && around->GetFloat() == FloatSide::None;
}

qv_point GetPositionedPlace(const CPlacedObject& box, const qv_rect& container, const qv_point& usual)
{
    const IStyle& style = *box.GetStyle();
    const qv_size size = box.GetRect().GetSize();
    const auto get_place = [](std::optional<double> near, std::optional<double> far, double start, double room,
                              double usual) {
        return near ? start + *near : far ? start + room - *far : usual;
    };
    return {get_place(style.GetLeft(container.width), style.GetRight(container.width), container.x,
                      container.width - size.width, usual.x),
            get_place(style.GetTop(container.height), style.GetBottom(container.height), container.y,
                      container.height - size.height, usual.y)};
}

qv_point GetRelativeOffset(const IStyle& style, double width)
{
    if (style.GetPosition() != Position::Relative) return {};
    const auto offset = [](std::optional<double> near, std::optional<double> far) {
        return near ? *near : far ? -*far : 0;
    };
    return {offset(style.GetLeft(width), style.GetRight(width)), offset(style.GetTop(width), style.GetBottom(width))};
}

} // namespace QV::XHTML
