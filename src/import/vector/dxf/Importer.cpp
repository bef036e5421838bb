/*
 * Draws the entities of a DXF file into a form. Import runs the reader, which calls OnEntity for
 * one entity after the other; the drawing methods move points through Place, build a figure and
 * give it to Draw, which strokes it and widens the common box. Old polylines arrive in pieces and
 * are held back until their end. The box, the shift and the line width depend on everything drawn,
 * so Import sets them after reading.
 */
#include "import/vector/dxf/Importer.h"

#include "base/Arcs.h"
#include "base/Numbers.h"
#include "graphics/shapes/PathHelper.h"
#include "pdf/core/objects/StreamData.h"
#include "platform/Log.h"

namespace QV::PDF {

using DXF::EntityKind;
using DXF::SCorner;
using DXF::SEntity;

// The callback keeps a pointer to this importer, which therefore must not be moved or copied.
CDXFImporter::CDXFImporter(IDOMService& document, const StreamPtr& source)
    : form_(document),
      reader_(source, [this](const SEntity& entity) { OnEntity(entity); })
{}

qv_point CDXFImporter::Place(double x, double y)
{
    constexpr double far_away = 100'000;
    // The first finite point decides for the whole drawing. With 500000.4 and 20.6 the origin is
    // (500000, 21), and the point becomes (0.4, -0.4). Import adds the origin again through the
    // form's matrix.
    if (!origin_ && std::isfinite(x) && std::isfinite(y))
        origin_ = std::max(std::fabs(x), std::fabs(y)) > far_away ? qv_point(std::round(x), std::round(y)) : qv_point();
    return qv_point(x, y) - origin_.value_or(qv_point());
}

void CDXFImporter::Draw(Drawing::GeometryBuilder& figure)
{
    const Drawing::GeometryPtr shape = figure.Finish();
    const qv_rect bounds = shape->GetBounds();
    const auto& points = shape->GetPath().points;
    const auto is_finite = [](const qv_pointf& point) { return std::isfinite(point.x) && std::isfinite(point.y); };
    // One infinite or NAN coordinate drops the whole figure, before it can reach the content or
    // spoil the box.
    if (points.empty() || !std::ranges::all_of(points, is_finite)) return;
    ReplayGeometry(*shape, {}, *form_);
    form_->EndPath(Graphics::PathEnd::Stroke);
    if (box_)
        box_->UnionInPlace(bounds);
    else
        box_ = bounds;
}

void CDXFImporter::DrawLine(const SEntity& line)
{
    const qv_point from = Place(line.point.x, line.point.y), to = Place(line.end.x, line.end.y);
    Drawing::GeometryBuilder figure;
    figure.MoveTo(from.x, from.y);
    figure.LineTo(to.x, to.y);
    Draw(figure);
}

void CDXFImporter::DrawArc(const SEntity& arc)
{
    // Written this way round, the test also turns away a radius that is NAN.
    if (!(arc.radius > 0)) return;
    const bool is_circle = arc.kind == EntityKind::Circle, is_mirrored = arc.direction.z < 0;
    // Mirroring at the y axis turns an angle a into 180 - a and swaps the ends. An arc from 0 to
    // 90 then runs from 90 to 180, still counter-clockwise.
    const double start = is_mirrored ? 180 - arc.end_angle : arc.start_angle;
    double sweep = std::fmod(arc.end_angle - arc.start_angle, 360);
    // From 350 to 10 degrees the difference is -340, which gives a sweep of 20.
    if (sweep < 0) sweep += 360;
    const qv_point center = Place(is_mirrored ? -arc.point.x : arc.point.x, arc.point.y);
    const auto get_point = [&](double degrees) {
        const double angle = degrees * std::numbers::pi / 180;
        return center + qv_point(std::cos(angle), std::sin(angle)) * arc.radius;
    };
    Drawing::GeometryBuilder figure;
    const qv_point from = get_point(is_circle ? 0 : start), to = get_point(start + sweep);
    figure.MoveTo(from.x, from.y);
    if (is_circle || sweep == 0) {
        // Start and end of a full circle coincide and don't determine an arc, so it is drawn as
        // two halves through the opposite point.
        const qv_point half = center + center - from;
        figure.ArcTo(half, {arc.radius, arc.radius}, 0, false, true);
        figure.ArcTo(from, {arc.radius, arc.radius}, 0, false, true);
        figure.Close();
    } else {
        figure.ArcTo(to, {arc.radius, arc.radius}, 0, sweep > 180, true);
    }
    Draw(figure);
}

void CDXFImporter::AddVertex(const SEntity& vertex)
{
    constexpr std::int32_t control_point = 16, mesh_point = 64, face = 128;
    // Control points and the face records of meshes are no corners: flags of 128 are left out, 192
    // is a mesh point and stays. Without a polyline, as after a hidden one, vertices are ignored.
    if (!polyline_ || vertex.flags & control_point || (vertex.flags & (face | mesh_point)) == face) return;
    polyline_->corners.push_back({vertex.point.x, vertex.point.y, vertex.bulge});
}

void CDXFImporter::FinishPolyline()
{
    if (!polyline_) return;
    constexpr std::int32_t closed = 1, in_space = 8;
    // Polylines in space are not mirrored, whatever their direction says.
    const bool is_mirrored = polyline_->direction.z < 0 && !(polyline_->flags & in_space);
    DrawPolyline(std::move(polyline_->corners), polyline_->flags & closed, is_mirrored);
    polyline_.reset();
}

void CDXFImporter::DrawPolyline(std::vector<SCorner> corners, bool is_closed, bool is_mirrored)
{
    if (corners.empty()) return;
    Drawing::GeometryBuilder figure;
    for (SCorner& corner : corners) {
        // Mirroring also turns the side to which a line bends, hence the negated bulge.
        if (is_mirrored) corner = {-corner.x, corner.y, -corner.bulge};
        const qv_point place = Place(corner.x, corner.y);
        corner.x = place.x;
        corner.y = place.y;
    }
    figure.MoveTo(corners.front().x, corners.front().y);
    const auto add = [&](const SCorner& from, const SCorner& to) {
        const double chord = std::hypot(to.x - from.x, to.y - from.y), bend = std::fabs(from.bulge);
        // For a chord of 2 and a bulge of 1 the radius is 2 * 2 / 4 = 1, a half circle. Bulges
        // above 1 need the larger arc. A bulge of 0 divides by zero, but the test below then
        // chooses a line.
        const double radius = chord * (1 + bend * bend) / (4 * bend);
        if (bend > 0 && std::isfinite(radius))
            figure.ArcTo({to.x, to.y}, {radius, radius}, 0, bend > 1, from.bulge > 0);
        else
            figure.LineTo(to.x, to.y);
    };
    for (std::size_t index = 1; index < corners.size(); ++index) add(corners[index - 1], corners[index]);
    if (is_closed) {
        // Close draws a straight line by itself, so only a bent last side has to be added.
        if (corners.back().bulge != 0) add(corners.back(), corners.front());
        figure.Close();
    }
    Draw(figure);
}

void CDXFImporter::OnEntity(const SEntity& entity)
{
    const bool is_shown = !entity.is_hidden && !entity.is_on_paper;
    switch (entity.kind) {
    case EntityKind::Polyline:
        // A polyline may lack its SEQEND, so the one before is finished here. This happens even if
        // the new one is hidden.
        FinishPolyline();
        if (is_shown) polyline_ = entity;
        return;
    case EntityKind::Vertex: return AddVertex(entity);
    case EntityKind::SeqEnd: return FinishPolyline();
    default: break;
    }
    if (!is_shown) return;
    switch (entity.kind) {
    case EntityKind::Line: return DrawLine(entity);
    case EntityKind::Circle:
    case EntityKind::Arc: return DrawArc(entity);
    case EntityKind::LWPolyline: return DrawPolyline(entity.corners, entity.flags & 1, entity.direction.z < 0);
    default: left_out_.insert(entity.kind);
    }
}

void CDXFImporter::WriteContent(double line_width)
{
    // The width must stand in front of the strokes but is known only after them, so the content is
    // written anew behind it.
    const std::string start = FormatShortest(line_width) + " w\n";
    const StreamPtr drawn = form_->GetContentData(), content = CreateMemoryStream();
    content->Write(start.data(), std::uint32_t(start.size()));
    drawn->Rewind();
    CopyStreamRange(*drawn, *content, drawn->GetSize());
    WriteStreamData(form_.GetStream().GetOwner(), content, &form_.GetStream());
}

const ISmartPtr<IXOFormEx>& CDXFImporter::Import()
{
    reader_.Read();
    // The last polyline may still be waiting if no SEQEND followed it.
    FinishPolyline();
    for (const EntityKind kind : left_out_) Log::WriteLine(3, "DXF import: left out ", DXF::GetName(kind));
    for (const std::string& name : reader_.GetUnknownNames()) Log::WriteLine(3, "DXF import: left out ", name);
    if (!box_ && reader_.HasEntities()) ThrowError(Error::InvalidFormat);
    constexpr qv_rect a4(0, 0, 595.2755905511812, 841.8897637795276);
    // As thin as plans are drawn, whatever their units mean.
    const double width = box_ ? std::max(box_->width, box_->height) / 1000 : 0;
    if (box_) box_->InflateXY(width / 2, width / 2);
    form_.GetForm()->SetBBox(box_.value_or(a4));
    if (origin_ && *origin_ != qv_point()) form_.GetForm()->SetMatrix(qv_matrix::Translation(origin_->x, origin_->y));
    WriteContent(width);
    return form_.GetForm();
}

} // namespace QV::PDF
