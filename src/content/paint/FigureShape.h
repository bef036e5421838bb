// What a figure of a path looks like, for those who edit it.
#pragma once

#include "content/Paint.h"

namespace QV::Content {

/// Answers of `IFigure::ClassifyShape`. Boxes and ellipses are those that stand upright.
enum class FigureShape : std::uint32_t {
    Empty = 0,
    Line = 1,
    Arc = 2,
    Rectangle = 3,
    Ellipse = 4,
    Polyline = 5,
    Polygon = 6,
    Other = 7
};

FigureShape ClassifyFigure(const IFigure& figure);

} // namespace QV::Content
