// Where links, bookmarks and actions lead to: a place, or the name of one.
#pragma once

#include "pdf/navigation/actions/Dest.h"

#include <optional>

namespace QV::PDF {

class IDictionary;

/// Nothing when it has a place of its own, or none.
std::optional<std::u16string> GetDestName(const IDictionary& owner, std::string_view key = "Dest");
/// Code 0x4007 for a name that the document doesn't have.
void SetDestName(IDictionary& owner, std::u16string_view name, std::string_view key = "Dest");
/// Others that name the same array keep theirs when it is changed.
ISmartPtr<IDest> GetDest(IDictionary& owner, std::string_view key = "Dest", bool remote = false);
/// Leads nowhere yet, or to the first page of another document.
ISmartPtr<IDest> MakeDest(IDictionary& owner, std::string_view key = "Dest", bool remote = false);

} // namespace QV::PDF
