// Where lines have room between floating things.
#pragma once

#include <vector>

namespace QV::XHTML {

/// Distances count from the left edge of the place context.
struct SBand {
    double left = 0;
    double width = 0;

    double GetRight() const { return left + width; }
};

/// The open blocks, each with the room of its content, and the floats that stand beside the present line.
class CFlowBands {
public:
    explicit CFlowBands(const SBand& room) : blocks_{room} {}

    void Open(const SBand& block) { blocks_.push_back(block); }
    void Close() { blocks_.pop_back(); }
    const SBand& GetBlock() const { return blocks_.back(); }
    /// What floats leave of it; may be less than nothing.
    SBand GetLine() const;
    bool IsNarrowed() const;
    bool HasFloats() const { return !floats_.empty(); }

    /// Beside what floats there already.
    void AddFloat(bool is_left, double width, double bottom);
    /// Below `y` those that end there no longer count.
    void MoveTo(double y);
    /// Of the float that ends first. There has to be one.
    double GetNextBottom() const;

private:
    struct Float {
        bool is_left;
        /// Where it leaves off.
        double edge;
        double bottom;
    };
    std::vector<SBand> blocks_;
    std::vector<Float> floats_;
};

} // namespace QV::XHTML
