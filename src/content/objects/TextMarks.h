// Lines below letters, or through them, as objects of their own: PDF text has none.
#pragma once

#include "content/objects/RichText.h"
#include "content/objects/RichVector.h"

namespace QV::Content {

enum class TextMark : std::uint8_t { Underline, Strikeout, Both };

/// Along the letters from `first` up to `end`. The line stands behind all objects of `target`, which is that of the
/// text.
CRichVector& MarkLetters(CRichCollection& target, CRichText& text, std::uint32_t first, std::uint32_t end,
                         TextMark mark, CBaseBrush* color, double width);

} // namespace QV::Content
