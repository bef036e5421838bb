// Arrows, dots and the like at the corners of lines.
#include "import/vector/svg/Importer.h"

namespace QV::PDF {

using SVG::Axis;

// Draws the content of a marker into a form whose origin is the reference point. Returning an
// SMarker without a form means there is nothing to draw, and DrawMarkers skips it.
CSVGImporter::SMarker CSVGImporter::MakeMarker(XML::Node& element, double opacity, const qv_size& around)
{
    const CEntry entry(*this, element);
    if (!entry) return {};
    const SVG::StylePtr style = tree_.GetStyle(element);
    const SVG::SLengths lengths{options_.resolution, around, style->GetFontSize()};
    const qv_size size(lengths.Find(element, u"markerWidth", Axis::X).value_or(3),
                       lengths.Find(element, u"markerHeight", Axis::Y).value_or(3));
    if (!(size.width > 0 && size.height > 0)) return {};
    SMarker marker;
    qv_size viewport = size;
    // With a view box the content has its own units: a box of 10 by 10 in a marker of 3 by 3 is
    // scaled by 0.3, and lengths inside refer to 10 by 10.
    if (const auto box = SVG::ParseViewBox(SVG::GetAttribute(element, u"viewBox").value_or(""))) {
        if (!(box->width > 0 && box->height > 0)) return {};
        const std::string ratio = SVG::GetAttribute(element, u"preserveAspectRatio").value_or("");
        marker.matrix = ViewBoxToMatrix({0, 0, size}, *box, SVG::ParsePreserveAspectRatio(ratio));
        viewport = box->GetSize();
    }
    // The reference is given in units of the content, so it goes through the matrix before the
    // shift: 5 at a scale of 0.3 becomes 1.5, and the shift by -1.5 puts it at the origin.
    const qv_point reference = qv_point(lengths.Get(element, u"refX", Axis::X), lengths.Get(element, u"refY", Axis::Y))
                                   .Transformed(marker.matrix);
    marker.matrix *= qv_matrix::Translation(-reference.x, -reference.y);
    marker.is_scaled = SVG::GetAttribute(element, u"markerUnits") != "userSpaceOnUse";
    const std::string orient = SVG::GetAttribute(element, u"orient").value_or("0");
    const std::string_view angle = SVG::TrimBlanks(orient);
    // Also true of "auto-start-reverse", which is auto with a half turn at the first vertex.
    marker.is_auto = angle.starts_with("auto");
    marker.is_reversed_at_start = angle == "auto-start-reverse";
    marker.angle = SVG::ParseAngle(angle).value_or(0);

    CSurface surface(document_);
    DrawChildren(element, {surface, viewport, opacity * style->GetOpacity(), style});
    if (!surface.GetPaintedBox()) return {};
    marker.painted = *surface.GetPaintedBox();
    marker.form = &surface.FinishIn(marker.painted)->GetStream();
    return marker;
}

CSVGImporter::SMarker CSVGImporter::GetMarker(XML::Node& element, double opacity, const qv_size& viewport)
{
    std::tuple key(&element, opacity, viewport.width, viewport.height, Paints());
    // Looked up without paints first, which finds markers that don't use those of their context,
    // then with the current ones.
    if (const auto known = markers_.find(key); known != markers_.end()) return known->second;
    std::get<Paints>(key) = context_paints_;
    if (const auto known = markers_.find(key); known != markers_.end()) return known->second;
    // While a marker is made it has none of its own kind.
    if (entered_.Contains(&element)) {
        missing_markers_.insert(&element);
        return {};
    }
    // Cleared so that the flag tells about this marker alone, and joined with the old value
    // afterwards: a marker around this one depends on the same paints.
    const bool is_used_around = std::exchange(uses_context_paints_, false);
    const SMarker marker = MakeMarker(element, opacity, viewport);
    if (!uses_context_paints_) std::get<Paints>(key) = {};
    uses_context_paints_ |= is_used_around;
    // If A contains B and B asks for A again, A is missing while B is made, so B isn't kept. Once
    // A itself is done it leaves the set and can be kept.
    missing_markers_.erase(&element);
    // One that lacks a marker around it has that in other places.
    if (missing_markers_.empty()) markers_[key] = marker;
    return marker;
}

void CSVGImporter::DrawMarkers(const std::vector<SVG::SVertex>& vertices, const SElementContext& context,
                               const SVG::CStyle& style)
{
    XML::Node* const elements[] = {FindReferred(style.GetMarkerStart(), u"marker"),
                                   FindReferred(style.GetMarkerMid(), u"marker"),
                                   FindReferred(style.GetMarkerEnd(), u"marker")};
    const double width = GetLengths(context, style).Read(style.GetStrokeWidth(), Axis::None).value_or(1);
    const double opacity = context.opacity * style.GetOpacity();
    const CContextPaints paints(*this, style);
    Content::CPDFGraphics& graphics = context.GetGraphics();
    const auto draw = [&](const SVG::SVertex& vertex, XML::Node* element, bool is_start) {
        if (!element) return;
        const SMarker marker = GetMarker(*element, opacity, context.viewport);
        if (!marker.form) return;
        double angle = marker.is_auto ? vertex.angle : marker.angle;
        if (is_start && marker.is_reversed_at_start) angle += 180;
        const double scale = marker.is_scaled ? width : 1;
        if (!(scale > 0)) return;
        // Applied from left to right: the reference point is at the origin, so scaling and turning
        // leave it there, and the last step moves it to the vertex.
        graphics.Transform(marker.matrix * qv_matrix::Scaling(scale, scale) * qv_matrix::Rotation(angle) *
                           qv_matrix::Translation(vertex.place.x, vertex.place.y));
        // The form sets it for each of its parts.
        graphics.SetOpacity(1, 1);
        graphics.DrawXObject(*marker.form);
        context.surface.AddPainted(marker.painted);
        graphics.RestoreState();
    };
    // A single vertex gets both the start and the end marker, and none in the middle.
    for (std::size_t index = 0; index < vertices.size(); ++index) {
        const bool is_start = index == 0, is_end = index + 1 == vertices.size();
        if (is_start) draw(vertices[index], elements[0], true);
        if (is_end) draw(vertices[index], elements[2], false);
        if (!is_start && !is_end) draw(vertices[index], elements[1], false);
    }
}

} // namespace QV::PDF
