/*
 * Combines, moves and hands out areas of the plane, each held as a shape and a flag that says
 * whether its outside is meant. A missing shape stands for nothing or, with the flag, for
 * everything. Combine turns four of its modes into one intersection by inverting what goes in or
 * comes out, while ExclusiveOr goes its own way. Points are taken from the budget before two
 * shapes are combined.
 */
#include "import/metafile/Area.h"

namespace QV::Metafile {

using Drawing::CombineMode;

CArea CArea::Combine(const CArea& first, const CArea& second, Mode mode, CStepBudget& points, double tolerance)
{
    // Everything follows from what two shapes have in common, by the rules for sets.
    const auto intersect = [&](const CArea& a, const CArea& b) {
        if (a.IsEmpty() || b.IsEmpty()) return CreateEmpty();
        if (a.IsEverything()) return b;
        if (b.IsEverything()) return a;
        points.Take(a.GetPointCount() + b.GetPointCount());
        // What lies outside of both shapes is the outside of their union, so the result keeps the
        // flag.
        if (a.is_outside_ && b.is_outside_)
            return CArea(Drawing::Combine(*a.shape_, *b.shape_, CombineMode::Union, tolerance, &points), true);
        if (a.is_outside_)
            return CArea(Drawing::Combine(*b.shape_, *a.shape_, CombineMode::Difference, tolerance, &points));
        return CArea(Drawing::Combine(*a.shape_, *b.shape_,
                                      b.is_outside_ ? CombineMode::Difference : CombineMode::Intersection, tolerance,
                                      &points));
    };
    switch (mode) {
    case Mode::Intersect: return intersect(first, second);
    case Mode::Union: return intersect(first.Invert(), second.Invert()).Invert();
    case Mode::Exclude: return intersect(first, second.Invert());
    case Mode::Complement: return intersect(first.Invert(), second);
    case Mode::ExclusiveOr: {
        // Inverting one side inverts the result, and inverting both cancels out. Two outsides
        // therefore give an inside, and the shapes can be combined without their flags.
        const bool is_outside = first.is_outside_ != second.is_outside_;
        if (!first.shape_ || !second.shape_) return CArea(first.shape_ ? first.shape_ : second.shape_, is_outside);
        points.Take(first.GetPointCount() + second.GetPointCount());
        return CArea(Drawing::Combine(*first.shape_, *second.shape_, CombineMode::ExclusiveOr, tolerance, &points),
                     is_outside);
    }
    }
    return first;
}

CArea CArea::Transformed(const qv_matrix& matrix) const
{
    return CArea(shape_ ? shape_->Transformed(matrix) : nullptr, is_outside_);
}

Drawing::GeometryPtr CArea::GetShape(const qv_rect& whole) const
{
    if (!is_outside_) return shape_;
    const Drawing::GeometryPtr all = Drawing::Geometry::CreateRectangle(whole);
    if (!shape_) return all;
    Drawing::GeometryPtr rest = Drawing::Combine(*all, *shape_, CombineMode::Difference, 0.1);
    return rest->IsEmpty() ? nullptr : rest;
}

} // namespace QV::Metafile
