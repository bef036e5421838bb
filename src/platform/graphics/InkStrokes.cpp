/*
 * Rubs out what a round eraser covers on its way from one point to another. For each stroke,
 * `CutStroke` asks `EraserBand` which share of each segment is covered, and gathers the rest as
 * pieces: indices into the unchanged stroke plus new end points. `EraseInkAlongSegment` then makes
 * strokes of them. It shortens or removes the original last, since the indices of the pieces refer
 * to it.
 */
#include "platform/graphics/InkStrokes.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace QV::Graphics {

namespace {

/// A part of a line, from 0 at its start to 1 at its end.
struct Interval {
    double first, last;
};
using MaybeInterval = std::optional<Interval>;

/// Where a line, which changes by `step`, lies between two bounds.
MaybeInterval GetBetween(double start, double step, double low, double high)
{
    if (step == 0) return start >= low && start <= high ? MaybeInterval({0, 1}) : std::nullopt;
    const double first = (low - start) / step, last = (high - start) / step;
    // A falling value reaches `high` first: 10 with a step of -20, between 0 and 5, gives 0.5 and
    // 0.25, so the two need sorting.
    return Interval{std::min(first, last), std::max(first, last)};
}

/// A rectangle with a round end on both sides. It has no dents, so it cuts one piece out of a line at most.
class EraserBand {
public:
    EraserBand(const qv_point& from, const qv_point& to, double radius) : from_(from), to_(to), radius_(radius)
    {
        const qv_point way = to - from;
        length_ = way.GetLength();
        if (length_ > 0) along_ = {way.x / length_, way.y / length_};
    }

    // Since the band has no dents, the span from the earliest to the latest part is the whole cut.
    // With radius 1 and a band from (0, 0) to (10, 0), the line from (5, -5) to (5, 5) is cut from
    // 0.4 to 0.6.
    MaybeInterval Cut(const qv_point& a, const qv_point& b) const
    {
        MaybeInterval cut;
        for (const MaybeInterval& part : {CutDisc(a, b, from_), CutDisc(a, b, to_), CutRectangle(a, b)}) {
            if (!part) continue;
            const Interval inside{std::max(part->first, 0.0), std::min(part->last, 1.0)};
            // Drops parts that only touch the line's ends, and the reversed ones that
            // `CutRectangle` returns when its two ranges don't meet.
            if (inside.first >= inside.last) continue;
            cut = cut ? Interval{std::min(cut->first, inside.first), std::max(cut->last, inside.last)} : inside;
        }
        return cut;
    }

private:
    MaybeInterval CutDisc(const qv_point& a, const qv_point& b, const qv_point& center) const
    {
        // The border is where `offset + t * line` is as long as the radius, a quadratic equation
        // for t in which `half` is half the linear term. One solution is a mere touch and counts
        // as a miss.
        const qv_point line = b - a, offset = a - center;
        const double square = GetDotProduct(line, line), half = GetDotProduct(offset, line);
        const double rest = GetDotProduct(offset, offset) - radius_ * radius_;
        if (square == 0) return rest <= 0 ? MaybeInterval({0, 1}) : std::nullopt;
        const double root = half * half - square * rest;
        if (root <= 0) return std::nullopt;
        return Interval{(-half - std::sqrt(root)) / square, (-half + std::sqrt(root)) / square};
    }
    MaybeInterval CutRectangle(const qv_point& a, const qv_point& b) const
    {
        // Without a direction there is no rectangle; the two discs coincide and are the whole
        // band.
        if (length_ == 0) return std::nullopt;
        const qv_point across(-along_.y, along_.x), line = b - a, offset = a - from_;
        const MaybeInterval lengthwise =
            GetBetween(GetDotProduct(offset, along_), GetDotProduct(line, along_), 0, length_);
        const MaybeInterval crosswise =
            GetBetween(GetDotProduct(offset, across), GetDotProduct(line, across), -radius_, radius_);
        if (!lengthwise || !crosswise) return std::nullopt;
        return Interval{std::max(lengthwise->first, crosswise->first), std::min(lengthwise->last, crosswise->last)};
    }

    qv_point from_, to_, along_;
    double radius_, length_;
};

/// What remains of a stroke: its points from `first` up to `last`, and the cuts before and behind them.
struct Piece {
    // `last` is one past the final point, so when both are equal no old point is left.
    std::uint32_t first = 0, last = 0;
    std::optional<qv_point> before, behind;

