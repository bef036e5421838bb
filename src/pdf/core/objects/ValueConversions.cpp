/*
 * Converts rectangles, matrices, points, quadrilaterals and colours to PDF number arrays and back.
 * The readers fetch their numbers through one forgiving helper, so short or absent arrays give
 * defaults instead of errors. The writers make their numbers in the given storage, and some can
 * append to an array that the caller passes.
 */
#include "pdf/core/objects/ValueConversions.h"

namespace QV::PDF {

static double GetNumberAt(IArray* array, std::uint32_t index, double otherwise = 0)
{
    // The default stands in only where the array ends too early; an element that is there but is
    // no number gives 0, even where the default is 1.
    if (!array || index >= array->GetCount()) return otherwise;
    const INumeric* number = array->GetNumeric(index);
    return number ? number->GetValue() : 0;
}

IArray* MakeNumberArray(CObjectStorage& storage, std::span<const double> numbers)
{
    IArray* array = storage.MakeArray();
    for (const double number : numbers) array->Add(storage.MakeNumber(number));
    return array;
}

qv_rect ArrayToRect(IArray* array)
{
    const qv_point first(GetNumberAt(array, 0), GetNumberAt(array, 1)),
        second(GetNumberAt(array, 2), GetNumberAt(array, 3));
    return {first, second};
}

IArray* RectToArray(CObjectStorage& storage, const qv_rect& rect)
{
    return MakeNumberArray(storage, std::array{rect.x, rect.y, rect.GetMaxX(), rect.GetMaxY()});
}

qv_matrix ArrayToMatrix(IArray* array)
{
    return {GetNumberAt(array, 0, 1), GetNumberAt(array, 1, 0), GetNumberAt(array, 2, 0),
            GetNumberAt(array, 3, 1), GetNumberAt(array, 4, 0), GetNumberAt(array, 5, 0)};
}

IArray* MatrixToArray(CObjectStorage& storage, const qv_matrix& m)
{
    return MakeNumberArray(storage, std::array{m.a, m.b, m.c, m.d, m.e, m.f});
}

Matrix3D ArrayTo3DMatrix(IArray* array)
{
    Matrix3D matrix{1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0};
    // The identity's own value is the default for its place: with nine numbers in the array, the
    // translation stays 0.
    for (std::uint32_t index = 0; index < 12; ++index) matrix[index] = GetNumberAt(array, index, matrix[index]);
    return matrix;
}

IArray* Matrix3DToArray(CObjectStorage& storage, const Matrix3D& matrix)
{
    return MakeNumberArray(storage, matrix);
}

std::vector<qv_point> ArrayToPoints(IArray* array)
{
    // An odd last number is dropped: five numbers make two points.
    std::vector<qv_point> points(array ? array->GetCount() / 2 : 0);
    for (std::uint32_t index = 0; index < points.size(); ++index)
        points[index] = {GetNumberAt(array, 2 * index), GetNumberAt(array, 2 * index + 1)};
    return points;
}

IArray* PointsToArray(CObjectStorage& storage, std::span<const qv_point> points, IArray* array)
{
    if (!array) array = storage.MakeArray();
    for (const qv_point& point : points) {
        array->Add(storage.MakeNumber(point.x));
        array->Add(storage.MakeNumber(point.y));
    }
    return array;
}

/// The standard's text lets the corners run around, counter-clockwise from the lower left one; everybody else writes
/// them in the order of a "Z", and some clockwise.
static qv_quad PutInOrder(const qv_quad& quad)
{
    const qv_point corners[] = {quad.p0, quad.p1, quad.p2, quad.p3};
    // Counts the corners that turn left and right. Four of one kind mean that the outline is
    // convex and runs around; a "Z" crosses itself and has two of each.
    int left = 0, right = 0;
    for (int index = 0; index < 4; ++index) {
        const qv_point edge = corners[(index + 1) % 4] - corners[index];
        const qv_point next = corners[(index + 2) % 4] - corners[(index + 1) % 4];
        const double turn = edge.x * next.y - edge.y * next.x;
        left += turn > 0;
        right += turn < 0;
    }
    // Corners (0,0), (1,0), (1,1), (0,1) turn left four times and become (0,1), (1,1), (0,0),
    // (1,0): upper pair first, each from left to right.
    if (left == 4) return {quad.p3, quad.p2, quad.p0, quad.p1};
    // Clockwise from the upper left corner, only the last two have to change places.
    if (right == 4) return {quad.p0, quad.p1, quad.p3, quad.p2};
    return quad;
}

qv_quad_list QuadPointsToQuads(IArray* array)
{
    const std::vector<qv_point> points = ArrayToPoints(array);
    qv_quad_list quads;
    // Takes whole groups of four points: 14 numbers are seven points and give one quadrilateral.
    for (std::size_t index = 0; index + 3 < points.size(); index += 4)
        quads.push_back(PutInOrder({points[index], points[index + 1], points[index + 2], points[index + 3]}));
    return quads;
}

IArray* QuadsToQuadPoints(CObjectStorage& storage, const qv_quad_list& quads)
{
    IArray* array = storage.MakeArray();
    for (const qv_quad& quad : quads) PointsToArray(storage, std::array{quad.p0, quad.p1, quad.p2, quad.p3}, array);
    return array;
}

IArray* ColorToArray(CObjectStorage& storage, const CColorValue& color, IArray* array)
{
    if (!array) array = storage.MakeArray();
    const bool has_opacity = color.GetKind() == ColorKind::RGBA8 || color.GetKind() == ColorKind::RGBA;
    // Opacity is the last component, so a shorter count is enough to drop it.
    const std::uint32_t count = color.GetCount() - (has_opacity ? 1 : 0);
    for (std::uint32_t index = 0; index < count; ++index) {
        // A colour holds either bytes or floats; a byte of 51 becomes 0.2.
        const double component = color.GetBytes().empty() ? color.GetFloats()[index] : color.GetBytes()[index] / 255.0;
        array->Add(storage.MakeNumber(component));
    }
    return array;
}

} // namespace QV::PDF
