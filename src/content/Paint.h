// Paths, brushes and pens of editable content, as hosts and editors see them.
//
// They belong to the content that made them and live as long as it does; nobody counts or frees them. Objects, brushes
// and pens take only what comes from their own content (code 0x4008). Several may share one: a change shows in all.
// Every setter marks the content as modified. All but those of paths can be undone: an object whose outline changes
// gets a new path.
#pragma once

#include "base/Matrix.h"
#include "base/RefObject.h"
#include "codecs/images/ColorProfile.h"
#include "platform/graphics/BitmapData.h"
#include "platform/graphics/ColorValue.h"
#include "platform/streams/Stream.h"

#include <algorithm>
#include <initializer_list>

namespace QV::Content {

using Encoders::RenderingIntent;

class IRichContent;
class IRichText;

class IResource {
public:
    virtual IRichContent& GetOwner() const = 0;

protected:
    ~IResource() = default;
};

enum class SegmentKind : std::uint8_t {
    Line = 1,
    /// The first control point mirrors the last one of the curve before.
    SmoothCurve = 2,
    Curve = 3,
    QuadraticCurve = 4,
    Arc = 5
};

/// A piece of an outline, from where the one before ended.
struct SSegment {
    SegmentKind kind = SegmentKind::Line;
    /// False: a gap in the line, which still bounds the area.
    bool is_stroked = true;
    /// Control points, then the end.
    qv_point points[3];

    // Of an arc, as SVG describes it; degrees.

    qv_point radii;
    double rotation = 0;
    bool is_large = false;
    bool is_positive = false;

    std::uint32_t GetPointCount() const
    {
        return kind == SegmentKind::Curve                                                ? 3
               : kind == SegmentKind::SmoothCurve || kind == SegmentKind::QuadraticCurve ? 2
                                                                                         : 1;
    }
    const qv_point& GetEnd() const { return points[GetPointCount() - 1]; }
};

inline SSegment MakeSegment(SegmentKind kind, std::initializer_list<qv_point> points)
{
    SSegment segment;
    segment.kind = kind;
    std::copy(points.begin(), points.end(), segment.points);
    return segment;
}

/// A view on one figure of a path, made when it is asked for. It goes by the figure's place: inserting or removing
/// figures before it makes it show another one. Indices that aren't there are code 0x4003.
class IFigure : public IRefObject {
public:
    virtual bool IsClosed() const = 0;
    virtual void SetClosed(bool closed) = 0;
    virtual bool IsFilled() const = 0;
    virtual void SetFilled(bool filled) = 0;
    virtual qv_point GetStartPoint() const = 0;
    virtual void SetStartPoint(const qv_point& point) = 0;
    virtual std::uint32_t GetSegmentCount() const = 0;
    virtual SSegment GetSegment(std::uint32_t index) const = 0;
    virtual void SetSegment(std::uint32_t index, const SSegment& segment) = 0;
    virtual void InsertSegment(std::uint32_t index, const SSegment& segment) = 0;
    virtual void RemoveSegments(std::uint32_t index, std::uint32_t count) = 0;
    /// See `FigureShape`.
    virtual std::uint32_t ClassifyShape() const = 0;
    virtual void Transform(const qv_matrix& matrix) = 0;

protected:
    ~IFigure() = default;
};

/// Builds figures point by point. Code 0x4008 for a segment outside of a figure, and for a figure within another.
class IPathBuilder : public IRefObject {
public:
    virtual void BeginFigure(const qv_point& start) = 0;
    virtual void EndFigure(bool closed) = 0;
    virtual void LineTo(const qv_point& end) = 0;
    /// A quarter of an ellipse.
    virtual void ArcTo(const qv_point& end) = 0;
    virtual void BezierTo(const qv_point& control1, const qv_point& control2, const qv_point& end) = 0;

protected:
    ~IPathBuilder() = default;
};

/// An outline of any number of figures. Coordinates are kept as 32-bit floats.
class IPath : public IResource {
public:
    virtual std::uint32_t GetFigureCount() const = 0;
    virtual ISmartPtr<IFigure> GetFigure(std::uint32_t index) = 0;
    /// Filled, open and without a segment.
    virtual ISmartPtr<IFigure> InsertFigure(std::uint32_t index) = 0;
    virtual void RemoveFigure(std::uint32_t index) = 0;
    virtual void Clear() = 0;
    virtual bool IsNonZero() const = 0;
    virtual void SetNonZero(bool non_zero) = 0;

