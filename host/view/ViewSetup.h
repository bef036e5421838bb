// How a view begins: what its user may do, and where the document wants to be opened.
#pragma once

#include "platform/documents/Document.h"
#include "viewer/Viewer.h"

namespace Host {

/// Shows the document in a new viewer. `resolution` is that of the screen.
void ShowDocument(QV::Viewer::IViewer& viewer, QV::IBaseDocument& document, double resolution);

} // namespace Host
