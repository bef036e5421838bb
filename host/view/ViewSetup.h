// How a view begins: what its user may do, and where the document wants to be opened.
#pragma once

#include "pdf/core/DocumentEx.h"
#include "viewer/Viewer.h"

namespace Host {

/// Shows the document in a new viewer. `resolution` is that of the screen.
void ShowDocument(QV::Viewer::IViewer& viewer, QV::PDF::IDocumentEx& document, double resolution);

} // namespace Host
