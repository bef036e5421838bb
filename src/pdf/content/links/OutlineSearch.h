// From pages back to the outline.
#pragma once

#include "pdf/core/DocProps.h"

namespace QV::PDF {

/// The first item of the outline that leads to a page, else the nearest one before it, else null.
IDictionary* FindOutlineItem(CDocProps& properties, std::uint32_t page);
/// All items that lead to a page.
std::vector<IDictionary*> ListOutlineItems(CDocProps& properties, const IDictionary& page);

} // namespace QV::PDF
