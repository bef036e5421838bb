#include "pdf/content/annotations/AnnotTransform.h"

#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::PDF {

static void TransformPoints(IDictionary& annotation, std::string_view key, const qv_matrix& matrix)
{
    IArray* array = annotation.GetArray(key);
    if (!array) return;
    CObjectStorage& storage = annotation.GetFactory();
    const auto transform = [&](IArray* numbers) {
        std::vector<qv_point> points = ArrayToPoints(numbers);
        for (qv_point& point : points) point = point.Transformed(matrix);
        return PointsToArray(storage, points);
    };
    // Ink has one list of points for each stroke.
    if (!array->GetCount() || !array->GetArray(0)) return annotation.Set(key, transform(array));
    IArray* lists = storage.MakeArray();
    for (std::uint32_t index = 0; index < array->GetCount(); ++index) lists->Add(transform(array->GetArray(index)));
    annotation.Set(key, lists);
}

/// How far the shape stays away from the sides of its rectangle.
static void TransformMargins(IDictionary& annotation, const qv_rect& old_rect, const qv_rect& rect,
                             const qv_matrix& matrix)
{
    IArray* margins = annotation.GetArray("RD");
    if (!margins) return;
    const auto get = [&](std::uint32_t index) {
        const INumeric* number = index < margins->GetCount() ? margins->GetNumeric(index) : nullptr;
        return number ? number->GetValue() : 0;
    };
    qv_rect inner(old_rect.x + get(0), old_rect.y + get(1), old_rect.width - get(0) - get(2),
                  old_rect.height - get(1) - get(3));
    inner.Transform(matrix);
    const double sides[] = {inner.x - rect.x, inner.y - rect.y, rect.GetMaxX() - inner.GetMaxX(),
                            rect.GetMaxY() - inner.GetMaxY()};
    annotation.Set("RD", MakeNumberArray(annotation.GetFactory(), sides));
}

/// An appearance always fills the rectangle, so only its direction is missing. Other annotations may share it.
static void TurnAppearances(IDictionary& appearances, const qv_matrix& turn)
{
    CObjectStorage& storage = appearances.GetFactory();
    std::vector<std::pair<std::string, IStreamObject*>> streams;
    std::vector<IDictionary*> states;
    for (const auto& entry : appearances.GetEntries()) {
        IObject* value = ResolveObject(entry.value);
        if (IStreamObject* stream = As<IStreamObject>(value))
            streams.emplace_back(entry.key, stream);
        else if (IDictionary* choices = As<IDictionary>(value))
            states.push_back(choices);
    }
    for (const auto& [key, stream] : streams) {
        IDictionary* copy = AsDictionary(stream->IObject::Clone(storage));
        copy->Set("Matrix", MatrixToArray(storage, ArrayToMatrix(stream->GetArray("Matrix")) * turn));
        appearances.Set(key, storage.MakeReference(copy));
    }
    for (IDictionary* choices : states) TurnAppearances(*choices, turn);
}

void TransformAnnotation(IDictionary& annotation, const qv_matrix& matrix, double degrees)
{
    const CAnnotInfo info(annotation);
    const qv_rect old_rect = ArrayToRect(annotation.GetArray("Rect"));
    qv_rect rect = old_rect;
    if (info.HasFlag(AnnotFlag::NoZoom) || info.HasFlag(AnnotFlag::NoRotate)) {
        const qv_point corner = rect.GetTopLeft().Transformed(matrix);
        rect.x = corner.x, rect.y = corner.y - rect.height;
        annotation.Set("Rect", RectToArray(annotation.GetFactory(), rect));
        return;
    }
    rect.Transform(matrix);
    annotation.Set("Rect", RectToArray(annotation.GetFactory(), rect));
    for (const std::string_view key : {"QuadPoints", "Vertices", "L", "CL", "InkList"})
        TransformPoints(annotation, key, matrix);
    TransformMargins(annotation, old_rect, rect, matrix);

    IDictionary* appearances = annotation.GetDictionary("AP");
    const bool is_upright = IsNearZero(matrix.b) && IsNearZero(matrix.c) && matrix.a > 0 && matrix.d > 0;
    if (appearances && !is_upright) TurnAppearances(*appearances, {matrix.a, matrix.b, matrix.c, matrix.d, 0, 0});
    if (info.GetType() != AnnotationType::Widget || degrees == 0) return;
    CObjectStorage& storage = annotation.GetFactory();
    IDictionary* design = annotation.GetDictionary("MK");
    if (!design) annotation.Set("MK", design = storage.MakeDictionary());
    const double turned = std::fmod(design->GetNumber("R", 0) + degrees, 360);
    design->Set("R", storage.MakeNumber(turned < 0 ? turned + 360 : turned));
}

} // namespace QV::PDF
