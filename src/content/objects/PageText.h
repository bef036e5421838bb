// All that can be read on a page of objects.
#pragma once

#include "content/RichContent.h"
#include "pdf/content/text/PageGaps.h"

namespace QV::Content {

struct SPageText {
    std::u16string text;
    /// One for each UTF-16 unit, in the view. What stands for a gap or a line end has no width.
    qv_quad_list quads;
};

/// In the order in which it is painted, that of forms included. What the page only shows as a gap between two texts is
/// put in as the options say, see `TextOption`.
SPageText ReadPageText(CRichContent& content, std::uint32_t options);

} // namespace QV::Content
