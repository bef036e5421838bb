// From pages back to the outline.
#pragma once

#include "pdf/core/DocProps.h"

namespace QV::PDF {

/// The first item of the outline that leads to a page, else the nearest one before it, else null.
IDictionary* FindOutlineItem(CDocProps& properties, std::uint32_t page);
struct SOutlineMatch {
    IDictionary* item;
    /// Else it has no place that is known: some lead to it through the document's structure.
    bool leads_to_page;
};
/// All items that lead to a page, or may do so.
std::vector<SOutlineMatch> ListOutlineItems(CDocProps& properties, const IDictionary& page);

} // namespace QV::PDF
