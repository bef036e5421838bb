#include "pdf/content/annotations/AnnotTransform.h"

#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/content/annotations/AnnotPages.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/objects/OwnParts.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::PDF {

namespace {

IArray* MakeTransformed(CObjectStorage& storage, std::vector<qv_point> points, const qv_matrix& matrix)
{
    for (qv_point& point : points) point = point.Transformed(matrix);
    return PointsToArray(storage, points);
}

void TransformPoints(IDictionary& annotation, std::string_view key, const qv_matrix& matrix)
{
    if (IArray* points = annotation.GetArray(key))
        annotation.Set(key, MakeTransformed(annotation.GetFactory(), ArrayToPoints(points), matrix));
}

void TransformStrokes(IDictionary& annotation, const qv_matrix& matrix)
{
    IArray* strokes = annotation.GetArray("InkList");
    if (!strokes) return;
    CObjectStorage& storage = annotation.GetFactory();
    IArray* moved = storage.MakeArray();
    for (std::uint32_t index = 0; index < strokes->GetCount(); ++index)
        moved->Add(MakeTransformed(storage, ReadStroke(strokes->GetArray(index)), matrix));
    annotation.Set("InkList", moved);
}

/// How far the shape stays away from the sides of its rectangle. These go with the sides; where those turn by less than
/// a quarter, the margins only grow, so that turning back brings back what was there.
void TransformMargins(IDictionary& annotation, const qv_matrix& matrix)
{
    const IArray* margins = annotation.GetArray("RD");
    if (!margins) return;
    // Carets name the upper side before the lower one.
    const bool is_caret = annotation.GetNameValue("Subtype") == "Caret";
    const std::uint32_t low = is_caret ? 3 : 1, high = is_caret ? 1 : 3;
    const auto get = [&](std::uint32_t index) {
        const INumeric* number = index < margins->GetCount() ? margins->GetNumeric(index) : nullptr;
        return number ? number->GetValue() : 0;
    };
    double sides[4];
    const bool is_upright = IsNearZero(matrix.b) && IsNearZero(matrix.c);
    const bool is_quarter = IsNearZero(matrix.a) && IsNearZero(matrix.d);
    if (is_upright || is_quarter) {
        // The margins of a unit square around them.
        qv_rect outer(0, 0, get(0) + get(2) + 1, get(low) + get(high) + 1), inner(get(0), get(low), 1, 1);
        outer.Transform(matrix);
        inner.Transform(matrix);
        outer.GetMarginsTo(inner, sides[0], sides[high], sides[2], sides[low]);
    } else {
        const double scale = std::sqrt(std::fabs(matrix.GetDeterminant()));
        for (std::uint32_t index = 0; index < 4; ++index) sides[index] = get(index) * scale;
    }
    annotation.Set("RD", MakeNumberArray(annotation.GetFactory(), sides));
}

/// All appearances, turned by what brings each one to its new place on the page, so that it fills its new rectangle
/// without being stretched. Other annotations may share the old ones.
IDictionary* MakeTurned(IDictionary& appearances, const CAnnotInfo& info, const qv_rect& old_rect,
                        const qv_matrix& matrix, bool has_states = true)
{
    CObjectStorage& storage = appearances.GetFactory();
    IDictionary* turned = storage.MakeDictionary();
    for (const auto& entry : appearances.GetEntries()) {
        IObject* value = ResolveObject(entry.value);
        if (IStreamObject* stream = As<IStreamObject>(value)) {
            const qv_matrix place = info.GetAppearanceMatrix(*stream, old_rect, 0);
            qv_matrix whole = ArrayToMatrix(stream->GetArray("Matrix")) * place * matrix;
            whole.e = whole.f = 0;
            IDictionary* copy = AsDictionary(stream->IObject::Clone(storage));
            copy->Set("Matrix", MatrixToArray(storage, whole));
            turned->Set(entry.key, storage.MakeReference(copy));
        } else if (IDictionary* states = has_states ? As<IDictionary>(value) : nullptr) {
            turned->Set(entry.key, MakeTurned(*states, info, old_rect, matrix, false));
        }
    }
    return turned;
}

/// Around the corners of what shows, which lie further inside than those of an oblique rectangle.
std::optional<qv_rect> GetAppearanceBox(const CAnnotInfo& info, const qv_rect& old_rect, const qv_matrix& matrix)
{
    IStreamObject* form = info.GetAppearanceStream();
    if (!form) return {};
    qv_rect box = ArrayToRect(form->GetArray("BBox"));
    if (box.IsEmpty()) return {};
    box.Transform(ArrayToMatrix(form->GetArray("Matrix")) * info.GetAppearanceMatrix(*form, old_rect, 0) * matrix);
    return box;
}

std::optional<qv_rect> GetPointsBox(const CAnnotInfo& info)
{
    IDictionary& annotation = info.GetDictionary();
    // These also know how wide their lines are, and how far arrows reach.
    if (info.HasOwnBox() && !info.GetAppearanceStream())
        if (const SAppearance drawn = info.GetAppearance({}); drawn.form) return drawn.rect;
    std::vector<qv_point> points;
    for (const std::string_view key : {"QuadPoints", "Vertices", "L"}) {
        const std::vector<qv_point> more = ArrayToPoints(annotation.GetArray(key));
        points.insert(points.end(), more.begin(), more.end());
    }
    return points.empty() ? std::nullopt : std::optional(qv_rect::FromPoints(points.data(), points.size()));
}

/// Watermarks may have their place on the paper, as parts of the page's sides; their "Rect" then only says how large
/// they are before a matrix of their own.
void StorePlace(const CAnnotInfo& info, const qv_rect& page, const qv_rect& old_place, const qv_rect& place)
{
    IDictionary& annotation = info.GetDictionary();
    CObjectStorage& storage = annotation.GetFactory();
    const bool is_watermark = info.GetType() == AnnotationType::Watermark;
    IDictionary* print = is_watermark ? GetOwn<IDictionary>(annotation, "FixedPrint") : nullptr;
    if (!print) return annotation.Set("Rect", RectToArray(storage, place));
    // One that stands on no page yet has no place there either.
    if (!page.IsEmpty()) {
        print->Set("H", storage.MakeNumber((place.x - page.x) / page.width));
        print->Set("V", storage.MakeNumber((place.y - page.y) / page.height));
    }
    double wider = old_place.width > 0 ? place.width / old_place.width : 1;
    double higher = old_place.height > 0 ? place.height / old_place.height : 1;
    const qv_matrix turn = ArrayToMatrix(print->GetArray("Matrix"));
    if (IsNearZero(turn.a) && IsNearZero(turn.d)) std::swap(wider, higher);
    qv_rect rect = ArrayToRect(annotation.GetArray("Rect"));
    rect.width *= wider, rect.height *= higher;
    annotation.Set("Rect", RectToArray(storage, rect));
}

/// Rectangles and texts say nothing of an angle: what shows them has to be turned instead, even if the file has none.
void KeepDrawnAppearance(const CAnnotInfo& info, const qv_rect& page)
{
    IDictionary& annotation = info.GetDictionary();
    const bool says_all = info.HasOwnBox() || info.GetType() == AnnotationType::Widget;
    if (annotation.Get("AP") || says_all || info.HasFlag(AnnotFlag::NoRotate)) return;
    const SAppearance drawn = info.GetAppearance(page);
    if (!drawn.form) return;
    CObjectStorage& storage = annotation.GetFactory();
    IDictionary* appearances = storage.MakeDictionary();
    appearances->Set("N", storage.MakeReference(drawn.form));
    annotation.Set("AP", appearances);
    // What is stored fills it.
    if (info.HasOwnSize()) annotation.Set("Rect", RectToArray(storage, drawn.rect));
}

void NoteRotation(IDictionary& widget, double degrees)
{
    IDictionary& design = EnsureOwnDictionary(widget, "MK");
    const double turned = std::fmod(design.GetNumber("R", 0) + degrees, 360);
    design.Set("R", widget.GetFactory().MakeNumber(turned < 0 ? turned + 360 : turned));
}

} // namespace

