/*
 * Turns the attributes of shape elements into outlines. FindShape picks a table entry by element
 * name; its build makes a whole geometry, while send, where there is one, hands the pieces to a
 * path saver. Lines, polygons, polylines and paths are built by running their send into a
 * collector, so that both ways give the same pieces. Rectangles and ellipses are made directly.
 */
#include "import/vector/svg/Outlines.h"

#include "graphics/shapes/PathCollector.h"
#include "import/vector/svg/PathData.h"

namespace QV::SVG {

using Drawing::Geometry;
using Drawing::GeometryPtr;

// Written as a negated test so that radii that are not numbers give null as well, like zero and
// negative ones.
static GeometryPtr BuildEllipseAt(const qv_point& center, double rx, double ry)
{
    if (!(rx > 0 && ry > 0)) return nullptr;
    return Geometry::CreateEllipse({center.x - rx, center.y - ry, 2 * rx, 2 * ry});
}

static GeometryPtr BuildCircle(const XML::Node& element, const SLengths& lengths)
{
    const double radius = lengths.Get(element, u"r", Axis::None);
    return BuildEllipseAt({lengths.Get(element, u"cx", Axis::X), lengths.Get(element, u"cy", Axis::Y)}, radius, radius);
}

/// The two radii of ellipses and of rounded corners: one that isn't given is as long as the other.
static qv_point ReadRadii(const XML::Node& element, const SLengths& lengths)
{
    std::optional<double> rx = lengths.Find(element, u"rx", Axis::X), ry = lengths.Find(element, u"ry", Axis::Y);
    // A missing radius also compares as less than 0, where the reset changes nothing. With rx -1
    // and ry 4 both become 4; with neither, both are 0.
    if (rx < 0.) rx.reset();
    if (ry < 0.) ry.reset();
    return {rx.value_or(ry.value_or(0)), ry.value_or(rx.value_or(0))};
}

static GeometryPtr BuildEllipse(const XML::Node& element, const SLengths& lengths)
{
    const qv_point radii = ReadRadii(element, lengths);
    return BuildEllipseAt({lengths.Get(element, u"cx", Axis::X), lengths.Get(element, u"cy", Axis::Y)}, radii.x,
                          radii.y);
}

static GeometryPtr BuildRect(const XML::Node& element, const SLengths& lengths)
{
    const qv_rect rect(lengths.Get(element, u"x", Axis::X), lengths.Get(element, u"y", Axis::Y),
                       lengths.Get(element, u"width", Axis::X), lengths.Get(element, u"height", Axis::Y));
    if (!(rect.width > 0 && rect.height > 0)) return nullptr;
    qv_point radii = ReadRadii(element, lengths);
    if (!(radii.x > 0 && radii.y > 0)) return Geometry::CreateRectangle(rect);
    // Longer radii would make the corners overlap. A rectangle of 100 by 20 with rx 30 alone has
    // radii of 30 and 30, cut to 30 and 10.
    radii = {std::min(radii.x, rect.width / 2), std::min(radii.y, rect.height / 2)};
    if (radii == qv_point(rect.width / 2, rect.height / 2)) return Geometry::CreateEllipse(rect);

    Drawing::GeometryBuilder builder;
    const double right = rect.GetMaxX(), bottom = rect.GetMaxY();
    // A side up to where the corner starts, then the arc around it. The last corner ends at the
    // point of MoveTo, so Close has no gap left to bridge.
    const auto add_corner = [&](const qv_point& from, const qv_point& to) {
        builder.LineTo(from.x, from.y);
        builder.ArcTo(to, radii, 0, false, true);
    };
    builder.MoveTo(rect.x + radii.x, rect.y);
    add_corner({right - radii.x, rect.y}, {right, rect.y + radii.y});
    add_corner({right, bottom - radii.y}, {right - radii.x, bottom});
    add_corner({rect.x + radii.x, bottom}, {rect.x, bottom - radii.y});
    add_corner({rect.x, rect.y + radii.y}, {rect.x + radii.x, rect.y});
    builder.Close();
    return builder.Finish();
}

static bool SendLine(const XML::Node& element, const SLengths& lengths, Graphics::IPathSaver& path)
{
    const qv_point end(lengths.Get(element, u"x2", Axis::X), lengths.Get(element, u"y2", Axis::Y));
    path.MoveTo({lengths.Get(element, u"x1", Axis::X), lengths.Get(element, u"y1", Axis::Y)});
    // Saved even when both ends are the same, so that DrawShape can still give it square ends.
    path.LineTo({&end, 1});
    return true;
}

// A template argument instead of a parameter, so that both kinds fit the signature of
// SShape::send.
template<bool Closes>
static bool SendPoints(const XML::Node& element, const SLengths&, Graphics::IPathSaver& path)
{
    return ParsePoints(GetAttribute(element, u"points").value_or(""), Closes, path);
}

static bool SendPath(const XML::Node& element, const SLengths&, Graphics::IPathSaver& path)
{
    return ParsePathData(GetAttribute(element, u"d").value_or(""), path);
}

template<auto Send>
static GeometryPtr Collect(const XML::Node& element, const SLengths& lengths)
{
    Graphics::CPathCollector path;
    return Send(element, lengths, path) ? path.Finish() : nullptr;
}

GeometryPtr BuildPath(const XML::Node& element, const SLengths& lengths)
{
    return Collect<SendPath>(element, lengths);
}

const SShape* FindShape(std::u16string_view name)
{
    static constexpr SShape shapes[] = {
        {.name = u"path", .build = BuildPath, .send = SendPath},
        {.name = u"rect", .build = BuildRect},
        {.name = u"circle", .build = BuildCircle},
        {.name = u"ellipse", .build = BuildEllipse},
        {.name = u"line", .build = Collect<SendLine>, .send = SendLine, .is_filled = false},
        {.name = u"polyline", .build = Collect<SendPoints<false>>, .send = SendPoints<false>},
        {.name = u"polygon", .build = Collect<SendPoints<true>>, .send = SendPoints<true>},
    };
    // The table is static, so the pointer stays valid. Names must match in case too.
    const auto found = std::ranges::find(shapes, name, &SShape::name);
    return found == std::end(shapes) ? nullptr : found;
}

} // namespace QV::SVG
