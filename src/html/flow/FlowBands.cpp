#include "html/flow/FlowBands.h"

#include "base/Geometry.h"

namespace QV::XHTML {

SBand CFlowBands::GetLine() const
{
    const SBand& block = GetBlock();
    double left = block.left, right = block.GetRight();
    for (const Float& floating : floats_) {
        if (floating.is_left)
            left = std::max(left, floating.edge);
        else
            right = std::min(right, floating.edge);
    }
    return {left, right - left};
}

bool CFlowBands::IsNarrowed() const
{
    return GetLine().width < GetBlock().width - GeometryTolerance;
}

void CFlowBands::AddFloat(bool is_left, double width, double bottom)
{
    const SBand line = GetLine();
    floats_.push_back({is_left, is_left ? line.left + width : line.GetRight() - width, bottom});
}

void CFlowBands::MoveTo(double y)
{
    std::erase_if(floats_, [&](const Float& floating) { return floating.bottom <= y + GeometryTolerance; });
}

double CFlowBands::GetNextBottom() const
{
    return std::ranges::min(floats_, {}, &Float::bottom).bottom;
}

} // namespace QV::XHTML
