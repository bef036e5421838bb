// From an annotation to its page.
#pragma once

#include "base/Geometry.h"
#include "pdf/core/objects/Containers.h"

namespace QV::PDF {

/// The page that lists it, whatever the annotation says itself; null for one that stands nowhere.
IDictionary* FindAnnotationPage(IDictionary& annotation);
/// What shows of that page; empty without one.
qv_rect GetAnnotationPageBox(IDictionary& annotation);

} // namespace QV::PDF
