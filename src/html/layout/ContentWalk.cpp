/*
 * Walks through the content of table cells and turns it into fragments, blocks and boxes of place
 * contexts. LayoutTable sets the columns and hands each cell to LayoutCell, which takes item after
 * item: elements go to DispatchEntity, tables through AddTable back to LayoutTable. Containers
 * come by twice, open and closed, so what the first visit pushes on `boxes_`, `anchors_` or
 * `counters_` the second has to pop. In the body's own flow, the walk can hand over pages between
 * two items and go on in a fresh context.
 */
#include "html/layout/ContentWalk.h"

#include "base/Numbers.h"
#include "css/ValueReader.h"
#include "html/Limits.h"
#include "html/flow/Decoration.h"
#include "html/flow/ListMarker.h"

#include <ranges>

namespace QV::XHTML {

namespace {

/// A whole number as attributes of lists have it.
std::optional<std::int32_t> ReadNumber(CEntity& element, std::u16string_view attribute)
{
    const CSS::CValueReader reader(element.GetAttribute(attribute));
    if (reader.GetKind() != CSS::ValueKind::Number) return {};
    // Fractions are cut off and large values clamped: 3.7 gives 3, and 1e12 gives 2147483647.
    return ClampTo<std::int32_t>(std::trunc(reader.GetNumber()));
}

bool IsBlank(std::u16string_view text)
{
    return text.find_first_not_of(u" \r") == text.npos;
}

// CountList asks this at the start and at the end of an element, and needs the same answer both
// times to keep `counters_` in step. Besides ol and ul, a block counts for itself when its list
// style is set and differs from its parent's.
bool HasOwnCounter(CEntity& element)
{
    const IStyle& style = *element.GetStyle();
    if (!IsContainerKind(element.GetElementKind()) || style.GetDisplay() == Display::ListItem) return false;
    const std::string name = element.GetTagName();
    if (name == "ol" || name == "ul") return true;
    const bool inherits = style.GetParent() && style.GetParent()->GetListStyleType() == style.GetListStyleType();
    return style.GetDisplay() == Display::Block && style.GetListStyleType() != 0 && !inherits;
}

} // namespace

void CContentWalk::LayoutTable(CTable& table, double width)
{
    // The widths of the cells follow from the columns, so these come first. Rows have to wait for
    // the content of the cells, and are left to the caller, as in AddTable.
    table.LayoutColumns(width, [this](CEntity& element) { return MeasurePicture(element); });
    for (const CellPtr& cell : table.GetCells()) LayoutCell(*cell, table.GetCellContentWidth(*cell));
}

void CContentWalk::MarkCell(const CTCell& cell, CXHTMLPlaceContext& context)
{
    CEntity* element = cell.GetElement().Get();
    if (!element || element->GetElementKind() == ElementKind::Body) return;
    MarkTarget(*element, context);
    const std::optional<SCellPlace>& place = cell.GetPlace();
    // Names of rows and tables are marked once, by a cell of the first column: the one in row 2
    // marks its row, the one in row 0 also the table and what lies between. The climb ends at the
    // first ancestor that is no part of a table.
    if (!place || place->column != 0) return;
    while ((element = element->GetParentEntity())) {
        const ElementKind kind = element->GetElementKind();
        if (kind < ElementKind::Table || kind > ElementKind::TableRow) break;
        if (kind == ElementKind::TableRow || place->row == 0) MarkTarget(*element, context);
    }
}

bool CContentWalk::BeginsPage(const CBaseHTMLObject& item) const
{
    // Pages end only between items of the body's own flow: not inside of a table in it (depth 2 or
    // more), nor while a box is open.
    if (!settings_.fill_pages || depth_ != 1 || boxes_.size() != 1) return false;
    if (item.GetObjectType() != ObjectType::Entity) return is_page_over_;
    const auto& element = static_cast<const CEntity&>(item);
    // The end of an element still belongs to the page in front, and so does blank text below:
    // neither may start a page that might get nothing else.
    if (element.IsClosed()) return false;
    if (element.GetElementKind() == ElementKind::Text) return is_page_over_ && !IsBlank(element.GetText());
    const IStyle& style = *element.GetStyle();
    const bool is_in_flow = element.IsBlockDisplay() && style.GetFloat() == FloatSide::None &&
                            style.GetPosition() != Position::Absolute && style.GetPosition() != Position::Fixed;
    return is_page_over_ || (is_in_flow && style.GetPageBreakBefore() == PageBreak::Always);
}

void CContentWalk::BeginPage(CTCell& cell, double width)
{
    // The flag is cleared here so that one break makes one page. Its old value tells FillPages
    // whether a block in front ended the page, or the style of the next one asked for it.
    const bool keeps_margin = std::exchange(is_page_over_, false);
    FlushLine(*boxes_.front());
    // Without lines there is nothing to make a page of, so a break at the very start leaves no
    // empty page.
    if (boxes_.front()->HasLines()) FillPages(cell, width, true, keeps_margin);
}

bool CContentWalk::MayFillPages(const CBaseHTMLObject& item) const
{
    if (!settings_.fill_pages || !settings_.fills_early || depth_ != 1 || boxes_.size() != 1) return false;
    if (!boxes_.front()->MayEnd(fill_height_)) return false;
    // Blocks that only end behind it would have no content there, and lose their edges.
    if (item.GetObjectType() != ObjectType::Entity) return true;
    const auto& element = static_cast<const CEntity&>(item);
    return element.GetElementKind() == ElementKind::Text ? !IsBlank(element.GetText()) : !element.IsClosed();
}

void CContentWalk::FillPages(CTCell& cell, double width, bool ends_page, bool keeps_margin)
{
    constexpr double pages_at_once = 20;
    const auto next = MakeRef<CXHTMLPlaceContext>(width, cell.GetStylePtr(), cell.GetElement());
    if (!next->GoOnFrom(*boxes_.front(), keeps_margin)) {
        // The next context can't go on from this one. Waiting for twice the height, say 3200 after
        // 1600, keeps MayFillPages from trying again at each item.
        fill_height_ *= 2;
        return;
    }
    // The constructor starts with two pages, so that the first ones come soon; from here on it
    // takes twenty.
    fill_height_ = pages_at_once * settings_.size.height;
    // `next` has taken over what goes on before the pages are made, and replaces the old context
    // only afterwards. The cell and `boxes_.front()` have to change together, as the walk fills
    // the one and the cell keeps the other. After a stop both stay as they are, and the loop in
    // LayoutCell ends.
    is_stopped_ = !settings_.fill_pages(ends_page);
    if (is_stopped_) return;
    if (!ends_page) next->TakeMarginOf(*boxes_.front());
    cell.SetContext(next);
    boxes_.front() = next;
}

void CContentWalk::LayoutCell(CTCell& cell, double width)
{
    const CDepthGuard guard(depth_, Limits::Depth);
    const std::size_t outer_boxes = boxes_.size();
    boxes_.push_back(cell.OpenContext(width));
    MarkCell(cell, *boxes_.back());
    // Tables that are too deep aren't any more: their cells follow each other.
    std::vector<CellPtr> cells{CellPtr(&cell)};
    while (!cells.empty() && !is_stopped_) {
        const HTMLObjectPtr item = cells.back()->TakeContent();
        if (!item) {
            cells.pop_back();
            continue;
        }
        if (BeginsPage(*item))
            BeginPage(cell, width);
        else if (MayFillPages(*item))
            FillPages(cell, width, false, true);
        // To be fetched after the page calls above, which may have put another context in front.
        CXHTMLPlaceContext& box = *boxes_.back();
        const auto element = QueryInterface<CEntity>(item);
        // The element that opened the box comes by again as its end. Boxes up to `outer_boxes`,
        // and that of the cell itself, aren't closed here.
        const bool is_box_end = element && boxes_.size() > outer_boxes + 1 && box.GetElement() == element;
        const bool is_left_out =
            box.GetStyle()->GetPosition() == Position::Fixed && !HasImportFlag(ImportFlag::FixedBoxes);
        // The end is looked at first: even a fixed box whose content is left out has to be taken
        // off `boxes_`, or the rest of the cell would be skipped with it.
        if (is_box_end) {
            CloseBox();
        } else if (is_left_out) {
            continue;
        } else if (element) {
            DispatchEntity(element, box);
        } else {
            const auto table = QueryInterface<CTable>(item);
            // Deep tables need enough room to stay tables, and at Limits::Depth none does. The
            // cells of the others are pushed in reverse, so that the first is on top and is read
            // first.
            const bool has_room = depth_ < Limits::DeepTables || box.GetAvailableWidth() >= Limits::DeepRoom;
            if (has_room && depth_ < Limits::Depth)
                AddTable(table, box);
            else
                for (const CellPtr& inner : std::views::reverse(table->GetCells())) cells.push_back(inner);
        }
    }
    // Boxes whose end never came are dropped with that of the cell, so the walk outside finds its
    // own box on top again.
    FlushLine(*boxes_[outer_boxes]);
    boxes_.resize(outer_boxes);
    cell.CloseFilling();
}

void CContentWalk::AddTable(const TablePtr& table, CXHTMLPlaceContext& context)
{
    const double width = context.GetAvailableWidth();
    // This leads back to LayoutCell for the cells inside. The size of the fragment is read after
    // LayoutRows, when the rows have been placed.
    LayoutTable(*table, width);
    table->LayoutRows(0);
    context.AddFragment(MakeRef<CContentFragment>(PlacedObjectPtr(table), table->GetStylePtr(), GetAnchor(),
                                                  table->GetRect().GetSize()));
    // It is a block: a line end behind it is an empty line.
    const IStyle& style = *table->GetStyle();
    if (style.GetFloat() == FloatSide::None && style.GetDisplay() == Display::Table) FlushLine(context);
}

// Regions with a flow of their own

void CContentWalk::OpenBox(const EntityPtr& element, CXHTMLPlaceContext& outer, double width)
{
    if (element->GetElementKind() == ElementKind::Anchor) PassLink(*element, false);
    MarkTarget(*element, outer);
    // The new box counts as having nothing visible until DispatchEntity meets something in it that
    // isn't hidden. With two boxes open the value is at most 2 here, and 3 after such an element;
    // AddPositioned compares it with the 2 boxes left after closing.
    visible_boxes_ = std::min(visible_boxes_, boxes_.size());
    boxes_.push_back(MakeRef<CXHTMLPlaceContext>(width, element->GetStylePtr(), element));
    // Generated content is its text alone, so its box is filled and closed at once.
    if (element->GetElementKind() != ElementKind::Pseudo) return;
    AddText(*element, *boxes_.back());
    CloseBox();
}

void CContentWalk::CloseBox()
{
    const PlaceContextPtr box = boxes_.back();
    // The box goes first, so that `boxes_.back()` is the one around it from here on. LayoutCell
    // sends the end of a box here and not to DispatchEntity, so its link and its counter have to
    // be ended here, too.
    boxes_.pop_back();
    FlushLine(*box);
    const EntityPtr& element = box->GetElement();
    if (element->GetElementKind() == ElementKind::Anchor) PassLink(*element, false);
    CountList(*element);
    const Position position = box->GetStyle()->GetPosition();
    if (position == Position::Absolute) return AddPositioned(box);
    if (position == Position::Fixed) {
        if (HasImportFlag(ImportFlag::FixedBoxes)) body_.AddPositioned(box);
        return;
    }
    boxes_.back()->AddFragment(
        MakeRef<CContentFragment>(PlacedObjectPtr(box), element->GetStylePtr(), GetAnchor(), box->Finish()));
}

void CContentWalk::AddPositioned(const PlaceContextPtr& box)
{
    const IStyle& style = *box->GetStyle();
    // It would only be seen after a click, as menus are.
    if (style.SaysHidden() && visible_boxes_ <= boxes_.size()) return;
    // Words for those who have pages read to them.
    constexpr double seen = 1;
    const double width = style.GetWidth(0), height = style.GetHeight(0);
    if (width > 0 && width < seen && height > 0 && height < seen) return;
    box->Finish();
    // With a top or bottom it belongs to the nearest container, looked for from the innermost box
    // outwards, and to the body if there is none.
    const bool has_height = style.GetTop(0) || style.GetBottom(0);
    if (has_height && !IsPositionedInText(style)) {
        for (const PlaceContextPtr& outer : std::views::reverse(boxes_))
            if (CXHTMLBlock* container = outer->FindContainer()) return container->AddPositioned(box);
        return body_.AddPositioned(box);
    }
    // Without offsets it stands where it would have stood in the text.
    if (!has_height && box->GetElement()->IsBlockDisplay()) FlushLine(*boxes_.back());
    // An empty size lets it take no room in the line.
    boxes_.back()->AddFragment(
        MakeRef<CContentFragment>(PlacedObjectPtr(box), box->GetElement()->GetStylePtr(), nullptr, qv_size()));
}

double CContentWalk::GetContainerWidth() const
{
    // In a body 400 wide, a container 60 wide with insets of 5 on both sides has 50 left, and the
    // result is 100, a quarter of the body.
    const double whole = body_.GetContentWidth();
    for (const PlaceContextPtr& outer : std::views::reverse(boxes_))
        if (const CXHTMLBlock* container = outer->FindContainer())
            // The menu of a narrow button has whole words.
            return std::max(container->GetOuterWidth() - container->GetLeftInset() - container->GetRightInset(),
                            whole / 4);
    return whole;
}

// Elements

void CContentWalk::DispatchEntity(const EntityPtr& element, CXHTMLPlaceContext& context)
{
    const IStyle& style = *element->GetStyle();
    if (!style.IsHidden()) visible_boxes_ = boxes_.size();
    const ElementKind kind = element->GetElementKind();
    if (kind == ElementKind::Text) return AddText(*element, context);
    const bool is_pseudo = kind == ElementKind::Pseudo;
    if (is_pseudo && element->GetText().empty()) return;
    NotePosition(*element);
    // Stands before the choice by display, so that lists that aren't displayed push and pop their
    // counters as well.
    CountList(*element);
    const Display display = style.GetDisplay();
    const bool floats = style.GetFloat() != FloatSide::None;
    const bool is_positioned = style.GetPosition() == Position::Absolute || style.GetPosition() == Position::Fixed;
    // Only what ends can hold a box open. What is too deep stands in the text around it.
    const bool may_open = (element->IsOpenContainer() || is_pseudo) && boxes_.size() + depth_ < Limits::Depth;

    if (display == Display::InlineBlock || (display == Display::Inline && floats)) {
        if (may_open) return OpenBox(element, context, context.GetAvailableWidth());
    } else if (display == Display::Inline) {
        PassEdge(*element, context);
    } else if (display == Display::Block || display == Display::ListItem) {
        if (may_open && is_positioned) return OpenBox(element, context, GetContainerWidth());
        const bool is_picture = kind == ElementKind::Image || kind == ElementKind::Drawing;
        // Floating blocks that get no box of their own run on in the text, except for pictures,
        // which can float as fragments.
        if (floats && !is_picture) return PassLooseBox(*element, context);
        if (!floats && !PassBlock(element, context)) return;
    } else if (display == Display::None) {
        return;
    } else if (kind != ElementKind::Image && kind != ElementKind::Drawing) {
        return PassLooseBox(*element, context);
    }
    AddLeaf(element, context);
}

void CContentWalk::PassLooseBox(CEntity& element, CXHTMLPlaceContext& context)
{
    if (element.GetElementKind() == ElementKind::Pseudo) return AddText(element, context);
    // Links lead there and from there: such are the marks of notes in manuals, and menus.
    if (element.GetElementKind() == ElementKind::Anchor) PassLink(element, false);
    if (element.IsOpenContainer()) MarkTarget(element, context);
    // A blank at each edge keeps words apart: "a", a box with "b" and "c" become "a b c". None is
    // added where the context would swallow it.
    if (context.SwallowsSpace()) return;
    // The blank belongs to the text around: it has none of the box's colours and borders.
    const StylePtr& style = element.GetParentEntity()->GetTextStyle();
    context.AddFragment(MakeRef<CContentFragment>(u" ", &text_styles_.Get(*style), style, GetAnchor()));
}

void CContentWalk::AddLeaf(const EntityPtr& element, CXHTMLPlaceContext& context)
{
    switch (element->GetElementKind()) {
    case ElementKind::Generic:
    case ElementKind::Paragraph:
        // Blocks have got their name from PassBlock already, as part of their anchor.
        if (element->IsOpenContainer() && !element->IsBlockDisplay()) MarkTarget(*element, context);
        break;
    case ElementKind::Anchor:
        if (element->IsOpenContainer() && !element->IsBlockDisplay()) MarkTarget(*element, context);
        PassLink(*element, element->IsBlockDisplay());
        break;
    case ElementKind::Image:
        MarkTarget(*element, context);
        AddPicture(*element, context);
        break;
    case ElementKind::Drawing:
        MarkTarget(*element, context);
        AddDrawing(*element, context);
        break;
    case ElementKind::Rule:
        MarkTarget(*element, context);
        context.AddRule(element->GetStylePtr());
        break;
    case ElementKind::LineBreak: BreakLine(*element->GetStyle(), context); break;
    case ElementKind::Pseudo:
        AddText(*element, context);
        // Nothing else ends generated content: marked as closed, it gets its closing edge from
        // PassEdge.
        element->SetClosed(true);
        PassEdge(*element, context);
        break;
    default: break;
    }
}

bool CContentWalk::PassBlock(const EntityPtr& element, CXHTMLPlaceContext& context)
{
    FlushLine(context);
    const ElementKind kind = element->GetElementKind();
    if (element->IsClosedContainer()) {
        context.CloseBlock();
        // The break is only noted. BeginsPage acts on it when something follows, so one behind the
        // last block makes no empty page.
        if (element->GetStyle()->GetPageBreakAfter() == PageBreak::Always && depth_ == 1 && boxes_.size() == 1)
            is_page_over_ = true;
        return true;
    }
    if (element->IsOpenContainer()) {
        const std::u16string name = GetTargetName(*element);
        const bool is_link = kind == ElementKind::Anchor && !HasImportFlag(ImportFlag::NoLinks);
        // The block itself carries its name and link, which is why PassLink pushes null for such
        // an anchor. Without either there is no anchor at all.
        const auto anchor =
            MakeRef<CAnchor>(name, is_link ? element->GetAddress(settings_.link_attribute) : std::u16string());
        context.OpenBlock(element->GetStylePtr(), anchor->HasTarget() ? anchor : nullptr);
        if (element->GetStyle()->GetDisplay() == Display::ListItem) AddMarker(*element, context);
        return true;
    }
    // AddGeneratedBlock has added the text already; false keeps AddLeaf from adding it again.
    if (kind == ElementKind::Pseudo) {
        AddGeneratedBlock(element, context);
        return false;
    }
    const bool is_picture = kind == ElementKind::Image || kind == ElementKind::Drawing;
    // PlacePicture closes this block, whether or not there is a picture.
    if (is_picture) context.OpenBlock(element->GetStylePtr(), nullptr, CXHTMLBlock::Role::Picture);
    return is_picture || kind == ElementKind::Rule;
}

void CContentWalk::AddGeneratedBlock(const EntityPtr& element, CXHTMLPlaceContext& context)
{
    // Hidden and flat ones only let pages end what floats.
    if (element->GetStyle()->SaysHidden() || element->GetStyle()->HasZeroHeight()) return;
    context.OpenBlock(element->GetStylePtr(), GetAnchor());
    AddText(*element, context);
    FlushLine(context);
    context.CloseBlock();
}

void CContentWalk::PassEdge(CEntity& element, CXHTMLPlaceContext& context)
{
    const bool is_pseudo = element.GetElementKind() == ElementKind::Pseudo;
    if (!is_pseudo && !IsContainerKind(element.GetElementKind())) return;
    const IStyle& style = *element.GetStyle();
    const double width = context.GetAvailableWidth();
    const bool opens = !element.IsClosed();
    const double inset = opens ? style.GetLeftInset(width) : style.GetRightInset(width);
    // An edge without inset or decoration would show nothing. Otherwise an empty fragment holds
    // it: a left inset of 4 becomes (4, 0) at the start, a right one (0, 4) at the end.
    if (!(inset > 0) && !HasDecoration(style, false, false)) return;
    const auto edge = MakeRef<CContentFragment>(u"", nullptr, element.GetStylePtr(), GetAnchor(),
                                                opens ? FragmentFlag::Opens : FragmentFlag::Closes);
    edge->SetInsets(opens ? inset : 0, opens ? 0 : inset);
    context.AddFragment(edge);
}

void CContentWalk::PassLink(CEntity& element, bool is_block)
{
    if (HasImportFlag(ImportFlag::NoLinks)) return;
    if (element.IsClosed()) {
        if (!anchors_.empty()) anchors_.pop_back();
        return;
    }
    // An anchor without a link pushes an entry, too, so that its end pops its own and not that of
    // the link around it.
    const std::u16string link = element.GetAddress(settings_.link_attribute);
    // The area of a block is all of it, and an anchor without a link leaves that around it as it is.
    if (is_block && !link.empty())
        anchors_.push_back(nullptr);
    else
        anchors_.push_back(link.empty() ? GetAnchor() : MakeRef<CAnchor>(u"", link));
}

std::u16string CContentWalk::GetTargetName(CEntity& element) const
{
    for (const char16_t* attribute : {u"id", u"name"})
        if (std::u16string name = element.GetAttributeW(attribute); !name.empty()) return name;
    return HasLayoutFlag(LayoutFlag::MOBI) ? element.GetAttributeW(u"aid") : std::u16string();
}

void CContentWalk::NotePosition(CEntity& element)
{
    // The end of an element has the same name, but would note a later place.
    if (!settings_.source || element.IsClosed()) return;
    if (const std::u16string name = GetTargetName(element); !name.empty())
        source_.GetDocument().AddAnchorPosition(source_.GetDocumentId(),
                                                settings_.source->GetSourceOffset(element.GetNode()), name);
}

void CContentWalk::MarkTarget(CEntity& element, CXHTMLPlaceContext& context)
{
    const bool is_target = element.GetElementKind() == ElementKind::Anchor || HasImportFlag(ImportFlag::IdTargets) ||
                           HasLayoutFlag(LayoutFlag::MOBI);
    const std::u16string name = is_target ? GetTargetName(element) : std::u16string();
    if (name.empty()) return;
    context.AddFragment(MakeRef<CContentFragment>(u"", nullptr, element.GetStylePtr(), MakeRef<CAnchor>(name, u"")));
}

void CContentWalk::CountList(CEntity& element)
{
    if (!HasOwnCounter(element)) return;
    // The first counter is never popped, so AddMarker finds one even for items outside of a list.
    if (!element.IsClosed())
        counters_.push_back(ReadNumber(element, u"start").value_or(1));
    else if (counters_.size() > 1)
        counters_.pop_back();
}

void CContentWalk::AddMarker(CEntity& element, CXHTMLPlaceContext& context)
{
    // A value of the item itself replaces the count of the innermost list, before the marker is
    // built from it.
    if (const auto value = ReadNumber(element, u"value")) counters_.back() = *value;
    const IStyle& style = *element.GetStyle();
    const std::u16string marker = BuildMarker(style.GetListStyleType(), counters_.back());
    if (marker.empty()) return;
    context.AddMarker(MakeRef<CContentFragment>(marker, &text_styles_.Get(style), element.GetStylePtr(), GetAnchor(),
                                                FragmentFlag::Marker),
                      style.IsListMarkerOutside(), style.GetFontSize() / 2);
}

} // namespace QV::XHTML
