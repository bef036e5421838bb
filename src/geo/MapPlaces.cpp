#include "geo/MapPlaces.h"

#include "base/Unicode.h"
#include "geo/Limits.h"
#include "system/Module.h"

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

CMapPlaces::CMapPlaces(CMeasureGeospatial& measure)
{
    const ISmartPtr<IGeoCoordSystem> system = measure.GetGCS(false, false);
    const ISmartPtr<IGeoPoints> points = measure.GetGeoPoints();
    if (!system || !points->GetCount() || points->GetCount() > Limits::ControlPoints) ThrowError(Error::InvalidUse);
    std::vector<qv_point> positions, values;
    for (std::uint32_t index = 0; index < points->GetCount(); ++index) {
        positions.push_back(points->GetPoint(index));
        values.emplace_back(points->GetLongitude(index), points->GetLatitude(index));
    }

    system_ = FindSystem(*system);
    const auto is_place = [](const qv_point& value) { return std::fabs(value.x) <= 360 && std::fabs(value.y) <= 90; };
    has_plane_values_ = system->IsProjected() && !std::all_of(values.begin(), values.end(), is_place);
    interpolates_plane_ = has_plane_values_;
    if (!has_plane_values_ && system->IsProjected() && system_ && system_->HasPlane()) {
        if (!system_->ToPlane(values)) ThrowError(Error::InvalidUse);
        interpolates_plane_ = true;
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
    if (system_) system_->ToDegrees(values);
    return values;
}

const OS::IMapSystem& CMapPlaces::GetSystem() const
{
    if (!system_) ThrowError(Error::InvalidUse);
    return *system_;
}

} // namespace QV::PDF