    virtual void AddLine(const qv_point& from, const qv_point& to) = 0;
    virtual void AddRectangle(const qv_rect& rect, bool stroked, bool filled) = 0;
    virtual void AddEllipse(const qv_rect& rect, bool stroked, bool filled) = 0;
    /// The lines under, or through, the characters from `first` up to `end`.
    virtual void AddUnderline(IRichText& text, std::uint32_t first, std::uint32_t end) = 0;
    virtual void AddStrikeout(IRichText& text, std::uint32_t first, std::uint32_t end) = 0;
    virtual ISmartPtr<IPathBuilder> CreateBuilder() = 0;

    /// Control points count. Empty for a path without segments.
    virtual qv_rect GetBounds() const = 0;
    virtual void Transform(const qv_matrix& matrix) = 0;

protected:
    ~IPath() = default;
};

enum class BrushKind : std::uint32_t { Solid = 1, LinearGradient = 2, RadialGradient = 3, Image = 4, Pattern = 5 };

class IBrush : public IResource {
public:
    virtual BrushKind GetKind() const = 0;
    virtual double GetOpacity() const = 0;
    virtual void SetOpacity(double opacity) = 0;
    /// From the brush to the space of the content, whatever matrix the painted object has: what is moved shows another
    /// part of a pattern.
    virtual qv_matrix GetMatrix() const = 0;
    virtual void SetMatrix(const qv_matrix& matrix) = 0;

protected:
    ~IBrush() = default;
};

class ISolidBrush : public IBrush {
public:
    /// As it was set, in its own kind.
    virtual CColorValue GetColor() const = 0;
    /// Code 0x4007 for no colour.
    virtual void SetColor(const CColorValue& color) = 0;
    virtual RenderingIntent GetRenderingIntent() const = 0;
    virtual void SetRenderingIntent(RenderingIntent intent) = 0;

protected:
    ~ISolidBrush() = default;
};

/// The colours of a gradient, sorted by their place, from 0 to 1. Of equal places the one added first comes first.
class IColorStops : public IResource {
public:
    virtual std::uint32_t GetCount() const = 0;
    virtual CColorValue GetColor(std::uint32_t index) const = 0;
    virtual double GetOffset(std::uint32_t index) const = 0;
    virtual double GetOpacity(std::uint32_t index) const = 0;
    /// Code 0x4007 for a place above 1.
    virtual void AddStop(double offset, const CColorValue& color, double opacity = 1) = 0;
    virtual void Clear() = 0;

protected:
    ~IColorStops() = default;
};

class IGradientBrush : public IBrush {
public:
    virtual IColorStops* GetColorStops() const = 0;
    virtual void SetColorStops(IColorStops& stops) = 0;
    /// Goes on beyond both ends.
    virtual bool GetExtend() const = 0;
    virtual void SetExtend(bool extend) = 0;

protected:
    ~IGradientBrush() = default;
};

class ILinearGradientBrush : public IGradientBrush {
public:
    virtual qv_point GetStartPoint() const = 0;
    virtual void SetStartPoint(const qv_point& point) = 0;
    virtual qv_point GetEndPoint() const = 0;
    virtual void SetEndPoint(const qv_point& point) = 0;

protected:
    ~ILinearGradientBrush() = default;
};

struct SCircle {
    qv_point center;
    double radius = 0;
};

class IRadialGradientBrush : public IGradientBrush {
public:
    virtual SCircle GetFirstCircle() const = 0;
    virtual void SetFirstCircle(const SCircle& circle) = 0;
    virtual SCircle GetSecondCircle() const = 0;
    virtual void SetSecondCircle(const SCircle& circle) = 0;

protected:
    ~IRadialGradientBrush() = default;
};

enum class TileMode : std::uint32_t { None = 0, Tile = 1, FlipX = 2, FlipY = 3, FlipXY = 4 };

/// Paints with the objects of another content, once or again and again.
class IPatternBrush : public IBrush {
public:
    virtual TileMode GetTileMode() const = 0;
    virtual void SetTileMode(TileMode mode) = 0;
    virtual ISmartPtr<IRichContent> GetContent() = 0;
    /// Code 0x4008 for content of another document, and for one that leads back to this brush.
    virtual void SetContent(IRichContent& content) = 0;
    /// From one cell to the next.
    virtual qv_size GetTileSize() const = 0;
    virtual void SetTileSize(const qv_size& size) = 0;

protected:
    ~IPatternBrush() = default;
};

/// A picture that several objects, pages and documents may show at once. JPEG and JPEG 2000 stay as they are.
/// A picture can be replaced by one of the same size only (code 0x4008).
class ISharedBitmap : public IRefObject {
public:
    virtual void SetBitmap(const ISmartPtr<Graphics::IBitmapData>& bitmap) = 0;
    /// Code 0x4005 for anything but JPEG and JPEG 2000.
    virtual void SetEncodedStream(const StreamPtr& stream) = 0;
    /// Null when it was made from pixels.
    virtual StreamPtr GetEncodedStream() const = 0;
    /// Null when there is none, or when it can't be decoded.
    virtual ISmartPtr<Graphics::IBitmapData> GetBitmap() = 0;
    /// Changes with the picture; no two pictures of a process share one.
    virtual std::uint64_t GetId() const = 0;
    virtual std::uint32_t GetWidth() const = 0;
    virtual std::uint32_t GetHeight() const = 0;
    /// Any picture file. One that can't be read changes nothing.
    virtual void Load(const StreamPtr& stream) = 0;

protected:
    ~ISharedBitmap() = default;
};

class IImageBrush : public IBrush {
public:
    virtual ISmartPtr<Graphics::IBitmapData> GetImage() = 0;
    virtual void SetImage(const ISmartPtr<Graphics::IBitmapData>& image) = 0;
    /// Comes before the image when both are there.
    virtual ISmartPtr<ISharedBitmap> GetSharedBitmap() const = 0;
    virtual void SetSharedBitmap(const ISmartPtr<ISharedBitmap>& bitmap) = 0;
    virtual TileMode GetTileMode() const = 0;
    virtual void SetTileMode(TileMode mode) = 0;
    /// The part of the picture that is shown, in 1/96 inch of it.
    virtual qv_rect GetViewbox() const = 0;
    virtual void SetViewbox(const qv_rect& part) = 0;
    /// Where one copy of that part goes.
    virtual qv_rect GetViewport() const = 0;
    virtual void SetViewport(const qv_rect& place) = 0;

protected:
    ~IImageBrush() = default;
};

/// Dash, gap, dash and so on.
class IDashStyle : public IResource {
public:
    virtual std::uint32_t GetCount() const = 0;
    virtual double GetDash(std::uint32_t index) const = 0;
    virtual void AddDash(double length) = 0;
    virtual void Clear() = 0;
    /// How far into the pattern a line begins.
    virtual double GetPhase() const = 0;
    virtual void SetPhase(double phase) = 0;

protected:
    ~IDashStyle() = default;
};

/// The numbers are those of PDF.
enum class PenCap : std::uint32_t { Flat = 0, Round = 1, Square = 2 };
enum class PenJoin : std::uint32_t { Miter = 0, Round = 1, Bevel = 2 };

/// How a line is drawn. Its colour is a brush of the object.
class IPen : public IResource {
public:
    virtual double GetWidth() const = 0;
    virtual void SetWidth(double width) = 0;
    virtual PenCap GetLineCap() const = 0;
    virtual void SetLineCap(PenCap cap) = 0;
    virtual PenJoin GetLineJoin() const = 0;
    virtual void SetLineJoin(PenJoin join) = 0;
    virtual double GetMiterLimit() const = 0;
    virtual void SetMiterLimit(double limit) = 0;
    /// Null for a solid line.
    virtual IDashStyle* GetDashStyle() const = 0;
    virtual void SetDashStyle(IDashStyle& dashes) = 0;

protected:
    ~IPen() = default;
};

} // namespace QV::Content
