// Lines of EMF+ and their ends.
#include "import/metafile/GDIPlusImporter.h"

namespace QV::PDF {

using namespace GDIPlus;
using Drawing::GeometryBuilder;
using Drawing::Verb;
using Graphics::PathEnd;

namespace {

struct SDashes {
    std::shared_ptr<const std::vector<float>> lengths;
    double phase = 0;
};

SDashes GetDashes(const CGDIPlusPen& pen, bool has_round_ends)
{
    // Lengths in widths of the pen, in turns of dash and gap.
    static const std::vector<float> styles[] = {{}, {3, 1}, {1, 1}, {3, 1, 1, 1}, {3, 1, 1, 1, 1, 1}};
    constexpr std::uint32_t custom = 5;
    std::vector<float> lengths = pen.line_style < std::size(styles) ? styles[pen.line_style] : std::vector<float>();
    if (pen.line_style == custom && pen.dashes.size() % 2 == 0) lengths = pen.dashes;
    const double unit = pen.width > 0.1 ? pen.width : 1;
    double sum = 0;
    for (std::size_t index = 0; index < lengths.size(); ++index) {
        // Round ends lie outside of a dash.
        if (has_round_ends) lengths[index] += index % 2 ? 1 : pen.line_style == custom ? 0 : -1;
        lengths[index] = float(std::max(lengths[index], 0.f) * unit);
        sum += lengths[index];
    }
    if (!(sum > 0)) return {};
    double phase = std::fmod(pen.dash_offset * unit - (has_round_ends ? unit / 2 : 0), sum);
    if (phase < 0) phase += sum;
    return {std::make_shared<const std::vector<float>>(std::move(lengths)), phase};
}

std::int32_t GetJoin(std::uint32_t join)
{
    constexpr std::uint32_t bevel = 1, round = 2;
    return join == bevel ? 2 : join == round ? 1 : 0;
}

Content::StrokeState MakeStroke(const CGDIPlusPen& pen)
{
    Content::StrokeState stroke;
    stroke.width = pen.width;
    stroke.join = GetJoin(pen.join);
    stroke.miter_limit = std::max(pen.miter_limit, 1.f);
    // PDF has one cap for both ends, and for dashes.
    const bool has_one_cap = pen.start_cap == pen.end_cap && (!pen.line_style || pen.dash_cap == pen.start_cap);
    if (has_one_cap && pen.start_cap == CGDIPlusPen::Square) stroke.cap = 2;
    if (has_one_cap && pen.start_cap == CGDIPlusPen::Round) stroke.cap = 1;
    const SDashes dashes = GetDashes(pen, stroke.cap == 1);
    stroke.dashes = dashes.lengths;
    stroke.phase = dashes.phase;
    return stroke;
}

/// One figure of a path that has an end on each side.
struct SOpenFigure {
    std::vector<Verb> verbs;
    std::vector<qv_point> points;

