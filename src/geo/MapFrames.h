// Maps as older programs register them on their pages: in frames, each with its matrix, outline and coordinate system.
// These are kept as they are written; `Maps.h` measures.
#pragma once

#include "base/Matrix.h"
#include "geo/Maps.h"

namespace QV::OGC {

/// What describes a coordinate system, and the parts that it consists of.
enum class GeoEntry : std::uint32_t {
    // Texts of a system. Its datum may be a name or a part.
    Units,
    Datum,
    ProjectionType,
    Hemisphere,
    // Numbers of a system.
    CentralMeridian,
    FalseEasting,
    FalseNorthing,
    Height,
    LatitudeOne,
    LatitudeTwo,
    LatitudeOfTrueScale,
    LongitudeOne,
    LongitudeTwo,
    LongitudeDownFromPole,
    Orientation,
    OriginHeight,
    OriginLatitude,
    OriginLongitude,
    ScaleFactor,
    StandardParallel,
    StandardParallelOne,
    StandardParallelTwo,
    /// Without a fraction.
    Zone,
    /// Text of a datum, an ellipsoid or a shift.
    Description,
    // Names or parts of a datum.
    Ellipsoid,
    ToWGS84,
    // Numbers of an ellipsoid.
    SemiMajorAxis,
    SemiMinorAxis,
    InvFlattening,
    // Numbers of a shift.
    ShiftX,
    ShiftY,
    ShiftZ,
    RotationX,
    RotationY,
    RotationZ,
    /// 1 when it isn't said; all other numbers are 0 then.
    Scale
};

/// A coordinate system, a datum, an ellipsoid or a shift to WGS 84. Code 0x4007 for entries that such a thing doesn't
/// have, or that are of another kind.
class IGeoDescription : public IRefObject {
public:
    virtual std::optional<std::u16string> GetText(GeoEntry entry) const = 0;
    virtual void SetText(GeoEntry entry, std::u16string_view text) = 0;
    virtual double GetNumber(GeoEntry entry) const = 0;
    virtual void SetNumber(GeoEntry entry, double value) = 0;
    /// Null when there is only a name, or nothing. With `create` a new part takes that place.
    virtual ISmartPtr<IGeoDescription> GetPart(GeoEntry entry, bool create) = 0;
};

/// Points of the page, each with its place on the map.
class IGeoRegPoints : public PDF::IPointsView {
public:
    virtual qv_point GetGeoPoint(std::uint32_t index) const = 0;
    virtual void SetGeoPoint(std::uint32_t index, const qv_point& place) = 0;
};

/// One map on a page. With `as_text` numbers are written as strings, as some programs want them.
class IMapFrame : public IRefObject {
public:
    /// Of the encoding.
    virtual std::optional<std::u16string> GetVersion() const = 0;
    virtual void SetVersion(std::u16string_view version) = 0;
    virtual std::optional<std::u16string> GetDescription() const = 0;
    virtual void SetDescription(std::u16string_view text) = 0;
    /// From the page to the map. False, and `matrix` unchanged, when there is none.
    virtual bool GetMatrix(qv_matrix& matrix) const = 0;
    virtual void SetMatrix(const qv_matrix& matrix, bool as_text) = 0;
    // Null without `create` when there is none.
    virtual ISmartPtr<IGeoRegPoints> GetRegistration(bool create, bool as_text) = 0;
    /// The outline of the map on the page.
    virtual ISmartPtr<PDF::IPointsView> GetNeatline(bool create, bool as_text) = 0;
    virtual ISmartPtr<IGeoDescription> GetProjection(bool create) = 0;
    /// The system to show places in.
    virtual ISmartPtr<IGeoDescription> GetDisplay(bool create) = 0;
};

/// Code 0x4003 for frames that aren't there.
class IMapFrames : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// Null for an entry of the file that is no frame.
    virtual ISmartPtr<IMapFrame> GetFrame(std::uint32_t index) = 0;
    virtual ISmartPtr<IMapFrame> AddFrame() = 0;
    virtual ISmartPtr<IMapFrame> InsertFrame(std::uint32_t index) = 0;
    virtual void RemoveFrame(std::uint32_t index) = 0;
};

} // namespace QV::OGC
