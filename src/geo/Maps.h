// Measuring on maps: where the points of a page lie on the earth.
#pragma once

#include "geo/Measures.h"

namespace QV::PDF {

// Hosts store these numbers.
enum class LinearUnit : std::uint32_t {
    None = 0,
    Metre = 1,
    Kilometre = 2,
    Foot = 3,
    SurveyFoot = 4,
    Mile = 5,
    NauticalMile = 6
};
enum class AreaUnit : std::uint32_t {
    None = 0,
    SquareMetre = 1,
    Hectare = 2,
    SquareKilometre = 3,
    SquareFoot = 4,
    Acre = 5,
    SquareMile = 6
};
enum class AngularUnit : std::uint32_t { None = 0, Degree = 1, Gradian = 2 };

/// Points that stand in a file. Other objects for the same ones, and undo, may change them at any time.
class IPointsView : public IRefObject, public Graphics::IPointsArray {};

/// The points of a map whose places are known. As points they are parts of the region's width and height, from the
/// corner that `IMeasureBBox` tells. A new one takes the place of the one behind it, or of the last one.
class IGeoPoints : public IPointsView {
public:
    virtual double GetLatitude(std::uint32_t index) const = 0;
    virtual void SetLatitude(std::uint32_t index, double latitude) = 0;
    virtual double GetLongitude(std::uint32_t index) const = 0;
    virtual void SetLongitude(std::uint32_t index, double longitude) = 0;
};

class IGeoCoordSystem : public IRefObject {
public:
    /// On a plane, such as a national grid. Others have degrees only.
    virtual bool IsProjected() const = 0;
    virtual void SetProjected(bool is_projected) = 0;
    /// Its number in the EPSG's register; 0 when that isn't said.
    virtual std::int32_t GetEPSG() const = 0;
    virtual void SetEPSG(std::int32_t number) = 0;
    /// Its description in well-known text, which counts more than the number. Nothing takes it away.
    virtual std::optional<std::u16string> GetWKT() const = 0;
    virtual void SetWKT(std::optional<std::u16string_view> text) = 0;
};

/// A map. Lengths, areas and bearings are those on the earth, in the units asked for, or in metres and degrees. A map
/// whose control points are given in units of its plane measures there, in these units.
class IMeasureGeospatial : public IMeasure {
public:
    /// What of the region is map, in the same parts of its width and height. All of it without points.
    virtual ISmartPtr<IPointsView> GetBounds() = 0;
    virtual ISmartPtr<IGeoPoints> GetGeoPoints() = 0;
    // Code 0x4007 for setting `None`.
    virtual LinearUnit GetLinearUnit() const = 0;
    virtual void SetLinearUnit(LinearUnit unit) = 0;
    virtual AreaUnit GetAreaUnit() const = 0;
    virtual void SetAreaUnit(AreaUnit unit) = 0;
    virtual AngularUnit GetAngularUnit() const = 0;
    virtual void SetAngularUnit(AngularUnit unit) = 0;
    /// The system of the control points. Null without `create` when there is none; nothing can be measured then.
    virtual ISmartPtr<IGeoCoordSystem> GetGCS(bool create, bool is_projected) = 0;
    /// The one to show places in.
    virtual ISmartPtr<IGeoCoordSystem> GetDCS(bool create, bool is_projected) = 0;
};

} // namespace QV::PDF