std::vector<qv_point> ReadStroke(IArray* array)
{
    std::vector<qv_point> points;
    for (std::uint32_t index = 0; array && index + 1 < array->GetCount(); index += 2) {
        const INumeric *x = array->GetNumeric(index), *y = array->GetNumeric(index + 1);
        if (x && y) points.emplace_back(x->GetValue(), y->GetValue());
    }
    return points;
}

void TransformAnnotation(IDictionary& annotation, const qv_matrix& matrix, double degrees)
{
    if (matrix.IsIdentity()) return;
    const CAnnotInfo info(annotation);
    const bool is_on_paper = info.GetType() == AnnotationType::Watermark && annotation.GetDictionary("FixedPrint");
    const qv_rect page = is_on_paper ? GetAnnotationPageBox(annotation) : qv_rect();
    const bool is_upright = IsNearZero(matrix.b) && IsNearZero(matrix.c) && matrix.a > 0 && matrix.d > 0;
    if (!is_upright) KeepDrawnAppearance(info, page);
    const qv_rect old_rect = info.GetRect(page);
    std::optional<qv_rect> rect = GetAppearanceBox(info, old_rect, matrix);
    for (const std::string_view key : {"QuadPoints", "Vertices", "L", "CL"}) TransformPoints(annotation, key, matrix);
    TransformStrokes(annotation, matrix);
    TransformMargins(annotation, matrix);
    if (!rect) rect = GetPointsBox(info);
    if (!rect) (rect = old_rect)->Transform(matrix);
    StorePlace(info, page, old_rect, *rect);

    IDictionary* appearances = annotation.GetDictionary("AP");
    if (appearances && !is_upright) annotation.Set("AP", MakeTurned(*appearances, info, old_rect, matrix));
    if (info.GetType() == AnnotationType::Widget && degrees != 0) NoteRotation(annotation, degrees);
}

} // namespace QV::PDF
