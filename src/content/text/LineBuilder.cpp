#include "content/text/LineBuilder.h"

namespace QV::Content {

RCLineBuilder::RCLineBuilder(const CRichContent& content, bool is_y_up, const TextBody& body, qv_quad_list* quads,
                             std::vector<RCLine>* lines)
    : body_(body),
      text_(body.runs.GetText()),
      quads_(quads),
      lines_(lines),
      walk_(content, is_y_up, *this)
{}

RCLineBuilder::RCLineBuilder(const CRichContent& content, const TextBody& body)
    : RCLineBuilder(content, content.IsYUp(), body)
{}

void RCLineBuilder::Layout(bool finish)
{
    if (!body_.runs.IsEmpty())
        walk_.Run(body_.runs);
    else if (body_.style)
        walk_.Begin(*body_.style, body_.place);
    FlushDecoration();
    if (!finish) return;
    TextCluster end = walk_.GetEnd();
    end.first = end.end = std::uint32_t(text_.size());
    AddBounds(end);
    AddMarker(end, {});
}

void RCLineBuilder::LayoutDecorations(std::uint32_t first, std::uint32_t end, bool underline, CPath& path)
{
    constexpr double below_baseline = -0.125, through_letters = 0.25;
    decoration_.path = &path;
    decoration_.first = first;
    decoration_.end = end;
    decoration_.height = underline ? below_baseline : through_letters;
    Layout(false);
    decoration_ = {};
}

std::vector<RCCharRecord> RCLineBuilder::MeasureAll()
{
    std::vector<RCCharRecord> records(text_.size());
    records_ = &records;
    Layout(false);
    records_ = nullptr;
    return records;
}

std::vector<RCWrapLine> RCLineBuilder::WrapLines(double width)
{
    std::vector<RCCharRecord> records = MeasureAll();
    const CTextRuns& runs = body_.runs;
    for (std::size_t run = 1; run < runs.GetCount(); ++run) {
        const TextPlace& place = runs.Get(run).place;
        const std::uint32_t start = runs.GetStart(run);
        if (start == 0 || place.matrix || text_[start - 1] == u'\n') continue;
        records[start - 1].advance += GetAdjustmentLength(*runs.Get(run).style, place.adjustment);
    }
    return BreakLines(width, records);
}

void RCLineBuilder::BeginRun(const TextRun& run, const qv_matrix& end)
{
    if (!run.place.matrix) return;
    // A run that is placed by itself may still go on in the line.
    const qv_matrix& start = *run.place.matrix;
    const bool goes_on = start.IsEqual(end, 0, 0.001) && std::fabs(start.f - end.f) < 0.75 * run.style->GetLetterSize();
    if (goes_on) return;
    is_in_line_ = false;
    FlushDecoration();
}

void RCLineBuilder::AddBounds(const TextCluster& cluster)
{
    qv_rect box = cluster.cell;
    box.Transform(cluster.matrix);
    if (std::exchange(has_bounds_, true))
        bounds_.UnionNonEmpty(box);
    else
        bounds_ = box;
}

bool RCLineBuilder::BeginsCharacter(std::uint32_t position)
{
    if (boundaries_.empty()) boundaries_ = Text::GetBoundaries(text_);
    return boundaries_[position].begins_character;
}

void RCLineBuilder::AddCluster(const TextRun& run, const TextCluster& cluster, const Text::FacePtr&)
{
    if (records_) {
        const double size = run.style->GetState().size;
        // Columns run against the direction of y.
        const double advance = walk_.IsVertical() ? -cluster.advance : cluster.advance;
        for (std::uint32_t unit = cluster.first; unit < cluster.end; ++unit)
            (*records_)[unit] = {text_[unit], unit == cluster.first ? advance : 0, cluster.cell.GetMaxY() * size,
                                 -cluster.cell.y * size};
        return;
    }
    AddBounds(cluster);
    Decorate(cluster);
    if ((!quads_ && !lines_) || cluster.first == cluster.end) return;
    if (cluster.end - cluster.first == 1) return AddItem(cluster, cluster.cell, cluster.first, cluster.end);

    // Letters of a ligature share its cell; accents have that of their letter. One code may have any text.
    std::vector<std::uint32_t> starts{cluster.first};
    for (std::uint32_t unit = cluster.first + 1; cluster.bytes.empty() && unit < cluster.end; ++unit)
        if (BeginsCharacter(unit)) starts.push_back(unit);
    const double width = cluster.cell.width / double(starts.size());
    for (std::size_t number = 0; number < starts.size(); ++number) {
        const std::size_t place = cluster.is_right_to_left ? starts.size() - 1 - number : number;
        const qv_rect cell(cluster.cell.x + width * double(place), cluster.cell.y, width, cluster.cell.height);
        AddItem(cluster, cell, starts[number], number + 1 < starts.size() ? starts[number + 1] : cluster.end);
    }
}

RCLine& RCLineBuilder::GetLine(std::uint32_t position)
{
    if (!std::exchange(is_in_line_, true)) lines_->push_back({position, 0, {}});
    return lines_->back();
}

void RCLineBuilder::AddItem(const TextCluster& cluster, const qv_rect& cell, std::uint32_t first, std::uint32_t end)
{
    qv_quad quad(cell, false);
    quad.Transform(cluster.matrix);
    if (quads_) {
        quads_->push_back(quad);
        quads_->insert(quads_->end(), end - first - 1, qv_quad(quad.p1, quad.p1, quad.p1, quad.p1));
    }
    if (!lines_) return;
    RCLine& line = GetLine(first);
    line.items.push_back({text_.substr(first, end - first), quad.GetBounds(), first, cluster.is_right_to_left});
    line.count += end - first;
}

void RCLineBuilder::AddMarker(const TextCluster& cluster, std::u16string_view text)
{
    if (!lines_) return;
    qv_rect box = cluster.cell;
    box.Transform(cluster.matrix);
    RCLine& line = GetLine(cluster.first);
    line.items.push_back({std::u16string(text), box, cluster.first});
    line.count += std::uint32_t(text.size());
}

void RCLineBuilder::BreakLine(const TextRun& run, const TextCluster& cluster)
{
    if (records_) {
        const double size = run.style->GetState().size;
        (*records_)[cluster.first] = {u'\n', 0, cluster.cell.GetMaxY() * size, -cluster.cell.y * size};
        return;
    }
    FlushDecoration();
    AddBounds(cluster);
    if (quads_) {
        const qv_point end = qv_point(cluster.cell.x, cluster.cell.GetMaxY()).Transformed(cluster.matrix);
        quads_->push_back({end, end, end, end});
    }
    AddMarker(cluster, u"\n");
    is_in_line_ = false;
}

void RCLineBuilder::Decorate(const TextCluster& cluster)
{
    if (!decoration_.path || walk_.IsVertical()) return;
    if (cluster.first < decoration_.first || cluster.first >= decoration_.end) return;
    qv_point from = qv_point(0, decoration_.height).Transformed(cluster.matrix);
    qv_point to = qv_point(cluster.cell.width, decoration_.height).Transformed(cluster.matrix);
    if (cluster.is_right_to_left) std::swap(from, to);

    // Goes on with the line that was begun, across the gaps between words too, if it runs on in the same direction.
    Decoration& line = decoration_;
    const qv_point along = to - from, reached = to - line.to, offset = from - line.from;
    const double length = std::hypot(along.x, along.y);
    const bool is_ahead = GetDotProduct(along, reached) >= 0;
    const bool is_level = std::fabs(along.x * offset.y - along.y * offset.x) <= 0.01 * length * length;
    if (line.is_pending && (line.is_right_to_left != cluster.is_right_to_left || !is_ahead || !is_level))
        FlushDecoration();
    if (!line.is_pending) line.from = from;
    line.to = to;
    line.is_pending = true;
    line.is_right_to_left = cluster.is_right_to_left;
}

void RCLineBuilder::FlushDecoration()
{
    if (std::exchange(decoration_.is_pending, false)) decoration_.path->AddLine(decoration_.from, decoration_.to);
}

std::vector<RCWrapLine> BreakLines(double width, const std::vector<RCCharRecord>& records)
{
    std::u16string text;
    for (const RCCharRecord& record : records) text += record.character;
    const std::vector<Text::Boundary> boundaries = Text::GetBoundaries(text);
    const auto is_blank = [&](std::size_t index) { return text[index] == u' ' || text[index] == u'\n'; };

    std::vector<RCWrapLine> lines;
    std::size_t next = 0;
    for (std::size_t first = 0; first < records.size(); first = next) {
        // Where the line may end, and how wide it is up to there.
        std::size_t break_at = 0;
        double break_width = 0, shown_width = 0, reached = 0;
        bool is_too_wide = false;
        for (next = first; next < records.size() && !is_too_wide; ++next) {
            if (next > first && boundaries[next].may_break_line) break_at = next, break_width = shown_width;
            reached += records[next].advance;
            // Blanks at the end of a line hang over its edge.
            is_too_wide = !is_blank(next) && reached >= width && next > first;
            if (is_too_wide) break;
            if (!is_blank(next)) shown_width = reached;
            if (text[next] == u'\n') {
                ++next;
                break;
            }
        }
        if (is_too_wide && break_at) {
            next = break_at;
            shown_width = break_width;
        } else if (is_too_wide) {
            // A character goes whole, even if it is too wide alone.
            while (next > first + 1 && !boundaries[next].begins_character) --next;
            while (next < records.size() && !boundaries[next].begins_character) ++next;
        }
        RCWrapLine line{.first = std::uint32_t(first), .count = std::uint32_t(next - first), .width = shown_width};
        if (is_too_wide)
            while (line.count > 1 && is_blank(first + line.count - 1)) --line.count;
        line.is_after_line_feed = first > 0 && text[first - 1] == u'\n';
        for (std::size_t index = first; index < next; ++index) {
            line.ascent = std::max(line.ascent, records[index].ascent);
            line.descent = std::max(line.descent, records[index].descent);
        }
        lines.push_back(line);
    }
    return lines;
}

} // namespace QV::Content
