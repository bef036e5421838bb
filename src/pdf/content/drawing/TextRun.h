// Characters of one font as text operands.
#pragma once

#include "pdf/content/operators/ContentStream.h"
#include "pdf/core/text/Font.h"

namespace QV::PDF::Content {

/// Lays a run of characters out as the items of one `TJ` and answers its width in em. `order` names the characters from
/// left to right, where that is not how they are read. With a maximum the run ends before the character that would make
/// it wider. `by_glyph`: see `IFontEncoding`.
double LayoutTextRun(IFontEx& font, std::u16string_view text, std::vector<TextItem>& items,
                     std::span<const std::uint32_t> order = {}, std::optional<double> maximum = {},
                     bool by_glyph = false);

} // namespace QV::PDF::Content
