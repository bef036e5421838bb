/*
 * Builds a table from a stream of nodes and measures what it needs. `AddNode` opens rows and cells
 * as their elements arrive and passes everything in between to the open cell. `Finish` must
 * follow, since it closes the grid and gives the cells their places, on which `Measure` relies.
 * Throughout, `cells_` holds the captions first and then the cells in the order in which the grid
 * got them.
 */
#include "html/tables/Table.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "html/source/Entity.h"

namespace QV::XHTML {

namespace {

std::uint32_t ReadSpan(const CEntity& element, std::u16string_view name)
{
    const std::string text = ToUtf8(element.GetAttributeW(name));
    // For a blank or missing text the search gives `npos`, with which `substr` would throw. The
    // empty rest then isn't a number, and the span is 1.
    const std::size_t start = std::min(text.find_first_not_of(" \t\r\n"), text.size());
    return ClampTo<std::uint32_t>(ParseNumber<double>(std::string_view(text).substr(start)).value_or(1));
}

bool IsCaption(const CEntity& element)
{
    return element.GetElementKind() == ElementKind::Generic && element.GetNode().GetLocalName() == u"caption";
}

} // namespace

CTable::CTable(const ISmartPtr<CEntity>& element, CStepBudget& places)
    : element_(element),
      style_(element->GetStylePtr()),
      is_body_(element->GetElementKind() == ElementKind::Body || element->GetElementKind() == ElementKind::BodyEx),
      grid_(places)
{
    // No row or cell element announces the single cell of a body, so it is opened here. The grid
    // learns of it in `Finish`.
    if (!is_body_) return;
    BeginRow(nullptr);
    BeginCell(element);
}

CTable::~CTable() = default;

void CTable::BeginRow(const StylePtr& style)
{
    // `rows_` and the grid must grow together, as both are counted by the same row numbers.
    grid_.AddRow();
    rows_.push_back({style, open_group_});
}

void CTable::BeginCell(const ISmartPtr<CEntity>& element)
{
    cells_.push_back(MakeRef<CTCell>(element));
    // The plain pointer stays valid when `cells_` grows or is reordered, because the cell itself
    // doesn't move.
    open_cell_ = cells_.back().Get();
}

void CTable::AddNode(const HTMLObjectPtr& node)
{
    // This has to come before the check for the open cell: a body's cell has the same element and
    // would be closed by it.
    if (node == element_) return;
    const bool is_element = node->GetObjectType() == ObjectType::Entity;
    if (open_cell_) {
        // A cell's element comes a second time at its end. Until then even rows and cells go into
        // its content.
        if (is_element && node == open_cell_->GetElement())
            open_cell_ = nullptr;
        else
            open_cell_->AddContent(node);
        return;
    }
    if (!is_element) return;
    const ISmartPtr<CEntity> element(static_cast<CEntity*>(node.Get()));
    if (!element->IsOpenContainer()) {
        // A group is recognised at its end by its style; rows that follow belong to none.
        if (element->GetStylePtr() == open_group_) open_group_ = nullptr;
        return;
    }
    switch (element->GetElementKind()) {
    case ElementKind::TableBody:
    case ElementKind::TableHead:
    case ElementKind::TableFoot:
        grid_.EndRowGroup();
        open_group_ = element->GetStylePtr();
        break;
    case ElementKind::TableRow: BeginRow(element->GetStylePtr()); break;
    case ElementKind::TableCell:
    case ElementKind::TableHeaderCell:
        if (rows_.empty()) BeginRow(nullptr);
        grid_.AddCell(ReadSpan(*element, u"colspan"), ReadSpan(*element, u"rowspan"));
        BeginCell(element);
        break;
    default:
        if (!IsCaption(*element)) break;
        BeginCell(element);
        // Puts the new caption behind the earlier ones: C1, A, B, C2 becomes C1, C2, A, B.
        std::rotate(cells_.begin() + caption_count_, cells_.end() - 1, cells_.end());
        ++caption_count_;
    }
}

void CTable::Finish()
{
    open_cell_ = nullptr;
    if (is_body_) grid_.AddCell(1, 1);
    grid_.Finish();
    // Mirroring must come before the places are handed out, or the cells would keep the old ones.
    if (!is_body_ && style_->IsRightToLeft()) grid_.Mirror();
    columns_.resize(grid_.GetColumnCount());
    for (std::size_t number = 0; number < grid_.GetPlaces().size(); ++number)
        cells_[caption_count_ + number]->SetPlace(grid_.GetPlaces()[number]);
    first_cell_ = next_cell_ = caption_count_;
    if (!is_body_ && style_->IsBorderCollapse()) MakeLines();
}

SCellNeeds CTable::Measure(const PictureMeasure& measure_picture)
{
    for (const CellPtr& cell : cells_) cell->Measure(measure_picture);
    // Columns add up, what stands in one doesn't.
    SCellNeeds all;
    std::vector<double> before(columns_.size()), behind(columns_.size());
    for (const CellPtr& cell : cells_) {
        all.characters += cell->GetNeeds().characters;
        // Captions have no place; only their characters count here.
        if (!cell->GetPlace()) continue;
        const SInsets insets = GetCellInsets(*cell);
        // A cell that spans columns has its left inset in the first one and its right inset in the
        // last.
        double &first = before[cell->GetPlace()->column], &last = behind[cell->GetPlace()->GetEndColumn() - 1];
        first = std::max(first, insets.left);
        last = std::max(last, insets.right);
    }
    const std::vector<SColumnWish> wishes = GetWishes();
    // There is one gap more than there are columns; the last is taken here, the others in the
    // loop.
    double around = GetColumnGap(grid_.GetColumnCount());
    for (std::uint32_t column = 0; column < columns_.size(); ++column) {
        around += GetColumnGap(column) + before[column] + behind[column];
        all.word += wishes[column].needs.word;
        all.box += std::max({wishes[column].needs.word, wishes[column].width, wishes[column].needs.box});
    }
    const double margins = style_->GetMarginLeft(0) + style_->GetMarginRight(0);
    // With shared lines the table's own insets are left out. Margins are taken off here because
    // they are added to both sums below.
    if (!lines_) around += style_->GetLeftInset(0) + style_->GetRightInset(0) - margins;
    all.word += around + margins;
    // A width from the style replaces the sum only if it is larger: 300 and 20 around it, with a
    // width of 400 and margins of 10, make 410.
    all.box = std::max(all.box + around, style_->GetWidth(0)) + margins;
    return all;
}

} // namespace QV::XHTML
