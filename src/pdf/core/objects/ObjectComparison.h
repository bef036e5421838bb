// Whether objects say the same, be they of one document or of two.
#pragma once

#include "pdf/core/objects/Containers.h"

#include <optional>

namespace QV::PDF {

/// With all that they lead to; missing ones and nulls are the same. False, too, where that is more than anybody can
/// wait for.
bool AreEqual(IObject* first, IObject* second);
/// The same, however the data of streams are packed.
bool AreEqualUnpacked(IObject* first, IObject* second);

/// The same without what containers hold: nothing for two containers of one kind. Not for references.
std::optional<bool> CompareAlone(IObject* first, IObject* second);
/// Of the data as they are stored, with their filters.
bool HaveSameData(IStreamObject& first, IStreamObject& second);

} // namespace QV::PDF
