// Measuring between points of a map.
#include "geo/MapPlaces.h"
#include "platform/graphics/GeometryFunctions.h"

namespace QV::PDF {

namespace {

/// Keeps its points in parts of the region's width and height: they stay in place when that is moved.
class CGeospatialProvider final : public CMeasurePoints<IMeasureProvider> {
public:
    explicit CGeospatialProvider(CMeasureGeospatial& measure) : measure_(&measure) {}

    bool CanMeasure(Quantity quantity) const override;
    double Measure(Quantity quantity) const override;

private:
    qv_point FromPage(const qv_point& point) const override;
    qv_point ToPage(const qv_point& point) const override;
    qv_rect GetRegion() const;
    const CMapPlaces& GetPlaces() const;
    double MeasureOnEarth(Quantity quantity, const OS::IMapSystem& system, std::span<const qv_point> places) const;

    ISmartPtr<CMeasureGeospatial> measure_;
    mutable std::optional<CMapPlaces> places_;
    mutable std::uint64_t places_change_ = 0;
};

} // namespace

bool CGeospatialProvider::CanMeasure(Quantity quantity) const
{
    switch (quantity) {
    case Quantity::X:
    case Quantity::Y:
    case Quantity::Latitude:
    case Quantity::Longitude: return GetCount() >= 1;
    case Quantity::Distance:
    case Quantity::Length:
    case Quantity::Bearing: return GetCount() >= 2;
    case Quantity::Area: return GetCount() >= 3;
    default: return false;
    }
}

qv_rect CGeospatialProvider::GetRegion() const
{
    qv_rect region;
    if (!measure_->GetOwnerBox(region) || region.IsEmpty()) ThrowError(Error::InvalidUse);
    return region;
}

/// With its border, since people measure from the very edge.
static bool IsWithin(std::span<const qv_point> border, const qv_point& point)
{
    constexpr double edge = 1e-6;
    for (std::size_t index = 0; index < border.size(); ++index)
        if (Graphics::IsPointNearSegment(border[index], border[(index + 1) % border.size()], point, edge)) return true;
    return Graphics::IsPointInPolygon(border, point);
}

qv_point CGeospatialProvider::FromPage(const qv_point& point) const
{
    const qv_rect region = GetRegion();
    const qv_point part((point.x - region.x) / region.width, (point.y - region.y) / region.height);
    const ISmartPtr<IPointsView> bounds = measure_->GetBounds();
    std::vector<qv_point> border;
    for (std::uint32_t index = 0; index < bounds->GetCount(); ++index)
        border.push_back(measure_->CountFromLowerLeft(bounds->GetPoint(index)));
    if (!region.ContainsPoint(point) || (!border.empty() && !IsWithin(border, part))) ThrowError(Error::InvalidUse);
    return part;
}

qv_point CGeospatialProvider::ToPage(const qv_point& point) const
{
    const qv_rect region = GetRegion();
    return {region.x + point.x * region.width, region.y + point.y * region.height};
}

const CMapPlaces& CGeospatialProvider::GetPlaces() const
{
    const std::uint64_t change = measure_->GetObject().GetFactory().GetLifeMark().GetChangeNumber();
    if (!places_ || places_change_ != change) places_.emplace(*measure_);
    places_change_ = change;
    return *places_;
}

static double MeasureInPlane(Quantity quantity, const std::vector<qv_point>& points)
{
    const qv_point way = points.back() - points.front();
    if (quantity == Quantity::Area) return Graphics::GetPolygonArea(points);
    if (quantity == Quantity::Bearing) return std::atan2(way.x, way.y) * 180 / std::numbers::pi;
    return quantity == Quantity::Distance ? way.GetLength() : GetPathLength(points);
}

double CGeospatialProvider::MeasureOnEarth(Quantity quantity, const OS::IMapSystem& system,
                                           std::span<const qv_point> places) const
{
    if (quantity == Quantity::Area) return system.GetArea(places) * measure_->GetUnitFactor(1);
    double bearing = 0, length = 0;
    if (quantity == Quantity::Length)
        for (std::size_t index = 1; index < places.size(); ++index)
            length += system.GetDistance(places[index - 1], places[index], bearing);
    else
        length = system.GetDistance(places.front(), places.back(), bearing);
    return quantity == Quantity::Bearing ? bearing * measure_->GetUnitFactor(2) : length * measure_->GetUnitFactor(0);
}

double CGeospatialProvider::Measure(Quantity quantity) const
{
    if (!CanMeasure(quantity)) ThrowError(Error::InvalidUse);
    const CMapPlaces& map = GetPlaces();
    const std::vector<qv_point>& points = GetPoints();
    const std::span last(&points.back(), 1);
    switch (quantity) {
    case Quantity::X: return map.GetPlanePoints(last)[0].x;
    case Quantity::Y: return map.GetPlanePoints(last)[0].y;
    case Quantity::Latitude: return map.GetPlaces(last)[0].y;
    case Quantity::Longitude: return map.GetPlaces(last)[0].x;
    default: break;
    }
    if (map.MeasuresInPlane()) return MeasureInPlane(quantity, map.GetPlanePoints(points));
    return MeasureOnEarth(quantity, map.GetSystem(), map.GetPlaces(points));
}

ISmartPtr<IMeasureProvider> CMeasureGeospatial::CreateProvider()
{
    return MakeRef<CGeospatialProvider>(*this);
}

} // namespace QV::PDF
