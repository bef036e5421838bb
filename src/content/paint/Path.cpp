/*
 * Stores an outline as one array of code bytes and one of floats, and edits, copies, measures and
 * draws it from there. Every figure or segment adds one code, and its floats follow in the same
 * order, so the two arrays only make sense when read together from the front. `Walk` does that,
 * and the reading methods here build on it. `Replay` turns what it reads into lines and cubic
 * curves for drawers, while savers get each kind as it is. Larger edits read the figures into
 * vectors, change them and write everything back.
 */
#include "content/paint/Path.h"

#include "base/Arcs.h"

namespace QV::Content {

// Null passes through as null. The cast relies on the paths of a content being made by
// `CreatePath`, which returns a `CPath`.
CPath* CPath::FromInterface(IPath* path, const CRichContent& content)
{
    if (path && &path->GetOwner() != &content) ThrowError(Error::InvalidUse);
    return static_cast<CPath*>(path);
}

// Has to agree with what `BeginFigure` and `AddSegment` write and what the two readers consume. An
// arc has 5: two for its end, two for its radii and one for its rotation. The figure bit is tested
// first, because the low bits of a figure's code are flags and not a kind.
std::uint32_t CPath::CountNumbers(std::uint8_t code)
{
    if (code & FigureBit) return 2;
    switch (SegmentKind(code & KindMask)) {
    case SegmentKind::Line: return 2;
    case SegmentKind::SmoothCurve:
    case SegmentKind::QuadraticCurve: return 4;
    case SegmentKind::Curve: return 6;
    case SegmentKind::Arc: return 5;
    }
    return 0;
}

// Moves `number` past the two floats it takes, so that the next code finds its own.
CPath::FigureStart CPath::ReadFigure(std::uint8_t code, const float*& number)
{
    const FigureStart start{{number[0], number[1]}, (code & ClosedBit) != 0, (code & FilledBit) != 0};
    number += 2;
    return start;
}

SSegment CPath::ReadSegment(std::uint8_t code, const float*& number)
{
    SSegment segment;
    segment.kind = SegmentKind(code & KindMask);
    segment.is_stroked = (code & StrokedBit) != 0;
    // `GetPointCount` depends on the kind, which therefore has to be set before this loop.
    for (std::uint32_t index = 0; index < segment.GetPointCount(); ++index, number += 2)
        segment.points[index] = {number[0], number[1]};
    // The numbers that only arcs have come after the end point, in the order in which `AddSegment`
    // puts them.
    if (segment.kind == SegmentKind::Arc) {
        segment.radii = {number[0], number[1]};
        segment.rotation = number[2];
        segment.is_large = (code & LargeBit) != 0;
        segment.is_positive = (code & PositiveBit) != 0;
        number += 3;
    }
    return segment;
}

// Coordinates are rounded to float here, so what is read back may differ slightly from the doubles
// that came in.
void CPath::AddNumbers(std::initializer_list<double> numbers)
{
    for (const double number : numbers) numbers_.Add(content_.GetHeap(), float(number));
}

void CPath::Reserve(std::uint32_t pieces, std::uint32_t coordinates)
{
    codes_.Reserve(content_.GetHeap(), pieces);
    numbers_.Reserve(content_.GetHeap(), coordinates);
}

// Doesn't mark the content as modified; editing methods do that once, after their last segment.
void CPath::BeginFigure(const FigureStart& start)
{
    codes_.Add(content_.GetHeap(), FigureBit | (start.is_closed ? ClosedBit : 0) | (start.is_filled ? FilledBit : 0));
    AddNumbers({start.point.x, start.point.y});
    ++figure_count_;
}

void CPath::AddSegment(const SSegment& segment)
{
    // The first code is thus always that of a figure, which `ReadFigures` needs when it appends to
    // the last one. The check comes before anything is stored, so a refused segment leaves both
    // arrays as they were.
    if (!figure_count_) ThrowError(Error::InvalidUse);
    // The kind has to fit into the three bits of `KindMask`, or it would run into the flags above
    // it.
    codes_.Add(content_.GetHeap(), std::uint8_t(segment.kind) | (segment.is_stroked ? StrokedBit : 0) |
                                       (segment.is_large ? LargeBit : 0) | (segment.is_positive ? PositiveBit : 0));
    for (std::uint32_t index = 0; index < segment.GetPointCount(); ++index)
        AddNumbers({segment.points[index].x, segment.points[index].y});
    if (segment.kind == SegmentKind::Arc) AddNumbers({segment.radii.x, segment.radii.y, segment.rotation});
}

void CPath::CloseFigure()
{
    // The flag is in the code of the figure's start, which lies before its segments, so the search
    // goes backwards to the nearest figure. An empty path stays as it is.
    for (std::uint32_t index = codes_.size(); index-- > 0;)
        if (codes_[index] & FigureBit) {
            codes_[index] |= ClosedBit;
            return;
        }
}

// Only a path that an object shows reports an edit of outlines; the content counts as modified
// either way.
void CPath::MarkModified()
{
    ++edits_;
    if (is_shown_) content_.NoteOutlineEdit();
    content_.MarkModified();
}

void CPath::Clear()
{
    // Codes, numbers and the count of figures have to be reset together, as each describes the
    // others.
    codes_.Clear();
    numbers_.Clear();
    figure_count_ = 0;
    MarkModified();
}

void CPath::SetNonZero(bool non_zero)
{
    is_non_zero_ = non_zero;
    MarkModified();
}

static SSegment MakeLine(const qv_point& end, bool stroked = true)
{
    SSegment line = MakeSegment(SegmentKind::Line, {end});
    line.is_stroked = stroked;
    return line;
}

void CPath::AddLine(const qv_point& from, const qv_point& to)
{
    // The defaults of `FigureStart` apply: the figure is open, but counts as filled for
    // `HasFigures`.
    BeginFigure({from});
    AddSegment(MakeLine(to));
    MarkModified();
}

void CPath::AddRectangle(const qv_rect& rect, bool stroked, bool filled)
{
    BeginFigure({rect.GetTopLeft(), true, filled});
    // The fourth side back to the start is stored too, although the figure is closed. Only so does
    // `stroked` hold for it, since `CLineDrawer` draws a side it has to add itself as stroked.
    for (const qv_point& corner : {rect.GetTopRight(), rect.GetBottomRight(), rect.GetOrigin(), rect.GetTopLeft()})
        AddSegment(MakeLine(corner, stroked));
    MarkModified();
}

// Four quarter arcs from the middle of the left side over top, right and bottom. A box at (0, 0)
// of 4 by 2 starts at (0, 1), has radii 2 and 1, and its arcs end at (2, 2), (4, 1), (2, 0) and
// (0, 1).
void CPath::AddEllipse(const qv_rect& rect, bool stroked, bool filled)
{
    const double right = rect.GetMaxX(), top = rect.GetMaxY();
    const qv_point center = rect.GetCenter();
    BeginFigure({{rect.x, center.y}, true, filled});
    SSegment quarter;
    quarter.kind = SegmentKind::Arc;
    quarter.is_stroked = stroked;
    // A box with a negative width or height still gets positive radii.
    quarter.radii = qv_point(rect.width / 2, rect.height / 2).Abs();
    for (const qv_point& end :
         {qv_point(center.x, top), qv_point(right, center.y), qv_point(center.x, rect.y), qv_point(rect.x, center.y)}) {
        quarter.points[0] = end;
        AddSegment(quarter);
    }
    MarkModified();
}

/// The curves of an arc from the current point.
static std::vector<qv_point> GetArcCurves(const qv_point& from, const SSegment& arc)
{
    // Callers take three points for each curve, without the start. Fewer than three mean that a
    // line does instead.
    std::vector<qv_point> curves;
    Graphics::EllipticalArcToBeziers({from, arc.GetEnd(), arc.radii, arc.rotation, arc.is_large, arc.is_positive},
                                     curves);
    return curves;
}

// Joins the stored points, control points included, so the box may be larger than what a curve
// covers. Arcs count with the points of their curves. A path without segments gives a default box.
qv_rect CPath::GetBounds() const
{
    qv_rect bounds;
    qv_point start, current;
    bool is_started = false, is_first = true;
    const auto add = [&](const qv_point* points, std::size_t count) { bounds.UnionPoints(points, count); };
    Walk(
        [&](const FigureStart& figure) {
            start = current = figure.point;
            is_started = false;
        },
        [&](const SSegment& segment) {
            // A figure without segments paints nothing.
            if (std::exchange(is_first, false)) bounds = {start, 0, 0};
            // The start of a figure is added with its first segment, so a lone start never widens
            // the box.
            if (!std::exchange(is_started, true)) add(&start, 1);
            if (segment.kind == SegmentKind::Arc) {
                const std::vector<qv_point> curves = GetArcCurves(current, segment);
                add(curves.data(), curves.size());
            } else {
                add(segment.points, segment.GetPointCount());
            }
            current = segment.GetEnd();
        });
    return bounds;
}

// Copies out all figures, so that `WriteFigures` can empty the arrays afterwards without losing
// them.
std::vector<CPath::Figure> CPath::ReadFigures() const
{
    std::vector<Figure> figures;
    figures.reserve(figure_count_);
    Walk(
        [&](const FigureStart& start) {
            figures.push_back({start, {}});
        },
        [&](const SSegment& segment) { figures.back().segments.push_back(segment); });
    return figures;
}

void CPath::WriteFigures(const std::vector<Figure>& figures)
{
    codes_.Clear();
    numbers_.Clear();
    // `BeginFigure` counts the figures again from zero.
    figure_count_ = 0;
    for (const Figure& figure : figures) {
        BeginFigure(figure.start);
        for (const SSegment& segment : figure.segments) AddSegment(segment);
    }
    MarkModified();
}

/// Turned and evenly scaled ellipses stay ellipses of the same form; all others are drawn as curves.
static bool IsSimilarity(const qv_matrix& matrix)
{
    // Where the matrix takes the two unit vectors. They have to stay equally long and at right
    // angles: scaling by 2 and 2 passes, by 2 and 1 doesn't. The tolerances grow with the size, so
    // tiny and huge scales are judged alike.
    const qv_point x(matrix.a, matrix.b), y(matrix.c, matrix.d);
    const double size = x.GetLength();
    return size > 0 && std::fabs(size - y.GetLength()) <= 1e-6 * size &&
           std::fabs(x.x * y.x + x.y * y.y) <= 1e-6 * size * size;
}

// Only for matrices that `IsSimilarity` accepts, as a single scale serves both radii.
static void TransformArc(SSegment& arc, const qv_matrix& matrix)
{
    arc.points[0] = arc.points[0].Transformed(matrix);
    const double scale = std::hypot(matrix.a, matrix.b);
    arc.radii = {arc.radii.x * scale, arc.radii.y * scale};
    const bool is_mirrored = matrix.GetDeterminant() < 0;
    const double turn = std::atan2(matrix.b, matrix.a) * 180 / std::numbers::pi;
    // A mirrored axis turns the other way: flipping y makes 30 degrees -30, flipping x makes them
    // 180 - 30 = 150. The direction in which the arc runs is reversed for the same reason.
    arc.rotation = is_mirrored ? turn - arc.rotation : turn + arc.rotation;
    if (is_mirrored) arc.is_positive = !arc.is_positive;
}

void CPath::Transform(const qv_matrix& matrix)
{
    const bool keeps_arcs = IsSimilarity(matrix);
    std::vector<Figure> figures = ReadFigures();
    for (Figure& figure : figures) {
        // Stays in the old coordinates throughout, because the curves of an arc are computed
        // before they are mapped.
        qv_point current = figure.start.point;
        figure.start.point = current.Transformed(matrix);
        std::vector<SSegment> mapped;
        for (SSegment& segment : figure.segments) {
            // Taken before the segment is changed, since the next arc needs the old end as its
            // start.
            const qv_point end = segment.GetEnd();
            if (segment.kind == SegmentKind::Arc && !keeps_arcs) {
                const std::vector<qv_point> curves = GetArcCurves(current, segment);
                SSegment curve = segment;
                // One arc may become several segments: six points give two curves, a single point
                // gives a line. Each keeps the stroked flag of the arc.
                curve.kind = curves.size() < 3 ? SegmentKind::Line : SegmentKind::Curve;
                for (std::size_t index = 0; index + curve.GetPointCount() <= curves.size();
                     index += curve.GetPointCount()) {
                    for (std::uint32_t point = 0; point < curve.GetPointCount(); ++point)
                        curve.points[point] = curves[index + point].Transformed(matrix);
                    mapped.push_back(curve);
                }
            } else if (segment.kind == SegmentKind::Arc) {
                TransformArc(segment, matrix);
                mapped.push_back(segment);
            } else {
                // Points beyond those of the kind are mapped too, but `AddSegment` doesn't store
                // them.
                for (qv_point& point : segment.points) point = point.Transformed(matrix);
                mapped.push_back(segment);
            }
            current = end;
        }
        figure.segments = std::move(mapped);
    }
    WriteFigures(figures);
}

/// `out` gets the figures as lines and Bézier curves.
template<class Receiver>
void CPath::Replay(Receiver out) const
{
    // `last_control` is what a smooth curve mirrors at the current point to get its first control
    // point.
    qv_point current, last_control;
    bool is_open = false, closes = false, is_stroked = true;
    const auto end_figure = [&] {
        if (is_open) out.EndFigure(closes);
        is_open = false;
    };
    const auto curve_to = [&](const qv_point& first, const qv_point& second, const qv_point& end) {
        out.CurveTo(first, second, end, is_stroked);
        last_control = second;
    };
    Walk(
        [&](const FigureStart& start) {
            // Has to come before `closes` is replaced, which until then belongs to the previous
            // figure.
            end_figure();
            out.MoveTo(start);
            current = last_control = start.point;
            is_open = true;
            closes = start.is_closed;
        },
        [&](const SSegment& segment) {
            const qv_point end = segment.GetEnd();
            is_stroked = segment.is_stroked;
            switch (segment.kind) {
            case SegmentKind::Line: out.LineTo(end, is_stroked); break;
            // With the current point (10, 0) and the last control point (8, 3), the first control
            // point becomes (12, -3).
            case SegmentKind::SmoothCurve: curve_to(current + (current - last_control), segment.points[0], end); break;
            case SegmentKind::Curve: curve_to(segment.points[0], segment.points[1], end); break;
            case SegmentKind::QuadraticCurve: {
                const qv_point control = segment.points[0];
                // The cubic control points lie two thirds of the way from each end to the
                // quadratic one. From (0, 0) over (3, 3) to (6, 0) they are (2, 2) and (4, 2).
                const auto near = [&](const qv_point& from) {
                    return qv_point(from.x + (control.x - from.x) * 2 / 3, from.y + (control.y - from.y) * 2 / 3);
                };
                curve_to(near(current), near(end), end);
                break;
            }
            case SegmentKind::Arc: {
                const std::vector<qv_point> curves = GetArcCurves(current, segment);
                if (curves.size() < 3 && !curves.empty()) out.LineTo(end, is_stroked);
                for (std::size_t index = 0; index + 3 <= curves.size(); index += 3)
                    curve_to(curves[index], curves[index + 1], curves[index + 2]);
                break;
            }
            }
            // After a line or an arc there is nothing to mirror: the first control point of a
            // smooth curve then falls on the current point.
            if (segment.kind == SegmentKind::Line || segment.kind == SegmentKind::Arc) last_control = end;
            current = end;
        });
    end_figure();
}

// Gaps make no difference here: segments arrive whether they are stroked or not.
void CPath::Draw(Graphics::IPathDrawer& drawer) const
{
    struct Receiver {
        Graphics::IPathDrawer& drawer;
        void MoveTo(const FigureStart& start) { drawer.MoveTo(start.point, start.is_filled); }
        void LineTo(const qv_point& end, bool) { drawer.LineTo(end); }
        void CurveTo(const qv_point& first, const qv_point& second, const qv_point& end, bool)
        {
            drawer.CurveTo(first, second, end);
        }
        void EndFigure(bool closes) { drawer.EndFigure(closes); }
    };
    Replay(Receiver{drawer});
    drawer.EndPath(is_non_zero_);
}

namespace {

/// A figure without its gaps.
class CLineDrawer {
public:
    explicit CLineDrawer(Graphics::IPathDrawer& drawer) : drawer_(drawer) {}

