// Taking annotations off a page.
#pragma once

#include "pdf/core/Containers.h"

#include <unordered_set>

namespace QV::PDF {

/// Their windows and the answers to them go as well, and fields that lose their last widget leave the form.
void RemoveAnnotations(IDictionary& page, std::unordered_set<IDictionary*> annotations);

} // namespace QV::PDF
