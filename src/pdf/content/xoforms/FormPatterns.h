// What forms are besides pictures: cells of patterns, masks and groups. Gradients that let something through need all
// three.
#pragma once

#include "pdf/content/colors/Shading.h"
#include "pdf/content/xoforms/XOForm.h"

#include <optional>
#include <span>

namespace QV::PDF {

/// Where the cells of a pattern stand. Without steps there is only one.
void PlaceTiles(IDictionary& cell, const qv_size& step, bool repeats, const qv_matrix& matrix);
/// Makes a pattern of a stream that is content.
void MakeTiles(IStreamObject& cell, const qv_size& step, bool repeats, const qv_matrix& matrix);

/// The form fades as a whole from then on, whatever its parts set themselves; it looks the same as long as it doesn't.
void MakeFormGroup(IStreamObject& form);
/// The same form as one that fades as a whole: itself, or a copy, which is the same one until the form changes. Looking
/// at it is no edit of the document.
IStreamObject& GetFadingForm(IStreamObject& form);
/// The dictionary of a soft mask: with "Alpha" what shows in the form shows through it, with "Luminosity" what is
/// light.
IDictionary& MakeMaskOfForm(IXOFormEx& form, const char* kind = "Alpha");

/// A pattern that paints a shading. `matrix` leads from there to the surface.
IDictionary& MakeShadingPattern(IDictionary& shading, const qv_matrix& matrix);
/// A pattern that paints one shading as opaque as another one, in grey, is light. `matrix` leads from the shadings to
/// the surface, where nothing outside of `area` will show. Null for a matrix without an inverse.
IDictionary* MakeClearShading(IDictionary& colors, IDictionary& opacity, const qv_matrix& matrix, const qv_rect& area);
struct SClearShading {
    IDictionary* colors;
    IDictionary* opacity;
};
/// What such a pattern was made of; nothing for others.
std::optional<SClearShading> FindClearShading(IStreamObject& cell);
/// The colours of a gradient, for any number of places.
struct SGradientFunctions {
    /// Null without colours.
    IDictionary* colors = nullptr;
    /// Greys, light where the gradient is opaque; null when it is everywhere.
    IDictionary* opacity = nullptr;
};
SGradientFunctions WriteGradientFunctions(CObjectStorage& storage, const GradientStops& stops);
/// The pattern of a gradient, clear where its stops are. `type` is 2 for an axial one, with the coordinates of both
/// ends, or 3 for a radial one, with those of two circles. Null without colours.
IDictionary* MakeGradient(CObjectStorage& storage, const GradientStops& stops, int type, bool extends,
                          std::span<const double> coords, const qv_matrix& matrix, const qv_rect& area);
IDictionary* MakeGradient(const SGradientFunctions& functions, int type, bool extends, std::span<const double> coords,
                          const qv_matrix& matrix, const qv_rect& area);

} // namespace QV::PDF