    void MoveTo(const CPath::FigureStart& start)
    {
        // Pieces are collected until the figure ends, because a gap anywhere in it decides how it
        // has to be drawn.
        start_ = current_ = start.point;
        pieces_.clear();
    }
    void LineTo(const qv_point& end, bool stroked) { Add({current_, {}, {}, end, false, stroked}); }
    void CurveTo(const qv_point& first, const qv_point& second, const qv_point& end, bool stroked)
    {
        Add({current_, first, second, end, true, stroked});
    }
    void EndFigure(bool closes)
    {
        const bool has_gaps = !std::ranges::all_of(pieces_, &Piece::is_stroked);
        if (has_gaps && closes) {
            if (!(current_ == start_)) LineTo(start_, true);
            // Lines that meet where the figure began have a corner there.
            std::ranges::rotate(pieces_, std::ranges::find(pieces_, false, &Piece::is_stroked));
        }
        bool is_open = false;
        for (const Piece& piece : pieces_) {
            if (is_open && !piece.is_stroked) drawer_.EndFigure(false);
            if (!is_open && piece.is_stroked) drawer_.MoveTo(piece.from, false);
            is_open = piece.is_stroked;
            if (is_open && piece.is_curve)
                drawer_.CurveTo(piece.first, piece.second, piece.end);
            else if (is_open)
                drawer_.LineTo(piece.end);
        }
        // Only a figure without gaps may be closed; otherwise the drawer would join the ends
        // across a gap.
        if (is_open) drawer_.EndFigure(closes && !has_gaps);
    }

private:
    struct Piece {
        qv_point from, first, second, end;
        bool is_curve, is_stroked;
    };
    void Add(const Piece& piece)
    {
        pieces_.push_back(piece);
        current_ = piece.end;
    }

