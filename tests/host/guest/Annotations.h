// What hosts can say of annotations, and read again.
#pragma once

#include "platform/Application.h"

namespace QV::PDF {

/// Puts one annotation of each kind onto a page, gives it everything that its classes offer, and saves
/// "annotations.pdf". Prints what reads back as something else, how many annotations there are, and whether setting
/// them once more to what they say has changed the document.
void WriteAnnotations(IApplication& application);

} // namespace QV::PDF
