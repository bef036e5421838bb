// Renditions and their clips, from their dictionaries.
#pragma once

#include "pdf/annots/media/Renditions.h"
#include "pdf/core/objects/DocObject.h"

namespace QV::PDF {

/// The same object each time; null for no dictionary, and for one that is used as something else.
ISmartPtr<IMediaRendition> GetRenditionOf(IDictionary* rendition);
/// Under this key of its owner.
ISmartPtr<IMediaRendition> MakeRendition(IDictionary& owner, std::string_view key, bool choice);
ISmartPtr<IMediaClip> GetMediaClipOf(IDictionary* clip);
/// A form as it is, and a picture as a form that shows it; null for anything else.
ISmartPtr<IXOForm> GetShownForm(IStreamObject* object);

} // namespace QV::PDF
