// The content of forms and glyphs, read once however often it is drawn.
#pragma once

#include "pdf/content/operators/ContentStream.h"
#include "pdf/core/objects/Containers.h"

namespace QV::PDF::Content {

/// For looking at: nobody may change the operators. Kept for a while, and read anew after an edit of the stream.
ISmartPtr<CContentStream> GetSharedContent(IStreamObject& stream, IDictionary* resources);
/// The operators that a stream was just written from, so that nobody has to read them. They have no inline images.
void ShareContent(IStreamObject& stream, const ISmartPtr<CContentStream>& content);

} // namespace QV::PDF::Content
