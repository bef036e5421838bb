// Elements that hold others, and those that show them in another place.
#include "import/vector/svg/Importer.h"

namespace QV::PDF {

using SVG::Axis;

// The factors apply from left to right: the corner of view_box goes to the origin, is scaled, then
// moves into place. A box of 50 by 50 in a place of 200 by 100 gives scales 4 and 2. With keeps
// and meets both become 2, 100 units stay free across, and a ratio.x of 0.5 puts the left edge at
// 50. Both sides of view_box must be above 0, since they divide.
qv_matrix ViewBoxToMatrix(const qv_rect& place, const qv_rect& view_box, const SVG::SAspectRatio& ratio)
{
    qv_point scale(place.width / view_box.width, place.height / view_box.height);
    if (ratio.keeps) {
        // The smaller scale shows the whole box. The larger one fills the place, so the free space
        // may become negative and the box sticks out.
        const double both = ratio.meets ? std::min(scale.x, scale.y) : std::max(scale.x, scale.y);
        scale = {both, both};
    }
    const double left = place.x + (place.width - view_box.width * scale.x) * ratio.x,
                 top = place.y + (place.height - view_box.height * scale.y) * ratio.y;
    return qv_matrix::Translation(-view_box.x, -view_box.y) * qv_matrix::Scaling(scale.x, scale.y) *
           qv_matrix::Translation(left, top);
}

void CSVGImporter::DrawElement(XML::Node& element, const SElementContext& context)
{
    // Lives until the element and what it holds are drawn. Where it tests false, the element is
    // left out.
    const CEntry entry(*this, element);
    if (!entry) return;
    const std::u16string_view name = element.GetLocalName();
    if (const SVG::SShape* shape = SVG::FindShape(name)) return DrawShape(element, context, *shape);
    using Handler = void (CSVGImporter::*)(XML::Node & element, const SElementContext& context);
    static constexpr std::pair<std::u16string_view, Handler> handlers[] = {
        {u"g", &CSVGImporter::DrawGroup},       {u"a", &CSVGImporter::DrawGroup},
        {u"use", &CSVGImporter::DrawUse},       {u"svg", &CSVGImporter::DrawNestedSvg},
        {u"switch", &CSVGImporter::DrawSwitch}, {u"image", &CSVGImporter::DrawImage},
        {u"text", &CSVGImporter::DrawText},
    };
    // A symbol has no handler here, since DrawUse passes it to DrawSvg itself.
    for (const auto& [candidate, draw] : handlers)
        if (candidate == name) return (this->*draw)(element, context);
}

void CSVGImporter::DrawChildren(XML::Node& element, const SElementContext& context)
{
    for (XML::Node* child = SVG::GetFirstSvgChild(element); child; child = SVG::GetNextSvgSibling(*child))
        DrawElement(*child, context);
}

qv_matrix ReadPlace(const XML::Node& element, const SVG::SLengths& lengths)
{
    return qv_matrix::Translation(lengths.Get(element, u"x", Axis::X), lengths.Get(element, u"y", Axis::Y));
}

void CSVGImporter::DrawGrouped(XML::Node& element, const SElementContext& context, const Draw& draw, bool has_place)
{
    const SVG::StylePtr style = tree_.MakeElementStyle(context.style, element);
    const qv_matrix matrix = SVG::ReadTransformAttribute(element);
    // Comes before SaveState, so that leaving here can't unbalance the states.
    if (!style->IsDisplayed() || !matrix.IsInvertible()) return;
    Content::CPDFGraphics& graphics = context.GetGraphics();
    graphics.SaveState();
    graphics.ConcatTransform(matrix);
    // After the element's own transform, so x and y are in its units: with scale(2), an x of 10
    // moves by 20.
    if (has_place) graphics.ConcatTransform(ReadPlace(element, GetLengths(context, *style)));
    ApplyClipAndMask({context.surface, context.viewport, context.opacity * style->GetOpacity(), style}, *style, {},
                     draw);
    graphics.RestoreState();
}

void CSVGImporter::DrawGroup(XML::Node& element, const SElementContext& context)
{
    DrawGrouped(element, context, [&](const SElementContext& inner) { DrawChildren(element, inner); });
}

static bool HasCondition(const XML::Node& element)
{
    return SVG::GetAttribute(element, u"requiredFeatures") || SVG::GetAttribute(element, u"requiredExtensions") ||
           SVG::GetAttribute(element, u"systemLanguage");
}

void CSVGImporter::DrawSwitch(XML::Node& element, const SElementContext& context)
{
    // Conditions aren't evaluated: a child that bears one is passed over, and the first one
    // without is drawn.
    XML::Node* child = SVG::GetFirstSvgChild(element);
    while (child && HasCondition(*child)) child = SVG::GetNextSvgSibling(*child);
    if (child) DrawGrouped(element, context, [&](const SElementContext& inner) { DrawElement(*child, inner); });
}

void CSVGImporter::DrawUse(XML::Node& element, const SElementContext& context)
{
    XML::Node* target = tree_.FindTarget(element);
    if (!target) return;
    const SGivenSize given{SVG::GetAttribute(element, u"width").value_or(""),
                           SVG::GetAttribute(element, u"height").value_or("")};
    const auto draw = [&](const SElementContext& inner) {
        const SVG::SLengths lengths = GetLengths(inner, *inner.style);
        // A size of 0 or less hides the element. One that can't be read counts as 1 only to pass
        // this test; DrawSvg then looks for another.
        if (lengths.Read(given.width, Axis::X).value_or(1) <= 0 || lengths.Read(given.height, Axis::Y).value_or(1) <= 0)
            return;
        const CContextPaints paints(*this, *inner.style);
        const std::u16string_view name = target->GetLocalName();
        if (name != u"svg" && name != u"symbol") return DrawElement(*target, inner);
        // DrawSvg is called directly so that the given size reaches it. That passes by
        // DrawElement, so the entry for the target is made here.
        if (const CEntry entry(*this, *target); entry) DrawSvg(*target, inner, given);
    };
    DrawGrouped(element, context, draw, true);
}

void CSVGImporter::DrawSvg(XML::Node& element, const SElementContext& context, const SGivenSize& given)
{
    const SVG::StylePtr style = tree_.MakeElementStyle(context.style, element);
    if (!style->IsDisplayed()) return;
    const SVG::SLengths lengths = GetLengths(context, *style);
    const auto find_side = [&](const std::string& text, std::u16string_view name, Axis axis, double whole) {
        // With a viewport 200 wide, a width of 50 on the use element wins over 80 on the svg.
        // Without the 50 it is 80, and without both it is 200.
        return lengths.Read(text, axis).value_or(lengths.Find(element, name, axis).value_or(whole));
    };
    const qv_size size(find_side(given.width, u"width", Axis::X, context.viewport.width),
                       find_side(given.height, u"height", Axis::Y, context.viewport.height));
    const qv_matrix matrix = SVG::ReadTransformAttribute(element);
    // Put as a negated test, so that a size that is not a number is turned away too.
    if (!(size.width > 0 && size.height > 0) || !matrix.IsInvertible()) return;
    Content::CPDFGraphics& graphics = context.GetGraphics();
    graphics.SaveState();
    graphics.ConcatTransform(matrix);
    graphics.ConcatTransform(ReadPlace(element, lengths));
    // Has to stand between the place and the view box, since size is in the units outside the view
    // box.
    if (!style->IsOverflowVisible()) graphics.Clip({0, 0, size});
    DrawViewBox(element, context, size, style);
    graphics.RestoreState();
}

void CSVGImporter::DrawViewBox(XML::Node& element, const SElementContext& context, const std::optional<qv_size>& size,
                               const SVG::StylePtr& style)
{
    // The transform stays changed on return, so the caller has to save and restore the state, as
    // DrawSvg does.
    qv_size viewport = size.value_or(context.viewport);
    if (const auto box = SVG::ParseViewBox(SVG::GetAttribute(element, u"viewBox").value_or("")); box && size) {
        // Also keeps ViewBoxToMatrix from dividing by 0.
        if (!(box->width > 0 && box->height > 0)) return;
        const std::string ratio = SVG::GetAttribute(element, u"preserveAspectRatio").value_or("");
        context.GetGraphics().ConcatTransform(
            ViewBoxToMatrix({0, 0, *size}, *box, SVG::ParsePreserveAspectRatio(ratio)));
        // Inside, the units are those of the view box: in one of 50 by 50, a nested svg without a
        // width gets 50.
        viewport = box->GetSize();
    }
    ApplyClipAndMask({context.surface, viewport, context.opacity * style->GetOpacity(), style}, *style, {},
                     [&](const SElementContext& inner) { DrawChildren(element, inner); });
}

} // namespace QV::PDF
