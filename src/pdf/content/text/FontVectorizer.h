// Takes text out of content and puts outlines in its place.
#pragma once

#include "pdf/content/operators/ContentStream.h"
#include "pdf/core/objects/Containers.h"

namespace QV::PDF::Content {

class VectorizerContext;

/// `owner` has the resources, or borrows those given. False when nothing was shown in a chosen font: then the content
/// is as it was. Forms in it are left to the context.
bool VectorizeText(VectorizerContext& context, const ISmartPtr<CContentStream>& content, IDictionary& owner,
                   IDictionary* resources);

/// The font that a graphics state dictionary chooses, or null.
IDictionary* GetFontOfSettings(IDictionary* settings);

} // namespace QV::PDF::Content