    Graphics::IPathDrawer& drawer_;
    qv_point start_, current_;
    std::vector<Piece> pieces_;
};

} // namespace

void CPath::DrawLines(Graphics::IPathDrawer& drawer) const
{
    Replay(CLineDrawer(drawer));
    drawer.EndPath(is_non_zero_);
}

bool CPath::HasGaps() const
{
    // Figure codes have to be excluded by their own bit, since 8 isn't set in them either.
    return std::any_of(codes_.begin(), codes_.end(),
                       [](std::uint8_t code) { return !(code & (FigureBit | StrokedBit)); });
}

bool CPath::HasFigures(bool filled) const
{
    // The bit for filled is part of the kind in a segment's code, so it counts only together with
    // the figure bit.
    return std::any_of(codes_.begin(), codes_.end(),
                       [&](std::uint8_t code) { return code & FigureBit && ((code & FilledBit) != 0) == filled; });
}

void CPath::Draw(Graphics::IPathSaver& saver) const
{
    bool closes = false;
    Walk(
        [&](const FigureStart& start) {
            // A figure says at its start that it is closed, but the saver has to hear it after the
            // last segment: when the next figure begins, or at the end of the path.
            if (closes) saver.ClosePath();
            saver.MoveTo(start.point);
            closes = start.is_closed;
        },
        [&](const SSegment& segment) {
            const std::span<const qv_point> points(segment.points, segment.GetPointCount());
            switch (segment.kind) {
            case SegmentKind::Line: saver.LineTo(points); break;
            case SegmentKind::SmoothCurve: saver.SmoothCurveTo(points); break;
            case SegmentKind::Curve: saver.CurveTo(points); break;
            case SegmentKind::QuadraticCurve: saver.QuadTo(points); break;
            case SegmentKind::Arc:
                saver.ArcTo(segment.radii, segment.rotation, segment.GetEnd(), segment.is_large, segment.is_positive);
                break;
            }
        });
    if (closes) saver.ClosePath();
}

CPath& CPath::CloneTo(CRichContent& target)
{
    if (&target == &content_) return *this;
    // Objects that shared this path go on sharing its one copy in the target.
    if (CPath* known = target.FindCopy(this)) return *known;
    CPath& copy = CopyTo(target);
    target.NoteCopy(this, &copy);
    return copy;
}

CPath& CPath::CopyTo(CRichContent& target) const
{
    // Whether an object shows the path isn't copied; the new one starts as not shown.
    CPath& copy = Create(target);
    copy.codes_.Reserve(target.GetHeap(), codes_.size());
    copy.numbers_.Reserve(target.GetHeap(), numbers_.size());
    for (const std::uint8_t code : codes_) copy.codes_.Add(target.GetHeap(), code);
    for (const float number : numbers_) copy.numbers_.Add(target.GetHeap(), number);
    copy.figure_count_ = figure_count_;
    copy.is_non_zero_ = is_non_zero_;
    return copy;
}

bool CPath::IsSingleLine(qv_point& from, qv_point& to) const
{
    if (codes_.size() != 2 || SegmentKind(codes_[1] & KindMask) != SegmentKind::Line) return false;
    from = {numbers_[0], numbers_[1]};
    to = {numbers_[2], numbers_[3]};
    return true;
}

IPath& CRichContent::CreatePath()
{
    return CPath::Create(*this);
}

} // namespace QV::Content
