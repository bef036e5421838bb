#include "platform/text/SelectionIndexes.h"

#include "platform/text/TextHelpers.h"

namespace QV::Graphics {

/// How far beside a line a point may lie and still mean its first or last character.
constexpr double LineSlack = 20;

static bool IsBeside(const qv_rect& box, const qv_point& point)
{
    return point.y >= box.y && point.y <= box.GetMaxY();
}

void CSelectionIndexes::ExtractBounds(const CTextRegion* text, const qv_matrix* matrix)
{
    quads_ = text ? text->GetQuads() : qv_quad_list();
    boxes_.clear();
    further_letters_.clear();
    for (qv_quad& quad : quads_) {
        // Blanks and line ends that were put in have no width either.
        const char16_t unit = text->GetText()[boxes_.size()];
        further_letters_.push_back(quad.p0 == quad.p1 && quad.p2 == quad.p3 && !TrimLeft({&unit, 1}).empty());
        if (matrix) matrix->TransformQuad(quad);
        boxes_.push_back(quad.GetBounds());
    }
}

void CSelectionIndexes::Reset()
{
    quads_.clear();
    boxes_.clear();
    further_letters_.clear();
    start_ = end_ = None;
}

/// Whether a line of text runs through both points, which may lie beside it.
bool CSelectionIndexes::IsOneLine(const qv_point& point1, const qv_point& point2) const
{
    return std::any_of(boxes_.begin(), boxes_.end(), [&](const qv_rect& box) {
        return !box.IsEmpty() && IsBeside(box, point1) && IsBeside(box, point2);
    });
}

/// The character behind this one, or with step -1 before it, that has a place.
std::int32_t CSelectionIndexes::GetNeighbour(std::int32_t index, std::int32_t step) const
{
    const auto count = std::int32_t(boxes_.size());
    for (index += step; index >= 0 && index < count; index += step)
        if (!boxes_[std::size_t(index)].IsEmpty()) return index;
    return None;
}

/// The first and the last of the characters around this one that stand beside it. Columns have lines of their own.
std::pair<std::int32_t, std::int32_t> CSelectionIndexes::GetLine(std::int32_t index) const
{
    const qv_point middle = boxes_[std::size_t(index)].GetCenter();
    const auto go = [&](std::int32_t step) {
        std::int32_t end = index;
        for (std::int32_t next = index; next != None && IsBeside(boxes_[std::size_t(next)], middle);
             next = GetNeighbour(next, step))
            end = next;
        return end;
    };
    return {go(-1), go(1)};
}

/// The first character under the point, else the next one on its line. A point above all lines means the beginning of
/// the first one, and one between two lines the next character of the lower one.
std::int32_t CSelectionIndexes::FindStart(const qv_point& point, double slack) const
{
    std::int32_t nearest = None, beside = None, within_slack = None;
    double least = 0;
    for (std::size_t index = 0; index < boxes_.size(); ++index) {
        const qv_rect& box = boxes_[index];
        if (box.IsEmpty()) continue;
        if (box.ContainsPoint(point)) return std::int32_t(index);
        if (within_slack == None && qv_rect(box.x - slack, box.y, box.width + slack, box.height).ContainsPoint(point))
            within_slack = std::int32_t(index);
        const bool is_next = slack > 0 && IsBeside(box, point) && box.x > point.x;
        if (is_next && (beside == None || box.x < boxes_[std::size_t(beside)].x)) beside = std::int32_t(index);
        const double below = box.GetCenter().y - point.y;
        if (below <= 0 || (nearest != None && below >= least)) continue;
        nearest = std::int32_t(index);
        least = below;
    }
    if (within_slack != None) return within_slack;
    if (beside != None || nearest == None) return beside;
    const auto [first, last] = GetLine(nearest);
    const std::int32_t before = GetNeighbour(first, -1);
    if (before == None || boxes_[std::size_t(before)].y > boxes_[std::size_t(first)].y) return first;
    std::int32_t start = first;
    while (start != last && boxes_[std::size_t(start)].GetMaxX() <= point.x) start = GetNeighbour(start, 1);
    return start;
}

/// The last character under the point, else the one before it on its line. A point below all lines means the end of the
/// last one, and one between two lines the character before it in the upper one.
std::int32_t CSelectionIndexes::FindEnd(const qv_point& point, double slack) const
{
    std::int32_t nearest = None, beside = None, within_slack = None;
    double least = 0;
    for (std::size_t index = boxes_.size(); index-- > 0;) {
        const qv_rect& box = boxes_[index];
        if (box.IsEmpty()) continue;
        if (box.ContainsPoint(point)) return std::int32_t(index);
        if (within_slack == None && qv_rect(box.x, box.y, box.width + slack, box.height).ContainsPoint(point))
            within_slack = std::int32_t(index);
        const bool is_previous = slack > 0 && IsBeside(box, point) && box.x < point.x;
        if (is_previous && (beside == None || box.x > boxes_[std::size_t(beside)].x)) beside = std::int32_t(index);
        if (box.GetMaxY() >= point.y) continue;
        const double distance = (qv_point(box.GetCenter().x, box.GetMaxY()) - point).GetLength();
        if (nearest != None && distance >= least) continue;
        nearest = std::int32_t(index);
        least = distance;
    }
    if (within_slack != None) return within_slack;
    if (beside != None || nearest == None) return beside;
    // That only tells the column: its last line may be shorter than the one before.
    auto [first, last] = GetLine(nearest);
    std::int32_t next = GetNeighbour(last, 1);
    const auto goes_on = [&] { return next != None && boxes_[std::size_t(next)].y > boxes_[std::size_t(last)].y; };
    while (goes_on() && boxes_[std::size_t(next)].GetMaxY() < point.y) {
        std::tie(first, last) = GetLine(next);
        next = GetNeighbour(last, 1);
    }
    if (!goes_on()) return last;
    while (last != first && boxes_[std::size_t(last)].x >= point.x) last = GetNeighbour(last, -1);
    return last;
}

bool CSelectionIndexes::SelectBetweenPoints(const qv_point& point1, const qv_point& point2, bool by_handle, Ends ends)
{
    // Hands don't follow a line exactly.
    const bool is_one_line = !by_handle && IsOneLine(point1, point2);
    const bool is_first_higher = is_one_line ? point2.x > point1.x : point2.y > point1.y;
    const double slack = by_handle ? 0 : LineSlack;
    std::int32_t start = FindStart(is_first_higher ? point1 : point2, slack);
    std::int32_t end = FindEnd(is_first_higher ? point2 : point1, slack);
    if (start == None || end == None) {
        start = end = None;
    } else {
        if (start > end) std::swap(start, end);
        ++end;
        while (std::size_t(end) < boxes_.size() && IsFurtherLetter(end)) ++end;
    }
    const std::int32_t old_start = start_, old_end = end_;
    if (!by_handle || ends != Ends::End) start_ = start;
    if (!by_handle || ends != Ends::Start) end_ = end;
    return start_ != old_start || end_ != old_end;
}

std::int32_t CSelectionIndexes::FindNearest(const qv_point& point, double reach) const
{
    std::int32_t nearest = None;
    double least = 0;
    for (std::size_t index = 0; index < boxes_.size(); ++index) {
        const qv_rect& box = boxes_[index];
        const double distance = (box.GetCenter() - point).GetLength();
        if (box.IsEmpty() || (distance >= reach && !box.ContainsPoint(point))) continue;
        if (nearest != None && distance >= least) continue;
        nearest = std::int32_t(index);
        least = distance;
    }
    return nearest;
}

void CSelectionIndexes::CopyQuads(IRegion& target, bool append) const
{
    qv_quad_list& quads = target.GetQuads();
    if (!append) quads.clear();
    const std::int32_t first = std::max(start_, 0), last = std::min(end_, std::int32_t(quads_.size()));
    if (start_ != None && first < last) quads.insert(quads.end(), quads_.begin() + first, quads_.begin() + last);
}

} // namespace QV::Graphics