    std::uint32_t GetCount() const { return last - first + before.has_value() + behind.has_value(); }
};

// Walks the segments with at most one piece open. If the first segment of (0, 0), (10, 0), (20, 0)
// is cut from 0.4 to 0.6, the first piece is point 0 and the new end (4, 0), the second (6, 0) and
// points 1 and 2. The stroke needs at least one point, and pieces of fewer than two are dropped.
std::vector<Piece> CutStroke(const IPointsArray& stroke, const EraserBand& band, bool& is_cut)
{
    std::vector<Piece> pieces;
    std::optional<Piece> open = Piece{0, 1, {}, {}};
    const auto close = [&] {
        if (open && open->GetCount() >= 2) pieces.push_back(*open);
        open.reset();
    };
    const std::uint32_t count = stroke.GetCount();
    qv_point from = stroke.GetPoint(0);
    for (std::uint32_t index = 1; index < count; ++index) {
        const qv_point to = stroke.GetPoint(index);
        const MaybeInterval cut = band.Cut(from, to);
        if (!cut) {
            // The band ended right at the point.
            if (!open) open = Piece{index - 1, index, {}, {}};
            open->last = index + 1;
        } else {
            is_cut = true;
            // A cut that starts right at the point needs no new end. If that point is the only old
            // one in its piece, it goes too, so that `close` drops the piece instead of keeping a
            // tiny remainder.
            if (open && cut->first > 0)
                open->behind = from + (to - from) * cut->first;
            else if (open && open->last - open->first == 1)
                --open->last;
            close();
            if (cut->last < 1) open = Piece{index, index + 1, from + (to - from) * cut->last, {}};
        }
        from = to;
    }
    close();
    return pieces;
}

/// Edits in place, so that the points keep what belongs to them. Only from the end: taking away the first of many
/// points moves all the others, each time.
void ReduceToStart(IPointsArray& stroke, const Piece& piece)
{
    while (stroke.GetCount() > piece.last) stroke.RemovePoint(stroke.GetCount() - 1);
    if (piece.behind) stroke.InsertPoint(stroke.GetCount(), *piece.behind);
}

std::vector<qv_point> GetPoints(const IPointsArray& stroke, const Piece& piece)
{
    std::vector<qv_point> points;
    if (piece.before) points.push_back(*piece.before);
    for (std::uint32_t index = piece.first; index < piece.last; ++index) points.push_back(stroke.GetPoint(index));
    if (piece.behind) points.push_back(*piece.behind);
    return points;
}

} // namespace

bool EraseInkAlongSegment(IStrokeList& ink, double width, const qv_point& from, const qv_point& to)
{
    const EraserBand band(from, to, width / 2);
    bool has_changed = false;
    for (std::uint32_t index = 0; index < ink.GetStrokeCount(); ++index) {
        if (ink.GetStrokePoints(index).GetCount() < 2) continue;
        bool is_cut = false;
        const std::vector<Piece> pieces = CutStroke(ink.GetStrokePoints(index), band, is_cut);
        if (!is_cut) continue;
        has_changed = true;
        if (pieces.empty()) {
            // At index 0 this wraps around, and the increment of the loop brings it back to 0.
            ink.RemoveStroke(index--);
            continue;
        }
        const std::uint32_t whole = index;
        const bool keeps_start = pieces[0].first == 0 && !pieces[0].before;
        for (std::size_t piece = keeps_start; piece < pieces.size(); ++piece) {
            // The points are copied before the list changes, and strokes are fetched again by
            // index afterwards, so no reference has to outlast an insertion. New strokes go behind
            // `whole`, which keeps its index valid.
            const std::vector<qv_point> points = GetPoints(ink.GetStrokePoints(whole), pieces[piece]);
            ink.InsertStrokeLike(++index, whole);
            IPointsArray& added = ink.GetStrokePoints(index);
            for (const qv_point& point : points) added.InsertPoint(added.GetCount(), point);
        }
        // Either way `index` ends at the last piece, so the loop doesn't cut new strokes again. If
        // stroke 3 leaves two pieces and keeps its start, they are 3 and 4. If not, they are made
        // at 4 and 5 and move down to 3 and 4 when the original goes.
        if (keeps_start) {
            ReduceToStart(ink.GetStrokePoints(whole), pieces[0]);
        } else {
            ink.RemoveStroke(whole);
            --index;
        }
    }
    return has_changed;
}

} // namespace QV::Graphics
