// Arabic and Hebrew text between the page and the reader.
#pragma once

#include "base/Geometry.h"

#include <string>
#include <vector>

namespace QV {

/// Text as it stands on a page, from left to right, becomes text as it is read. Numbers and Latin words in Arabic and
/// Hebrew stay readable, and brackets open before they close. `quads` and `numbers` follow, if given: one for each
/// unit. Units with the same number are those of one glyph, which already stand as they are read.
void PutInReadingOrder(std::u16string& text, qv_quad_list* quads, std::vector<std::uint32_t>* numbers = nullptr);

/// The same for one line of a text that runs from left to right, whatever most of its letters are: words from right to
/// left are turned round where they stand, so that a full stop at their left stays there.
void PutWordsInReadingOrder(std::u16string& line, std::vector<std::uint32_t>* numbers = nullptr);

/// A bracket as it looks from right to left, which is the other one of its pair. Other characters stay as they are.
char16_t GetMirrored(char16_t unit);

/// The other way round: one line of typed text as it stands on a page.
std::u16string PutInDisplayOrder(std::u16string_view text);

/// Whether most letters are Hebrew or Arabic, so that lines begin at the right: an English text may begin with a Hebrew
/// name.
bool IsMostlyRightToLeft(std::u16string_view text);

} // namespace QV
