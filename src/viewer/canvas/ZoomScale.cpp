/*
 * Keeps the range of zooms and the rising list of steps in it, and finds the step next to any
 * zoom. SetZoomRange replaces the list by a single step, so AddZoomStep has to come after it, from
 * small to large.
 */
#include "viewer/canvas/ZoomScale.h"

#include "viewer/Limits.h"

namespace QV::Viewer {

double CZoomScale::GetZoomStep(std::uint32_t index) const
{
    if (index >= steps_.size()) ThrowError(Error::OutOfRange);
    return steps_[index];
}

void CZoomScale::AddZoomStep(double zoom)
{
    const bool is_next = zoom >= steps_.back() + ZoomTolerance && zoom <= maximum_;
    if (!is_next || steps_.size() >= Limits::ZoomSteps) ThrowError(Error::InvalidParam);
    steps_.push_back(zoom);
}

void CZoomScale::SetZoomRange(double minimum, double maximum, double first_step)
{
    const bool is_range = minimum >= Limits::SmallestZoom && maximum <= Limits::LargestZoom;
    if (!(is_range && minimum <= first_step && first_step <= maximum)) ThrowError(Error::InvalidParam);
    minimum_ = minimum;
    maximum_ = maximum;
    steps_ = {first_step};
}

std::optional<double> CZoomScale::FindStep(bool out, double zoom) const
{
    // Keeps a zoom that is almost a step from finding that same step: 0.9995 becomes 1.0005 on the
    // way in and finds 1.25, while 1 becomes 0.999 on the way out and finds 0.75.
    const double next = zoom + (out ? -ZoomTolerance : ZoomTolerance);
    // Small pages that fill the view are larger than anybody can zoom.
    if (out ? next < minimum_ : next > maximum_) return std::nullopt;
    const auto step = std::upper_bound(steps_.begin(), steps_.end(), next);
    if (out) return step == steps_.begin() ? std::nullopt : std::optional(*(step - 1));
    return step == steps_.end() ? std::nullopt : std::optional(*step);
}

} // namespace QV::Viewer
