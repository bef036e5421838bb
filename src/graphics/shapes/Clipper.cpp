/*
 * Turns moves, lines and curves into polygons and hands them to a polygon clipper. Points gather
 * in `path_`, which is passed on as clip or subject when the next path begins or Execute runs.
 * Curves are halved until their pieces are flat enough.
 */
#include "graphics/shapes/Clipper.h"

#include "graphics/Limits.h"

namespace QV::Clipper {

void CClipper::FlushPath()
{
    if (path_.empty()) return;
    if (is_clip_)
        clipper_.AddClip(std::move(path_));
    else
        clipper_.AddSubject(std::move(path_));
    // The points were given away with std::move, so the path must be emptied before it is used
    // again.
    path_.clear();
}

void CClipper::MoveTo(const qv_point& point, bool clip)
{
    FlushPath();
    is_clip_ = clip;
    path_.push_back(point);
}

void CClipper::CurveTo(const qv_point& control1, const qv_point& control2, const qv_point& end)
{
    AddCurve({path_.empty() ? qv_point() : path_.back(), control1, control2, end}, 0);
}

void CClipper::AddCurve(const qv_point (&curve)[4], int depth)
{
    // How far the curve bends away from its chord. Both ends are looked at: the middle of an S lies on the chord.
    const qv_point bend1 = curve[0] - curve[1] - curve[1] + curve[2], bend2 = curve[1] - curve[2] - curve[2] + curve[3];
    // For (0,0), (1,4), (2,4), (3,0) both bends have length 4, which gives 3, the height of the
    // curve's middle.
    const double bend = (bend1.GetLength() + bend2.GetLength()) * 3 / 8;
    if (depth == Graphics::Limits::CurveDepth || bend * bend < tolerance_) {
        path_.push_back(curve[3]);
        return;
    }
    qv_point first[4], second[4];
    SplitCubicBezier(curve, 0.5, first, second);
    AddCurve(first, depth + 1);
    AddCurve(second, depth + 1);
}

const std::vector<Drawing::Polygon>& CClipper::Execute(Operation operation, Rule subject_rule, Rule clip_rule)
{
    FlushPath();
    // Kept in a member so that the returned reference outlives the call.
    return result_ = clipper_.Execute(operation, subject_rule, clip_rule).areas;
}

void CClipper::Clear()
{
    path_.clear();
    result_.clear();
    clipper_.Clear();
}

} // namespace QV::Clipper
