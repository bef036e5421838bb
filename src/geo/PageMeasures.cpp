// Plans and maps that change their size with the content of their page.
#include "geo/MeasureGeospatial.h"
#include "geo/MeasureRectilinear.h"
#include "geo/Viewports.h"
#include "pdf/content/Page.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::PDF {

static void DivideFactor(IMeasureFormatter* units, double scale)
{
    const ISmartPtr<IMeasureUnit> first = units && units->GetCount() ? units->GetUnit(0) : nullptr;
    if (first) first->SetFactor(first->GetFactor() / scale);
}

/// What ran across runs upwards now. Units that need a factor between each other stay: all other sizes count in those
/// of the first axis.
static void ExchangeAxes(CMeasureRectilinear& plan)
{
    IDictionary& measure = plan.GetObject();
    IArray *x = measure.GetArray("X"), *y = measure.GetArray("Y");
    const double factor = plan.GetCXY();
    if (!x || !y || (factor != 0 && factor != 1)) return;
    IObject* across = y->Clone(measure.GetFactory());
    measure.Set("Y", x->Clone(measure.GetFactory()));
    measure.Set("X", across);
}

/// A wall that is drawn half as long is as long as before.
static void ScalePlan(CMeasureRectilinear& plan, const qv_matrix& matrix)
{
    if (qv_point origin; plan.GetOrigin(origin)) plan.SetOrigin(origin.Transformed(matrix));
    const bool is_turned = matrix.b != 0 || matrix.c != 0;
    if (is_turned && IsNearZero(matrix.a, 1e-9) && IsNearZero(matrix.d, 1e-9)) ExchangeAxes(plan);
    if (is_turned) return;
    const double x = std::fabs(matrix.a), y = std::fabs(matrix.d);
    IDictionary& measure = plan.GetObject();
    IArray* units = measure.GetArray("X");
    if (x != y && units && !measure.GetArray("Y")) {
        measure.Set("Y", units->Clone(measure.GetFactory()));
        plan.SetCXY(1);
    }
    DivideFactor(plan.GetXFormats(false).Get(), x);
    DivideFactor(plan.GetYFormats(false).Get(), y);
}

/// A map keeps its places, wherever its region has gone. `from` is where the map was.
static void MovePoints(Graphics::IPointsArray& points, const CMeasureGeospatial& from, const qv_rect& old_region,
                       const qv_matrix& matrix, const qv_rect& region)
{
    for (std::uint32_t index = 0; index < points.GetCount(); ++index) {
        const qv_point part = from.CountFromLowerLeft(points.GetPoint(index));
        const qv_point place =
            qv_point(old_region.x + part.x * old_region.width, old_region.y + part.y * old_region.height)
                .Transformed(matrix);
        points.SetPoint(index, {(place.x - region.x) / region.width, (place.y - region.y) / region.height});
    }
}

static void TransformViewport(CMeasureViewport& viewport, const qv_matrix& matrix)
{
    qv_rect old_region;
    if (!viewport.GetMeasureBBox(old_region) || old_region.IsEmpty()) return;
    qv_rect region = old_region;
    region.Transform(matrix);
    IDictionary& dictionary = viewport.GetObject();
    const ISmartPtr<IMeasure> measure = viewport.GetMeasure(false, MeasureType::Any);
    if (auto* plan = QueryInterface<CMeasureRectilinear>(measure.Get())) ScalePlan(*plan, matrix);
    if (auto* map = QueryInterface<CMeasureGeospatial>(measure.Get())) {
        MovePoints(*map->GetGeoPoints(), *map, old_region, matrix, region);
        MovePoints(*map->GetBounds(), *map, old_region, matrix, region);
    }
    dictionary.Set("BBox", RectToArray(dictionary.GetFactory(), region));
}

void CPage::TransformMeasures(const qv_matrix& matrix, bool annotations)
{
    for (ISmartPtr<IMeasureViewport> next = GetViewports(nullptr); next; next = GetViewports(next.Get()))
        TransformViewport(dynamic_cast<CMeasureViewport&>(*next), matrix);
    IArray* marks = annotations ? GetObject().GetArray("Annots") : nullptr;
    for (std::uint32_t index = 0; marks && index < marks->GetCount(); ++index) {
        IDictionary* annotation = marks->GetDictionary(index);
        constexpr std::int32_t keeps_size = AnnotFlag::NoZoom | AnnotFlag::NoRotate;
        if (!annotation || CAnnotInfo(*annotation).HasFlag(keeps_size)) continue;
        const ISmartPtr<IMeasure> measure = GetMeasureOf(*annotation, nullptr, false, MeasureType::Any);
        if (auto* plan = QueryInterface<CMeasureRectilinear>(measure.Get())) ScalePlan(*plan, matrix);
    }
}

} // namespace QV::PDF
