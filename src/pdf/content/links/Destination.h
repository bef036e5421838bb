// Where links, outline items and actions lead.
#pragma once

#include "pdf/content/links/NameTree.h"
#include "pdf/core/DocProps.h"

namespace QV::PDF {

/// A place in the document. Which of the numbers count depends on the way to show it.
struct SDestination {
    /// -1 when the page is not in the document.
    std::int32_t page = -1;
    /// "XYZ", "Fit", "FitH" and so on.
    std::string_view fit;
    std::optional<double> left, top, right, bottom;
};

/// From the value of a "Dest" or of a "D": an array, or the name of a place that the document knows. Nothing when there
/// is no such place.
std::optional<SDestination> FindDestination(CDocProps& properties, IObject* value);
/// The same as the file writes it: the page comes first.
IArray* FindDestinationArray(IDictionary& catalog, IObject* value);

struct SNamedDestination {
    std::string_view name;
    IArray* array;
    /// In the catalog itself, where only names can refer to it, not in the tree.
    bool is_old;
};
std::vector<SNamedDestination> ListNamedDestinations(IDictionary& catalog);
/// Everything in the document that leads to these places knows them by their new names.
void RenameDestinations(IDictionary& catalog, const NameChanges& names);
/// A name that is there already stays as it is.
void AddNamedDestination(IDictionary& catalog, const SNamedDestination& destination);

} // namespace QV::PDF
