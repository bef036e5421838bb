// What a document, a page or a picture says of itself for other programs: a packet of XML in a stream of its own.
#pragma once

#include "pdf/core/Containers.h"

namespace QV::PDF {

/// The packet of whatever has these entries, all filters undone; null when there is none.
StreamPtr GetMetadataStream(IDictionary& owner);
/// Stores it without a filter, so that programs find it that know nothing of PDF.
void SetMetadataStream(IDictionary& owner, const StreamPtr& packet);

} // namespace QV::PDF
