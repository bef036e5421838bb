// Instances of multiple-master fonts: one weight for the whole font, and each glyph as wide as it is asked for.
#pragma once

#include "fonts/programs/CharstringParser.h"

namespace QV {

/// A point between four masters: light and bold, narrow and wide.
class CMasterDesign {
public:
    /// 0 stands for the font's default. The font's name decides how far its axes reach.
    CMasterDesign(std::string_view font_name, double weight, double width);

    MasterWeights GetWeights() const;
    /// The width axis at which a blended value becomes `target`, from what was blended.
    double SolveWidthAxis(double target, const MasterWeights& blend) const;

private:
    struct Axis {
        double minimum;
        double maximum;
        double Normalize(double value) const
        {
            return (std::clamp(value, minimum, maximum) - minimum) / (maximum - minimum);
        }
    };

    Axis width_axis_;
    /// Both from 0 to 1.
    double weight_;
    double width_;
};

} // namespace QV
