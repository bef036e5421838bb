/*
 * Turns a requested weight and width into shares of four masters, and finds the width setting that
 * gives a wanted blended value. The constructor clamps both to their axes and scales them to 0 to
 * 1, which GetWeights() and SolveWidthAxis() rely on.
 */
#include "fonts/programs/MultipleMaster.h"

namespace QV {

CMasterDesign::CMasterDesign(std::string_view font_name, double weight, double width)
{
    const bool is_serif = font_name == "AdobeSerifMM";
    const Axis weight_axis = is_serif ? Axis{110, 790} : Axis{50, 1450};
    width_axis_ = is_serif ? Axis{100, 900} : Axis{50, 1450};
    weight_ = weight_axis.Normalize(weight ? weight : is_serif ? 300 : 470);
    width_ = width_axis_.Normalize(width ? width : is_serif ? 600 : 820);
}

MasterWeights CMasterDesign::GetWeights() const
{
    MasterWeights masters;
    masters.count = 4;
    masters.weights[1] = weight_ * width_;
    masters.weights[2] = (1 - weight_) * width_;
    masters.weights[3] = weight_ * (1 - width_);
    masters.weights[0] = 1 - masters.weights[1] - masters.weights[2] - masters.weights[3];
    return masters;
}

double CMasterDesign::SolveWidthAxis(double target, const MasterWeights& blend) const
{
    if (blend.count != 4) return target;
    const double* value = blend.weights;
    // Entry 0 counts in full and the others as differences from it, so the value is linear in the
    // width: `narrow` at the axis minimum, `narrow + growth` at its maximum.
    const double narrow = value[0] + value[3] * weight_;
    const double growth = (1 - weight_) * value[2] + weight_ * (value[1] - value[3]);
    if (growth == 0) return target;
    return (target - narrow) / growth * (width_axis_.maximum - width_axis_.minimum) + width_axis_.minimum;
}

} // namespace QV
