/*
 * Reads the stroke attributes of an element into a pen, with a usable value for each one that is
 * absent.
 */
#include "xps/markup/Pens.h"

#include "xps/Values.h"

namespace QV::XPS {

namespace {

Drawing::Cap ReadCap(std::u16string_view name)
{
    // Names have to match letter for letter. An empty or unknown one falls through to Flat, as
    // joins fall back to Miter.
    if (name == u"Square") return Drawing::Cap::Square;
    if (name == u"Round") return Drawing::Cap::Round;
    if (name == u"Triangle") return Drawing::Cap::Triangle;
    return Drawing::Cap::Flat;
}

Drawing::Join ReadJoin(std::u16string_view name)
{
    if (name == u"Bevel") return Drawing::Join::Bevel;
    if (name == u"Round") return Drawing::Join::Round;
    return Drawing::Join::Miter;
}

/// Up to the first character that belongs to no number.
std::vector<double> ReadDashes(std::u16string_view text)
{
    std::vector<double> dashes;
    // "2 1 x 3" gives 2 and 1, and an empty text gives no dashes, which leaves the line solid.
    CValueReader reader(text);
    while (reader.IsNumberStart()) dashes.push_back(reader.ParseNumber());
    return dashes;
}

} // namespace

SPen ReadPen(const XML::Node& element)
{
    const auto get = [&](std::u16string_view name) { return element.GetAttributeValue(name); };
    SPen pen;
    // The values given here stand in for missing attributes: a width of 1, and a miter limit of 10
    // below.
    pen.width = ParseNumberText(get(u"StrokeThickness"), 1);
    pen.style.start_cap = ReadCap(get(u"StrokeStartLineCap"));
    pen.style.end_cap = ReadCap(get(u"StrokeEndLineCap"));
    pen.style.dash_cap = ReadCap(get(u"StrokeDashCap"));
    pen.style.join = ReadJoin(get(u"StrokeLineJoin"));
    pen.style.miter_limit = ParseNumberText(get(u"StrokeMiterLimit"), 10);
    pen.style.dashes = ReadDashes(get(u"StrokeDashArray"));
    pen.style.dash_offset = ParseNumberText(get(u"StrokeDashOffset"));
    return pen;
}

} // namespace QV::XPS
