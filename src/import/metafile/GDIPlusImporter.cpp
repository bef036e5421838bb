#include "import/metafile/GDIPlusImporter.h"

#include "base/Arcs.h"
#include "pdf/core/document/MetafileFlags.h"

namespace QV::PDF {

using namespace GDIPlus;
using Drawing::GeometryBuilder;
using Graphics::PathEnd;

namespace {

std::uint32_t GetWord(const CRecordData& record, std::uint64_t offset = HeaderSize)
{
    return record.Get<std::uint32_t>(offset);
}

bool IsSpecial(const CRecordData& record)
{
    return GetFlags(record) & RecordFlag::Special;
}

qv_point GetFloats(const CRecordData& record)
{
    return record.GetPoint<float>(HeaderSize);
}

} // namespace

#define DO(expression) [](CGDIPlusImporter& drawing, [[maybe_unused]] const CRecordData& record) { expression; }
const Metafile::SHandler<CGDIPlusImporter> CGDIPlusImporter::handlers[] = {
    /* Header */ {0x4001, 28, DO(drawing.OnHeader(record))},
    /* Object */ {0x4008, 12, DO(drawing.OnObject(record))},
    /* Clear */ {0x4009, 16, DO(drawing.OnClear(record))},
    /* FillRects */ {0x400A, 20, DO(drawing.OnRectangles(record, true))},
    /* DrawRects */ {0x400B, 16, DO(drawing.OnRectangles(record, false))},
    /* FillPolygon */ {0x400C, 20, DO(drawing.OnFillPolygon(record))},
    /* DrawLines */ {0x400D, 16, DO(drawing.OnLines(record))},
    /* FillEllipse */ {0x400E, 24, DO(drawing.OnEllipse(record, true))},
    /* DrawEllipse */ {0x400F, 20, DO(drawing.OnEllipse(record, false))},
    /* FillPie */ {0x4010, 32, DO(drawing.OnArc(record, true, true))},
    /* DrawPie */ {0x4011, 28, DO(drawing.OnArc(record, false, true))},
    /* DrawArc */ {0x4012, 28, DO(drawing.OnArc(record, false, false))},
    /* FillRegion */ {0x4013, 16, DO(drawing.OnFillRegion(record))},
    /* FillPath */ {0x4014, 16, DO(drawing.OnFillPath(record))},
    /* DrawPath */ {0x4015, 16, DO(drawing.OnDrawPath(record))},
    /* FillClosedCurve */ {0x4016, 24, DO(drawing.OnClosedCurve(record, true))},
    /* DrawClosedCurve */ {0x4017, 20, DO(drawing.OnClosedCurve(record, false))},
    /* DrawCurve */ {0x4018, 28, DO(drawing.OnCurve(record))},
    /* DrawBeziers */ {0x4019, 16, DO(drawing.OnBeziers(record))},
    /* DrawImage */ {0x401A, 44, DO(drawing.OnDrawImage(record, false))},
    /* DrawImagePoints */ {0x401B, 40, DO(drawing.OnDrawImage(record, true))},
    /* DrawString */ {0x401C, 40, DO(drawing.OnDrawString(record))},
    /* Save */ {0x4025, 16, DO(drawing.OnSave(GetWord(record)))},
    /* Restore */ {0x4026, 16, DO(drawing.OnRestore(record))},
    /* BeginContainer */ {0x4027, 48, DO(drawing.OnBeginContainer(record))},
    /* BeginContainerNoParams */ {0x4028, 16, DO(drawing.OnSave(GetWord(record)))},
    /* EndContainer */ {0x4029, 16, DO(drawing.OnRestore(record))},
    /* SetWorldTransform */ {0x402A, 36, DO(drawing.state_.world = Metafile::ReadMatrix(record, 12))},
    /* ResetWorldTransform */ {0x402B, 12, DO(drawing.state_.world = {})},
    /* MultiplyWorldTransform */ {0x402C, 36, DO(drawing.ChangeWorld(record, Metafile::ReadMatrix(record, 12)))},
    /* TranslateWorldTransform */
    {0x402D, 20, DO(drawing.ChangeWorld(record, qv_matrix::Translation(GetFloats(record).x, GetFloats(record).y)))},
    /* ScaleWorldTransform */
    {0x402E, 20, DO(drawing.ChangeWorld(record, qv_matrix::Scaling(GetFloats(record).x, GetFloats(record).y)))},
    /* RotateWorldTransform */
    {0x402F, 16, DO(drawing.ChangeWorld(record, qv_matrix::Rotation(record.Get<float>(HeaderSize))))},
    /* SetPageTransform */
    {0x4030, 16, DO(drawing.state_.page_unit = GetNumber(record); drawing.state_.page_scale = record.Get<float>(12))},
    /* ResetClip */ {0x4031, 12, DO(drawing.state_.clip = {})},
    /* SetClipRect */
    {0x4032, 28,
     DO(drawing.CombineClip(record,
                            CArea(Drawing::Geometry::CreateRectangle(CDataCursor(record.GetRest(12)).TakeRect()))))},
    /* SetClipPath */
    {0x4033, 12,
     DO(if (const PathPtr* path = drawing.FindObject<PathPtr>(GetNumber(record)))
            drawing.CombineClip(record, CArea(*path)))},
    /* SetClipRegion */
    {0x4034, 12,
     DO(if (const CArea* area = drawing.FindObject<CArea>(GetNumber(record))) drawing.CombineClip(record, *area))},
    /* OffsetClip */ {0x4035, 20, DO(drawing.OnOffsetClip(record))},
    /* DrawDriverString */ {0x4036, 28, DO(drawing.OnDrawDriverString(record))},
};
#undef DO

bool CGDIPlusImporter::HandleComment(const CRecordData& comment)
{
    return reader_.ParseRecords(comment, [&](std::uint16_t type, const CRecordData& record) {
        Metafile::HandleRecord<CGDIPlusImporter>(handlers, *this, type, record);
    });
}

// State

void CGDIPlusImporter::OnHeader(const CRecordData& record)
{
    is_for_screen_ = GetWord(record, 16) & 1;
    dots_ = record.GetPoint<std::uint32_t>(20);
}

qv_point CGDIPlusImporter::GetUnitFactors(std::uint32_t unit) const
{
    enum : std::uint32_t { Display = 1, Pixel, Point, Inch, Document, Millimeter };
    switch (unit) {
    case Display: return is_for_screen_ ? qv_point(1, 1) : resolution_ * (1. / 96);
    case Point: return dots_ * (1. / 72);
    case Inch: return dots_;
    case Document: return dots_ * (1. / 300);
    case Millimeter: return dots_ * (1 / 25.4);
    default: return {1, 1};
    }
}

qv_point CGDIPlusImporter::GetPageFactors() const
{
    constexpr std::uint32_t display = 1;
    return GetUnitFactors(state_.page_unit) * (state_.page_unit == display ? 1 : state_.page_scale);
}

qv_matrix CGDIPlusImporter::GetDeviceMatrix() const
{
    const qv_point factors = GetPageFactors();
    return state_.world * qv_matrix::Scaling(factors.x, factors.y) * state_.container;
}

void CGDIPlusImporter::ChangeWorld(const CRecordData& record, const qv_matrix& matrix)
{
    state_.world.Multiply(matrix, IsSpecial(record));
}

void CGDIPlusImporter::OnSave(std::uint32_t index)
{
    if (saved_.size() >= Metafile::Limits::SavedStates) ThrowError(Error::InvalidFormat);
    saved_[index] = state_;
}

void CGDIPlusImporter::OnRestore(const CRecordData& record)
{
    const auto found = saved_.find(GetWord(record));
    if (found == saved_.end()) return;
    state_ = found->second;
    saved_.erase(found);
}

void CGDIPlusImporter::OnBeginContainer(const CRecordData& record)
{
    CDataCursor cursor(record.GetRest(HeaderSize));
    const qv_rect destination = cursor.TakeRect(), source = cursor.TakeRect();
    OnSave(cursor.Take<std::uint32_t>());
    const auto to_rectangle = [](const qv_rect& box) { return qv_matrix(box.width, 0, 0, box.height, box.x, box.y); };
    const qv_matrix from_source = to_rectangle(source);
    // Nothing can be seen in one without a size.
    const qv_matrix place =
        from_source.IsInvertible() ? from_source.GetInverse() * to_rectangle(destination) : qv_matrix(0, 0, 0, 0, 0, 0);
    state_.container = place * GetDeviceMatrix();
    state_.world = {};
    state_.page_unit = GetNumber(record);
    state_.page_scale = 1;
}

void CGDIPlusImporter::CombineClip(const CRecordData& record, const CArea& area)
{
    constexpr std::uint32_t replace = 0, last_mode = 5;
    constexpr double tolerance = 0.1;
    const std::uint32_t mode = GetFlags(record) >> 8 & 0xF;
    const CArea shown = area.Transformed(GetDeviceMatrix());
    if (mode == replace)
        state_.clip = shown;
    else if (mode <= last_mode)
        state_.clip = CArea::Combine(state_.clip, shown, CArea::Mode(mode), import_.GetPoints(), tolerance);
}

void CGDIPlusImporter::OnOffsetClip(const CRecordData& record)
{
    qv_point offset = GetFloats(record);
    GetDeviceMatrix().TransformVector(offset);
    state_.clip = state_.clip.Transformed(qv_matrix::Translation(offset.x, offset.y));
}

// Objects

void CGDIPlusImporter::OnObject(const CRecordData& record)
{
    GDIPlus::Object object = objects_reader_.ReadObject(record);
    if (object.index()) objects_[{GetNumber(record), object.index()}] = std::move(object);
}

// Drawing

bool CGDIPlusImporter::SetBrush(const CRecordData& record, std::uint32_t brush, bool stroking)
{
    if (!Begin()) return false;
    if (GetFlags(record) & RecordFlag::IsColor) return ApplyArgbColor(canvas_, brush, stroking);
    const BrushPtr* found = FindObject<BrushPtr>(brush);
    return found && (*found)->Apply(canvas_, GetFormMatrix(), stroking);
}

void CGDIPlusImporter::Fill(const CRecordData& record, const Drawing::Geometry& shape)
{
    if (shape.IsEmpty() || !SetBrush(record, GetWord(record))) return;
    canvas_.AddPath(shape);
    canvas_->EndPath(PathEnd::Fill);
}

void CGDIPlusImporter::OnRectangles(const CRecordData& record, bool fills)
{
    CDataCursor cursor(record.GetRest(fills ? 16 : 12));
    const std::uint16_t flags = GetFlags(record);
    const auto count = cursor.Take<std::uint32_t>();
    if (count > cursor.GetLeft() / (flags & RecordFlag::ShortNumbers ? 8 : 16)) ThrowError(Error::InvalidFormat);
    const PenPtr* pen = fills ? nullptr : FindObject<PenPtr>(GetNumber(record));
    const double inset = pen && (*pen)->is_inset ? (*pen)->width / 2 : 0;
    GeometryBuilder builder;
    for (std::uint32_t index = 0; index < count; ++index) {
        qv_rect box = TakeRectangle(cursor, flags);
        box.Deflate(inset, inset);
        builder.AddRectangle(box);
    }
    const Drawing::GeometryPtr shape = builder.Finish();
    fills ? Fill(record, *shape) : Stroke(GetNumber(record), *shape);
}

static void AddArc(GeometryBuilder& builder, const qv_rect& box, double start, double sweep)
{
    std::vector<qv_point> curves;
    Graphics::CenterArcToBeziers(box.GetCenter(), {box.width / 2, box.height / 2}, start, sweep, curves);
    for (std::size_t index = 0; index + 2 < curves.size(); index += 3) {
        const qv_point* curve = curves.data() + index;
        builder.CubicTo(curve[0].x, curve[0].y, curve[1].x, curve[1].y, curve[2].x, curve[2].y);
    }
}

void CGDIPlusImporter::OnEllipse(const CRecordData& record, bool fills)
{
    CDataCursor cursor(record.GetRest(fills ? 16 : 12));
    const qv_rect box = TakeRectangle(cursor, GetFlags(record));
    GeometryBuilder builder;
    builder.MoveTo(box.GetMaxX(), box.GetCenter().y);
    AddArc(builder, box, 0, 2 * std::numbers::pi);
    builder.Close();
    const Drawing::GeometryPtr shape = builder.Finish();
    fills ? Fill(record, *shape) : Stroke(GetNumber(record), *shape);
}

void CGDIPlusImporter::OnArc(const CRecordData& record, bool fills, bool is_pie)
{
    constexpr double degree = std::numbers::pi / 180, round = 2 * std::numbers::pi;
    CDataCursor cursor(record.GetRest(fills ? 16 : 12));
    const double start = cursor.Take<float>() * degree,
                 sweep = std::clamp(cursor.Take<float>() * degree, -round, round);
    const qv_rect box = TakeRectangle(cursor, GetFlags(record));
    const qv_point center = box.GetCenter();
    const qv_point first = center + qv_point(box.width / 2 * std::cos(start), box.height / 2 * std::sin(start));
    GeometryBuilder builder;
    if (is_pie) {
        builder.MoveTo(center.x, center.y);
        builder.LineTo(first.x, first.y);
    } else {
        builder.MoveTo(first.x, first.y);
    }
    AddArc(builder, box, start, sweep);
    if (is_pie) builder.Close();
    const Drawing::GeometryPtr shape = builder.Finish();
    fills ? Fill(record, *shape) : Stroke(GetNumber(record), *shape);
}

static Drawing::GeometryPtr MakeLines(const std::vector<qv_point>& points, bool closed)
{
    GeometryBuilder builder;
    for (std::size_t index = 0; index < points.size(); ++index)
        index ? builder.LineTo(points[index].x, points[index].y) : builder.MoveTo(points[index].x, points[index].y);
    if (closed) builder.Close();
    return builder.Finish(Drawing::FillRule::EvenOdd);
}

void CGDIPlusImporter::OnLines(const CRecordData& record)
{
    CDataCursor cursor(record.GetRest(12));
    const auto count = cursor.Take<std::uint32_t>();
    const Points points = TakePoints(cursor, count, GetFlags(record));
    if (points.size() >= 2) Stroke(GetNumber(record), *MakeLines(points, IsSpecial(record)));
}

void CGDIPlusImporter::OnFillPolygon(const CRecordData& record)
{
    CDataCursor cursor(record.GetRest(16));
    const auto count = cursor.Take<std::uint32_t>();
    const Points points = TakePoints(cursor, count, GetFlags(record));
    if (points.size() >= 3) Fill(record, *MakeLines(points, true));
}

void CGDIPlusImporter::OnBeziers(const CRecordData& record)
{
    CDataCursor cursor(record.GetRest(12));
    const auto count = cursor.Take<std::uint32_t>();
    const Points points = TakePoints(cursor, count, GetFlags(record));
    if (points.size() < 4) return;
    GeometryBuilder builder;
    builder.MoveTo(points[0].x, points[0].y);
    for (std::size_t index = 1; index + 2 < points.size(); index += 3)
        builder.CubicTo(points[index].x, points[index].y, points[index + 1].x, points[index + 1].y, points[index + 2].x,
                        points[index + 2].y);
    Stroke(GetNumber(record), *builder.Finish());
}

/// Through all points; the tangent in each is that of the line between its neighbours.
static Drawing::GeometryPtr MakeSpline(std::span<const qv_point> points, float tension, bool closed,
                                       Drawing::FillRule rule = Drawing::FillRule::EvenOdd)
{
    const double part = tension / 3;
    const auto count = std::ptrdiff_t(points.size());
    const auto get = [&](std::ptrdiff_t index) {
        return points[std::size_t(closed ? (index + count) % count : std::clamp<std::ptrdiff_t>(index, 0, count - 1))];
    };
    GeometryBuilder builder;
    builder.MoveTo(points[0].x, points[0].y);
    for (std::ptrdiff_t index = 0; index < (closed ? count : count - 1); ++index) {
        const qv_point from = get(index), to = get(index + 1);
        const qv_point control1 = from + (to - get(index - 1)) * part, control2 = to - (get(index + 2) - from) * part;
        builder.CubicTo(control1.x, control1.y, control2.x, control2.y, to.x, to.y);
    }
    if (closed) builder.Close();
    return builder.Finish(rule);
}

void CGDIPlusImporter::OnCurve(const CRecordData& record)
{
    CDataCursor cursor(record.GetRest(12));
    const auto tension = cursor.Take<float>();
    const std::uint64_t offset = cursor.Take<std::uint32_t>(), segments = cursor.Take<std::uint32_t>();
    const auto count = cursor.Take<std::uint32_t>();
    const Points points = TakePoints(cursor, count, std::uint16_t(GetFlags(record) & ~RecordFlag::RelativePoints));
    if (count < 2) return;
    if (offset + segments >= count) ThrowError(Error::InvalidFormat);
    if (segments)
        Stroke(GetNumber(record), *MakeSpline(std::span(points).subspan(offset, segments + 1), tension, false));
}

void CGDIPlusImporter::OnClosedCurve(const CRecordData& record, bool fills)
{
    CDataCursor cursor(record.GetRest(fills ? 16 : 12));
    const auto tension = cursor.Take<float>();
    const auto count = cursor.Take<std::uint32_t>();
    const Points points = TakePoints(cursor, count, GetFlags(record));
    if (count < 3) return;
    const auto rule = IsSpecial(record) ? Drawing::FillRule::NonZero : Drawing::FillRule::EvenOdd;
    const Drawing::GeometryPtr shape = MakeSpline(points, tension, true, rule);
    fills ? Fill(record, *shape) : Stroke(GetNumber(record), *shape);
}

void CGDIPlusImporter::OnFillPath(const CRecordData& record)
{
    if (const PathPtr* path = FindObject<PathPtr>(GetNumber(record))) Fill(record, **path);
}

void CGDIPlusImporter::OnDrawPath(const CRecordData& record)
{
    if (const PathPtr* path = FindObject<PathPtr>(GetNumber(record))) Stroke(GetWord(record), **path);
}

void CGDIPlusImporter::OnFillRegion(const CRecordData& record)
{
    const CArea* area = FindObject<CArea>(GetNumber(record));
    const qv_matrix matrix = GetFormMatrix();
    if (!area || !matrix.IsInvertible()) return;
    import_.GetPoints().Take(area->GetPointCount());
    qv_rect whole = canvas_.GetBox();
    whole.Transform(matrix.GetInverse());
    if (const Drawing::GeometryPtr shape = area->GetShape(whole)) Fill(record, *shape);
}

void CGDIPlusImporter::OnClear(const CRecordData& record)
{
    if (!canvas_.Begin(state_.clip, {}, {}) || !ApplyArgbColor(canvas_, GetWord(record), false)) return;
    canvas_.AddPath(*Drawing::Geometry::CreateRectangle(canvas_.GetBox()));
    canvas_->EndPath(PathEnd::Fill);
}

// Pictures

void CGDIPlusImporter::OnDrawImage(const CRecordData& record, bool has_points)
{
    CDataCursor cursor(record.GetRest(36));
    if (!has_points) {
        const qv_rect box = TakeRectangle(cursor, GetFlags(record));
        return DrawImage(record, {box.width, 0, 0, box.height, box.x, box.y});
    }
    const auto count = cursor.Take<std::uint32_t>();
    const Points points = TakePoints(cursor, count, GetFlags(record));
    if (count < 3) return;
    const qv_point x = points[1] - points[0], y = points[2] - points[0];
    DrawImage(record, {x.x, x.y, y.x, y.y, points[0].x, points[0].y});
}

/// `destination` leads there from the unit square, whose y runs down.
void CGDIPlusImporter::DrawImage(const CRecordData& record, const qv_matrix& destination)
{
    const ImagePtr* found = FindObject<ImagePtr>(GetNumber(record));
    const qv_rect source = CDataCursor(record.GetRest(20)).TakeRect();
    const qv_matrix from_source(source.width, 0, 0, source.height, source.x, source.y);
    if (!found || !from_source.IsInvertible()) return;
    const CGDIPlusImage::SImage& image = (*found)->Get(import_);
    const auto* attributes = FindObject<CGDIPlusImageAttributes>(GetWord(record, 12));
    if (attributes) import_.ReportLoss(MetafileFlag::RefuseImageAttributes);
    if (!image.object) return;

    const qv_matrix to_device = destination * GetDeviceMatrix(), place = from_source.GetInverse() * to_device;
    qv_rect most = image.frame;
    // Programs count from the middle of pixels, too.
    most.InflateXY(1, 1);
    const bool lies_within = most.ContainsRect(source);
    CArea clip = state_.clip;
    if (!image.frame.IsEqual(source, 1))
        clip = CArea::Combine(clip, CArea(Drawing::Geometry::CreateRectangle({0, 0, 1, 1})->Transformed(to_device)),
                              CArea::Mode::Intersect, import_.GetPoints(), 0.1);
    const qv_matrix pixels = place * canvas_.GetDeviceMatrix();
    if (attributes && !lies_within) {
        // What lies around the picture is told by its repetitions, or by a colour.
        if (!canvas_.Begin(clip, {}, pixels)) return;
        const auto wrap_mode = WrapMode(attributes->wrap_mode);
        CTextureBrush tiles(import_, *found, wrap_mode, {});
        const bool is_painted = wrap_mode == WrapMode::Clamp ? ApplyArgbColor(canvas_, attributes->clamp_color, false)
                                                             : tiles.Apply(canvas_, pixels, false);
        if (is_painted) {
            canvas_.AddPath(*Drawing::Geometry::CreateRectangle(source));
            canvas_->EndPath(PathEnd::Fill);
        }
        if (wrap_mode != WrapMode::Clamp) return;
    }
    if (!canvas_.Begin(clip, {}, image.matrix * pixels)) return;
    canvas_.SetOpaque();
    canvas_->DrawXObject(*image.object);
}

} // namespace QV::PDF