    /// The last point but one that isn't the last one; null when all are the same.
    const qv_point* FindNeighbour(bool of_start) const
    {
        const qv_point& end = of_start ? points.front() : points.back();
        for (std::size_t index = 1; index < points.size(); ++index) {
            const qv_point& point = points[of_start ? index : points.size() - 1 - index];
            if (point != end) return &point;
        }
        return nullptr;
    }
    void Shorten(bool at_start, double length)
    {
        const qv_point* neighbour = FindNeighbour(at_start);
        qv_point& end = at_start ? points.front() : points.back();
        if (!neighbour || length == 0) return;
        const qv_point way = *neighbour - end;
        end += way * std::min(length / way.GetLength(), 1.);
    }
};

void Append(const SOpenFigure& figure, GeometryBuilder& builder)
{
    const qv_point* point = figure.points.data();
    for (const Verb verb : figure.verbs) {
        if (verb == Verb::CubicTo) {
            builder.CubicTo(point[0].x, point[0].y, point[1].x, point[1].y, point[2].x, point[2].y);
            point += 3;
        } else {
            verb == Verb::LineTo ? builder.LineTo(point->x, point->y) : builder.MoveTo(point->x, point->y);
            ++point;
        }
    }
}

/// Closed figures go into `others`.
std::vector<SOpenFigure> FindOpenFigures(const Drawing::Geometry& shape, GeometryBuilder& others)
{
    std::vector<SOpenFigure> open;
    SOpenFigure figure;
    const auto end = [&] {
        if (figure.verbs.size() > 1) open.push_back(std::move(figure));
        figure = {};
    };
    const qv_pointf* point = shape.GetPath().points.data();
    for (const Verb verb : shape.GetPath().verbs) {
        if (verb == Verb::Close) {
            Append(std::exchange(figure, {}), others);
            others.Close();
            continue;
        }
        if (verb == Verb::MoveTo || verb == Verb::MoveToHollow) end();
        figure.verbs.push_back(verb);
        for (int count = verb == Verb::CubicTo ? 3 : 1; count > 0; --count, ++point)
            figure.points.push_back(qv_point(point->x, point->y).Transformed(shape.GetMatrix()));
    }
    end();
    return open;
}

} // namespace

void CGDIPlusImporter::Stroke(std::uint32_t number, const Drawing::Geometry& shape)
{
    const PenPtr* found = FindObject<PenPtr>(number);
    if (!found || shape.IsEmpty() || !Begin()) return;
    const CGDIPlusPen& pen = **found;
    if (!pen.brush->Apply(canvas_, GetFormMatrix(), true)) return;
    canvas_.GetPoints().Take(pen.dashes.size());
    canvas_->SetPen(MakeStroke(pen));
    if (!pen.start && !pen.end) {
        canvas_.AddPath(shape);
        canvas_->EndPath(PathEnd::Stroke);
        return;
    }
    GeometryBuilder builder;
    const std::vector<SOpenFigure> figures = FindOpenFigures(shape, builder);
    for (SOpenFigure figure : figures) {
        if (pen.start) figure.Shorten(true, pen.start->inset * pen.width);
        if (pen.end) figure.Shorten(false, pen.end->inset * pen.width);
        Append(figure, builder);
    }
    canvas_.AddPath(*builder.Finish());
    canvas_->EndPath(PathEnd::Stroke);
    for (const SOpenFigure& figure : figures)
        for (const bool at_start : {true, false}) {
            const LineCapPtr& cap = at_start ? pen.start : pen.end;
            const qv_point* from = figure.FindNeighbour(at_start);
            if (cap && from) DrawCap(pen, *cap, *from, at_start ? figure.points.front() : figure.points.back());
        }
}

void CGDIPlusImporter::DrawCap(const CGDIPlusPen& pen, const SLineCap& cap, const qv_point& from, const qv_point& to)
{
    constexpr double degree = std::numbers::pi / 180;
    const double angle = std::atan2(to.y - from.y, to.x - from.x) / degree - 90;
    const qv_matrix form = GetFormMatrix();
    const qv_matrix place =
        qv_matrix::Rotation(angle) * qv_matrix::Scaling(pen.width, pen.width) * qv_matrix::Translation(to.x, to.y);
    if (!canvas_.Begin(state_.clip, {}, place * form)) return;
    if (cap.area && pen.brush->Apply(canvas_, form, false)) {
        canvas_.AddPath(*cap.area);
        canvas_->EndPath(PathEnd::Fill);
    }
    if (!cap.line || !pen.brush->Apply(canvas_, form, true)) return;
    Content::StrokeState stroke;
    stroke.width = cap.line_width;
    stroke.join = GetJoin(cap.join);
    stroke.miter_limit = std::max(cap.miter_limit, 1.f);
    canvas_->SetPen(stroke);
    canvas_.AddPath(*cap.line);
    canvas_->EndPath(PathEnd::Stroke);
}

} // namespace QV::PDF
