// Everything that a file is made of.
#pragma once

#include "pdf/core/objects/Containers.h"

#include <unordered_map>
#include <vector>

namespace QV::PDF {

/// The objects with numbers of their own that the trailer leads to, each once. All of them are loaded, as a full save
/// does it.
std::vector<IObject*> ListObjects(IDictionary& trailer);

/// Everything that leads to the first of each pair leads to the second one from now on. All objects must be loaded, and
/// the next save must be a full one: whoever holds a reference doesn't count as changed.
void RedirectReferences(CObjectStorage& storage, const std::unordered_map<const IObject*, IObject*>& targets);

} // namespace QV::PDF
