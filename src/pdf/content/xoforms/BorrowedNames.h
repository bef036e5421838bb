// What content looks for in resources that aren't its own.
#pragma once

#include "pdf/content/operators/ContentResources.h"
#include "platform/streams/Stream.h"

#include <set>

namespace QV::PDF {

/// By category, each once.
using ResourceNames = std::set<std::pair<Resource, std::string>>;

/// What a drawing (a form, the cell of a pattern, the glyphs of a font) finds in the resources of whoever shows it, for
/// itself and for what it shows. Drawings that can't be read find nothing. A few names may be among them that only
/// stand in strings.
const ResourceNames& FindBorrowedNames(IDictionary& drawing, IDictionary& resources);
/// The same for content that has no resources but these.
ResourceNames FindUsedNames(IStream& content, IDictionary& resources);

} // namespace QV::PDF
