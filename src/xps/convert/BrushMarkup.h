// What shapes are filled and stroked with, as markup.
#pragma once

#include "pdf/content/colors/Shading.h"
#include "system/drawing/Stroke.h"
#include "xps/markup/MarkupText.h"
#include "xps/package/Resources.h"

#include <memory>
#include <set>

namespace QV::XPS {

/// From `start` to `end`; a radial one begins in `start` and ends in a circle around `end`.
struct SMarkupGradient {
    bool is_radial = false;
    qv_point start, end;
    double radius = 0;
    PDF::GradientStops stops;
    /// To the page.
    qv_matrix matrix;
};

/// A drawing in the dictionary that all pages share, so that it stands in the package once, however often it shows.
struct SMarkupVisual {
    std::u16string key;
    /// What shows of it, in its own space.
    qv_rect box;
    /// Parts that a page needs with it.
    std::set<std::string> parts;
};

/// One of the three.
struct SMarkupPaint {
    /// With the others, its alpha is that of all.
    SMarkupColor color;
    std::shared_ptr<const SMarkupGradient> gradient;
    const SMarkupVisual* visual = nullptr;
    /// From the visual to the page.
    qv_matrix visual_place;
};

/// For gradients and visuals. `space` leads from the element to the page; under a visual that is its place.
void WritePaint(XML::Node& element, std::u16string_view property, const SMarkupPaint& paint, const qv_matrix& space);
/// The picture as large as it is shown, in the element's space or through a matrix.
void WriteImageBrush(XML::Node& element, std::u16string_view property, const std::u16string& source,
                     const qv_size& size, const qv_matrix& matrix = {});
void WritePen(XML::Node& path, double width, const Drawing::StrokeStyle& style);
/// Fades all that is in a canvas as one thing: readers fade each for itself where "Opacity" says it.
void WriteEvenMask(XML::Node& canvas, double opacity);

} // namespace QV::XPS
