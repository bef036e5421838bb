// How far a viewer zooms, and in which steps.
#pragma once

#include "viewer/Viewers.h"

#include <optional>
#include <vector>

namespace QV::Viewer {

/// Zooms that differ by less count as the same one.
constexpr double ZoomTolerance = 0.001;
inline bool IsSameZoom(double a, double b)
{
    return std::fabs(a - b) < ZoomTolerance;
}

class CZoomScale final : public IZoomScale {
public:
    double GetMinZoom() const override { return minimum_; }
    double GetMaxZoom() const override { return maximum_; }
    std::uint32_t GetZoomStepCount() const override { return std::uint32_t(steps_.size()); }
    double GetZoomStep(std::uint32_t index) const override;
    void AddZoomStep(double zoom) override;
    void SetZoomRange(double minimum, double maximum, double first_step) override;

    double Clamp(double zoom) const { return std::clamp(zoom, minimum_, maximum_); }
    /// The next one in this direction, or nothing.
    std::optional<double> FindStep(bool out, double zoom) const;

private:
    double minimum_ = 0.1;
    double maximum_ = 10;
    std::vector<double> steps_{0.1, 0.25, 0.5, 0.75, 1, 1.25, 1.5, 2, 3, 4, 5, 6, 8, 10};
};

} // namespace QV::Viewer
