// What hosts see of the places where pages are drawn.
#pragma once

#include "base/RefObject.h"

namespace QV::Graphics {

enum class ContextKind : std::uint32_t { Drawing = 1, Window = 2 };

/// Everything is drawn through one of these, between `Open` and `Close`. One rendering at a time goes on by blocks,
/// which `ContinueRendering` draws.
class IDrawingContext : public IRefObject {
public:
    virtual ContextKind GetContextKind() const = 0;
    virtual bool IsOpen() const = 0;
    /// False when it is open already, or has nothing to draw on.
    virtual bool Open() = 0;
    /// Shows what was drawn, where there is a window.
    virtual void Close() = 0;

    // Options for what is drawn from now on.

    virtual std::uint32_t GetFontOption() const = 0;
    virtual void SetFontOption(std::uint32_t option) = 0;
    /// 0 without smoothing, 1 default, 2 grey, 3 as screens like it.
    virtual std::uint32_t GetTextAntialiasMode() const = 0;
    virtual void SetTextAntialiasMode(std::uint32_t mode) = 0;
    /// Filters of `CResizeEngine`.
    virtual std::uint32_t GetResampleFilter() const = 0;
    virtual void SetResampleFilter(std::uint32_t filter) = 0;
    /// A block is 2 to this power operators, from 12 to 18; 0 for a rendering in one go.
    virtual std::int32_t GetBlockExponent() const = 0;
    virtual void SetBlockExponent(std::int32_t exponent) = 0;

    /// Draws the next block; true while more remains. With `abort` the rendering is given up.
    virtual bool ContinueRendering(bool abort) = 0;

protected:
    ~IDrawingContext() = default;
};

} // namespace QV::Graphics
