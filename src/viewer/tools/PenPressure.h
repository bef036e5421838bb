// How hard a pen presses.
#pragma once

#include "viewer/ViewerInput.h"

#include <cstdint>

namespace QV::Viewer {

/// The average of the last ten messages, so that lines don't jump.
class CPenPressure {
public:
    void Reset() { count_ = sum_ = 0; }
    void Add(std::uint32_t message)
    {
        constexpr std::uint32_t thousandths = 0xFFFF;
        if ((message & Pointer::Device) != Pointer::Pen || !(message & thousandths)) return;
        if (count_ == MostSamples) {
            sum_ -= sum_ / count_;
            --count_;
        }
        ++count_;
        sum_ += (message & thousandths) / 1000.0;
    }
    /// 0 without a pen.
    double GetAverage() const { return count_ ? sum_ / count_ : 0; }

private:
    static constexpr double MostSamples = 10;

    double count_ = 0;
    double sum_ = 0;
};

} // namespace QV::Viewer
