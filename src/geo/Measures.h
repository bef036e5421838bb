// Measuring on pages: what a length, an area or an angle on a plan or a map is in the real world.
#pragma once

#include "base/RefObject.h"
#include "platform/graphics/InkStrokes.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::PDF {

class IDictionary;

/// Hosts store these numbers.
enum class MeasureType : std::uint32_t {
    /// As the measure itself says.
    Any = 0,
    /// Straight lines and right angles, as on plans of buildings.
    Rectilinear = 1,
    /// Places on the earth.
    Geospatial = 2
};

/// What can be measured. Positions are those of the last point.
enum class Quantity : std::uint32_t {
    X = 1,
    Y = 2,
    /// From the first point to the last.
    Distance = 3,
    /// Along all points.
    Length = 4,
    Area = 5,
    /// By how many degrees the way turns at the second point.
    Angle = 6,
    Slope = 7,
    /// The direction from the first point to the last: 0 is north, 90 east.
    Bearing = 8,
    Latitude = 9,
    Longitude = 10
};

/// Who has a measure: a region of a page, or an annotation.
class IMeasureBBox {
public:
    /// The rectangle of the page that it is for; false, and all zero, when there is none.
    virtual bool GetMeasureBBox(qv_rect& box) const = 0;
    /// From which of its corners maps count: x is -1 where that is a right one, y where it is an upper one.
    virtual qv_point GetMeasureDirection() const { return {1, 1}; }

protected:
    ~IMeasureBBox() = default;
};

/// Measures between points of the page, which it starts without.
class IMeasureProvider : public IRefObject, public Graphics::IPointsArray {
public:
    /// Whether this kind of measure knows the quantity, and there are enough points for it.
    virtual bool CanMeasure(Quantity quantity) const = 0;
    /// Code 0x4008 for what can't be measured.
    virtual double Measure(Quantity quantity) const = 0;
    virtual void Clear() = 0;
};

class IMeasure : public IRefObject {
public:
    virtual MeasureType GetMeasureType() const = 0;
    /// Code 0x4007 for a target of another type.
    virtual void CopyTo(IMeasure& target) const = 0;
    virtual ISmartPtr<IMeasureProvider> CreateProvider() = 0;
};

/// How a number is written behind its last whole unit.
enum class FractionStyle : std::uint32_t { Decimal = 0, Fraction = 1, Round = 2, Truncate = 3 };

/// One unit of a chain such as feet and inches, with the way its numbers are written.
class IMeasureUnit : public IRefObject {
public:
    virtual std::optional<std::u16string> GetLabel() const = 0;
    virtual void SetLabel(std::u16string_view label) = 0;
    /// How many of this unit make one of the unit before it, or of the page's.
    virtual double GetFactor() const = 0;
    virtual void SetFactor(double factor) = 0;
    virtual FractionStyle GetFractionStyle() const = 0;
    virtual void SetFractionStyle(FractionStyle style) = 0;
    /// Digits of a decimal number, or the denominator of a fraction; 0 for the other styles, which raise 0x4008 when it
    /// is set. Code 0x4007 for setting it to 0.
    virtual std::uint32_t GetPrecision() const = 0;
    virtual void SetPrecision(std::uint32_t precision) = 0;
    /// Whether 12 is written as 12.00.
    virtual bool GetForceDigits() const = 0;
    virtual void SetForceDigits(bool force) = 0;
    // Without a text these go back to what is usual: a point, a comma, and a space on both sides of the label.
    virtual std::u16string GetDecimalSeparator() const = 0;
    virtual void SetDecimalSeparator(std::optional<std::u16string_view> text) = 0;
    virtual std::u16string GetThousandsSeparator() const = 0;
    virtual void SetThousandsSeparator(std::optional<std::u16string_view> text) = 0;
    virtual std::u16string GetLabelPrefix() const = 0;
    virtual void SetLabelPrefix(std::optional<std::u16string_view> text) = 0;
    virtual std::u16string GetLabelSuffix() const = 0;
    virtual void SetLabelSuffix(std::optional<std::u16string_view> text) = 0;
};

