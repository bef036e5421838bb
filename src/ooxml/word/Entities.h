// What the text of a document consists of, read whole: nothing here points back into the file, and nothing changes.
#pragma once

#include "ooxml/word/Drawing.h"
#include "ooxml/word/Numbering.h"
#include "ooxml/word/TableProperties.h"
#include "ooxml/word/TextProperties.h"

#include <memory>
#include <variant>

namespace QV::OOXML::Word {

/// Letters, with tabs among them.
struct CPlainText {
    std::u16string text;
};

enum class BreakType { Column = 0, Page = 1, Line = 2 };

struct CBreak {
    BreakType type = BreakType::Line;
};

/// A place that links lead to.
struct CBookmarkStart {
    std::u16string name;
};

/// The layout alone knows which number stands here.
struct CPageNumber {
    /// Of all pages, not of this one.
    bool is_count = false;
    /// That of the section when it isn't set.
    std::optional<NumberFormat> format;
    /// What the file was last saved with; many leave it empty.
    std::u16string saved;
};

/// Either of the two may be empty.
struct CHyperlink {
    /// An address.
    std::u16string target;
    /// A bookmark of this document, or a place at the address.
    std::u16string anchor;
};

/// One thing that a paragraph shows.
struct CInline {
    std::variant<CPlainText, CBreak, std::shared_ptr<const CDrawing>, CBookmarkStart, CPageNumber> content;
    /// As they stand at the text; null for none. What follows each other in one run shares them.
    std::shared_ptr<const CRunProperties> run;
    /// Null outside of links. Neighbours in one link share it.
    std::shared_ptr<const CHyperlink> link;
};

struct CParagraph {
    /// As they stand there; see `CPropertyResolver`. Never null: all paragraphs that say nothing share one.
    std::shared_ptr<const CParagraphProperties> properties;
    /// In the order of reading.
    std::vector<CInline> content;
    /// It stood in a text box, whose filling isn't shown.
    bool is_from_box = false;
};

struct CTable;

/// One of both, or neither where there is nothing more.
struct CEntity {
    std::shared_ptr<const CParagraph> paragraph;
    std::shared_ptr<const CTable> table;

    explicit operator bool() const { return paragraph || table; }
};

struct CCell {
    /// Null when it says nothing.
    std::shared_ptr<const CTableCellProperties> properties;
    std::vector<CEntity> content;

    /// Columns of the grid.
    std::uint32_t GetSpan() const { return properties ? properties->grid_span.value_or(1) : 1; }
};

struct CRow {
    /// Null when it says nothing.
    std::shared_ptr<const CTableRowProperties> properties;
    std::vector<CCell> cells;

    std::uint32_t GetGridBefore() const { return properties ? properties->grid_before.value_or(0) : 0; }
    std::uint32_t GetGridAfter() const { return properties ? properties->grid_after.value_or(0) : 0; }
};

struct CTable {
    CTableProperties properties;
    /// Widths of the columns in points, as many as the widest row takes. 0 where no cell says one.
    std::vector<double> grid;
    std::vector<CRow> rows;
};

/// A header or a footer.
struct CHdrFtr {
    /// Its name in the package: the same content each time.
    std::string part;
    std::vector<CEntity> content;
};

} // namespace QV::OOXML::Word
