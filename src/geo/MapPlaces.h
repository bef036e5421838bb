// What the control points and the coordinate system of a map say of all its points.
#pragma once

#include "geo/Interpolation.h"
#include "geo/MeasureGeospatial.h"
#include "system/MapsModule.h"

namespace QV::PDF {

/// Points are given in parts of the region's width and height. Places are degrees, with the longitude as x.
///
/// Control points in degrees of a projected system are projected first, since the page lies straight in its plane: in
/// degrees the middle of a map of 500 km would be 5 km off.
class CMapPlaces {
public:
    /// Code 0x4008 for a map without control points or a coordinate system.
    explicit CMapPlaces(CMeasureGeospatial& measure);

    /// The control points are in units of the plane: lengths are measured there, too.
    bool MeasuresInPlane() const { return has_plane_values_; }
    // Code 0x4008 for what the system doesn't have, or this machine can't compute.
    std::vector<qv_point> GetPlanePoints(std::span<const qv_point> points) const;
    std::vector<qv_point> GetPlaces(std::span<const qv_point> points) const;
    const OS::IMapSystem& GetSystem() const;

private:
    std::vector<qv_point> Interpolate(std::span<const qv_point> points) const;

    std::unique_ptr<OS::IMapSystem> system_;
    /// As the file has them.
    bool has_plane_values_ = false;
    bool interpolates_plane_ = false;
    /// With western places below 0 in the file.
    bool crosses_date_line_ = false;
    std::optional<CInterpolation> interpolation_;
};

} // namespace QV::PDF
