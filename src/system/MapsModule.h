// What the module for maps offers: the coordinate systems of the earth.
#pragma once

#include "base/Geometry.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>

namespace QV::OS {

/// Places are degrees with the longitude as x, counted from Greenwich. Nothing here throws but for want of memory.
class IMapSystem {
public:
    virtual ~IMapSystem() = default;
    /// Whether it is one of a plane, such as a national grid, and not of degrees.
    virtual bool HasPlane() const = 0;
    // Some old systems count from Paris, or in grads, and so do files that use them: these are places of its own.

    /// False without a plane, and for places that it doesn't reach; the points are undefined then.
    virtual bool ToPlane(std::span<qv_point> own_places) const = 0;
    virtual bool FromPlane(std::span<qv_point> points) const = 0;
    virtual void ToDegrees(std::span<qv_point> own_places) const = 0;

    /// In metres, along the shortest line. The bearing in degrees is the one that it starts with: 0 is north, 90 east.
    virtual double GetDistance(const qv_point& from, const qv_point& to, double& bearing) const = 0;
    /// In square metres. The border runs along shortest lines.
    virtual double GetArea(std::span<const qv_point> places) const = 0;
};

struct SMapsModule {
    static constexpr const char* Name = "maps";
    static constexpr std::uint32_t Version = 1;

    std::uint32_t version;
    /// From a description in well-known text, or from a number of the EPSG's register when that is empty. Null for what
    /// isn't known. Opens no file that the text may name, and no connection.
    std::unique_ptr<IMapSystem> (*create)(const std::string& description, std::int32_t number);
};

} // namespace QV::OS
