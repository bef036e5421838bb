// The room that text and tables are poured into.
#pragma once

#include "base/Geometry.h"

#include <vector>

namespace QV::OOXML {

/// A column of a page, or a cell of a table: a rectangle, what is free of it, and how far down it is in use. All places
/// are in the space of the rectangle.
class CLayoutArea {
public:
    /// Empty, and without obstacles.
    void Reset(const qv_rect& rect);

    const qv_rect& GetRect() const { return rect_; }
    /// From the top to where the next thing goes.
    double GetUsedHeight() const { return used_height_; }
    void SetUsedHeight(double height) { used_height_ = height; }
    bool IsFull() const { return used_height_ >= rect_.height; }

    /// Below what is in use.
    bool HasObstacles() const;
    /// Nothing stands there from now on.
    void ExcludeRect(const qv_rect& obstacle);
    /// Free rectangles, from left to right, that hold a band of this height below what is in use. `clip` may be null.
    std::vector<qv_rect> FindSlots(double minimum_width, double band_height, const qv_rect* clip) const;

private:
    qv_rect rect_;
    double used_height_ = 0;
    /// The largest ones; they overlap. Sorted from top to bottom, then from left to right.
    std::vector<qv_rect> free_;
};

} // namespace QV::OOXML
