// Fields that meet one of the same name in another document.
#pragma once

#include "pdf/content/copying/TreeCloner.h"

namespace QV::PDF {

/// Gives a field what it lacks of another document's field: texts, flags, options, scripts, and its value unless it is
/// a signature. What it has stays.
void CopyFieldEntries(CTreeCloner& cloner, IDictionary& source, IDictionary& target);

} // namespace QV::PDF
