// What stands in a column, once it has its place there.
#pragma once

#include "ooxml/layout/FloatingObjects.h"
#include "ooxml/layout/RenderObject.h"

namespace QV::OOXML {

/// Of a column, a header or a cell, in the space of its area.
struct CColumnContent {
    struct SDrawing {
        std::shared_ptr<const Word::CDrawing> drawing;
        /// Of its upper left corner.
        qv_point place;
    };
    struct SBookmark {
        std::u16string name;
        qv_point place;
    };

    bool IsEmpty() const { return objects.empty() && drawings.empty() && bookmarks.empty(); }

    std::vector<RenderObjectPtr> objects;
    std::vector<SDrawing> drawings;
    /// Of paragraphs that take no room.
    std::vector<SBookmark> bookmarks;

    /// What stands there is at the top when it is painted: the rest of a cell stays where it was laid out.
    double top = 0;

    /// Of the last object; 0 when there is none.
    double GetBottom() const { return objects.empty() ? 0 : objects.back()->GetBottom() - top; }
    /// The same with the pictures that text stands beside, as far as they move along with it.
    double GetLowest() const;
    void Paint(CDrawingContext& context, const qv_point& origin) const;
    /// Takes what ends below `height`. With `force` something stays, whatever it is.
    CColumnContent SplitOff(double height, bool force);
};

} // namespace QV::OOXML
