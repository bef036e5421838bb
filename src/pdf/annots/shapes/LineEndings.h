// What stands at the ends of lines: arrows, squares, bars.
#pragma once

#include "pdf/annots/building/AppearanceBuilder.h"
#include "pdf/annots/shapes/Shapes.h"

namespace QV::PDF {

/// As "LE" names it, and XML forms of annotations too.
std::string_view LineEndingName(LineEnding ending);
/// Names that begin alike are the same, unknown ones are none.
LineEnding ParseLineEnding(std::string_view name);

/// 0 is the start of the line, 1 its end.
LineEnding GetLineEnding(const IDictionary& annotation, std::uint32_t index);
void SetLineEndingEntry(IDictionary& annotation, LineEnding ending, std::uint32_t index);

/// Draws one that points into this direction, in degrees, with the colours, width and dashes that are set; closed ones
/// are filled, if there is a colour for that. `bounds` gets the points that it reaches to, without the width of its
/// line.
void DrawLineEnding(CAppearanceBuilder& builder, const qv_point& point, double direction, double width,
                    LineEnding ending, std::vector<qv_point>& bounds);

} // namespace QV::PDF
