#include "content/convert/PathBuffer.h"

namespace QV::Content {

void CPathBuffer::Clear()
{
    pieces_.clear();
    points_.clear();
}

void CPathBuffer::MoveTo(const qv_point& point)
{
    start_ = point;
    // Of several starts in a row the last one counts.
    if (!pieces_.empty() && pieces_.back() == Piece::Move) {
        points_.back() = point;
        return;
    }
    pieces_.push_back(Piece::Move);
    points_.push_back(point);
}

/// What follows a closed figure begins a new one, where that began.
void CPathBuffer::Continue()
{
    if (pieces_.empty() || pieces_.back() == Piece::Close) MoveTo(start_);
}

void CPathBuffer::LineTo(const qv_point& point)
{
    Continue();
    pieces_.push_back(Piece::Line);
    points_.push_back(point);
}

void CPathBuffer::CurveTo(const qv_point& control1, const qv_point& control2, const qv_point& end)
{
    Continue();
    pieces_.push_back(Piece::Curve);
    points_.insert(points_.end(), {control1, control2, end});
}

void CPathBuffer::Close()
{
    if (pieces_.empty() || pieces_.back() == Piece::Close) return;
    // A closed point is a dot, where lines have round ends.
    if (pieces_.back() == Piece::Move) LineTo(start_);
    pieces_.push_back(Piece::Close);
}

CPath& CPathBuffer::Store(CRichContent& content, bool non_zero, const qv_matrix& matrix) const
{
    CPath& path = CPath::Create(content);
    path.Reserve(std::uint32_t(pieces_.size()), std::uint32_t(points_.size()) * 2);
    const bool is_mapped = matrix != qv_matrix();
    const qv_point* next = points_.data();
    const auto take = [&] { return is_mapped ? (next++)->Transformed(matrix) : *next++; };
    for (const Piece piece : pieces_) {
        switch (piece) {
        case Piece::Move: path.BeginFigure({take()}); break;
        case Piece::Line: path.AddSegment(MakeSegment(SegmentKind::Line, {take()})); break;
        case Piece::Curve: {
            const qv_point first = take(), second = take();
            path.AddSegment(MakeSegment(SegmentKind::Curve, {first, second, take()}));
            break;
        }
        case Piece::Close: path.CloseFigure(); break;
        }
    }
    path.SetNonZero(non_zero);
    return path;
}

std::optional<qv_rect> CPathBuffer::GetUprightBox(const qv_matrix& matrix) const
{
    static constexpr Piece rectangle[] = {Piece::Move, Piece::Line, Piece::Line, Piece::Line, Piece::Close};
    if (!std::equal(pieces_.begin(), pieces_.end(), std::begin(rectangle), std::end(rectangle))) return std::nullopt;
    const bool begins_across = points_[0].y == points_[1].y && points_[1].x == points_[2].x &&
                               points_[2].y == points_[3].y && points_[3].x == points_[0].x;
    const bool begins_up = points_[0].x == points_[1].x && points_[1].y == points_[2].y &&
                           points_[2].x == points_[3].x && points_[3].y == points_[0].y;
    const bool stays_upright = (matrix.b == 0 && matrix.c == 0) || (matrix.a == 0 && matrix.d == 0);
    if (!(begins_across || begins_up) || !stays_upright) return std::nullopt;
    return qv_rect(points_[0].Transformed(matrix), points_[2].Transformed(matrix));
}

} // namespace QV::Content
