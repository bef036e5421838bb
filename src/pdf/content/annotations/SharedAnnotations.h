// Annotations that files let several pages show.
#pragma once

#include "pdf/core/objects/Containers.h"

#include <vector>

namespace QV::PDF {

/// From now on each of these pages has its annotations for itself, to be moved and changed alone. Widgets stay shared,
/// since they belong to one field wherever they show.
void SeparateAnnotations(const std::vector<IDictionary*>& pages);

} // namespace QV::PDF
