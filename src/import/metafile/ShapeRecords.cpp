#include "import/metafile/ShapeRecords.h"

#include "base/Arcs.h"
#include "pdf/content/xoforms/FormPatterns.h"
#include "pdf/core/document/MetafileFlags.h"

namespace QV::GDI {

using Drawing::GeometryBuilder;
using Graphics::PathEnd;

namespace {

/// The one shape that names its brush.
constexpr std::uint32_t FillRegion = 71;

Drawing::GeometryPtr MakeRectangle(const qv_rect& box)
{
    return Drawing::Geometry::CreateRectangle(box);
}

/// Pairs of 32-bit numbers, or of 16-bit ones.
std::vector<qv_point> ReadPoints(const CRecordData& record, std::uint64_t offset, std::uint64_t count, bool is_short)
{
    const std::uint64_t size = is_short ? 4 : 8;
    record.Require(offset, count, size);
    std::vector<qv_point> points;
    points.reserve(count);
    for (std::uint64_t place = offset; points.size() < count; place += size)
        points.push_back(is_short ? record.GetPoint<std::int16_t>(place) : record.GetPoint<std::int32_t>(place));
    return points;
}

std::vector<qv_point> ReadPoly(const CRecordData& record, bool is_short)
{
    return ReadPoints(record, 28, record.Get<std::uint32_t>(24), is_short);
}

qv_rect ReadBox(const CRecordData& record, std::uint64_t offset = 8)
{
    return {record.GetPoint<std::int32_t>(offset), record.GetPoint<std::int32_t>(offset + 8)};
}

/// Open figures end where they began.
Drawing::GeometryPtr CloseFigures(const Drawing::Geometry& shape)
{
    using Drawing::Verb;
    auto path = std::make_shared<Drawing::PathData>();
    path->points = shape.GetPath().points;
    bool is_open = false;
    const auto close = [&] {
        if (std::exchange(is_open, false)) path->verbs.push_back(Verb::Close);
    };
    for (const Verb verb : shape.GetPath().verbs) {
        if (verb == Verb::MoveTo || verb == Verb::MoveToHollow) close();
        path->verbs.push_back(verb);
        is_open = verb != Verb::Close;
    }
    close();
    return MakeRef<Drawing::Geometry>(path, shape.GetFillRule(), shape.GetMatrix());
}

} // namespace

/// Takes an outline in logical units, for a path that may have others.
class CShapeRecords::CTrace {
public:
    CTrace(GeometryBuilder& builder, const qv_matrix& matrix) : builder_(builder), matrix_(matrix) {}

