// Forms, patterns and glyphs without resources of their own: they use names of whoever shows them.
#pragma once

#include "pdf/core/objects/Containers.h"

namespace QV::Content {

/// Whether the drawing uses something of these resources, which are those of whoever shows it. Some drawings do
/// although they have resources of their own.
bool BorrowsResources(PDF::IDictionary& drawing, PDF::IDictionary* resources);
/// The same drawing with resources of its own, one for all who ask; itself when it borrows nothing. It is not changed:
/// other pages may show it with other resources.
PDF::IDictionary& CompleteDrawing(PDF::IDictionary& drawing, PDF::IDictionary* resources);
/// The same for the dictionary of a soft mask, whose form is the drawing.
PDF::IDictionary& CompleteMask(PDF::IDictionary& mask, PDF::IDictionary* resources);

} // namespace QV::Content
