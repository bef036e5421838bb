// Texts that the logical structure has for parts of a page.
#pragma once

#include "pdf/core/objects/Containers.h"

#include <set>

namespace QV::PDF::Content {

/// Takes the texts away that stand for marked content, or for something larger that it belongs to. `owner` is the page
/// or form, `marks` are the numbers of the marks in its content.
void RemoveStructureTexts(IDictionary& owner, const std::set<std::int32_t>& marks);
/// The same for an annotation, picture or form that is tagged as a whole. With `all_marks`, what stands for its own
/// content goes, too.
void RemoveStructureTexts(IDictionary& object, bool all_marks);

} // namespace QV::PDF::Content
