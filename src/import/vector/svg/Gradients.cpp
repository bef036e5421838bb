// Gradients and patterns as paint.
#include "import/vector/svg/Importer.h"

namespace QV::PDF {

using SVG::Axis;

namespace {

// Turns gradients and patterns into paint for filling or stroking. CTemplates first gathers the
// chain of elements an attribute may come from; ApplyGradient and ApplyPattern read their values
// through it, in units of the shape's box or of the viewport. A gradient then gets its stops and
// coordinates, is trimmed or repeated to suit the painted area, and becomes a PDF pattern, or a
// plain colour where it has no extent. Stops, gradient functions and pattern tiles are kept in
// members of the importer for reuse.
bool IsGradient(const XML::Node& element)
{
    return element.GetLocalName() == u"linearGradient" || element.GetLocalName() == u"radialGradient";
}

/// A gradient or pattern, and those that it refers to for all that it doesn't say itself.
class CTemplates {
public:
    // The element itself comes first. The chain ends at a limit, at an element met before, or at
    // one of another kind; linear and radial gradients count as one kind and may take values from
    // each other.
    CTemplates(SVG::CTree& tree, XML::Node& element)
    {
        const bool is_gradient = IsGradient(element);
        CVisitedSet<XML::Node*> visited;
        for (XML::Node* node = &element; node && chain_.size() < SVG::Limits::Templates && visited.Enter(node);
             node = tree.FindTarget(*node)) {
            if (is_gradient ? !IsGradient(*node) : node->GetLocalName() != u"pattern") break;
            chain_.push_back(node);
        }
    }

