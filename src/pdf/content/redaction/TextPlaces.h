// Every place besides pages where a document says once more what stands on them.
#pragma once

#include "pdf/core/objects/Containers.h"

#include <functional>

namespace QV::PDF {

/// Answers whether it has changed the text. One about the page at hand may repeat a single word of it.
using TextEdit = std::function<bool(std::u16string& text, bool is_about_page)>;

/// Hands out the texts of all these places, and empties those that nobody can search. New places belong into the list
/// in the source.
void CleanTextPlaces(IDictionary& page, const TextEdit& edit);

} // namespace QV::PDF
