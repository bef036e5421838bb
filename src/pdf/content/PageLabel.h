// The number that a viewer shows for a page: "iv", "12" or "A-3".
#pragma once

#include "pdf/core/Containers.h"

namespace QV::PDF {

/// Counts from 1 on where the document says nothing.
std::u16string GetPageLabel(IDictionary& catalog, std::uint32_t page);

} // namespace QV::PDF
