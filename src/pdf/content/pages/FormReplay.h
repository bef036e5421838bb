// Content that draws for itself what it has shown as forms.
#pragma once

#include "pdf/content/operators/ContentStream.h"
#include "pdf/core/objects/Containers.h"

namespace QV::PDF::Content {

/// The content of a page with the operators of its forms, at any depth, in their places. `target` gets what they draw
/// with; it has resources already. Forms that are more than their content stay forms: groups, layers, tagged parts.
/// Code 0x4005 for content that would take too long.
ISmartPtr<CContentStream> ReplayForms(const ISmartPtr<CContentStream>& content, IDictionary& page,
                                      IDictionary* resources, IStreamObject& target);

} // namespace QV::PDF::Content
