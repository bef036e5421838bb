// The resources that a page takes along to another document.
#pragma once

#include "pdf/core/objects/Containers.h"

namespace QV::PDF {

/// Pages often share one dictionary, and with it the fonts and pictures of all others, which nobody must find in a copy
/// of this one. So the answer is a dictionary of the names that the page uses, which stands nowhere in the document; or
/// the page's own where nobody shares it, and where its content can't be read. Null for a page without resources. Forms
/// that name the shared dictionary as theirs get such a choice, too. Fonts and pictures stay the same objects.
IDictionary* GetUsedResources(IDictionary& page);

} // namespace QV::PDF
