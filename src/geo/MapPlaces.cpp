#include "geo/MapPlaces.h"

#include "base/Matrix.h"
#include "base/Unicode.h"
#include "geo/Limits.h"
#include "system/Module.h"

#include <numeric>

namespace QV::PDF {

static std::unique_ptr<OS::IMapSystem> FindSystem(const IGeoCoordSystem& system)
{
    constexpr std::int32_t wgs84 = 4326;
    const OS::SMapsModule* module = OS::OpenModule<OS::SMapsModule>();
    if (!module) return nullptr;
    const std::string description = ToUtf8(system.GetWKT().value_or(u""));
    if (!description.empty() && description.size() <= Limits::SystemDescription)
        if (std::unique_ptr<OS::IMapSystem> found = module->create(description, 0)) return found;
    if (system.GetEPSG()) return module->create({}, system.GetEPSG());
    return description.empty() ? module->create({}, wgs84) : nullptr;
}

/// Whether the page shows the places as in a mirror, however it is turned.
static bool IsMirrored(std::span<const qv_point> positions, std::span<const qv_point> places)
{
    const auto get_middle = [](std::span<const qv_point> points) {
        const qv_point sum = std::accumulate(points.begin(), points.end(), qv_point());
        return qv_point(sum.x / double(points.size()), sum.y / double(points.size()));
    };
    const qv_point middle = get_middle(positions), center = get_middle(places);
    // How far the places follow the positions, each way.
    qv_matrix relation(0, 0, 0, 0, 0, 0);
    for (std::size_t index = 0; index < positions.size(); ++index) {
        const qv_point position = positions[index] - middle, place = places[index] - center;
        relation.a += position.x * place.x;
        relation.b += position.x * place.y;
        relation.c += position.y * place.x;
        relation.d += position.y * place.y;
    }
    return relation.GetDeterminant() < 0;
}

/// The westernmost and the easternmost degree.
static std::pair<double, double> GetReach(std::span<const qv_point> places)
{
    const auto [west, east] = std::minmax_element(
        places.begin(), places.end(), [](const qv_point& left, const qv_point& right) { return left.x < right.x; });
    return {west->x, east->x};
}

/// Behind 179 degrees some maps go on with -179, others with 181. Only the latter can be interpolated; the former would
/// show the rest of the earth, from right to left. Answers whether it was one of those.
static bool JoinAtDateLine(std::span<const qv_point> positions, std::vector<qv_point>& places)
{
    const auto [west, east] = GetReach(places);
    // What would be wider than that is a small map around Greenwich, whose corners the file exchanges.
    constexpr double widest = 300;
    if (360 - (east - west) > widest || !IsMirrored(positions, places)) return false;
    for (qv_point& place : places)
        if (place.x < 0) place.x += 360;
    return true;
}

/// Where the meridians of a plane stand upright at equal distances, maps go on behind its end, at the date line or
/// elsewhere. `points` are the places in the plane, which says they were at its other end. Other planes stay.
static void Unroll(const OS::IMapSystem& system, std::span<const qv_point> places, std::vector<qv_point>& points)
{
    const auto [west, east] = GetReach(places);
    const double middle = (west + east) / 2;
    qv_point near_middle[] = {{middle, 0}, {middle + 1, 0}, {middle + 2, 0}};
    if (!system.ToPlane(near_middle)) return;
    // One of the two may lead across the end.
    const double steps[] = {near_middle[1].x - near_middle[0].x, near_middle[2].x - near_middle[1].x};
    const double degree = std::fabs(steps[0]) < std::fabs(steps[1]) ? steps[0] : steps[1];
    const double round = 360 * degree;
    std::vector<qv_point> unrolled = points;
    for (std::size_t index = 0; index < points.size(); ++index) {
        const double upright = near_middle[0].x + (places[index].x - middle) * degree;
        unrolled[index].x += std::round((upright - points[index].x) / round) * round;
        constexpr double tolerance = 1e-6;
        if (!(std::fabs(unrolled[index].x - upright) <= tolerance * std::fabs(round))) return;
    }
    points = std::move(unrolled);
}

CMapPlaces::CMapPlaces(CMeasureGeospatial& measure)
{
    const ISmartPtr<IGeoCoordSystem> system = measure.GetGCS(false, false);
    const ISmartPtr<IGeoPoints> points = measure.GetGeoPoints();
    if (!system || !points->GetCount() || points->GetCount() > Limits::ControlPoints) ThrowError(Error::InvalidUse);
    std::vector<qv_point> positions, values;
    for (std::uint32_t index = 0; index < points->GetCount(); ++index) {
        positions.push_back(measure.CountFromLowerLeft(points->GetPoint(index)));
        values.emplace_back(points->GetLongitude(index), points->GetLatitude(index));
    }

    system_ = FindSystem(*system);
    const auto is_place = [](const qv_point& value) { return std::fabs(value.x) <= 360 && std::fabs(value.y) <= 90; };
    has_plane_values_ = system->IsProjected() && !std::all_of(values.begin(), values.end(), is_place);
    interpolates_plane_ = has_plane_values_;
    if (!has_plane_values_) crosses_date_line_ = JoinAtDateLine(positions, values);
    if (!has_plane_values_ && system->IsProjected() && system_ && system_->HasPlane()) {
        std::vector<qv_point> plane = values;
        if (!system_->ToPlane(plane)) ThrowError(Error::InvalidUse);
        Unroll(*system_, values, plane);
        interpolates_plane_ = true;
        values = std::move(plane);
    }
    interpolation_.emplace(positions, values);
}

std::vector<qv_point> CMapPlaces::Interpolate(std::span<const qv_point> points) const
{
    std::vector<qv_point> values;
    for (const qv_point& point : points) {
        values.push_back(interpolation_->GetValue(point));
        if (!std::isfinite(values.back().x) || !std::isfinite(values.back().y)) ThrowError(Error::InvalidUse);
    }
    return values;
}

std::vector<qv_point> CMapPlaces::GetPlanePoints(std::span<const qv_point> points) const
{
    if (!interpolates_plane_) ThrowError(Error::InvalidUse);
    return Interpolate(points);
}

std::vector<qv_point> CMapPlaces::GetPlaces(std::span<const qv_point> points) const
{
    std::vector<qv_point> values = Interpolate(points);
    if (interpolates_plane_ && !GetSystem().FromPlane(values)) ThrowError(Error::InvalidUse);
    if (crosses_date_line_)
        for (qv_point& place : values)
            if (place.x > 180) place.x -= 360;
    if (system_) system_->ToDegrees(values);
    return values;
}

const OS::IMapSystem& CMapPlaces::GetSystem() const
{
    if (!system_) ThrowError(Error::InvalidUse);
    return *system_;
}

} // namespace QV::PDF
