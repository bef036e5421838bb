// What areas are filled with.
#pragma once

#include "base/Matrix.h"
#include "system/drawing/Bitmap.h"

#include <vector>

namespace QV::Drawing {

/// Straight sRGB, 0 to 1.
struct Color {
    float red = 0, green = 0, blue = 0, alpha = 1;
    bool operator==(const Color&) const = default;
    /// Out of range is clamped.
    Pixel ToPixel(float opacity = 1) const;
};

enum class Extend : std::uint8_t { Clamp, Wrap, Mirror, /** Transparent outside. */ None };
enum class Sampling : std::uint8_t { Nearest, Linear };

struct GradientStop {
    float position = 0;
    Color color;
};
/// The colour at a position between two stops, which must lie apart.
Color MixStops(const GradientStop& a, const GradientStop& b, float position, bool linear_light);

/// A brush point passes the brush's own transform and then that of the target. Opacity and transform may change at any
/// time.
class Brush final : public CRefCounter<IRefObject> {
public:
    enum class Kind : std::uint8_t { Solid, Linear, Radial, Bitmap };

    static ISmartPtr<Brush> CreateSolid(const Color& color);
    /// `linear_light` mixes the colours as light does (gamma 1.0), not as their sRGB values. Stops may share a
    /// position; what lies beyond the ends then has the first or the last colour of all, so that clear ones end a
    /// gradient sharply.
    static ISmartPtr<Brush> CreateLinear(const qv_point& start, const qv_point& end, std::vector<GradientStop> stops,
                                         Extend extend, bool linear_light = false);
    /// Between two circles, as PDF has them. Without `extend` an end is transparent beyond its circle.
    static ISmartPtr<Brush> CreateRadial(const qv_point& center0, double radius0, const qv_point& center1,
                                         double radius1, std::vector<GradientStop> stops, Extend extend,
                                         bool linear_light = false);
    static ISmartPtr<Brush> CreateBitmap(const ISmartPtr<Bitmap>& bitmap, Extend extend_x, Extend extend_y,
                                         Sampling sampling);

    Kind GetBrushKind() const { return kind_; }
    float GetOpacity() const { return opacity_; }
    void SetOpacity(float opacity) { opacity_ = opacity; }
    const qv_matrix& GetTransform() const { return transform_; }
    void SetTransform(const qv_matrix& transform) { transform_ = transform; }
    const Color& GetColor() const { return color_; }
    void SetColor(const Color& color) { color_ = color; }
    /// Of a gradient: which ends go on beyond the last colour. Both, unless set.
    void SetExtends(bool start, bool end) { extends_start_ = start, extends_end_ = end; }

private:
    friend class BrushReader;
    friend class PagePattern;

    Kind kind_ = Kind::Solid;
    float opacity_ = 1;
    qv_matrix transform_;
    Color color_;
    qv_point start_, end_;
    double radius0_ = 0, radius1_ = 0;
    std::vector<GradientStop> stops_;
    bool linear_light_ = false;
    bool extends_start_ = true, extends_end_ = true;
    ISmartPtr<Bitmap> bitmap_;
    Extend extend_x_ = Extend::Clamp, extend_y_ = Extend::Clamp;
    Sampling sampling_ = Sampling::Linear;
};

using BrushPtr = ISmartPtr<Brush>;

} // namespace QV::Drawing
