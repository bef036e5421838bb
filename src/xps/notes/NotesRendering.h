#pragma once

#include "graphics/contexts/DrawingContext.h"
#include "xps/notes/Notes.h"

namespace QV::XPS {

/// A page with its notes on top; those in ink show only in their window.
Graphics::RendererPtr CreateNotesRendering(Graphics::IDrawingContextEx& context, CPage& page,
                                           std::vector<ISmartPtr<IAnnot>> notes);

} // namespace QV::XPS
