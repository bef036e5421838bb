// What operators set and painting uses, as the file gives it.
#pragma once

#include "base/Matrix.h"
#include "pdf/content/colors/DeviceSpaces.h"
#include "pdf/core/text/Font.h"

#include <memory>

namespace QV::PDF::Content {

/// A colour in its own space, a pattern, or a pattern with a colour.
struct ColorState {
    ColorSpacePtr space = GetDeviceColorSpace(ColorSpaceFamily::DeviceGray);
    /// What the resources have for the space; null for a device space.
    IObject* source = nullptr;
    float components[MostComponents] = {};
    std::uint32_t count = 1;
    /// A dictionary or stream.
    IDictionary* pattern = nullptr;

    void Convert(float (&rgb)[3], RenderingIntent intent) const;
};

struct StrokeState {
    double width = 1;
    std::int32_t cap = 0;
    std::int32_t join = 0;
    double miter_limit = 10;
    std::shared_ptr<const std::vector<float>> dashes;
    double phase = 0;
};

struct TextState {
    double character_spacing = 0;
    double word_spacing = 0;
    /// 1 is normal.
    double horizontal_scale = 1;
    double leading = 0;
    double size = 0;
    double rise = 0;
    std::int32_t mode = 0;
    ISmartPtr<IFontEx> font;
    qv_matrix matrix;
    qv_matrix line_matrix;

    bool IsFilled() const { return mode == 0 || mode == 2 || mode == 4 || mode == 6; }
    bool IsStroked() const { return mode == 1 || mode == 2 || mode == 5 || mode == 6; }
    bool IsClip() const { return mode >= 4 && mode <= 7; }
};

struct GraphicsState {
    /// From user space to the space of the content that the walk began with.
    qv_matrix matrix;
    StrokeState stroke;
    ColorState fill_color;
    ColorState stroke_color;
    float fill_alpha = 1;
    float stroke_alpha = 1;
    /// Number of the blend mode, -1 for Normal.
    std::int8_t blend_mode = -1;
    /// The soft-mask dictionary, and user space at the moment when it was set.
    IDictionary* soft_mask = nullptr;
    qv_matrix soft_mask_matrix;
    /// Null for the device's own.
    DeviceSpacesPtr device_spaces;
    RenderingIntent intent = RenderingIntent::RelativeColorimetric;
    bool adjusts_strokes = false;
    /// The glyph that is being drawn takes the colours of its text.
    bool are_colors_locked = false;
    /// What is drawn is a part of a glyph.
    bool is_in_glyph = false;
    TextState text;
};

/// -1 for Normal and for unknown names.
std::int8_t BlendModeFromName(std::string_view name);
/// Of the entry "BM". The first mode that is known, where the file gives several; null is Normal.
std::int8_t ReadBlendMode(IObject* object);

} // namespace QV::PDF::Content
