// The content of forms and glyphs, read once however often it is drawn.
#pragma once

#include "pdf/content/operators/ContentStream.h"
#include "pdf/core/objects/Containers.h"

namespace QV::PDF::Content {

/// For looking at: nobody may change the operators. Kept for a while, and read anew after an edit of the stream.
ISmartPtr<CContentStream> GetSharedContent(IStreamObject& stream, IDictionary* resources);
/// Makes a stream without filters show these operators, which have no inline images. For what is drawn again and again,
/// but hardly ever read: its data are written when somebody asks for them.
void SetSharedContent(IStreamObject& stream, const ISmartPtr<CContentStream>& content);

} // namespace QV::PDF::Content
