// Lines, boxes and circles that a few numbers describe, as hosts and editors see them.
#pragma once

#include "base/Geometry.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace QV::Content {

class IRichGroup;

enum class ShapeKind : std::uint32_t {
    Line = 1,
    /// These two have no form of their own yet: straight lines.
    Elbow = 2,
    Curve = 3,
    Circle = 21,
    Rectangle = 22,
    Triangle = 23
};

/// Belongs to its group, whose outline follows every change at once. Lengths are those of the page's view.
class IShapeObject {
public:
    virtual ShapeKind GetShapeKind() const = 0;
    virtual IRichGroup& GetGroup() const = 0;
    /// The corner of the box before it is turned; the start of a line.
    virtual qv_point GetOrigin() const = 0;
    virtual void SetOrigin(const qv_point& origin) = 0;
    /// From the origin to the opposite corner, or to the end of a line. Boxes are at least 1 wide and high.
    virtual qv_size GetSize() const = 0;
    virtual void SetSize(const qv_size& size) = 0;
    /// In degrees. Boxes turn around their centre, lines around their start.
    virtual double GetAngle() const = 0;
    virtual void SetAngle(double angle) = 0;
    /// For editors; no file has it.
    virtual std::u16string GetName() const = 0;
    virtual void SetName(std::u16string_view name) = 0;

protected:
    ~IShapeObject() = default;
};

class IShapeRect : public IShapeObject {
public:
    /// 0 square corners; 1 all round, 2 all cut; 3 to 10 are mixtures. Others are ignored.
    virtual std::uint32_t GetCornerStyle() const = 0;
    virtual void SetCornerStyle(std::uint32_t style) = 0;
    /// How large the corners are: one number for some of them, the other for the rest (styles 7 to 10).
    virtual double GetCornerSize(std::uint32_t index) const = 0;
    virtual void SetCornerSize(std::uint32_t index, double size) = 0;

protected:
    ~IShapeRect() = default;
};

/// Neither drawn nor stored yet.
struct SArrowHead {
    /// 1 to 6.
    std::int32_t style = 1;
    qv_size size{1, 1};
};

class IShapeLine : public IShapeObject {
public:
    virtual double GetLength() const = 0;
    /// At least 2.
    virtual void SetLength(double length) = 0;
    /// Null for an end without one.
    virtual SArrowHead* GetStartArrowHead() = 0;
    virtual SArrowHead* GetEndArrowHead() = 0;
    virtual void SetArrowHeads(bool start, bool end) = 0;

protected:
    ~IShapeLine() = default;
};

} // namespace QV::Content
