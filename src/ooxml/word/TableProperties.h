// How tables, their rows and cells look. Lengths are in points.
#pragma once

#include "ooxml/word/PropertyValues.h"

namespace QV::OOXML::Word {

/// "left" and "right" are `Start`, too.
enum class TableAlignment { Start = 0, End = 1, Center = 2 };
enum class CellVerticalAlignment { Top = 0, Bottom = 1, Center = 2, Both = 3 };

/// `Dxa`: twentieths of a point. `Pct`: fiftieths of a percent. Others say nothing.
enum class WidthType { Auto = 0, Dxa = 1, Nil = 2, Pct = 3 };

/// As it is written.
struct CTableWidth {
    double value = 0;
    WidthType type = WidthType::Auto;
    /// With a sign for percent: the value counts them, not fiftieths.
    bool has_sign = false;
};

struct CTableProperties {
    std::optional<std::u16string> style;
    std::optional<TableAlignment> alignment;
    /// False for a fixed layout.
    std::optional<bool> auto_fit;
    std::optional<double> indentation;
    /// The first column is the one at the right.
    std::optional<bool> right_to_left;
    std::optional<double> cell_spacing;
    /// Of cells that have none of their own.
    std::optional<double> left_margin, right_margin, top_margin, bottom_margin;
    std::optional<CTableWidth> width;
    std::optional<CBorder> left_border, right_border, top_border, bottom_border;
    std::optional<CBorder> inside_horizontal_border, inside_vertical_border;
    std::optional<CShading> shading;

    static auto GetMembers()
    {
        using C = CTableProperties;
        return std::tuple(&C::style, &C::alignment, &C::auto_fit, &C::indentation, &C::right_to_left, &C::cell_spacing,
                          &C::left_margin, &C::right_margin, &C::top_margin, &C::bottom_margin, &C::width,
                          Whole(&C::left_border), Whole(&C::right_border), Whole(&C::top_border),
                          Whole(&C::bottom_border), Whole(&C::inside_horizontal_border),
                          Whole(&C::inside_vertical_border), Whole(&C::shading));
    }
};

struct CTableRowProperties {
    std::optional<bool> can_split;
    std::optional<bool> header;
    std::optional<TableAlignment> alignment;
    std::optional<double> height;
    std::optional<LineRule> height_rule;
    std::optional<double> cell_spacing;
    /// Columns of the grid that the row leaves free at its ends.
    std::optional<std::uint32_t> grid_before, grid_after;
    std::optional<CTableWidth> width_before, width_after;

    static auto GetMembers()
    {
        using C = CTableRowProperties;
        return std::tuple(&C::can_split, &C::header, &C::alignment, &C::height, &C::height_rule, &C::cell_spacing,
                          &C::grid_before, &C::grid_after, &C::width_before, &C::width_after);
    }
};

struct CTableCellProperties {
    std::optional<bool> no_wrap;
    /// Columns of the grid; at least 1.
    std::optional<std::uint32_t> grid_span;
    std::optional<double> left_margin, right_margin, top_margin, bottom_margin;
    std::optional<CTableWidth> width;
    std::optional<CellVerticalAlignment> vertical_alignment;
    std::optional<CBorder> left_border, right_border, top_border, bottom_border;
    std::optional<CShading> shading;

    static auto GetMembers()
    {
        using C = CTableCellProperties;
        return std::tuple(&C::no_wrap, &C::grid_span, &C::left_margin, &C::right_margin, &C::top_margin,
                          &C::bottom_margin, &C::width, &C::vertical_alignment, Whole(&C::left_border),
                          Whole(&C::right_border), Whole(&C::top_border), Whole(&C::bottom_border), Whole(&C::shading));
    }
};

} // namespace QV::OOXML::Word