    void MoveTo(const qv_point& point)
    {
        const qv_point start = point.Transformed(matrix_);
        builder_.MoveTo(start.x, start.y);
    }
    void LineTo(const qv_point& point)
    {
        const qv_point end = point.Transformed(matrix_);
        builder_.LineTo(end.x, end.y);
    }
    /// Three points for each curve; what is left over doesn't count.
    void CurveTo(std::span<const qv_point> points)
    {
        for (; points.size() >= 3; points = points.subspan(3)) {
            const qv_point control1 = points[0].Transformed(matrix_), control2 = points[1].Transformed(matrix_),
                           end = points[2].Transformed(matrix_);
            builder_.CubicTo(control1.x, control1.y, control2.x, control2.y, end.x, end.y);
        }
    }
    void Close() { builder_.Close(); }
    /// Angles in radians, from the x axis towards the y axis.
    void Arc(const qv_rect& box, double start, double sweep)
    {
        std::vector<qv_point> curves;
        Graphics::CenterArcToBeziers(box.GetCenter(), {box.width / 2, box.height / 2}, start, sweep, curves);
        CurveTo(curves);
    }

private:
    GeometryBuilder& builder_;
    qv_matrix matrix_;
};

template<class Add>
void CShapeRecords::Trace(Parts parts, bool from_position, Add add)
{
    if (context_.IsPathOpen()) {
        CTrace trace(context_.GetOpenPath(from_position), context_.GetLogicalToDevice());
        return add(trace);
    }
    GeometryBuilder builder;
    CTrace trace(builder, {});
    if (from_position) trace.MoveTo(context_.GetPosition());
    add(trace);
    painter_.Paint(*builder.Finish(), parts);
}

#define DRAW(expression)                                                                                               \
    []([[maybe_unused]] CShapeRecords& shapes, [[maybe_unused]] const CRecordData& record) { expression; }
const Metafile::SHandler<CShapeRecords> CShapeRecords::handlers[] = {
    /* PolyBezier */ {2, 28, DRAW(shapes.OnCurves(ReadPoly(record, false), false))},
    /* Polygon */ {3, 28, DRAW(shapes.OnLines(ReadPoly(record, false), false, true))},
    /* Polyline */ {4, 28, DRAW(shapes.OnLines(ReadPoly(record, false), false, false))},
    /* PolyBezierTo */ {5, 28, DRAW(shapes.OnCurves(ReadPoly(record, false), true))},
    /* PolylineTo */ {6, 28, DRAW(shapes.OnLines(ReadPoly(record, false), true, false))},
    /* PolyPolyline */ {7, 32, DRAW(shapes.OnPolyFigures(record, false, false))},
    /* PolyPolygon */ {8, 32, DRAW(shapes.OnPolyFigures(record, false, true))},
    /* SetPixelV */ {15, 20, DRAW(shapes.OnSetPixel(record))},
    /* MoveToEx */ {27, 16, DRAW(shapes.context_.MoveTo(record.GetPoint<std::int32_t>(8)))},
    /* AngleArc */ {41, 28, DRAW(shapes.OnAngleArc(record))},
    /* Ellipse */ {42, 24, DRAW(shapes.OnEllipse(ReadBox(record), Parts::Both))},
    /* Rectangle */ {43, 24, DRAW(shapes.OnRectangle(ReadBox(record)))},
    /* RoundRect */ {44, 32, DRAW(shapes.OnRoundRectangle(record))},
    /* Arc */ {45, 40, DRAW(shapes.OnArc(record, ArcShape::Arc))},
    /* Chord */ {46, 40, DRAW(shapes.OnArc(record, ArcShape::Chord))},
    /* Pie */ {47, 40, DRAW(shapes.OnArc(record, ArcShape::Pie))},
    /* ExtFloodFill */ {53, 24, DRAW()},
    /* LineTo */ {54, 16, DRAW(shapes.OnLines({record.GetPoint<std::int32_t>(8)}, true, false))},
    /* ArcTo */ {55, 40, DRAW(shapes.OnArc(record, ArcShape::ArcTo))},
    /* PolyDraw */ {56, 28, DRAW(shapes.OnPolyDraw(record, false))},
    /* FillPath */ {62, 0, DRAW(shapes.PaintPath(Parts::Area))},
    /* StrokeAndFillPath */ {63, 0, DRAW(shapes.PaintPath(Parts::Both))},
    /* StrokePath */ {64, 0, DRAW(shapes.PaintPath(Parts::Line))},
    /* FillRgn */ {71, 32, DRAW(shapes.OnFillRegion(record))},
    /* FrameRgn */ {72, 40, DRAW(shapes.OnFrameRegion(record))},
    /* InvertRgn */ {73, 28, DRAW(shapes.context_.ReadRegion(record, 28))},
    /* PaintRgn */
    {74, 28, DRAW(shapes.painter_.FillArea(*shapes.context_.ReadRegion(record, 28), shapes.context_.GetState().brush))},
    /* PolyBezier16 */ {85, 28, DRAW(shapes.OnCurves(ReadPoly(record, true), false))},
    /* Polygon16 */ {86, 28, DRAW(shapes.OnLines(ReadPoly(record, true), false, true))},
    /* Polyline16 */ {87, 28, DRAW(shapes.OnLines(ReadPoly(record, true), false, false))},
    /* PolyBezierTo16 */ {88, 28, DRAW(shapes.OnCurves(ReadPoly(record, true), true))},
    /* PolylineTo16 */ {89, 28, DRAW(shapes.OnLines(ReadPoly(record, true), true, false))},
    /* PolyPolyline16 */ {90, 32, DRAW(shapes.OnPolyFigures(record, true, false))},
    /* PolyPolygon16 */ {91, 32, DRAW(shapes.OnPolyFigures(record, true, true))},
    /* PolyDraw16 */ {92, 28, DRAW(shapes.OnPolyDraw(record, true))},
    /* GradientFill */ {118, 36, DRAW(shapes.OnGradientFill(record))},
};
#undef DRAW

bool CShapeRecords::Handle(const SRecord& record)
{
    return Metafile::HandleRecord<CShapeRecords>(handlers, *this, record.type, record.data);
}

bool CShapeRecords::FillsShape(std::uint32_t type)
{
    constexpr std::uint32_t types[] = {3, 8, 42, 43, 44, 46, 47, 62, 63, FillRegion, 74, 86, 91};
    return std::ranges::binary_search(types, type);
}

bool CShapeRecords::FillsBlack(const SRecord& record) const
{
    const std::optional<CBrush> brush =
        record.type == FillRegion ? context_.FindBrush(record.data.Get<std::uint32_t>(28)) : context_.GetState().brush;
    return brush && brush->style == CBrush::Solid && !(context_.FindColor(brush->color) & White);
}

// Lines

void CShapeRecords::OnLines(const Points& points, bool from_position, bool closed)
{
    if (points.size() < (from_position ? 1 : 2)) return;
    Trace(closed ? Parts::Both : Parts::Line, from_position, [&](CTrace& trace) {
        if (!from_position) trace.MoveTo(points.front());
        for (std::size_t index = from_position ? 0 : 1; index < points.size(); ++index) trace.LineTo(points[index]);
        if (closed) trace.Close();
    });
    if (from_position) context_.SetPosition(points.back());
}

void CShapeRecords::OnCurves(Points points, bool from_position)
{
    const std::size_t start = from_position ? 0 : 1;
    if (points.size() < start + 3) return;
    points.resize(points.size() - (points.size() - start) % 3);
    Trace(Parts::Line, from_position, [&](CTrace& trace) {
        if (!from_position) trace.MoveTo(points.front());
        trace.CurveTo(std::span(points).subspan(start));
    });
    if (from_position) context_.SetPosition(points.back());
}

void CShapeRecords::OnPolyFigures(const CRecordData& record, bool is_short, bool closed)
{
    const auto figures = record.Get<std::uint32_t>(24), total = record.Get<std::uint32_t>(28);
    record.Require(32, figures, 4);
    const Points points = ReadPoints(record, 32 + 4 * std::uint64_t(figures), total, is_short);
    if (!figures || !total) return;
    Trace(closed ? Parts::Both : Parts::Line, false, [&](CTrace& trace) {
        std::span<const qv_point> rest = points;
        for (std::uint64_t figure = 0; figure < figures; ++figure) {
            const auto count = record.Get<std::uint32_t>(32 + 4 * figure);
            if (count > rest.size()) break;
            for (std::size_t index = 0; count >= 2 && index < count; ++index)
                index ? trace.LineTo(rest[index]) : trace.MoveTo(rest[index]);
            if (closed && count >= 2) trace.Close();
            rest = rest.subspan(count);
        }
    });
}

void CShapeRecords::OnPolyDraw(const CRecordData& record, bool is_short)
{
    enum : std::uint8_t { Close = 1, LineTo = 2, BezierTo = 4, MoveTo = 6 };
    const auto count = record.Get<std::uint32_t>(24);
    const Points points = ReadPoints(record, 28, count, is_short);
    const CRecordData types = record.GetPart(28 + std::uint64_t(count) * (is_short ? 4 : 8), count);
    qv_point position = context_.GetPosition(), start = position;
    Trace(Parts::Line, true, [&](CTrace& trace) {
        for (std::size_t index = 0; index < count;) {
            const auto type = types.Get<std::uint8_t>(index) & ~Close;
            const std::size_t used = type == BezierTo ? 3 : 1;
            if ((type != LineTo && type != BezierTo && type != MoveTo) || used > count - index) break;
            const std::span<const qv_point> piece = std::span(points).subspan(index, used);
            index += used;
            position = piece.back();
            if (type == MoveTo) trace.MoveTo(start = position);
            if (type == LineTo) trace.LineTo(position);
            if (type == BezierTo) trace.CurveTo(piece);
            if (type == MoveTo || !(types.Get<std::uint8_t>(index - 1) & Close)) continue;
            trace.Close();
            position = start;
        }
    });
    context_.SetPosition(position);
}

// Shapes

void CShapeRecords::OnRectangle(const qv_rect& box)
{
    if (box.width == 0 || box.height == 0) return;
    Trace(Parts::Both, false, [&](CTrace& trace) {
        trace.MoveTo(box.GetOrigin());
        trace.LineTo(box.GetBottomRight());
        trace.LineTo(box.GetTopRight());
        trace.LineTo(box.GetTopLeft());
        trace.Close();
    });
}

void CShapeRecords::OnRoundRectangle(const CRecordData& record)
{
    constexpr double quarter = std::numbers::pi / 2;
    const qv_rect box = ReadBox(record);
    const qv_point corner = record.GetPoint<std::int32_t>(24).Abs();
    if (corner.x == 0 || corner.y == 0) return OnRectangle(box);
    const double width = std::min(corner.x, box.width), height = std::min(corner.y, box.height);
    if (width == 0 || height == 0) return;
    const double right = box.GetMaxX() - width, top = box.GetMaxY() - height;
    const qv_point first(box.x + width / 2, box.y);
    Trace(Parts::Both, false, [&](CTrace& trace) {
        trace.MoveTo(first);
        trace.LineTo({right + width / 2, box.y});
        trace.Arc({right, box.y, width, height}, -quarter, quarter);
        trace.LineTo({box.GetMaxX(), top + height / 2});
        trace.Arc({right, top, width, height}, 0, quarter);
        trace.LineTo({first.x, box.GetMaxY()});
        trace.Arc({box.x, top, width, height}, quarter, quarter);
        trace.LineTo({box.x, box.y + height / 2});
        trace.Arc({box.x, box.y, width, height}, 2 * quarter, quarter);
        trace.Close();
    });
}

void CShapeRecords::OnEllipse(const qv_rect& box, Parts parts)
{
    if (box.width == 0 || box.height == 0) return;
    Trace(parts, false, [&](CTrace& trace) {
        trace.MoveTo({box.GetMaxX(), box.GetCenter().y});
        trace.Arc(box, 0, 2 * std::numbers::pi);
        trace.Close();
    });
}

void CShapeRecords::OnArc(const CRecordData& record, ArcShape shape)
{
    const qv_rect box = ReadBox(record);
    const qv_point from = record.GetPoint<std::int32_t>(24), to = record.GetPoint<std::int32_t>(32);
    if (box.width == 0 || box.height == 0) return;
    if (from == to && shape != ArcShape::ArcTo && shape != ArcShape::Chord)
        return OnEllipse(box, shape == ArcShape::Pie ? Parts::Both : Parts::Line);
    // The points say no more than the directions, as seen from the centre of a circle.
    const qv_point center = box.GetCenter(), radii(box.width / 2, box.height / 2);
    const auto get_angle = [&](const qv_point& point) {
        return std::atan2((point.y - center.y) / radii.y, (point.x - center.x) / radii.x);
    };
    const auto get_point = [&](double angle) {
        return center + qv_point(radii.x * std::cos(angle), radii.y * std::sin(angle));
    };
    const double start = get_angle(from), end = get_angle(to);
    // As seen on the device, where y runs down: in units that run up it is the other way round.
    const bool grows = context_.IsClockwise() == (context_.GetLogicalToDevice().GetDeterminant() >= 0);
    double sweep = grows ? end - start : start - end;
    if (sweep < 0) sweep += 2 * std::numbers::pi;
    if (!grows) sweep = -sweep;

    const bool is_closed = shape == ArcShape::Chord || shape == ArcShape::Pie;
    Trace(is_closed ? Parts::Both : Parts::Line, shape == ArcShape::ArcTo, [&](CTrace& trace) {
        if (shape == ArcShape::Pie) trace.MoveTo(center);
        const bool begins = shape == ArcShape::Arc || shape == ArcShape::Chord;
        begins ? trace.MoveTo(get_point(start)) : trace.LineTo(get_point(start));
        trace.Arc(box, start, sweep);
        if (is_closed) trace.Close();
    });
    if (shape == ArcShape::ArcTo) context_.SetPosition(get_point(end));
}

void CShapeRecords::OnAngleArc(const CRecordData& record)
{
    constexpr double degree = std::numbers::pi / 180;
    const qv_point center = record.GetPoint<std::int32_t>(8);
    const double radius = record.Get<std::uint32_t>(16);
    // Counterclockwise, where y runs down.
    const double start = -record.Get<float>(20) * degree, sweep = -record.Get<float>(24) * degree;
    const auto get_point = [&](double angle) {
        return center + qv_point(radius * std::cos(angle), radius * std::sin(angle));
    };
    Trace(Parts::Line, true, [&](CTrace& trace) {
        trace.LineTo(get_point(start));
        // More than once round looks like once.
        trace.Arc({center.x - radius, center.y - radius, 2 * radius, 2 * radius}, start,
                  std::clamp(sweep, -2 * std::numbers::pi, 2 * std::numbers::pi));
    });
    context_.SetPosition(get_point(start + sweep));
}

void CShapeRecords::OnSetPixel(const CRecordData& record)
{
    const qv_point place = record.GetPoint<std::int32_t>(8).Transformed(painter_.GetLogicalToPdf());
    if (!painter_.Begin({})) return;
    const CFormCanvas& canvas = painter_.GetCanvas();
    painter_.SetColor(record.Get<std::uint32_t>(16), true);
    PDF::Content::StrokeState dot;
    dot.width = painter_.GetFlags() & PDF::MetafileFlag::ThinLines ? 0 : painter_.GetPixel();
    dot.cap = dot.join = 1;
    canvas->SetPen(dot);
    canvas->MoveTo(place);
    canvas->LineTo({&place, 1});
    canvas->EndPath(PathEnd::Stroke);
}

// Areas

void CShapeRecords::PaintPath(Parts parts)
{
    const Drawing::GeometryPtr& path = context_.GetPath();
    const qv_matrix matrix = context_.GetLogicalToDevice();
    if (!path || path->IsEmpty() || !matrix.IsInvertible()) return;
    painter_.GetCanvas().GetPoints().Take(path->GetPath().points.size());
    Drawing::GeometryPtr shape = path->Transformed(matrix.GetInverse());
    if (parts == Parts::Both) shape = CloseFigures(*shape);
    painter_.Paint(*shape, parts);
}

void CShapeRecords::OnFillRegion(const CRecordData& record)
{
    const Drawing::GeometryPtr region = context_.ReadRegion(record, 32);
    if (const std::optional<CBrush> brush = context_.FindBrush(record.Get<std::uint32_t>(28)))
        painter_.FillArea(*region, *brush);
}

// What the region has without what it would still have if it were moved by the width of the frame.
void CShapeRecords::OnFrameRegion(const CRecordData& record)
{
    const Drawing::GeometryPtr region = context_.ReadRegion(record, 40);
    const std::optional<CBrush> brush = context_.FindBrush(record.Get<std::uint32_t>(28));
    const double width = std::abs(double(record.Get<std::int32_t>(32)));
    const double height = std::abs(double(record.Get<std::int32_t>(36)));
    if (!brush || region->IsEmpty()) return;
    constexpr double tolerance = 0.1;
    CStepBudget& points = painter_.GetCanvas().GetPoints();
    const Metafile::CArea whole(region);
    Metafile::CArea inside = whole;
    for (const qv_point& move : {qv_point(width, height), {-width, height}, {width, -height}, {-width, -height}})
        inside = Metafile::CArea::Combine(inside, whole.Transformed(qv_matrix::Translation(move.x, move.y)),
                                          Metafile::CArea::Mode::Intersect, points, tolerance);
    const auto frame = Metafile::CArea::Combine(whole, inside, Metafile::CArea::Mode::Exclude, points, tolerance);
    if (const Drawing::GeometryPtr shape = frame.GetShape({})) painter_.FillArea(*shape, *brush);
}

void CShapeRecords::OnGradientFill(const CRecordData& record)
{
    enum : std::uint32_t { Horizontal, Vertical, Triangle };
    constexpr std::uint64_t vertex_size = 16;
    const auto vertices = record.Get<std::uint32_t>(24), count = record.Get<std::uint32_t>(28),
               mode = record.Get<std::uint32_t>(32);
    if (mode > Triangle) return;
    record.Require(36, vertices, vertex_size);
    const std::uint64_t meshes = 36 + vertex_size * vertices;
    record.Require(meshes, count, mode == Triangle ? 12 : 8);
    if (mode == Triangle || !painter_.Begin()) return;
    CFormCanvas& canvas = painter_.GetCanvas();
    for (std::uint64_t index = 0; index < count; ++index) {
        const auto first = record.Get<std::uint32_t>(meshes + 8 * index),
                   last = record.Get<std::uint32_t>(meshes + 8 * index + 4);
        if (first >= vertices || last >= vertices) continue;
        PDF::GradientStops stops(2);
        qv_point corners[2];
        for (int end = 0; end < 2; ++end) {
            const std::uint64_t vertex = 36 + vertex_size * (end ? last : first);
            corners[end] = record.GetPoint<std::int32_t>(vertex);
            stops[end].position = float(end);
            for (std::uint64_t channel = 0; channel < 3; ++channel)
                stops[end].rgb[channel] = float(record.Get<std::uint16_t>(vertex + 8 + 2 * channel)) / 65535;
        }
        const double coords[] = {corners[0].x, corners[0].y, mode == Horizontal ? corners[1].x : corners[0].x,
                                 mode == Vertical ? corners[1].y : corners[0].y};
        PDF::IDictionary* pattern = PDF::MakeGradient(canvas->GetFactory(), stops, 2, true, coords,
                                                      painter_.GetLogicalToPdf(), canvas.GetBox());
        canvas->SetPattern(*pattern, false);
        canvas.AddPath(*MakeRectangle({corners[0], corners[1]}));
        canvas->EndPath(PathEnd::Fill);
    }
}

} // namespace QV::GDI
