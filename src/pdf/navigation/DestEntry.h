// Where links and bookmarks lead to, when they say it themselves: a place, or the name of one.
#pragma once

#include "pdf/navigation/Dest.h"

#include <optional>

namespace QV::PDF {

class IDictionary;

/// Nothing when it has a place of its own, or none.
std::optional<std::u16string> GetDestName(const IDictionary& owner);
/// Code 0x4007 for a name that the document doesn't have.
void SetDestName(IDictionary& owner, std::u16string_view name);
ISmartPtr<IDest> GetDest(const IDictionary& owner);
/// Leads nowhere yet.
ISmartPtr<IDest> MakeDest(IDictionary& owner);

} // namespace QV::PDF
