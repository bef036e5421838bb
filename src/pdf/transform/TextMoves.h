// Makes room for new text in a line.
#pragma once

#include "pdf/content/interpreter/ContentWalker.h"

#include <functional>
#include <span>

namespace QV::PDF::Content {

/// In front of a text and behind it, as `TJ` counts.
struct TextMoves {
    double before = 0, behind = 0;
};

/// For new text, which is drawn from left to right, to stand between the neighbours of the glyphs that it replaces.
/// Hebrew and Arabic may be drawn letter by letter, each to the left of the one before: what follows there moves to the
/// left. `line` has all glyphs that go on behind one another, and `width` is that of the new text, in em.
TextMoves MakeRoom(std::span<const ShownGlyph> line, const std::function<bool(const TextOrigin&)>& is_replaced,
                   double width);

} // namespace QV::PDF::Content
