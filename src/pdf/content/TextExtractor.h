// The text of content, with the place of each character.
#pragma once

#include "pdf/content/ContentWalker.h"
#include "pdf/content/TextOptions.h"

namespace QV::PDF::Content {

struct ExtractedText {
    std::u16string text;
    /// One for each UTF-16 unit, in the space of the content. Further units of one glyph, and what was put in between,
    /// have no width.
    qv_quad_list quads;
};

/// `matrix` leads to the space in which lines run: that of the page as it is shown, y down. `owner` is the page or form
/// itself. Glyphs whose meaning the file does not tell are left out, or stand as `unknown`.
ExtractedText ExtractText(IDOMService& service, const ISmartPtr<CContentStream>& content, IDictionary* resources,
                          IDictionary* owner, const qv_matrix& matrix, std::uint32_t options,
                          std::u16string_view unknown = {});

} // namespace QV::PDF::Content