/// The units that one quantity is written in, the largest first. Code 0x4003 for units that aren't there.
class IMeasureFormatter : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// Null for an entry of the file that is no unit.
    virtual ISmartPtr<IMeasureUnit> GetUnit(std::uint32_t index) = 0;
    virtual ISmartPtr<IMeasureUnit> AddUnit(double factor, std::u16string_view label) = 0;
    virtual void RemoveUnit(std::uint32_t index) = 0;
};

/// Measures on a plan, and writes what was measured.
class IRectilinearProvider : public IMeasureProvider {
public:
    /// `CanMeasure`, and the plan says how such numbers are written.
    virtual bool CanFormat(Quantity quantity) const = 0;
    /// A number from `Measure` as people write it: "6 ft 3 in ". Code 0x4007 when the plan doesn't say how.
    virtual std::u16string Format(Quantity quantity, double value) const = 0;
};

/// The scale of a plan. Its providers are `IRectilinearProvider`.
class IMeasureRectilinear : public IMeasure {
public:
    /// For people, such as "1 cm = 1 m".
    virtual std::optional<std::u16string> GetRatio() const = 0;
    virtual void SetRatio(std::u16string_view ratio) = 0;
    /// What one unit of the y axis is in units of the x axis; 0 when that isn't said.
    virtual double GetCXY() const = 0;
    virtual void SetCXY(double factor) = 0;
    /// Where positions count from. False when that isn't said: then it is the corner of the rectangle.
    virtual bool GetOrigin(qv_point& origin) const = 0;
    virtual void SetOrigin(const qv_point& origin) = 0;

    // Null without `create` when the plan has none. What stands under X is for Y too, unless that has its own.

    virtual ISmartPtr<IMeasureFormatter> GetXFormats(bool create) = 0;
    virtual ISmartPtr<IMeasureFormatter> GetYFormats(bool create) = 0;
    virtual ISmartPtr<IMeasureFormatter> GetDistanceFormats(bool create) = 0;
    virtual ISmartPtr<IMeasureFormatter> GetAreaFormats(bool create) = 0;
    virtual ISmartPtr<IMeasureFormatter> GetAngleFormats(bool create) = 0;
    virtual ISmartPtr<IMeasureFormatter> GetSlopeFormats(bool create) = 0;
};

/// A region of a page, and how lengths in it are measured.
class IMeasureViewport : public IRefObject, public IMeasureBBox {
public:
    virtual std::optional<std::u16string> GetName() const = 0;
    virtual void SetName(std::u16string_view name) = 0;
    /// Maps go on counting from the same corner. Code 0x4007 for one without width or height.
    virtual void SetBBox(const qv_rect& box) = 0;
    /// Null when the region has none. With `create` it gets one of that type, `Any` raises 0x4007.
    virtual ISmartPtr<IMeasure> GetMeasure(bool create, MeasureType type) = 0;
};

/// The measure in a dictionary, for its owner, whom it keeps; null for no dictionary. Each call makes a new object:
/// several regions may share one dictionary. A type given is written into a dictionary that doesn't say its own.
ISmartPtr<IMeasure> WrapMeasure(IDictionary* measure, IMeasureBBox* owner, MeasureType type = MeasureType::Any);

/// The number of the last change in a measure or its units, for those who keep what they drew; see
/// `CLifeMark::GetChangeNumber`.
std::uint64_t GetLastMeasureChange(IDictionary& measure);

/// What `GetMeasure` of all owners does: finds the measure under "Measure", or makes it.
ISmartPtr<IMeasure> GetMeasureOf(IDictionary& dictionary, IMeasureBBox* owner, bool create, MeasureType type);

} // namespace QV::PDF
