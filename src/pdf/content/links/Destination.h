// Where links, outline items and actions lead.
#pragma once

#include "pdf/content/links/DestView.h"
#include "pdf/core/DocProps.h"

#include <map>

namespace QV::PDF {

/// A place in the document.
struct SDestination : SDestView {
    /// -1 when the page is not in the document.
    std::int32_t page = -1;
};

/// From the value of a "Dest" or of a "D": an array, or the name of a place that the document knows. Nothing when there
/// is no such place.
std::optional<SDestination> FindDestination(CDocProps& properties, IObject* value);
/// The same as the file writes it: the page comes first.
IArray* FindDestinationArray(IDictionary& catalog, IObject* value);
/// Whether what stands first there is a page; others are tags. Blank pages may have none of the keys, and some writers
/// leave out the type.
bool IsPage(const IDictionary& target);

struct SNamedDestination {
    /// As the file has it.
    std::string_view name;
    IArray* array;
    /// In the catalog itself, where old files have them, and not in the tree.
    bool is_old;
};
/// The old ones first.
std::vector<SNamedDestination> ListNamedDestinations(IDictionary& catalog);
/// Nothing for a name that leads nowhere. The tree counts first.
std::optional<SNamedDestination> FindNamedDestination(IDictionary& catalog, std::u16string_view name);
std::u16string GetText(const SNamedDestination& destination);

/// From old names to new ones, as files have them.
using NameChanges = std::map<std::string, std::string, std::less<>>;
/// Everything in the document that leads to these places knows them by their new names.
void RenameDestinations(IDictionary& catalog, const NameChanges& names);
/// A name that is there already stays as it is.
void AddNamedDestination(IDictionary& catalog, const SNamedDestination& destination);

} // namespace QV::PDF
