// The content of forms and glyphs, read once however often it is drawn.
#pragma once

#include "pdf/content/operators/ContentStream.h"
#include "pdf/core/objects/Containers.h"

namespace QV::PDF::Content {

/// For looking at: nobody may change the operators. Kept for a while, and read anew after an edit of the stream.
ISmartPtr<CContentStream> GetSharedContent(IStreamObject& stream, IDictionary* resources);

} // namespace QV::PDF::Content
