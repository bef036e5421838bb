// Between the program's values and PDF arrays. Reading forgives: what is missing or no number counts as 0.
#pragma once

#include "base/Matrix.h"
#include "pdf/core/objects/ObjectStorage.h"
#include "platform/graphics/ColorValue.h"

#include <span>
#include <vector>

namespace QV::PDF {

/// Whatever corners the file names, the result is normalised; all zero without an array.
qv_rect ArrayToRect(IArray* array);
IArray* RectToArray(CObjectStorage& storage, const qv_rect& rect);

/// Starts from the identity, so that missing numbers do no harm.
qv_matrix ArrayToMatrix(IArray* array);
IArray* MatrixToArray(CObjectStorage& storage, const qv_matrix& matrix);

/// 3 × 3 by columns, then the translation.
using Matrix3D = std::array<double, 12>;
Matrix3D ArrayTo3DMatrix(IArray* array);
IArray* Matrix3DToArray(CObjectStorage& storage, const Matrix3D& matrix);

std::vector<qv_point> ArrayToPoints(IArray* array);
/// Appends to `array`, or to a new one.
IArray* PointsToArray(CObjectStorage& storage, std::span<const qv_point> points, IArray* array = nullptr);
/// In the order of `qv_quad`, whichever way round the file names them. Numbers that fill no quadrilateral are left out.
qv_quad_list QuadPointsToQuads(IArray* array);
IArray* QuadsToQuadPoints(CObjectStorage& storage, const qv_quad_list& quads);

/// The components from 0 to 1, appended to `array` or to a new one. Opacity is left out, since PDF keeps it elsewhere.
IArray* ColorToArray(CObjectStorage& storage, const CColorValue& color, IArray* array = nullptr);

IArray* MakeNumberArray(CObjectStorage& storage, std::span<const double> numbers);

} // namespace QV::PDF
