#include "pdf/annots/shapes/ShapeAnnots.h"

namespace QV::PDF {

/// Where the file names no colour, lines are black; an empty one is no line.
static CColorValue GetLineColor(const IDictionary& annotation)
{
    return annotation.GetArray("C") ? AnnotEntry::Color.Get(&annotation) : CColorValue(ColorKind::Gray, {0});
}

void SetBorderDashes(Content::CPDFGraphics& graphics, const CAnnotDesign& design)
{
    const std::vector<float> dashes = design.GetBorderDashArray();
    const bool has_dashes = std::all_of(dashes.begin(), dashes.end(), [](float dash) { return dash >= 0; }) &&
                            std::any_of(dashes.begin(), dashes.end(), [](float dash) { return dash > 0; });
    if (has_dashes) graphics.SetDash(dashes, 0);
}

double SetShapePen(CAppearanceBuilder& builder, IDictionary& annotation, bool has_thin_line)
{
    const CAnnotDesign design(annotation);
    const double width = std::max(design.GetBorderWidth(), 0.0);
    const bool has_line = width > 0 || has_thin_line;
    Content::CPDFGraphics& graphics = builder.GetGraphics();
    const float opacity = float(std::clamp(AnnotEntry::Opacity.Get(&annotation), 0.0, 1.0));
    graphics.SetOpacity(opacity, opacity);
    builder.SetColors(AnnotEntry::InteriorColor.Get(&annotation), has_line ? GetLineColor(annotation) : CColorValue());
    graphics.SetLineWidth(float(width));
    SetBorderDashes(graphics, design);
    // A level line of no width would have a box without height, which is never shown.
    return width > 0 ? width / 2 : has_thin_line ? 0.5 : 0;
}

namespace CloudyBorder {

constexpr CNumberEntry Intensity{"I"};

bool IsCloudy(const IDictionary& annotation)
{
    const IDictionary* effect = annotation.GetDictionary("BE");
    return effect && effect->GetNameValue("S").starts_with("C");
}

void SetCloudy(IDictionary& annotation, bool cloudy)
{
    if (cloudy == IsCloudy(annotation)) return;
    IObject* style = annotation.GetFactory().MakeName(cloudy ? "C" : "S");
    EnsureOwnDictionary(annotation, "BE").Set("S", style);
}

double GetIntensity(const IDictionary& annotation)
{
    if (!IsCloudy(annotation)) ThrowError(Error::InvalidUse);
    return std::clamp(Intensity.Get(annotation.GetDictionary("BE")), 0.0, 2.0);
}

void SetIntensity(IDictionary& annotation, double intensity)
{
    if (intensity != GetIntensity(annotation)) Intensity.Write(EnsureOwnDictionary(annotation, "BE"), intensity);
}

double GetRadius(IDictionary& annotation)
{
    if (!IsCloudy(annotation)) return 0;
    return 3.75 * GetIntensity(annotation) + std::max(CAnnotDesign(annotation).GetBorderWidth(), 0.0) / 2;
}

} // namespace CloudyBorder

} // namespace QV::PDF
