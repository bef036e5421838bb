// Logical structure without pages.
#pragma once

#include "pdf/core/DocProps.h"

namespace QV::PDF {

/// Takes out of the logical structure what belongs to pages and annotations that are gone: it would keep them in the
/// file. Elements go that have nothing left then.
void PruneStructure(CDocProps& properties);

} // namespace QV::PDF
