// Clips on pixels in memory.
#pragma once

#include "system/drawing/Rasterizer.h"
#include "system/drawing/Surface.h"

#include <memory>
#include <vector>

namespace QV::Drawing {

class ClipShape;

/// The clips of one layer. Pushing one costs next to nothing: where its shape lies is worked out when something is
/// drawn there, row by row.
///
/// What is drawn under a smooth edge is mixed with what lay there before, at once, so that whoever reads the pixels
/// finds them clipped. However much follows under the same clip, it covers such a pixel once.
class ClipStack {
public:
    explicit ClipStack(const PixelRect& box) : clips_{{box.IsEmpty() ? PixelRect{} : box, nullptr}} {}
    /// The same clips for somebody else on the same pixels, who can't take them off.
    ClipStack CreateSibling() const;

    void Push(const Geometry& geometry, const qv_matrix& matrix, bool is_aliased);
    /// A rectangle in pixels. False, and nothing is done, for one that ends within them.
    bool TryPushBox(const qv_rect& rect, bool is_aliased);
    void Pop();

    /// What clips leave of the pixels.
    const PixelRect& GetBox() const { return clips_.back().box; }
    /// Everything in the box shows.
    bool IsBox() const { return !clips_.back().shape; }
    /// Something will be drawn there: saves work when it is much.
    void Prepare(const PixelRect& area) const;
    /// The part of a row within the clips; the coverage is copied when their shape changes it. False for none.
    bool Cut(std::int32_t y, std::int32_t& x, const std::uint8_t*& coverage, std::int32_t& count);

private:
    friend class ClippedRow;
    struct Clip {
        PixelRect box;
        /// Of this or an earlier one; null when the box says all.
        std::shared_ptr<ClipShape> shape;
    };
    std::vector<Clip> clips_;
    std::size_t first_own_ = 1;
    std::vector<std::uint8_t> coverage_;
};

/// Pixels of a row that was cut, while they are drawn on: those on smooth edges are as if they were covered whole.
class ClippedRow {
public:
    ClippedRow(const ClipStack& clips, std::int32_t y, std::int32_t x, std::int32_t count, Pixel* pixels);
    ~ClippedRow();
    ClippedRow(const ClippedRow&) = delete;
    ClippedRow& operator=(const ClippedRow&) = delete;

private:
    ClipShape* shape_;
    std::int32_t y_, x_, count_;
    Pixel* pixels_;
};

} // namespace QV::Drawing
