/*
 * Fills a region with lines and nested blocks, then arranges these and renders them page by page.
 * Fragments wait in the filling until `FlushLine` breaks them into lines, while the stack of open
 * blocks and the bands of free width change together. Heights are guessed on the way, just well
 * enough to know which lines have floats beside them. All that fills must come before
 * `CloseFilling`, which drops that state. It may drop the lines of a plain text as well, and
 * `PlaceContent` then makes them again from the kept fragments.
 */
#include "html/flow/PlaceContext.h"

#include "html/Limits.h"
#include "html/flow/Decoration.h"
#include "html/source/Entity.h"

namespace QV::XHTML {

namespace {

// Decides whether insets, a width of its own and shrinking to the content apply. Cells and the
// body take the width they are given, even if their style floats or positions them.
bool IsBox(const IStyle& style, const CEntity& element)
{
    switch (element.GetElementKind()) {
    case ElementKind::Body:
    case ElementKind::TableCell:
    case ElementKind::TableHeaderCell: return false;
    default:
        return style.GetPosition() == Position::Absolute || style.GetPosition() == Position::Fixed ||
               style.GetDisplay() == Display::InlineBlock || style.GetFloat() != FloatSide::None;
    }
}

// The width for the content. With 300 to fill and insets of 20 in all there is room for 280: a
// specified 200 is used, 400 becomes 280, and a maximum of 150 limits both to 150. A specified
// width of 0 or less counts as none.
double GetRoom(const IStyle& style, double width, bool is_box)
{
    if (!is_box) return width;
    const double room = width - style.GetLeftInset(width) - style.GetRightInset(width);
    const double specified = style.GetWidth(room);
    // As for blocks, nothing is wider than there is room for.
    const double used = specified > 0 && (specified < room || room <= 0) ? specified : room;
    return std::min(used, style.GetMaxWidth(room).value_or(used));
}

/// Rather than words in another direction alone, which begin at their own side.
bool HasWordsInDirectionOf(const IStyle& block, const std::vector<FragmentPtr>& fragments)
{
    // A single fragment in the direction of the block is enough, but blanks and no-break spaces
    // alone don't count as words.
    return std::ranges::any_of(fragments, [&](const FragmentPtr& fragment) {
        return fragment->GetStyle()->IsRightToLeft() == block.IsRightToLeft() &&
               fragment->GetText().find_first_not_of(u" \u00A0") != std::u16string::npos;
    });
}

} // namespace

CXHTMLPlaceContext::CXHTMLPlaceContext(double width, const StylePtr& style, const ISmartPtr<CEntity>& element)
    : style_(style),
      element_(element),
      full_width_(width),
      is_box_(IsBox(*style, *element))
{
    // Can't move to the list above: `width_` is declared before `is_box_` and would be set while
    // that has no value yet. `OpenFilling` needs the result.
    width_ = GetRoom(*style, width, is_box_);
    OpenFilling(element->GetElementKind() == ElementKind::Body);
}

CXHTMLPlaceContext::~CXHTMLPlaceContext() = default;

// The root is the bottom of the stack and `CloseBlock` leaves it there, so `GetBlock` has an
// answer as long as there is a filling. The stack holds plain pointers; `root_` and the blocks
// that the others were added to keep them alive.
void CXHTMLPlaceContext::OpenFilling(bool is_body)
{
    filling_ = std::make_unique<SFilling>(CFlowBands({0, width_}));
    root_ = MakeRef<CXHTMLBlock>(style_, width_, CXHTMLBlock::Role::Bare, is_body, nullptr);
    filling_->blocks.push_back(root_.Get());
}

// Lines

LinePtr CXHTMLPlaceContext::OpenLine() const
{
    // Bands count from the edge of the region, lines from that of their block: a band at 50 in a
    // block that begins at 20 gives a line at 30.
    const SBand band = filling_->bands.GetLine();
    return MakeRef<CXHTMLLine>(band.left - filling_->bands.GetBlock().left, band.width);
}

void CXHTMLPlaceContext::CloseLine(const LinePtr& line)
{
    GetBlock().Add(line);
    const double height = line->GetHeight();
    // A line without height joins the block, but neither moves the guess nor uses up the waiting
    // margin.
    if (height <= 0) return;
    has_lines_ = true;
    // The margin counts once, for the first line below it: from y = 100 with a margin of 10, a
    // line of 14 leads to 124, and the next one starts right there.
    filling_->y += std::exchange(filling_->margin, 0) + height;
    filling_->bands.MoveTo(filling_->y);
}

bool CXHTMLPlaceContext::FlushLine(bool break_lines)
{
    if (filling_->pending.empty()) return false;
    std::vector<FragmentPtr> fragments = std::exchange(filling_->pending, {});
    // Asked before any line is added, since it decides below whether these fragments are all that
    // the region began with.
    const bool is_first = root_->IsEmpty() && filling_->marker_width == 0;
    const StylePtr block_style(GetBlock().GetStyle());
    const bool keeps_direction = HasWordsInDirectionOf(*block_style, fragments);
    CLineBreaker breaker(fragments);
    bool has_lines = false;
    using enum CLineBreaker::Result;
    for (CLineBreaker::Result result = Wrapped; result != Finished;) {
        // Floats that end within the margin above are out of the way.
        filling_->bands.MoveTo(GetLineTop());
        const LinePtr line = OpenLine();
        // A marker inside the text takes room from the first line that gets content; after that
        // its width is set to 0.
        result = breaker.FindLine({line->GetAvailableWidth() - filling_->marker_width, filling_->bands.IsNarrowed()},
                                  break_lines);
        if (result == NoRoom) {
            const double bottom = filling_->bands.GetNextBottom();
            // An empty line fills the gap down to where the next float ends, and the search goes
            // on below it. With y = 90, a margin of 10 and a float that ends at 130 it is 30 high,
            // and `CloseLine` arrives at 130.
            line->SetMinHeight(bottom - GetLineTop());
            filling_->bands.MoveTo(bottom);
        } else {
            const auto pieces = breaker.GetLine();
            // Nothing to show makes no line, and the width of the marker stays for the next one.
            // The loop still ends if that was the last.
            if (pieces.empty()) continue;
            AddPieces(*line, pieces);
            if (keeps_direction) line->KeepDirectionOf(block_style);
            if (result == Wrapped) line->MarkWrapped();
            if (breaker.IsSqueezed()) line->MarkSqueezed();
            filling_->marker_width = 0;
        }
        CloseLine(line);
        has_lines = true;
    }
    const auto is_text = [](const FragmentPtr& fragment) { return fragment->IsText(); };
    // Text that is the first content and stands in the root itself can be broken again later. The
    // number of lines lets `CloseFilling` see whether anything has followed. The fragments are
    // moved away only now that the breaker is done with them.
    if (is_first && filling_->blocks.size() == 1 && std::ranges::all_of(fragments, is_text)) {
        filling_->first_lines = root_->GetCount();
        first_text_ = std::move(fragments);
        breaks_lines_ = break_lines;
    }
    return has_lines;
}

void CXHTMLPlaceContext::AddPieces(CXHTMLLine& line, const std::vector<CLineBreaker::SPiece>& pieces)
{
    for (const auto& [fragment, text] : pieces) {
        const StylePtr& style = fragment->GetStyle();
        const AnchorPtr& anchor = fragment->GetAnchor();
        if (fragment->IsText()) {
            line.AddText(MakeRef<CXHTMLTextItem>(text, style, anchor));
            continue;
        }
        // A float is announced to the bands with the y where it ends, so that the following lines
        // make way for it. It still goes into this line as an object below.
        if (fragment->IsFloating())
            filling_->bands.AddFloat(style->GetFloat() == FloatSide::Left, fragment->GetSize().width,
                                     GetLineTop() + fragment->GetSize().height);
        if (fragment->GetImage())
            line.AddObject(MakeRef<CXHTMLImageItem>(fragment->GetImage(), style, anchor, fragment->GetSize()));
        else
            line.AddObject(MakeRef<CContextItem>(fragment->GetObject(), style, anchor, fragment->GetSize()));
    }
}

void CXHTMLPlaceContext::NewLine(double height)
{
    const LinePtr line = OpenLine();
    line->SetMinHeight(height);
    CloseLine(line);
}

void CXHTMLPlaceContext::AddMarker(const FragmentPtr& marker, bool outside, double gap)
{
    CLineBreaker breaker({marker});
    breaker.FindLine({}, false);
    const LinePtr line = OpenLine();
    for (auto& [fragment, text] : breaker.GetLine()) {
        CXHTMLTextItem::Part part = text;
        part.gaps = 0;
        part.trailing = gap;
        // It never starts left of the whole region.
        if (outside) part.leading = -std::min(part.width + gap, filling_->bands.GetBlock().left);
        if (!outside) filling_->marker_width = part.GetFullWidth();
        line->AddText(MakeRef<CXHTMLTextItem>(part, fragment->GetStyle(), fragment->GetAnchor()));
    }
    // The first line of the content will stand beside it, so the guess stays where it is.
    if (line->HasItems()) GetBlock().Add(line);
}

bool CXHTMLPlaceContext::SwallowsSpace() const
{
    // Looks back past floats and empty texts to what really stands before. After "ab " the answer
    // is true, after "ab", a picture or preserved space false; with nothing left to look at, a
    // line begins here and it is true.
    for (auto last = filling_->pending.rbegin(); last != filling_->pending.rend(); ++last) {
        const CContentFragment& fragment = **last;
        if (fragment.IsFloating() || (fragment.IsText() && fragment.GetText().empty())) continue;
        return fragment.IsText() && !fragment.PreservesSpace() && fragment.GetText().ends_with(u' ');
    }
    return true;
}

// Blocks

void CXHTMLPlaceContext::OpenBlock(const StylePtr& style, const AnchorPtr& anchor, CXHTMLBlock::Role role)
{
    filling_->is_block_start = true;
    // Blocks that are too deep are only counted, so that each `CloseBlock` still finds its
    // partner. Their content goes into the innermost block that is open.
    if (filling_->blocks.size() >= Limits::Depth) {
        ++filling_->ignored_blocks;
        return;
    }
    const SBand band = filling_->bands.GetBlock();
    const auto block = MakeRef<CXHTMLBlock>(style, band.width, role, GetBlock().IsInBody(), anchor);
    GetBlock().Add(block);
    // Answers to answers in a mail, each a little further to the right, would leave the page in the end.
    if (filling_->blocks.size() > Limits::DeepBlocks) block->KeepRoom(Limits::DeepRoom);
    filling_->blocks.push_back(block.Get());
    const double left = block->GetLeftInset();
    filling_->bands.Open({band.left + left, block->GetOuterWidth() - left - block->GetRightInset()});
    // Margins that meet don't add up: 10 that wait and 16 of this block make 16. Padding and
    // border move the guess at once, while the margin waits for a line with height.
    filling_->margin = std::max(filling_->margin, style->GetMarginTop(band.width));
    filling_->y += style->GetPaddingTop(band.width) + style->GetBorderTopWidth();
}

void CXHTMLPlaceContext::CloseBlock()
{
    filling_->is_block_start = true;
    // The ignored blocks are the innermost ones, so they close first.
    if (filling_->ignored_blocks) {
        --filling_->ignored_blocks;
    } else if (filling_->blocks.size() > 1) {
        filling_->blocks.pop_back();
        filling_->bands.Close();
    }
}

CXHTMLBlock* CXHTMLPlaceContext::FindContainer() const
{
    const auto& blocks = filling_->blocks;
    const auto is_container = [&](const CXHTMLBlock* block) {
        // The root of the body doesn't count, even if it is positioned.
        return block->GetStyle()->GetPosition() != Position::Static && !(block == root_.Get() && root_->IsInBody());
    };
    const auto found = std::find_if(blocks.rbegin(), blocks.rend(), is_container);
    return found == blocks.rend() ? nullptr : *found;
}

void CXHTMLPlaceContext::AddRule(const StylePtr& style)
{
    OpenBlock(style, nullptr);
    const LinePtr line = OpenLine();
    line->AddRule(style, filling_->bands.GetBlock().width);
    GetBlock().MarkAsRule();
    CloseLine(line);
    CloseBlock();
}

// Places

bool CXHTMLPlaceContext::GoOnFrom(const CXHTMLPlaceContext& before, bool keeps_margin)
{
    keeps_margin_ = keeps_margin;
    // Without the root, as this context has one of its own.
    const auto blocks = std::span(before.filling_->blocks).subspan(1);
    const auto is_plain = [](const CXHTMLBlock* block) { return block->IsPlain(); };
    // Checked before any block is opened, so a refusal leaves the stack as it was.
    if (before.filling_->ignored_blocks || !std::ranges::all_of(blocks, is_plain)) return false;
    for (CXHTMLBlock* block : blocks) {
        OpenBlock(StylePtr(block->GetStyle()), nullptr);
        // `GetBlock` is now the block just opened, the one that `block` goes on in.
        block->GoOnIn(GetBlock());
    }
    // `OpenBlock` has set this to true, which would indent the rest of a paragraph like its
    // beginning.
    filling_->is_block_start = before.filling_->is_block_start;
    return true;
}

bool CXHTMLPlaceContext::MayEnd(double height) const
{
    // `y` is the guess, so the end comes roughly at `height`. Pending fragments or floats would be
    // torn apart here.
    if (filling_->y < height || !filling_->pending.empty() || filling_->bands.HasFloats() || GetBlock().IsEmpty())
        return false;
    const CXHTMLLine* last = GetBlock().GetLastLine();
    // A marker must not stay behind without the content that belongs beside it.
    return !last || !last->IsMarkerLine();
}

void CXHTMLPlaceContext::CloseFilling()
{
    // Must be asked while the filling exists, which knows the number of lines. Another number
    // means that something came after the text.
    const bool is_text = !first_text_.empty() && root_->GetCount() == filling_->first_lines && !root_->HasPositioned();
    element_ = nullptr;
    filling_ = nullptr;
    if (is_text && !is_box_ && !root_->IsInBody()) {
        // Measures while the lines are still there; from then on `Finish` answers with the
        // rectangle that this has set.
        Finish();
        root_ = nullptr;
    } else {
        first_text_ = {};
    }
}

void CXHTMLPlaceContext::RestoreLines()
{
    // The body never comes here, as `CloseFilling` keeps its lines. An empty root of the same
    // width and the same fragments give the same lines as before.
    OpenFilling(false);
    filling_->pending = std::exchange(first_text_, {});
    FlushLine(breaks_lines_);
    // `FlushLine` has taken the text for the first content again and kept it.
    first_text_ = {};
    filling_ = nullptr;
    Finish();
}

qv_size CXHTMLPlaceContext::Finish()
{
    if (!root_) return GetRect().GetSize();
    qv_size size(width_, 0);
    // Without a width of its own a box shrinks to its content: with room for 280 and an extent of
    // 90 it becomes 90 wide. That comes before `Arrange`, which gives the lines their places.
    if (is_box_ && style_->GetWidth(full_width_) <= 0) {
        size.width = std::min(root_->GetExtent(), width_);
        root_->ShrinkTo(size.width);
    }
    // `TakeMarginOf` has to come before this to have an effect.
    CXHTMLBlock::SFlow flow{.margin = margin_above_};
    root_->Arrange(0, flow);
    // Kept even for the body, whose height leaves it out, for the region that follows on the same
    // page.
    end_margin_ = flow.margin;
    // A margin at the end of a page needs no other page.
    const double margin = root_->IsInBody() ? 0 : flow.margin;
    // Floats may reach below the text: with y = 200, a margin of 10 and a float down to 240 the
    // height is 240.
    size.height = std::max(flow.y + margin, flow.float_bottom);
    if (is_box_) {
        size.width += style_->GetLeftInset(full_width_) + style_->GetRightInset(full_width_);
        size.height += style_->GetTopInset(full_width_) + style_->GetBottomInset(full_width_);
    }
    SetRect({0, 0, size});
    return size;
}

double CXHTMLPlaceContext::GetBaseline() const
{
    // Needs the lines, which boxes keep. Without a baseline in the content the lower edge takes
    // its place.
    const double baseline = root_->GetLastBaseline();
    return baseline > 0 ? baseline + style_->GetTopInset(full_width_) : GetRect().height;
}

PlaceState CXHTMLPlaceContext::Place(Content::CRichCollection& target, const qv_point& origin, SPageArea& page)
{
    const double left = style_->GetMarginLeft(full_width_) + style_->GetBorderLeftWidth();
    const double top = style_->GetMarginTop(full_width_) + style_->GetBorderTopWidth();
    const double right = style_->GetMarginRight(full_width_) + style_->GetBorderRightWidth();
    const double bottom = style_->GetMarginBottom(full_width_) + style_->GetBorderBottomWidth();
    const qv_size size = GetRect().GetSize();
    // The area within the borders: an outer size of 120 by 60 with margins of 5 and borders of 1
    // leaves 108 by 48, beginning at 6, 6. The count of objects is taken before the content is
    // added, which the decoration has to go below.
    CDecorBox box{{origin.x + left, origin.y + top, size.width - left - right, size.height - top - bottom},
                  style_,
                  target.GetCount(),
                  nullptr};
    const qv_point content(box.box.x + style_->GetPaddingLeft(full_width_),
                           box.box.y + style_->GetPaddingTop(full_width_));
    double lowest = 0;
    const bool is_container = style_->GetPosition() != Position::Static;
    // Offsets in the content count from this box if it is positioned. `PassPositioned` still runs
    // with that container; then the outer one returns for what follows.
    const qv_rect outer = std::exchange(page.container, is_container ? box.box : page.container);
    const PlaceState state = PlaceContent(target, content, page, lowest);
    if (state != PlaceState::None) root_->PassPositioned(box.box, page);
    page.container = outer;
    // Drawn after the content, so that a page that takes none of it gets no empty box.
    if (state != PlaceState::None && HasDecoration(*style_, false, false)) {
        const std::uint32_t edges = ClipBoxToArea(box.box, page.area);
        DrawBoxDecoration(target, box, &page.layouter, edges, BorderPlace::BelowContent);
    }
    return state;
}

PlaceState CXHTMLPlaceContext::PlaceContent(Content::CRichCollection& target, const qv_point& origin, SPageArea& page,
                                            double& bottom)
{
    // Happens on the first page that the region comes to. The lines then stay, as they keep how
    // far they have come for the pages after it.
    if (!root_) RestoreLines();
    return root_->Render(target, origin, page, bottom);
}

} // namespace QV::XHTML
