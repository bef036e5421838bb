// Combines polygons that are given as moves, lines and curves.
#pragma once

#include "system/drawing/PolygonClipper.h"

namespace QV::Clipper {

/// For one job at a time: paths, `Execute`, result, `Clear`. A second `Execute` takes in what was added since the
/// first.
class CClipper {
public:
    using Operation = Drawing::PolygonClipper::Operation;
    using Rule = Drawing::PolygonClipper::Rule;

    /// Points are kept to 1 / `scale`. A piece of curve counts as flat when the square of its bend is less than
    /// `tolerance`.
    CClipper(double scale, double tolerance) : clipper_(scale), tolerance_(tolerance) {}

    /// Begins a closed path, which is a clip or a subject.
    void MoveTo(const qv_point& point, bool clip);
    void LineTo(const qv_point& point) { path_.push_back(point); }
    void CurveTo(const qv_point& control1, const qv_point& control2, const qv_point& end);

    const std::vector<Drawing::Polygon>& Execute(Operation operation, Rule subject_rule, Rule clip_rule);
    void Clear();

private:
    void FlushPath();
    void AddCurve(const qv_point (&curve)[4], int depth);

    Drawing::PolygonClipper clipper_;
    double tolerance_;
    Drawing::Polygon path_;
    bool is_clip_ = false;
    std::vector<Drawing::Polygon> result_;
};

} // namespace QV::Clipper
