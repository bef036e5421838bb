// Several pages on a sheet.
#pragma once

#include "composed/sheets/BaseProvider.h"

namespace QV::Layout {

class CTableProvider final : public CSelectingProvider<ITableProvider> {
public:
    explicit CTableProvider(CLayoutDocument& document) : CSelectingProvider(document, ProviderType::Table) {}

    void SetSheet(const qv_size& size, const SMargins& margins, double horizontal_gap, double vertical_gap) override;
    void SetGrid(std::uint32_t columns, std::uint32_t rows, FillOrder order) override;
    void SetCell(std::uint32_t column, std::uint32_t row, const SFit& fit) override { GetCell(column, row).fit = fit; }
    void SetCellDisabled(std::uint32_t column, std::uint32_t row, bool disabled) override
    {
        GetCell(column, row).is_enabled = !disabled;
    }
    void SetCellDecoBack(std::uint32_t column, std::uint32_t row, const DecoPtr& decoration) override
    {
        GetCell(column, row).back = decoration;
    }
    void SetCellDecoOver(std::uint32_t column, std::uint32_t row, const DecoPtr& decoration) override
    {
        GetCell(column, row).over = decoration;
    }
    void VisitSettings(CSettings& settings) override;

private:
    struct Cell {
        bool is_enabled = true;
        SFit fit;
        DecoPtr back, over;
    };
    struct Place {
        const Cell* cell;
        qv_rect rect;
    };
    Sheets MakeSheets(const CSourcePages& source) override;
    Cell& GetCell(std::uint32_t column, std::uint32_t row);
    /// The cells that take pages, in the order in which they do.
    std::vector<Place> GetPlaces() const;

    qv_size size_ = UsualSheet;
    SMargins margins_;
    double horizontal_gap_ = 0, vertical_gap_ = 0;
    std::uint32_t columns_ = 2, rows_ = 2;
    FillOrder order_ = FillOrder::Rows;
    /// Row by row.
    std::vector<Cell> cells_ = std::vector<Cell>(4);
};

} // namespace QV::Layout
