// Text that no font can show.
#pragma once

#include "pdf/content/operators/ContentStream.h"

namespace QV::PDF {

class IDictionary;

/// Takes codes without a glyph out of the content's text; what stands behind them stays in its place. False when there
/// are none. `owner` has the resources, or borrows those given.
bool RemoveMissingGlyphs(const ISmartPtr<Content::CContentStream>& content, IDictionary& owner, IDictionary* resources);

} // namespace QV::PDF
