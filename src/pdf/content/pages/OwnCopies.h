// Pictures and forms that a page shares with others, before they are changed for it alone.
#pragma once

#include "pdf/core/objects/Containers.h"

#include <unordered_map>
#include <unordered_set>

namespace QV::PDF {

using OwnCopies = std::unordered_map<IStreamObject*, IStreamObject*>;

/// Where another page can draw one of these objects as well, this page draws a copy from now on, by the same name.
/// Answers the copies. The page's annotations count as a part of it.
/// `ready` has those that were made before; the page gets them in any case.
OwnCopies TakeOwnCopies(IDictionary& page, const std::unordered_set<IStreamObject*>& objects,
                        const OwnCopies& ready = {});
/// Whether several pages can draw it.
bool IsSharedByPages(IStreamObject& object);

} // namespace QV::PDF
