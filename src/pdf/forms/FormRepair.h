// Forms that other programs have left incomplete.
#pragma once

#include "pdf/core/objects/Containers.h"

namespace QV::PDF {

/// Brings widgets that only pages know into the form, takes out those that no page shows, and gives every field a name
/// of its own. These are quiet edits: they count once something that they touched is really changed.
void RepairForm(IDictionary& form);

} // namespace QV::PDF
