// Shapes as markup writes them: in a text of commands, or as elements.
#pragma once

#include "system/drawing/Geometry.h"
#include "xps/markup/Dictionaries.h"

namespace QV::XPS {

/// Without figures both are null.
struct SGeometry {
    explicit operator bool() const { return area != nullptr; }

    /// What is filled, or clips: all segments, whether they are stroked or not.
    Drawing::GeometryPtr area;
    /// What a pen follows. The same object as the area for shapes without gaps.
    Drawing::GeometryPtr line;
};

/// "F1 M 0,0 L 10,0 …". Code 0x4005 where a command lacks a number.
SGeometry ParsePathData(std::u16string_view text);

/// The "Data" of an element, with the transform that the geometry may have itself. Segments that can't be read are left
/// out.
SGeometry ReadGeometry(const CResourceStack& scope, SMarkup element);
/// Its "Clip". One that can't be read wholly is none: what it belongs to would be lost.
SGeometry ReadClip(const CResourceStack& scope, SMarkup element);

} // namespace QV::XPS
