/*
 * Writes brushes and pens into the XML tree of a page. Brushes that need more than an attribute
 * become property elements, built by AddProperty; gradients and even masks share AddGradient and
 * WriteStops. Paints are given in the space of the page while an element may have a space of its
 * own, so WritePaint converts between the two. Attributes that would only repeat the default of
 * the markup are left out in many places, which keeps pages small.
 */
#include "xps/convert/BrushMarkup.h"

#include "base/Numbers.h"
#include "base/Unicode.h"

#include <algorithm>

namespace QV::XPS {

namespace {

// The child is named after its parent: "Fill" on a Path gives "Path.Fill", and "GradientStops" on
// a brush gives "LinearGradientBrush.GradientStops".
XML::Node& AddProperty(XML::Node& element, std::u16string_view property)
{
    return *element.AddChild(std::u16string(element.GetName()).append(u".").append(property));
}

XML::Node& AddGradient(XML::Node& element, std::u16string_view property, bool is_radial, const qv_matrix& matrix)
{
    XML::Node& brush =
        *AddProperty(element, property).AddChild(is_radial ? u"RadialGradientBrush" : u"LinearGradientBrush");
    // Points are in the space of the element and not relative to the bounds of the shape.
    brush.SetAttribute(u"MappingMode", u"Absolute");
    // The outermost colours go on without end. A gradient that has to stop needs transparent stops
    // at its ends.
    brush.SetAttribute(u"SpreadMethod", u"Pad");
    if (matrix != qv_matrix()) brush.SetAttribute(u"Transform", FormatMatrix(matrix));
    return brush;
}

void WriteStops(XML::Node& brush, const PDF::GradientStops& stops)
{
    XML::Node& list = AddProperty(brush, u"GradientStops");
    for (const PDF::GradientColorStop& stop : stops) {
        XML::Node& element = *list.AddChild(u"GradientStop");
        element.SetAttribute(u"Color", FormatColor({stop.alpha, {stop.rgb[0], stop.rgb[1], stop.rgb[2]}}));
        element.SetAttribute(u"Offset", FromUtf8(FormatShortest(stop.position)));
    }
}

void WriteGradient(XML::Node& element, std::u16string_view property, const SMarkupGradient& gradient,
                   const qv_matrix& matrix)
{
    XML::Node& brush = AddGradient(element, property, gradient.is_radial, matrix);
    if (gradient.is_radial) {
        // The circle lies around `end`, while the colours start in `start`, which may be off its
        // centre.
        brush.SetAttribute(u"Center", FormatPoint(gradient.end));
        brush.SetAttribute(u"GradientOrigin", FormatPoint(gradient.start));
        for (const std::u16string_view radius : {u"RadiusX", u"RadiusY"})
            brush.SetAttribute(radius, FromUtf8(FormatShortest(gradient.radius)));
    } else {
        brush.SetAttribute(u"StartPoint", FormatPoint(gradient.start));
        brush.SetAttribute(u"EndPoint", FormatPoint(gradient.end));
    }
    WriteStops(brush, gradient.stops);
}

std::u16string_view GetCapName(Drawing::Cap cap)
{
    switch (cap) {
    case Drawing::Cap::Square: return u"Square";
    case Drawing::Cap::Round: return u"Round";
    case Drawing::Cap::Triangle: return u"Triangle";
    default: return u"Flat";
    }
}

} // namespace

// The paint must have a visual or a gradient: without a visual the gradient is dereferenced
// unchecked. Its matrix leads to the page, so the inverse of `space` is appended to end in the
// element: if that is moved right by 10, a gradient with no matrix of its own gets a move left by
// 10.
void WritePaint(XML::Node& element, std::u16string_view property, const SMarkupPaint& paint, const qv_matrix& space)
{
    // Stands on the element, since a visual is shared by its key and can't carry the alpha of one
    // use.
    if (paint.color.alpha < 1) element.SetAttribute(u"Opacity", FromUtf8(FormatLength(paint.color.alpha)));
    if (paint.visual)
        element.SetAttribute(property, u"{StaticResource " + paint.visual->key + u"}");
    else
        WriteGradient(element, property, *paint.gradient, paint.gradient->matrix * space.GetInverse());
}

void WriteImageBrush(XML::Node& element, std::u16string_view property, const std::u16string& source,
                     const qv_size& size, const qv_matrix& matrix)
{
    XML::Node& brush = *AddProperty(element, property).AddChild(u"ImageBrush");
    brush.SetAttribute(u"ImageSource", source);
    // With the same rectangle for both, the picture is neither cropped nor scaled; only the matrix
    // changes its size.
    for (const std::u16string_view box : {u"Viewbox", u"Viewport"}) {
        brush.SetAttribute(box, FormatRect({0, 0, size.width, size.height}));
        brush.SetAttribute(std::u16string(box) + u"Units", u"Absolute");
    }
    brush.SetAttribute(u"TileMode", u"None");
    if (matrix != qv_matrix()) brush.SetAttribute(u"Transform", FormatMatrix(matrix));
}

void WriteEvenMask(XML::Node& canvas, double opacity)
{
    // A gradient with the same alpha at both ends is the same everywhere, and padding carries it
    // over the whole canvas. It is appended like any child and then moved to the front, so the
    // content may already be there.
    XML::Node& brush = AddGradient(canvas, u"OpacityMask", false, {});
    brush.SetAttribute(u"StartPoint", u"0,0");
    brush.SetAttribute(u"EndPoint", u"1,0");
    const float alpha = float(opacity);
    WriteStops(brush, {{0, {}, alpha}, {1, {}, alpha}});
    // In front of what it masks.
    canvas.MoveAfter(nullptr, *canvas.GetLastChild());
}

void WritePen(XML::Node& path, double width, const Drawing::StrokeStyle& style)
{
    path.SetAttribute(u"StrokeThickness", FromUtf8(FormatShortest(width)));
    // `start_cap` alone decides for dashes and both line ends. Flat caps, mitred joins and a limit
    // of 10 are the defaults of the markup and aren't written.
    if (style.start_cap != Drawing::Cap::Flat) {
        const std::u16string_view cap = GetCapName(style.start_cap);
        for (const std::u16string_view name : {u"StrokeDashCap", u"StrokeEndLineCap", u"StrokeStartLineCap"})
            path.SetAttribute(name, cap);
    }
    if (style.join != Drawing::Join::Miter)
        path.SetAttribute(u"StrokeLineJoin", style.join == Drawing::Join::Round ? u"Round" : u"Bevel");
    else if (style.GetMiterLimit() != 10)
        path.SetAttribute(u"StrokeMiterLimit", FromUtf8(FormatShortest(style.GetMiterLimit())));
    // Without a dash above zero the line is solid, and an offset would mean nothing.
    if (std::none_of(style.dashes.begin(), style.dashes.end(), [](double dash) { return dash > 0; })) return;
    // An odd list is written twice, an even one once: {3} gives "3 3" and {1, 2, 3} gives "1 2 3 1
    // 2 3". Negative lengths become 0.
    std::string dashes;
    // Markup wants pairs.
    for (std::size_t round = 0; round <= style.dashes.size() % 2; ++round)
        for (const double dash : style.dashes)
            dashes.append(dashes.empty() ? "" : " ").append(FormatShortest(std::max(dash, 0.0)));
    // Markup counts dashes and offset in multiples of the thickness. They are written unscaled, so
    // the style must hold them that way.
    path.SetAttribute(u"StrokeDashArray", FromUtf8(dashes));
    if (style.dash_offset) path.SetAttribute(u"StrokeDashOffset", FromUtf8(FormatShortest(style.dash_offset)));
}

} // namespace QV::XPS
