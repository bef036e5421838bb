// Where pictures stand that text flows around.
#pragma once

#include "ooxml/word/Drawing.h"

#include <optional>

namespace QV::OOXML {

/// What places on a page are counted from. In a cell, all of it is the cell.
struct SPageFrames {
    qv_rect page, body;
    /// Inside is at the right.
    bool is_even = false;
};

/// Where a drawing is anchored.
struct SAnchor {
    qv_rect column;
    /// `height` is 0 while the paragraph goes on.
    qv_rect paragraph, line;
    /// Of the letter behind the drawing.
    double character = 0;
};

/// Rather than standing at a place of the page.
bool MovesWithText(const Word::CDrawing& drawing);
/// Its upper left corner.
qv_point PositionFloatingObject(const Word::CDrawing& drawing, const SPageFrames& frames, const SAnchor& anchor);
/// Where no text may stand; nothing for drawings behind the text or in front of it.
std::optional<qv_rect> GetWrapExclusion(const Word::CDrawing& drawing, const qv_point& place, double page_width);

} // namespace QV::OOXML
