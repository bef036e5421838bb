// Lists of names that a document keeps in a tree: destinations, attached files, scripts.
#pragma once

#include "pdf/core/objects/Containers.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace QV::PDF {

/// The bytes of a name or a string; empty for anything else.
std::string_view GetKeyBytes(IObject* object);

/// Null for a key that isn't there.
IObject* FindInNameTree(IDictionary* root, std::string_view key);

struct SNameTreeEntry {
    std::string_view key;
    /// As the tree holds it; may be a reference.
    IObject* value;
};
std::vector<SNameTreeEntry> ListNameTree(IDictionary* root);

/// From old names to new ones.
using NameChanges = std::map<std::string, std::string, std::less<>>;
/// Writes the tree anew when it has one of the old names.
void RenameInNameTree(IDictionary& root, const NameChanges& names);

/// Puts a new key into its place. The key must not be there yet.
void InsertIntoNameTree(IDictionary& root, std::string_view key, IObject* value);

} // namespace QV::PDF
