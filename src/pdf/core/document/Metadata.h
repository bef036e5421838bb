// What a document, a page or a picture says of itself for other programs: a packet of XML in a stream of its own.
#pragma once

#include "pdf/core/objects/Containers.h"

#include <functional>

namespace QV::PDF {

class CDocProps;

/// The packet of whatever has these entries, all filters undone; null when there is none.
StreamPtr GetMetadataStream(IDictionary& owner);
/// Stores it without a filter, so that programs find it that know nothing of PDF.
void SetMetadataStream(IDictionary& owner, const StreamPtr& packet);

/// Hands out title, author, subject and keywords of the document, wherever it keeps them; `edit` answers whether it has
/// changed a text.
void EditDescription(CDocProps& document, const std::function<bool(std::u16string& text)>& edit);

} // namespace QV::PDF
