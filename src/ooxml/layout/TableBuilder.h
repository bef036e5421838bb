// Lays out tables row by row.
#pragma once

#include "ooxml/layout/LayoutContext.h"
#include "ooxml/layout/RenderObject.h"

namespace QV::OOXML {

/// Keeps the rows that don't fit until the next page asks for them.
class CTableBuilder {
public:
    /// `width`: of the column or the cell that the table stands in. The context must outlive the builder.
    CTableBuilder(std::shared_ptr<const Word::CTable> table, double width, SLayoutContext& context);
    ~CTableBuilder();

    double GetTableWidth() const;
    /// From the left edge of its column.
    double GetIndent() const;
    /// Nothing is left.
    bool IsComplete() const;
    /// The rows that fit into the height; null when not even one does. With `force` something is always handed out: of
    /// a row that is too high as many lines as fit, one at least.
    RenderObjectPtr LayoutRows(double height, bool force);
    /// Takes back what it handed out last, as obstacles have changed the place.
    void TakeBack();
};

} // namespace QV::OOXML
