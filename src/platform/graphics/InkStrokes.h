// Drawings by hand: strokes made of points.
#pragma once

#include "base/Exception.h"
#include "base/Geometry.h"

#include <cstdint>

namespace QV::Graphics {

/// Points that can be edited one by one. What else belongs to a point, such as the pressure of the pen, stays with it.
class IPointsArray {
public:
    virtual ~IPointsArray() = default;
    virtual std::uint32_t GetCount() const = 0;
    virtual qv_point GetPoint(std::uint32_t index) const = 0;
    virtual void SetPoint(std::uint32_t index, const qv_point& point) = 0;
    /// Afterwards the point stands at that index.
    virtual void InsertPoint(std::uint32_t index, const qv_point& point) = 0;
    virtual void RemovePoint(std::uint32_t index) = 0;

protected:
    /// For those who implement it: answers an index below `end`, others raise 0x4003.
    static std::uint32_t Check(std::uint32_t index, std::uint32_t end)
    {
        if (index >= end) ThrowError(Error::OutOfRange);
        return index;
    }
};

/// All ink, in pictures and in annotations.
class IStrokeList {
public:
    virtual std::uint32_t GetStrokeCount() const = 0;
    /// Valid until strokes come or go.
    virtual IPointsArray& GetStrokePoints(std::uint32_t index) = 0;
    /// A stroke without points that looks like another one.
    virtual void InsertStrokeLike(std::uint32_t index, std::uint32_t like) = 0;
    virtual void RemoveStroke(std::uint32_t index) = 0;

protected:
    ~IStrokeList() = default;
};

/// Cuts out what a round eraser of that width touches on its way from one point to another. What remains of a stroke
/// stays in its place, further pieces follow it; those of fewer than two points go. True when anything changed.
bool EraseInkAlongSegment(IStrokeList& ink, double width, const qv_point& from, const qv_point& to);

} // namespace QV::Graphics
