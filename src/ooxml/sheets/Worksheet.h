// The cells of one sheet, where they are, and the pages that they are printed on.
#pragma once

#include "base/Geometry.h"
#include "codecs/packages/OpcPackage.h"
#include "ooxml/sheets/LineStyles.h"
#include "ooxml/sheets/Styles.h"

#include <functional>
#include <span>

namespace QV::OOXML::Excel {

enum class CellType : std::uint8_t { Boolean, Date, Error, InlineString, Number, SharedString, FormulaString };

struct SCell {
    static constexpr std::uint32_t NotMerged = 0xFFFFFFFF;

    std::uint32_t column;
    std::uint32_t style;
    /// In the texts of the sheet; for the two kinds of strings `first` is their number.
    std::uint32_t first = 0, length = 0;
    /// Number of the merged range that it belongs to.
    std::uint32_t merged = NotMerged;
    /// That range begins elsewhere: the text here isn't seen.
    bool is_covered = false;
    CellType type = CellType::Number;
    bool has_value = false;
    /// Texts of its neighbours end here: fills and borders alone let them pass.
    bool stops_texts = false;
    /// Columns that texts here may reach: merged ranges beside them may have no cells in this row.
    std::uint16_t first_free = 0, last_free = 0xFFFF;
};

struct SRow {
    std::uint32_t index;
    /// In ascending order. Only those with a value, a fill or a border, and those whose row or column has one.
    std::vector<SCell> cells;
    /// The file gives no height: it is up to the texts.
    bool fits_texts = false;
};

/// From the first column and row up to and with the last ones.
struct SCellRange {
    std::uint32_t first_column = 0, first_row = 0, last_column = 0, last_row = 0;

    bool operator==(const SCellRange&) const = default;
};

struct SAnchor {
    SCellRange range;
    qv_point first_offset, last_offset;
};

/// Columns or rows: their sizes, and where each begins. One cell in the last row of a sheet takes no more memory than
/// one in the first.
class CAxis {
public:
    struct SSize {
        std::uint32_t index;
        double size;
    };

    explicit CAxis(double usual_size = 0) : runs_{{0, 0, usual_size}} {}
    /// In ascending order, each once.
    void SetSizes(std::span<const SSize> sizes);

    double GetSize(std::uint32_t index) const { return GetRun(index).size; }
    double GetStart(std::uint32_t index) const { return GetRun(index).GetStart(index); }
    /// The one at a place; 0 for what lies before.
    std::uint32_t Find(double place) const;

private:
    /// Of one size, up to the next run.
    struct SRun {
        std::uint32_t first;
        double start, size;

        double GetStart(std::uint32_t index) const { return start + (index - first) * size; }
    };

    const SRun& GetRun(std::uint32_t index) const;
    void Append(std::uint32_t first, double size);

    std::vector<SRun> runs_;
};

struct SPageSetup {
    qv_size size{595, 842};
    /// Those of a sheet that gives none.
    double left = 0.7 * 72, top = 0.75 * 72, right = 0.7 * 72, bottom = 0.75 * 72, header = 0, footer = 0;

    /// What cells have of a page.
    qv_rect GetContentBox() const;
};

/// Read once, in the constructor; the part may go then.
class CWorksheetPart {
public:
    /// `strings`: those that all sheets share; `digit_width`: of the workbook's usual font, in pixels, at least 1.
    CWorksheetPart(OPC::Package& package, OPC::XmlPart& part, const CStylesPart& styles,
                   const std::vector<CCellString>& strings, int digit_width);

    /// The last cell or drawing that shows something; A1 in an empty sheet.
    const SCellRange& GetArea() const { return area_; }
    const std::vector<SRow>& GetRows() const { return rows_; }
    const std::vector<SAnchor>& GetDrawings() const { return drawings_; }
    const CAxis& GetColumns() const { return columns_; }
    const CAxis& GetRowHeights() const { return heights_; }
    const SPageSetup& GetPageSetup() const { return setup_; }
    const CLineStyles& GetLineStyles() const { return line_styles_; }
    const std::vector<SCellRange>& GetMergedRanges() const { return merged_; }

    /// The merged range that a cell belongs to, or the cell.
    SCellRange GetRange(const SRow& row, const SCell& cell) const;
    /// In points from the corner of the sheet.
    qv_rect GetRect(const SCellRange& range) const;
    qv_rect GetRect(const SAnchor& drawing) const;
    /// How far the text of a cell may go: over empty neighbours, too.
    qv_rect GetTextRoom(const SRow& row, const SCell& cell) const;

    /// Rows that fit their texts become as high as `get_height` says, but not lower than they are.
    void GrowRows(const std::function<double(const SRow& row)>& get_height);
    /// Something shows there, too.
    void Extend(std::uint32_t column, std::uint32_t row);

    /// What is stored, for all but the two kinds of strings.
    std::u16string_view GetValue(const SCell& cell) const
    {
        return std::u16string_view(values_).substr(cell.first, cell.length);
    }
    const CCellString& GetInlineString(const SCell& cell) const { return inline_strings_[cell.first]; }

private:
    void ReadColumns(const XML::Node* root, const CStylesPart& styles, int digit_width);
    void ReadRows(const XML::Node* root, const CStylesPart& styles, const std::vector<CCellString>& strings);
    void ReadCells(const XML::Node& element, const CStylesPart& styles, const std::vector<CCellString>& strings,
                   SRow& row);
    void ReadValue(const XML::Node& element, const CStylesPart& styles, const std::vector<CCellString>& strings,
                   SCell& cell);
    void ReadMergedRanges(const XML::Node* merged);
    void MarkMerged(std::uint32_t index);
    void ReadDrawings(OPC::Package& package, OPC::XmlPart& part, const XML::Node* drawing);
    void ReadPageSetup(const XML::Node* root);

    std::vector<SRow> rows_;
    std::vector<SCellRange> merged_;
    CLineStyles line_styles_;
    std::vector<SAnchor> drawings_;
    std::u16string values_;
    std::vector<CCellString> inline_strings_;
    CAxis columns_, heights_;
    SPageSetup setup_;
    SCellRange area_;
};

} // namespace QV::OOXML::Excel
