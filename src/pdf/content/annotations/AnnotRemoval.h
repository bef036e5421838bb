// Taking annotations off a page.
#pragma once

#include "pdf/core/objects/Containers.h"

#include <unordered_set>

namespace QV::PDF {

using AnnotSet = std::unordered_set<IDictionary*>;

/// Their windows and the answers to them go as well, and fields that lose their last widget leave the form. Answers all
/// that went.
AnnotSet RemoveAnnotations(IDictionary& page, AnnotSet annotations);
/// Takes widgets or fields out of the form, with the fields and groups that have nothing left then. The form would keep
/// them in the file otherwise, and their pages as well.
void RemoveFromForm(AnnotSet nodes);

} // namespace QV::PDF
