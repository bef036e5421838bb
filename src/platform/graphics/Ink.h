// Drawings by hand: pictures made of pen strokes, and the strokes of an annotation.
#pragma once

#include "base/Matrix.h"
#include "platform/graphics/ColorValue.h"
#include "platform/graphics/InkStrokes.h"
#include "platform/streams/Stream.h"

namespace QV::Graphics {

/// One stroke of a pen. Changing it marks its picture as modified.
class IInkLineSegmentEx : public IRefObject, public IPointsArray {
public:
    /// Where the points go when they are drawn.
    virtual qv_matrix GetTransform() const = 0;
    virtual void SetTransform(const qv_matrix& transform) = 0;
    virtual CColorValue GetColor() const = 0;
    virtual void SetColor(const CColorValue& color) = 0;
    virtual double GetWidth() const = 0;
    /// Code 0x4007 below 1.
    virtual void SetWidth(double width) = 0;
    /// As ink files store them.
    virtual std::uint32_t GetFlags() const = 0;
    virtual void SetFlags(std::uint32_t flags) = 0;
};

/// Code 0x4003 for strokes that aren't there.
class IInkImageEx : public IRefObject, public IStrokeList {
public:
    static constexpr std::uint32_t AtEnd = 0xFFFFFFFF;

    virtual std::uint32_t GetUnitsPerInch() const = 0;
    virtual bool IsModified() const = 0;
    virtual void SetModified(bool modified) = 0;
    /// False while they are empty.
    virtual bool GetBounds(qv_rect& bounds) const = 0;
    virtual void SetBounds(const qv_rect& bounds) = 0;
    /// Makes them hold all strokes; code 0x4008 when there are none.
    virtual void UpdateBounds() = 0;
    virtual ISmartPtr<IInkLineSegmentEx> GetStroke(std::uint32_t index) = 0;
    /// Afterwards the new stroke, without points, stands at that index. It looks like `model`, or black and 8 wide.
    virtual ISmartPtr<IInkLineSegmentEx> CreateStroke(std::uint32_t index,
                                                      const IInkLineSegmentEx* model = nullptr) = 0;
    virtual void WriteTo(ISequentialStream& target) = 0;
};

} // namespace QV::Graphics

namespace QV::PDF {

/// The strokes of an ink annotation while they are edited.
class IDynamicInk : public IRefObject, public Graphics::IStrokeList {
public:
    /// Writes them into the annotation; false when nothing was left to write.
    virtual bool Commit() = 0;
};

} // namespace QV::PDF
