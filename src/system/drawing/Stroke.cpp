#include "system/drawing/Stroke.h"

#include "system/drawing/Limits.h"

#include <optional>

namespace QV::Drawing {

namespace {

/// More pieces than this in sight are no pattern any more but a grey line.
constexpr std::size_t MostDashes = 100'000;
/// Of a figure in one go: each takes several times its room.
constexpr std::size_t MostPoints = 1'000'000;

qv_point Normal(const qv_point& direction, double length)
{
    return {-direction.y * length, direction.x * length};
}

/// Draws one open or closed polyline with a pen.
class Pen {
public:
    Pen(const qv_matrix& matrix, double width, const StrokeStyle& style, double tolerance, LineSink& sink)
        : matrix_(matrix),
          radius_(width / 2),
          join_(style.join),
          miter_limit_(style.GetMiterLimit()),
          sink_(sink)
    {
        // An arc of this angle strays no further than the tolerance.
        const double ratio = std::clamp(1 - tolerance / std::max(radius_, tolerance * 1.001), -1.0, 1.0);
        arc_step_ = std::clamp(2 * std::acos(ratio), 0.05, 1.0);
    }

    /// Between the lines that make up its round parts.
    double GetArcStep() const { return arc_step_; }
    /// Corners whose lines are too short for the pen, so that its area folds over itself.
    std::size_t GetFoldCount() const { return folds_; }

    /// Lines without length are dots, of which only round pens leave a mark. A mere point is none.
    void Stroke(std::vector<qv_point>& points, bool closed, Cap start, Cap end)
    {
        const bool is_line = closed || points.size() > 1;
        points.erase(std::unique(points.begin(), points.end(),
                                 [](const qv_point& a, const qv_point& b) { return (a - b).GetLength() < 1e-9; }),
                     points.end());
        if (closed && points.size() > 1 && (points.front() - points.back()).GetLength() < 1e-9) points.pop_back();
        if (points.size() < 2) {
            if (is_line && !points.empty() && start == Cap::Round) DrawDot(points[0], {1, 0}, start);
            return;
        }
        directions_.clear();
        lengths_.clear();
        const std::size_t count = points.size();
        for (std::size_t index = 0; index + (closed ? 0 : 1) < count; ++index) {
            const qv_point line = points[(index + 1) % count] - points[index];
            const double length = line.GetLength();
            directions_.push_back({line.x / length, line.y / length});
            lengths_.push_back(length);
        }
        is_first_ = true;
        if (closed)
            StrokeRing(points);
        else
            StrokeLine(points, start, end);
    }

    /// A dash without length shows its caps, if these have any extent.
    void DrawDot(const qv_point& center, const qv_point& direction, Cap cap)
    {
        if (cap == Cap::Flat) return;
        is_first_ = true;
        AddCap(center, direction, cap);
        AddCap(center, {-direction.x, -direction.y}, cap);
        Finish();
    }

private:
    void Put(const qv_point& point)
    {
        const qv_point mapped = point.Transformed(matrix_);
        if (is_first_)
            sink_.BeginFigure(mapped, true);
        else
            sink_.AddLine(mapped);
        is_first_ = false;
    }
    void Finish()
    {
        if (!is_first_) sink_.EndFigure(true);
        is_first_ = true;
    }

    void StrokeLine(const std::vector<qv_point>& points, Cap start, Cap end)
    {
        const std::size_t last = points.size() - 1;
        for (std::size_t index = 1; index < last; ++index)
            AddJoin(points[index], directions_[index - 1], directions_[index], GetReach(index - 1, index));
        AddCap(points[last], directions_[last - 1], end);
        for (std::size_t index = last; index-- > 1;)
            AddJoin(points[index], Reversed(directions_[index]), Reversed(directions_[index - 1]),
                    GetReach(index - 1, index));
        AddCap(points[0], Reversed(directions_[0]), start);
        Finish();
    }

    void StrokeRing(const std::vector<qv_point>& points)
    {
        const std::size_t count = points.size();
        for (std::size_t index = 0; index < count; ++index)
            AddJoin(points[index], directions_[(index + count - 1) % count], directions_[index],
                    GetReach((index + count - 1) % count, index));
        Finish();
        for (std::size_t index = count; index-- > 0;)
            AddJoin(points[index], Reversed(directions_[index]), Reversed(directions_[(index + count - 1) % count]),
                    GetReach((index + count - 1) % count, index));
        Finish();
    }

    static qv_point Reversed(const qv_point& direction) { return {-direction.x, -direction.y}; }

    double GetReach(std::size_t in, std::size_t out) const { return std::min(lengths_[in], lengths_[out]); }

