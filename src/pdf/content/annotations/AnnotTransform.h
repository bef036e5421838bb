// Annotations that follow the content they belong to.
#pragma once

#include "base/Matrix.h"
#include "pdf/core/objects/Containers.h"

namespace QV::PDF {

/// Moves, turns and scales an annotation with all that belongs to it: points, margins, appearances. Turned back, it
/// looks as it did. `degrees` says by how much the matrix turns, for fields: they note it for new texts.
void TransformAnnotation(IDictionary& annotation, const qv_matrix& matrix, double degrees);

/// The points of one stroke of ink. Pairs with something else than numbers are left out.
std::vector<qv_point> ReadStroke(IArray* array);

} // namespace QV::PDF