    std::optional<std::string> Find(std::u16string_view name) const
    {
        // The nearest element that has the attribute wins, even if its value can't be read later
        // on.
        for (const XML::Node* node : chain_)
            if (std::optional<std::string> value = SVG::GetAttribute(*node, name)) return value;
        return {};
    }
    /// The first that has a child of this name; of any name with an empty one. Null for none.
    XML::Node* FindWithChild(std::u16string_view name) const
    {
        for (XML::Node* node : chain_)
            for (const XML::Node* child = SVG::GetFirstSvgChild(*node); child; child = SVG::GetNextSvgSibling(*child))
                if (name.empty() || child->GetLocalName() == name) return node;
        return nullptr;
    }
    qv_matrix GetTransform(std::u16string_view name) const
    {
        // No transform or an unreadable one both give the identity.
        return SVG::ParseTransform(Find(name).value_or("")).value_or(qv_matrix());
    }
    bool IsInBoxUnits(std::u16string_view name, bool usually) const { return SVG::IsInBoxUnits(Find(name), usually); }

private:
    // Not owned; from the element itself to the furthest it refers to.
    std::vector<XML::Node*> chain_;
};

bool HasArea(const qv_rect& box)
{
    return box.width > 0 && box.height > 0;
}

} // namespace

// The stops in rising order. Two or more cover 0 to 1 in the end: stops at 0.2 and 0.8 become 0,
// 0.2, 0.8 and 1, with the outer colours doubled. GetMeanColor relies on that. A single stop stays
// alone, and ApplyGradient paints it as a plain colour.
GradientStops CSVGImporter::CollectGradientStops(XML::Node& gradient)
{
    GradientStops stops;
    const SVG::StylePtr parent = tree_.GetStyle(gradient);
    for (XML::Node* child = SVG::GetFirstSvgChild(gradient); child; child = SVG::GetNextSvgSibling(*child)) {
        if (child->GetLocalName() != u"stop") continue;
        budget_.drawing.Take();
        const SVG::StylePtr style = tree_.MakeElementStyle(parent, *child);
        const SVG::SColor color =
            SVG::ParsePaintColor(style->GetStopColor(), style->GetColor()).value_or(SVG::SColor());
        const double offset = SVG::ParseShare(SVG::GetAttribute(*child, u"offset").value_or("")).value_or(0);
        // A stop can't lie before the previous one: 0.3 after 0.5 becomes 0.5, which makes a hard
        // edge.
        const float position = std::max(float(offset), stops.empty() ? 0.f : stops.back().position);
        stops.push_back(
            {position, {color.rgb[0], color.rgb[1], color.rgb[2]}, color.alpha * float(style->GetStopOpacity())});
    }
    if (stops.size() > 1) {
        if (stops.front().position > 0) stops.insert(stops.begin(), stops.front())->position = 0;
        if (stops.back().position < 1) {
            stops.push_back(stops.back());
            stops.back().position = 1;
        }
    }
    return stops;
}

// Collected once for each element. Callers that change the stops need a copy, as SGradient takes
// one.
const GradientStops& CSVGImporter::GetGradientStops(XML::Node& gradient)
{
    const auto [known, is_new] = stops_.try_emplace(&gradient);
    if (is_new) known->second = CollectGradientStops(gradient);
    return known->second;
}

/// An axial gradient from one point to another. Empty when these are one.
static std::vector<double> ReadLine(const CTemplates& templates, const SVG::SLengths& lengths)
{
    const auto read = [&](std::u16string_view name, Axis axis, double usual) {
        return lengths.Read(templates.Find(name).value_or(""), axis).value_or(usual);
    };
    const qv_point start(read(u"x1", Axis::X, 0), read(u"y1", Axis::Y, 0));
    // The usual end is the full width of the viewport, which is 1 in box units.
    const qv_point end(read(u"x2", Axis::X, lengths.viewport.width), read(u"y2", Axis::Y, 0));
    if (start == end) return {};
    return {start.x, start.y, end.x, end.y};
}

/// What a gradient looks like from far away.
static GradientColorStop GetMeanColor(const GradientStops& stops)
{
    // Weighs the mean of each two neighbours by their distance. Black at 0 and white at 0.5 and 1
    // give 0.25 * (0 + 1) + 0.25 * (1 + 1) = 0.75. The weights add up to 1 because the stops reach
    // from 0 to 1.
    GradientColorStop mean{0, {}, 0};
    for (std::size_t index = 1; index < stops.size(); ++index) {
        const GradientColorStop &from = stops[index - 1], &to = stops[index];
        const float half = (to.position - from.position) / 2;
        for (int part = 0; part < 3; ++part) mean.rgb[part] += (from.rgb[part] + to.rgb[part]) * half;
        mean.alpha += (from.alpha + to.alpha) * half;
    }
    return mean;
}

// Stretches the coordinates over as many periods as the place needs and leaves their number in
// `end`, from which GetGradientFunctions repeats the stops. False if an axial gradient would need
// too many; it then looks like its mean colour.
bool CSVGImporter::SGradient::Repeat(const qv_rect& place)
{
    // Keeps the number of repeated stops near 10,000: with 50 stops 200 periods are allowed, with
    // 4 the upper limit of 1000.
    const double most = std::floor(std::clamp(10'000. / double(stops.size()), 2., 1000.));
    const auto corners = {place.GetOrigin(), place.GetTopRight(), place.GetTopLeft(), place.GetBottomRight()};
    // Six coordinates are two circles, four are a line.
    if (coords.size() > 4) {
        const qv_point focus(coords[0], coords[1]), center(coords[3], coords[4]);
        // How far a period reaches in its narrowest direction, above 0 since ReadCircle keeps the
        // focus inside the circle. With a radius of 50 and a focus 10 off the centre that is 40,
        // so a corner 100 away needs 3 periods.
        const double step = coords[5] - (center - focus).GetLength();
        for (const qv_point& corner : corners) end = std::max(end, std::ceil((corner - focus).GetLength() / step));
        // Radial gradients are cut off at the limit instead of being refused, since the periods
        // near the focus are still right.
        end = std::min(end, most);
        // Centre and radius grow from the focus by the same factor, so every period keeps its
        // shape.
        for (int part = 0; part < 3; ++part) coords[part + 3] = coords[part] + (coords[part + 3] - coords[part]) * end;
        return true;
    }
    const qv_point start(coords[0], coords[1]), way = qv_point(coords[2], coords[3]) - start;
    double from = std::numeric_limits<double>::infinity(), to = -from;
    for (const qv_point& corner : corners) {
        const qv_point distance = corner - start;
        // The corner projected onto the line, in periods: 0 at its start and 1 at its end.
        const double period = (distance.x * way.x + distance.y * way.y) / (way.x * way.x + way.y * way.y);
        // A line too short to divide by its square ends here.
        if (!std::isfinite(period)) return false;
        from = std::min(std::floor(period), from);
        to = std::max(std::ceil(period), to);
    }
    // It begins at the shape. Reflected ones are the same after two periods.
    from = 2 * std::floor(from / 2);
    // Corners between -0.4 and 2.3 first give -1 to 3. An even beginning makes that -2 to 3, so 5
    // periods. At least one remains for a place without extent.
    end = std::max(to - from, 1.);
    if (end > most) return false;
    const qv_point first = start + way * from, last = first + way * end;
    coords = {first.x, first.y, last.x, last.y};
    return true;
}

// Of two stops at 0 the first only colours what lies before the gradient, and of two at 1 the last
// only what lies behind. They are dropped if no corner of the place gets there. Needs the
// coordinates of a single period, so it has to run before Repeat.
void CSVGImporter::SGradient::DropHiddenEnds(const qv_rect& place)
{
    // Corners that should lie exactly on an end may miss it by rounding.
    constexpr double slack = 0.001;
    bool has_before = false, has_behind = false;
    for (const qv_point& corner :
         {place.GetOrigin(), place.GetTopRight(), place.GetTopLeft(), place.GetBottomRight()}) {
        // Repeated gradients have no outside, so both flags stay false.
        if (!spread.empty()) break;
        double position;
        if (coords.size() > 4) {
            position = (corner - qv_point(coords[3], coords[4])).GetLength() / coords[5];
        } else {
            const qv_point start(coords[0], coords[1]), way = qv_point(coords[2], coords[3]) - start;
            position = ((corner.x - start.x) * way.x + (corner.y - start.y) * way.y) / (way.x * way.x + way.y * way.y);
        }
        has_before |= position < -slack;
        has_behind |= position > 1 + slack;
    }
    while (!has_before && stops.size() > 2 && stops[1].position == 0) stops.erase(stops.begin());
    while (!has_behind && stops.size() > 2 && stops[stops.size() - 2].position == 1) stops.pop_back();
}

/// A radial gradient from its focus to a circle. Empty for a circle without area.
static std::vector<double> ReadCircle(const CTemplates& templates, const SVG::SLengths& lengths)
{
    const auto read = [&](std::u16string_view name, Axis axis, double usual) {
        return lengths.Read(templates.Find(name).value_or(""), axis).value_or(usual);
    };
    const qv_point center(read(u"cx", Axis::X, lengths.viewport.width / 2),
                          read(u"cy", Axis::Y, lengths.viewport.height / 2));
    // Half of the whole that lengths without a direction refer to.
    const double radius = read(u"r", Axis::None, lengths.GetUnits(Axis::None).whole / 2);
    if (!(radius > 0)) return {};
    qv_point focus(read(u"fx", Axis::X, center.x), read(u"fy", Axis::Y, center.y));
    // PDF draws a cone where the focus lies on the circle itself.
    constexpr double outermost = 0.999;
    const double distance = (focus - center).GetLength() / radius;
    // With a radius of 10 and a focus 20 away, distance is 2, and the factor of 0.4995 brings the
    // focus to 9.99 from the centre, in the same direction.
    if (distance > outermost) focus = center + (focus - center) * (outermost / distance);
    return {focus.x, focus.y, 0, center.x, center.y, radius};
}

/// Takes out of the stops what they have in common, so that it needs no mask.
static double TakeOpacity(GradientStops& stops)
{
    // Needs at least one stop. If the opacities differ, the stops keep them and 1 is returned.
    const float opacity = stops.front().alpha;
    if (std::ranges::any_of(stops, [&](const GradientColorStop& stop) { return stop.alpha != opacity; })) return 1;
    for (GradientColorStop& stop : stops) stop.alpha = 1;
    return opacity;
}

const SGradientFunctions& CSVGImporter::GetGradientFunctions(const SGradient& gradient)
{
    SGradientFunctions& functions =
        gradient_functions_[{gradient.source, gradient.stops.size(), gradient.spread, gradient.end}];
    if (functions.colors) return functions;
    GradientStops stops = gradient.stops;
    // The copies needed beyond the first period.
    const auto repeated = std::uint32_t(gradient.end) - 1;
    if (gradient.spread == "reflect")
        ReflectGradientStops(stops, 0, repeated);
    else if (gradient.spread == "repeat")
        RepeatGradientStops(stops, repeated);
    // Paid for after repeating, as the work grows with the repeated stops. Functions that are
    // already known cost nothing.
    budget_.drawing.Take(stops.size());
    return functions = WriteGradientFunctions(document_.GetObjectStorage(), stops);
}

// Sets the paint and returns the opacity it is to be used with. Nothing is returned if the
// gradient can't be applied, and 0 if it applies but paints nothing.
std::optional<double> CSVGImporter::ApplyGradient(XML::Node& element, const SElementContext& context,
                                                  const SShapeBox& box, bool stroking)
{
    const CTemplates templates(tree_, element);
    XML::Node* source = templates.FindWithChild(u"stop");
    const bool in_box = templates.IsInBoxUnits(u"gradientUnits", true);
    // In box units a shape without width or height has no room for a gradient.
    if (!source || (in_box && !HasArea(box.shape))) return {};
    SGradient gradient{source, GetGradientStops(*source)};
    const double opacity = TakeOpacity(gradient.stops);
    if (const std::string spread = templates.Find(u"spreadMethod").value_or("");
        spread == "repeat" || spread == "reflect")
        gradient.spread = spread;

    const SVG::SLengths lengths{options_.resolution, in_box ? qv_size(1, 1) : context.viewport};
    const bool is_radial = element.GetLocalName() == u"radialGradient";
    if (gradient.stops.size() > 1)
        gradient.coords = is_radial ? ReadCircle(templates, lengths) : ReadLine(templates, lengths);
    Content::CPDFGraphics& graphics = context.GetGraphics();
    const auto set_color = [&](const GradientColorStop& color) {
        graphics.SetColor({ColorKind::RGB, {color.rgb[0], color.rgb[1], color.rgb[2]}}, stroking);
        return opacity * color.alpha;
    };
    // No coordinates means a single stop, a line without length or a circle without area. The last
    // colour then covers everything.
    if (gradient.coords.empty()) return set_color(gradient.stops.back());
    qv_matrix matrix = templates.GetTransform(u"gradientTransform");
    if (!matrix.IsInvertible()) return 0;
    if (in_box) matrix *= BoxToMatrix(box.shape);
    if (!matrix.IsInvertible() || !graphics.GetTransform().IsInvertible()) return {};
    // The painted area in units of the gradient, in which its corners can be compared with the
    // coordinates.
    qv_rect place = box.painted;
    place.Transform(matrix.GetInverse());
    gradient.DropHiddenEnds(place);
    if (!gradient.spread.empty() && !gradient.Repeat(place)) return set_color(GetMeanColor(gradient.stops));
    // The matrix of a PDF pattern leads to the space of the page or form and ignores the current
    // transform, so that is multiplied in here.
    matrix *= graphics.GetTransform();
    qv_rect area = box.painted;
    area.Transform(graphics.GetTransform());
    // PDF numbers axial shadings 2 and radial ones 3.
    IDictionary* pattern =
        MakeGradient(GetGradientFunctions(gradient), is_radial ? 3 : 2, true, gradient.coords, matrix, area);
    if (!pattern) return {};
    graphics.SetPattern(*pattern, stroking);
    return opacity;
}

// Returns like ApplyGradient. The tile is drawn once for each geometry and then reused from
// tiles_.
std::optional<double> CSVGImporter::ApplyPattern(XML::Node& element, const SElementContext& context,
                                                 const SShapeBox& box, bool stroking)
{
    constexpr double smallest_tile = 0.001;
    const CTemplates templates(tree_, element);
    XML::Node* content = templates.FindWithChild({});
    // Stays in force while the content is drawn below, where shapes may use patterns of their own.
    const CEntry entry(*this, element);
    if (!content || !entry) return {};
    const bool in_box = templates.IsInBoxUnits(u"patternUnits", true);
    const SVG::SLengths lengths{options_.resolution, in_box ? qv_size(1, 1) : context.viewport};
    const auto read = [&](std::u16string_view name, Axis axis) {
        return lengths.Read(templates.Find(name).value_or(""), axis).value_or(0);
    };
    qv_rect tile(read(u"x", Axis::X), read(u"y", Axis::Y), read(u"width", Axis::X), read(u"height", Axis::Y));
    if (in_box) tile.Transform(BoxToMatrix(box.shape));
    // Missing sizes are read as 0 and end here as well.
    if (!(tile.width >= smallest_tile && tile.height >= smallest_tile)) return {};

    // What the content's units are there.
    qv_matrix units = qv_matrix::Translation(tile.x, tile.y);
    qv_size viewport = tile.GetSize();
    // A view box takes precedence, and patternContentUnits is then not looked at.
    if (const auto view_box = SVG::ParseViewBox(templates.Find(u"viewBox").value_or(""))) {
        if (!HasArea(*view_box)) return {};
        const auto ratio = SVG::ParsePreserveAspectRatio(templates.Find(u"preserveAspectRatio").value_or(""));
        units = ViewBoxToMatrix(tile, *view_box, ratio);
        viewport = view_box->GetSize();
    } else if (templates.IsInBoxUnits(u"patternContentUnits", false)) {
        if (!HasArea(box.shape)) return {};
        // The content is scaled by the box first and then moved to the corner of the tile.
        units = qv_matrix::Scaling(box.shape.width, box.shape.height) * units;
    }
    Content::CPDFGraphics& graphics = context.GetGraphics();
    const qv_matrix matrix = templates.GetTransform(u"patternTransform");
    if (!matrix.IsInvertible()) return 0;
    const qv_matrix place = matrix * graphics.GetTransform();
    // The final place is part of the key because MakeTiles gets it for the cell: under another
    // transform the same pattern needs another cell.
    const std::tuple key(&element, std::array{tile.x, tile.y, tile.width, tile.height, units.a, units.d, place.a,
                                              place.b, place.c, place.d, place.e, place.f});
    // Drawing the content may add tiles of nested patterns, so tiles_ has to be a container in
    // which this reference stays valid.
    IStreamObject*& cell = tiles_[key];
    if (!cell) {
        CSurface surface(document_);
        surface->ConcatTransform(units);
        DrawChildren(*content, {surface, viewport, 1, tree_.GetStyle(*content)});
        cell = &surface.FinishIn(tile)->GetStream();
        MakeTiles(*cell, tile.GetSize(), true, place);
    }
    graphics.SetPattern(*cell, stroking);
    return 1;
}

} // namespace QV::PDF