    /// The corner on the left side of a line that turns from `in` to `out`; `reach` is the length of the shorter one.
    void AddJoin(const qv_point& corner, const qv_point& in, const qv_point& out, double reach)
    {
        const qv_point from = corner + Normal(in, radius_), to = corner + Normal(out, radius_);
        const double turn = in.x * out.y - in.y * out.x, along = in.x * out.x + in.y * out.y;
        if (std::fabs(turn) < 1e-6 && along > 0) return Put(from);
        if (turn > 0) {
            // The inner side. The two edges meet, unless a line is too short for that: passing through the corner then
            // keeps the area whole.
            const qv_point middle = Normal(in, 1) + Normal(out, 1);
            const double square = middle.x * middle.x + middle.y * middle.y;
            if (along > 0 && radius_ * turn / (1 + along) < reach) {
                const double length = 2 * radius_ / square;
                return Put({corner.x + middle.x * length, corner.y + middle.y * length});
            }
            ++folds_;
            Put(from);
            Put(corner);
            Put(to);
            return;
        }
        Put(from);
        if (join_ == Join::Round) {
            AddArc(corner, from - corner, to - corner);
        } else if (join_ == Join::Miter) {
            // 1 / sin (half the angle) is the length of the miter in line widths.
            const double half = std::sqrt(std::max((1 + along) / 2, 0.0));
            if (half > 1e-6 && 1 / half <= miter_limit_) {
                const qv_point middle = Normal(in, 1) + Normal(out, 1);
                const double length = radius_ / half / middle.GetLength();
                Put({corner.x + middle.x * length, corner.y + middle.y * length});
            }
        }
        Put(to);
    }

    /// Clockwise from one offset to the other, both excluded.
    void AddArc(const qv_point& center, const qv_point& from, const qv_point& to)
    {
        double sweep = std::atan2(from.y, from.x) - std::atan2(to.y, to.x);
        if (sweep <= 1e-9) sweep += 2 * std::numbers::pi;
        const int steps = int(std::ceil(sweep / arc_step_));
        if (!rounded_lines_.TryTake(std::uint64_t(steps))) return;
        const double angle = -sweep / steps, cosine = std::cos(angle), sine = std::sin(angle);
        qv_point offset = from;
        for (int step = 1; step < steps; ++step) {
            offset = {offset.x * cosine - offset.y * sine, offset.x * sine + offset.y * cosine};
            Put(center + offset);
        }
    }

    /// From the left side of a line that ends in this direction round to its right side.
    void AddCap(const qv_point& end, const qv_point& direction, Cap cap)
    {
        const qv_point side = Normal(direction, radius_);
        const qv_point ahead(direction.x * radius_, direction.y * radius_);
        Put(end + side);
        if (cap == Cap::Square) {
            Put(end + side + ahead);
            Put(end - side + ahead);
        } else if (cap == Cap::Triangle) {
            Put(end + ahead);
        } else if (cap == Cap::Round) {
            AddArc(end, side, qv_point() - side);
        }
        Put(end - side);
    }

    qv_matrix matrix_;
    double radius_;
    Join join_;
    double miter_limit_;
    double arc_step_;
    LineSink& sink_;
    std::vector<qv_point> directions_;
    std::vector<double> lengths_;
    std::size_t folds_ = 0;
    CStepBudget rounded_lines_{Limits::RoundedLines};
    bool is_first_ = true;
};

/// The part of a line that lies in a rectangle, as distances from its start. Without any both are its length.
struct VisiblePart {
    VisiblePart(const qv_point& from, const qv_point& line, double length, const qv_rect& visible)
    {
        double first = 0, last = 1;
        const auto cut = [&](double start, double step, double low, double high) {
            if (step == 0) return void(last = start < low || start > high ? -1 : last);
            const auto [near, far] = std::minmax({(low - start) / step, (high - start) / step});
            first = std::max(first, near);
            last = std::min(last, far);
        };
        cut(from.x, line.x, visible.x, visible.GetMaxX());
        cut(from.y, line.y, visible.y, visible.GetMaxY());
        begin = first < last ? first * length : length;
        end = first < last ? last * length : length;
    }
    /// From a place outside to the next one inside, or to the end of the line.
    double GetDistance(double place, double length) const
    {
        return place < begin ? begin - place : place > end ? length - place : 0;
    }

    double begin, end;
};

/// Collects figures and hands them to the pen, cut into dashes.
class Stroker final : public LineSink {
public:
    Stroker(Pen& pen, const StrokeStyle& style, double width, const qv_rect& visible)
        : pen_(pen),
          style_(style),
          visible_(visible)
    {
        double sum = 0;
        for (const double dash : style.dashes) {
            if (!(dash >= 0) || !std::isfinite(dash)) return;
            sum += dash;
        }
        if (!(sum * width > 0)) return;
        for (int round = 0; round < (style.dashes.size() % 2 ? 2 : 1); ++round)
            for (const double dash : style.dashes) dashes_.push_back(dash * width);
        period_ = sum * width * (style.dashes.size() % 2 ? 2 : 1);
        offset_ = std::fmod(style.dash_offset * width, period_);
        if (!(offset_ >= 0)) offset_ = std::isfinite(offset_) ? offset_ + period_ : 0;
    }

