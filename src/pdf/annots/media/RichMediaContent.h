// The files of rich media and what plays them, from their dictionaries.
#pragma once

#include "pdf/annots/media/RichMedia.h"
#include "pdf/core/objects/DocObject.h"

namespace QV::PDF {

// The same object each time; null for no dictionary, and for one that is used as something else.
ISmartPtr<IRichMediaContent> GetRichMediaContentOf(IDictionary* content);
/// The content is the one whose files it may play.
ISmartPtr<IRichMediaScene> GetRichMediaSceneOf(IDictionary* configuration, IDictionary* content);

} // namespace QV::PDF
