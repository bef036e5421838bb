// Scrolls the view while something is dragged to its edge.
#pragma once

#include "system/Timer.h"
#include "viewer/Tools.h"

namespace QV::Viewer {

/// Belongs to its viewer.
class CAutoScroller final : public IAutoScroller, private OS::ITimer {
public:
    explicit CAutoScroller(CViewer& viewer) : viewer_(viewer) {}

    void CheckAutoScroll(std::int32_t page, std::int32_t x, std::int32_t y, std::uint32_t message) override;
    void BreakAutoScroll() override;

private:
    struct Step {
        std::int32_t x = 0;
        std::int32_t y = 0;
    };
    void OnTimer() override;
    Step GetStep(std::int32_t page) const;

    CViewer& viewer_;
    std::int32_t x_ = -1;
    std::int32_t y_ = -1;
    std::uint32_t message_ = 0;
    Step step_;
    ISmartPtr<IRefObject> timer_;
};

} // namespace QV::Viewer
