// Copies of pages, also of other documents.
#pragma once

#include "pdf/core/objects/Containers.h"

#include <functional>

namespace QV::PDF {

/// What the copy of a page has under a key; null leaves it out.
using PageValueMaker = std::function<IObject*(std::string_view key, IObject* value)>;

/// Gives `target` what `source` has as a page, also from the nodes above it. Annotations, tags, article threads and its
/// place in the tree belong to the page itself. A document that says it is PDF/A stops saying so, unless the other one
/// keeps the same rules.
void CopyPageEntries(IDictionary& source, IDictionary& target, const PageValueMaker& make_value);

} // namespace QV::PDF
