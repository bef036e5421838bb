// Tables. The body of a page is one, too, with a single cell: filling pages is placing that table.
//
// `CXHTMLProvider::BuildTable` makes one of the elements of a page. Then:
//
//     table->LayoutColumns(width);
//     for (const CellPtr& cell : table->GetCells())
//         … lay out its content in cell->OpenContext(table->GetCellContentWidth(*cell)) …
//     table->LayoutRows(height);
//     … table->Place(…) for one page after the other …
#pragma once

#include "base/Guards.h"
#include "html/tables/Cell.h"

namespace QV::XHTML {

class CTable final : public CPlacedObject {
public:
    explicit CTable(const ISmartPtr<CEntity>& element);
    ~CTable() override;

    ObjectType GetObjectType() const override { return ObjectType::Table; }
    IStyle* GetStyle() const override { return style_.Get(); }
    const StylePtr& GetStylePtr() const { return style_; }

    // Building

    /// Elements, texts and finished tables in the order of the page. What stands between cells is left out.
    void AddNode(const HTMLObjectPtr& node);
    /// Behind the last one.
    void Finish();
    /// Boxes that stand somewhere on the table, wherever their elements are: position "absolute" and "fixed".
    void AddPositioned(const PlaceContextPtr& box) { positioned_.push_back(box); }

    // Layout

    /// `width` is what there is room for, margins included.
    void LayoutColumns(double width);
    /// Row by row; captions first.
    const std::vector<CellPtr>& GetCells() const { return cells_; }
    double GetCellContentWidth(const CTCell& cell) const;
    /// Between its borders; for positioned boxes.
    double GetContentWidth() const;
    /// Once the cells have their content. Then the rectangle is the table's size with its margins. `height`: what
    /// positioned boxes have room for, or 0.
    void LayoutRows(double height);

    PlaceState Place(Content::CRichCollection& target, const qv_point& origin, SPageArea& page) override;

private:
    StylePtr style_;
    std::vector<CellPtr> cells_;
    std::vector<PlaceContextPtr> positioned_;
};

using TablePtr = ISmartPtr<CTable>;

} // namespace QV::XHTML
