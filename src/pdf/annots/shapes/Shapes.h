// Drawn annotations, as hosts hold them: lines, rectangles, ellipses, polygons and ink.
#pragma once

#include "geo/Measures.h"
#include "pdf/annots/Annots.h"
#include "platform/graphics/Ink.h"

namespace QV::PDF {

enum class BorderStyle : std::uint32_t;

/// What stands at the end of a line. The numbers are stored by hosts.
enum class LineEnding : std::uint32_t {
    None = 0,
    Square = 1,
    Circle = 2,
    Diamond = 3,
    OpenArrow = 4,
    ClosedArrow = 5,
    Butt = 6,
    ReversedOpenArrow = 7,
    ReversedClosedArrow = 8,
    Slash = 9
};

enum class CaptionPosition : std::uint32_t { None = 0, Inline = 1, Top = 2 };

class IShapeAnnot : public IMarkupAnnot {
public:
    virtual double GetBorderWidth() const = 0;
    virtual void SetBorderWidth(double width) = 0;
    /// See `Design.h`.
    virtual BorderStyle GetBorderStyle() const = 0;
    virtual void SetBorderStyle(BorderStyle style) = 0;

protected:
    ~IShapeAnnot() = default;
};

/// Shapes and ends of lines that are filled.
class IFilledShape : public IShapeAnnot, public IMeasureBBox {
public:
    /// Of kind Gray, RGB, CMYK, or None.
    virtual CColorValue GetInteriorColor() const = 0;
    virtual void SetInteriorColor(const CColorValue& color) = 0;
    /// How lengths on it are measured; null when that isn't said. With `create` it gets a measure of that type, `Any`
    /// raises 0x4007.
    virtual ISmartPtr<IMeasure> GetMeasure(bool create, MeasureType type) = 0;

protected:
    ~IFilledShape() = default;
};

/// Shapes whose border may be a cloud.
class ICloudyShape {
public:
    virtual bool IsCloudy() const = 0;
    virtual void SetCloudy(bool cloudy) = 0;
    /// From 0 to 2. Code 0x4008 for a border that is no cloud, here and below.
    virtual double GetCloudIntensity() const = 0;
    virtual void SetCloudIntensity(double intensity) = 0;

protected:
    ~ICloudyShape() = default;
};

class ILineEndings {
public:
    virtual LineEnding GetStartEnding() const = 0;
    virtual void SetStartEnding(LineEnding ending) = 0;
    virtual LineEnding GetEndEnding() const = 0;
    /// When there was no start yet, that gets the same.
    virtual void SetEndEnding(LineEnding ending) = 0;

protected:
    ~ILineEndings() = default;
};

/// Code 0x4005 for asking a line that has no points.
class ILine : public IFilledShape, public ILineEndings {
public:
    virtual qv_point GetStartPoint() const = 0;
    virtual void SetStartPoint(const qv_point& point) = 0;
    virtual qv_point GetEndPoint() const = 0;
    virtual void SetEndPoint(const qv_point& point) = 0;
    /// Lines of dimensions stand this far away from what they measure, with two lines that lead there. A negative
    /// length is on the other side.
    virtual double GetLeaderLineLength() const = 0;
    virtual void SetLeaderLineLength(double length) = 0;
    /// How far these go on behind the line.
    virtual double GetLeaderLineExtension() const = 0;
    virtual void SetLeaderLineExtension(double extension) = 0;
    /// How far from the measured points they begin; never negative.
    virtual double GetLeaderLineOffset() const = 0;
    virtual void SetLeaderLineOffset(double offset) = 0;
    /// The text of the annotation stands on the line, or above it. Without a text it is the length that the line
    /// measures on its plan.
    virtual CaptionPosition GetCaptionPosition() const = 0;
    virtual void SetCaptionPosition(CaptionPosition position) = 0;
    /// Along the line, and across it.
    virtual qv_point GetCaptionOffset() const = 0;
    virtual void SetCaptionOffset(const qv_point& offset) = 0;
    /// What it is for, such as "LineDimension" or "LineArrow".
    virtual std::optional<std::u16string> GetIntent() const = 0;
    /// Code 0x4007 for an empty one.
    virtual void SetIntent(std::u16string_view intent) = 0;

protected:
    ~ILine() = default;
};

/// A rectangle or ellipse. Its place holds it with its border and with margins on all sides, else code 0x4007.
class ISquareOrCircle : public IFilledShape, public ICloudyShape {
public:
    virtual void GetRectDifferences(double& left, double& top, double& right, double& bottom) const = 0;
    virtual void SetRectDifferences(double left, double top, double right, double bottom) = 0;

protected:
    ~ISquareOrCircle() = default;
};

/// A closed or open line. Its points can be edited one by one.
class IPolygonOrPolyline : public IFilledShape, public Graphics::IPointsArray {
public:
    virtual std::optional<std::u16string> GetIntent() const = 0;
    /// Code 0x4007 for an empty one.
    virtual void SetIntent(std::u16string_view intent) = 0;

protected:
    ~IPolygonOrPolyline() = default;
};

class IPolygon : public IPolygonOrPolyline, public ICloudyShape {
protected:
    ~IPolygon() = default;
};

class IPolyline : public IPolygonOrPolyline, public ILineEndings {
protected:
    ~IPolyline() = default;
};

/// Drawn by hand. Its strokes can be edited where they are, each point a change of its own. Code 0x4003 for strokes
/// that aren't there.
class IInkEx : public IShapeAnnot, public Graphics::IStrokeList {
public:
    virtual void AddStroke(std::span<const qv_point> points) = 0;
    /// A copy of the strokes for a pen that is drawing: `Commit` writes them as one change.
    virtual ISmartPtr<IDynamicInk> CreateDynamicInk() = 0;
    /// Cuts out what a round eraser of that width touches on its way. True when anything changed.
    virtual bool Erase(std::span<const qv_point> path, double width) = 0;

protected:
    ~IInkEx() = default;
};

} // namespace QV::PDF