    void BeginFigure(const qv_point& start, bool) override
    {
        points_.assign(1, start);
        start_.reset();
    }
    void AddLine(const qv_point& end) override
    {
        points_.push_back(end);
        if (points_.size() < MostPoints) return;
        // The rest as a figure of its own.
        if (!start_) start_ = points_.front();
        StrokePoints(false);
        points_.assign(1, end);
    }
    void EndFigure(bool closed) override
    {
        if (start_ && closed) points_.push_back(*start_);
        StrokePoints(closed && !start_);
    }

private:
    void StrokePoints(bool closed)
    {
        if (!dashes_.empty() && CanShowDashes(closed))
            StrokeDashes(closed);
        else
            pen_.Stroke(points_, closed, style_.start_cap, style_.end_cap);
    }

    bool CanShowDashes(bool closed) const
    {
        const double count = GetVisibleLength(closed) / period_ * double(dashes_.size());
        return count <= double(MostDashes) &&
               (!style_.dashes_left || style_.dashes_left->TryTake(std::uint64_t(count)));
    }

    double GetVisibleLength(bool closed) const
    {
        double sum = 0;
        for (std::size_t index = closed ? 0 : 1; index < points_.size(); ++index) {
            const qv_point from = index ? points_[index - 1] : points_.back(), line = points_[index] - from;
            const VisiblePart part(from, line, line.GetLength(), visible_);
            sum += part.end - part.begin;
        }
        return sum;
    }

    void StrokeDashes(bool closed)
    {
        if (closed) points_.push_back(points_.front());
        std::size_t dash = 0;
        double left = offset_;
        // A dash without length at the very start shows its caps.
        while (left > 0 && left >= dashes_[dash]) {
            left -= dashes_[dash];
            dash = (dash + 1) % dashes_.size();
        }
        left = dashes_[dash] - left;
        bool is_first = true;
        piece_.assign(1, points_[0]);
        for (std::size_t index = 1; index < points_.size(); ++index) {
            const qv_point from = points_[index - 1], line = points_[index] - from;
            const double length = line.GetLength();
            const VisiblePart visible(from, line, length, visible_);
            const auto at = [&](double place) {
                return qv_point(from.x + line.x * place / length, from.y + line.y * place / length);
            };
            double done = 0;
            while (length - done > left) {
                // Lines of damaged files are so long that adding a dash changes nothing.
                if (left > 0 && done + left == done) {
                    done = length;
                    break;
                }
                done += left;
                piece_.push_back(at(done));
                if (dash % 2 == 0)
                    StrokePiece(line, length, is_first ? style_.start_cap : style_.dash_cap, style_.dash_cap);
                is_first = false;
                // Whole rounds of the pattern change nothing.
                done += std::floor(visible.GetDistance(done, length) / period_) * period_;
                piece_.assign(1, at(done));
                dash = (dash + 1) % dashes_.size();
                left = dashes_[dash];
            }
            left -= length - done;
            piece_.push_back(points_[index]);
        }
        if (dash % 2 == 0 && piece_.size() > 1)
            pen_.Stroke(piece_, false, is_first ? style_.start_cap : style_.dash_cap, style_.end_cap);
    }

    void StrokePiece(const qv_point& line, double length, Cap start, Cap end)
    {
        if (piece_.size() == 2 && (piece_[0] - piece_[1]).GetLength() < 1e-9)
            pen_.DrawDot(piece_[0], {line.x / length, line.y / length}, end);
        else
            pen_.Stroke(piece_, false, start, end);
    }

    Pen& pen_;
    const StrokeStyle& style_;
    qv_rect visible_;
    std::vector<double> dashes_;
    double period_ = 0;
    double offset_ = 0;
    std::vector<qv_point> points_;
    /// Of the whole figure, where it is drawn in parts.
    std::optional<qv_point> start_;
    std::vector<qv_point> piece_;
};

} // namespace

bool WidenStroke(const Geometry& geometry, const qv_matrix& matrix, double width, const StrokeStyle& style,
                 double tolerance, LineSink& sink, const qv_rect* visible)
{
    const double scale = matrix.GetMaxScale();
    if (!(width > 0) || !(scale > 0) || !std::isfinite(width) || !std::isfinite(scale)) return false;
    Pen pen(matrix, width, style, tolerance / scale, sink);
    constexpr double far = 1e300;
    qv_rect seen(-far, -far, 2 * far, 2 * far);
    if (visible) {
        seen = *visible;
        // As far as a pen reaches from its line.
        seen.InflateXY(width * style.GetMiterLimit(), width * style.GetMiterLimit());
    }
    Stroker stroker(pen, style, width, seen);
    Flatten(geometry, {}, tolerance / scale, stroker, pen.GetArcStep() / 2);
    constexpr std::size_t many_folds = 16;
    return pen.GetFoldCount() > many_folds;
}

} // namespace QV::Drawing
