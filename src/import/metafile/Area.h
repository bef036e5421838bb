// Parts of the plane that clip or are filled.
#pragma once

#include "base/Guards.h"
#include "system/drawing/Shapes.h"

namespace QV::Metafile {

/// The inside of a shape, or all but that. Combining answers at once, so nobody needs to know where an area came from.
class CArea {
public:
    /// Everything.
    CArea() = default;
    /// One without points holds nothing.
    explicit CArea(Drawing::GeometryPtr shape) : CArea(std::move(shape), false) {}
    static CArea CreateEmpty() { return CArea(nullptr, false); }

    bool IsEverything() const { return is_outside_ && !shape_; }
    bool IsEmpty() const { return !is_outside_ && !shape_; }
    /// The same place in memory counts.
    bool operator==(const CArea& other) const
    {
        return shape_.Get() == other.shape_.Get() && is_outside_ == other.is_outside_;
    }

    /// Numbers of the file format.
    enum class Mode : std::uint32_t {
        Intersect = 1,
        Union = 2,
        ExclusiveOr = 3,
        /// The first without the second.
        Exclude = 4,
        /// The second without the first.
        Complement = 5
    };
    /// `tolerance` is how far lines may stray from curves.
    static CArea Combine(const CArea& first, const CArea& second, Mode mode, CStepBudget& points, double tolerance);

    CArea Transformed(const qv_matrix& matrix) const;
    /// What of the area lies within `whole`, at least; null for nothing.
    Drawing::GeometryPtr GetShape(const qv_rect& whole) const;
    std::size_t GetPointCount() const { return shape_ ? shape_->GetPath().points.size() : 0; }

private:
    CArea(Drawing::GeometryPtr shape, bool is_outside)
        : shape_(shape && shape->IsEmpty() ? nullptr : std::move(shape)),
          is_outside_(is_outside)
    {}
    CArea Invert() const { return CArea(shape_, !is_outside_); }

    Drawing::GeometryPtr shape_;
    bool is_outside_ = true;
};

} // namespace QV::Metafile
