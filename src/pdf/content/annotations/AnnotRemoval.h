// Taking annotations off a page.
#pragma once

#include "pdf/core/objects/Containers.h"

#include <unordered_set>

namespace QV::PDF {

using AnnotSet = std::unordered_set<IDictionary*>;

/// Their windows and the answers to them go as well, and fields that lose their last widget leave the form. Answers all
/// that went.
AnnotSet RemoveAnnotations(IDictionary& page, AnnotSet annotations);

} // namespace QV::PDF
