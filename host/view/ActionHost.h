// What clicks on buttons and links do, besides going to a place and playing.
#pragma once

#include "pdf/annots/Annots.h"
#include "pdf/core/DocumentEx.h"
#include "viewer/Viewers.h"

namespace Host {

/// Resets forms, shows and hides fields, and turns pages. False when the click means none of that. Scripts don't run.
bool CarryOutActions(QV::PDF::IDocumentEx& document, QV::Viewer::IViewerCanvas& canvas, QV::PDF::IAnnot& clicked);

} // namespace Host
