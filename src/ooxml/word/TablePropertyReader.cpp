#include "ooxml/Limits.h"
#include "ooxml/word/PropertyReader.h"

#include <algorithm>

namespace QV::OOXML::Word {

namespace {

const SWord<TableAlignment> table_alignments[] = {{u"end", TableAlignment::End}, {u"center", TableAlignment::Center}};
const SWord<WidthType> width_types[] = {{u"dxa", WidthType::Dxa}, {u"nil", WidthType::Nil}, {u"pct", WidthType::Pct}};
const SWord<CellVerticalAlignment> cell_alignments[] = {
    {u"bottom", CellVerticalAlignment::Bottom},
    {u"center", CellVerticalAlignment::Center},
    {u"both", CellVerticalAlignment::Both},
};

CTableWidth GetWidth(const XML::Node& element)
{
    const auto points = ParseLengthWithUnit(GetAttribute(&element, u"w").value_or(u""));
    if (points) return {.value = *points / TwipsToPoints(1), .type = WidthType::Dxa};
    return {.value = GetDoubleAttribute(&element, u"w").value_or(0),
            .type = GetWord(element, u"type", width_types, WidthType::Auto).value_or(WidthType::Auto),
            .has_sign = GetAttribute(&element, u"w").value_or(u"").ends_with(u'%')};
}

TableAlignment GetAlignment(const XML::Node& element)
{
    return GetWord(element, u"val", table_alignments, TableAlignment::Start).value_or(TableAlignment::Start);
}

/// Users go through the columns one by one.
std::uint32_t GetColumnCount(const XML::Node& element, std::int32_t least)
{
    return std::uint32_t(std::clamp(GetIntAttribute(&element, u"val").value_or(0), least, Limits::GridColumns));
}

/// Members that tables and cells have under the same names.
template<class T>
void ReadMargins(T& properties, const XML::Node& element)
{
    static const SPropertyReader<T> sides[] = {
        {u"left", [](auto& target, auto& side) { target.left_margin = GetPoints(side); }},
        {u"start", [](auto& target, auto& side) { target.left_margin = GetPoints(side); }},
        {u"right", [](auto& target, auto& side) { target.right_margin = GetPoints(side); }},
        {u"end", [](auto& target, auto& side) { target.right_margin = GetPoints(side); }},
        {u"top", [](auto& target, auto& side) { target.top_margin = GetPoints(side); }},
        {u"bottom", [](auto& target, auto& side) { target.bottom_margin = GetPoints(side); }},
    };
    ReadProperties(properties, &element, MainNamespace, sides);
}

template<class T>
void ReadBorders(T& properties, const XML::Node& element)
{
    static const SPropertyReader<T> sides[] = {
        {u"left", [](auto& target, auto& side) { target.left_border = ReadBorder(side); }},
        {u"start", [](auto& target, auto& side) { target.left_border = ReadBorder(side); }},
        {u"right", [](auto& target, auto& side) { target.right_border = ReadBorder(side); }},
        {u"end", [](auto& target, auto& side) { target.right_border = ReadBorder(side); }},
        {u"top", [](auto& target, auto& side) { target.top_border = ReadBorder(side); }},
        {u"bottom", [](auto& target, auto& side) { target.bottom_border = ReadBorder(side); }},
    };
    ReadProperties(properties, &element, MainNamespace, sides);
}

const SPropertyReader<CTableProperties> inside_borders[] = {
    {u"insideH", [](auto& table, auto& element) { table.inside_horizontal_border = ReadBorder(element); }},
    {u"insideV", [](auto& table, auto& element) { table.inside_vertical_border = ReadBorder(element); }},
};

const SPropertyReader<CTableProperties> table_properties[] = {
    {u"tblStyle",
     [](auto& table, auto& element) {
         // An empty name is none.
         const auto style = GetAttribute(&element, u"val");
         if (style && !style->empty()) table.style = *style;
     }},
    {u"jc", [](auto& table, auto& element) { table.alignment = GetAlignment(element); }},
    {u"bidiVisual", [](auto& table, auto& element) { table.right_to_left = IsTrueElement(element); }},
    {u"tblLayout", [](auto& table, auto& element) { table.auto_fit = GetAttribute(&element, u"type") != u"fixed"; }},
    {u"tblInd", [](auto& table, auto& element) { table.indentation = GetPoints(element); }},
    {u"tblCellSpacing", [](auto& table, auto& element) { table.cell_spacing = GetPoints(element); }},
    {u"tblCellMar", [](auto& table, auto& element) { ReadMargins(table, element); }},
    {u"tblW", [](auto& table, auto& element) { table.width = GetWidth(element); }},
    {u"tblBorders",
     [](auto& table, auto& element) {
         ReadBorders(table, element);
         ReadProperties(table, &element, MainNamespace, inside_borders);
     }},
    {u"shd", [](auto& table, auto& element) { table.shading = ReadShading(element); }},
};

const SPropertyReader<CTableRowProperties> row_properties[] = {
    {u"cantSplit", [](auto& row, auto& element) { row.can_split = !IsTrueElement(element); }},
    {u"tblHeader", [](auto& row, auto& element) { row.header = IsTrueElement(element); }},
    {u"jc", [](auto& row, auto& element) { row.alignment = GetAlignment(element); }},
    {u"trHeight",
     [](auto& row, auto& element) {
         row.height = GetPoints(element, u"val");
         row.height_rule = ParseLineRule(GetAttribute(&element, u"hRule").value_or(u""));
     }},
    {u"tblCellSpacing", [](auto& row, auto& element) { row.cell_spacing = GetPoints(element); }},
    {u"gridAfter", [](auto& row, auto& element) { row.grid_after = GetColumnCount(element, 0); }},
    {u"gridBefore", [](auto& row, auto& element) { row.grid_before = GetColumnCount(element, 0); }},
    {u"wAfter", [](auto& row, auto& element) { row.width_after = GetWidth(element); }},
    {u"wBefore", [](auto& row, auto& element) { row.width_before = GetWidth(element); }},
};

const SPropertyReader<CTableCellProperties> cell_properties[] = {
    {u"noWrap", [](auto& cell, auto& element) { cell.no_wrap = IsTrueElement(element); }},
    {u"gridSpan", [](auto& cell, auto& element) { cell.grid_span = GetColumnCount(element, 1); }},
    {u"tcMar", [](auto& cell, auto& element) { ReadMargins(cell, element); }},
    {u"tcW", [](auto& cell, auto& element) { cell.width = GetWidth(element); }},
    {u"vAlign",
     [](auto& cell, auto& element) {
         constexpr auto top = CellVerticalAlignment::Top;
         cell.vertical_alignment = GetWord(element, u"val", cell_alignments, top).value_or(top);
     }},
    {u"tcBorders", [](auto& cell, auto& element) { ReadBorders(cell, element); }},
    {u"shd", [](auto& cell, auto& element) { cell.shading = ReadShading(element); }},
};

} // namespace

CTableProperties ReadTableProperties(const XML::Node* element)
{
    CTableProperties properties;
    ReadProperties(properties, element, MainNamespace, table_properties);
    return properties;
}

CTableRowProperties ReadTableRowProperties(const XML::Node* element)
{
    CTableRowProperties properties;
    ReadProperties(properties, element, MainNamespace, row_properties);
    return properties;
}

CTableCellProperties ReadTableCellProperties(const XML::Node* element)
{
    CTableCellProperties properties;
    ReadProperties(properties, element, MainNamespace, cell_properties);
    return properties;
}

} // namespace QV::OOXML::Word
