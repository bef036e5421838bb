// From items to lines of placed glyphs: breaking, alignment, and the order of display.
#include "system/text/LayoutItems.h"
#include "system/text/LayoutResult.h"

#include <cmath>

namespace QV::Text {

namespace {

constexpr double TabStopsInEm = 4;

/// Blanks at the end of a line may stand beyond its width.
bool IsBlank(char16_t unit)
{
    // U+2007 is taken out and U+00A0 isn't listed: Unicode keeps both from breaking, so they count
    // as ink and don't hang over the edge.
    return unit == ' ' || unit == '\t' || IsLineBreak(unit) || unit == 0x1680 || unit == 0x3000 || unit == 0x205F ||
           (unit >= 0x2000 && unit <= 0x200B && unit != 0x2007);
}

/// Clusters of one item and one level on a line.
struct Piece {
    // Indices into `clusters_`, not units of the text.
    std::uint32_t first = 0;
    std::uint32_t end = 0;
    std::uint8_t level = 0;
};

// Divides the clusters of a whole text into lines and places them. `BreakLines` drives it:
// `FindLineEnd` chooses and measures the clusters of a line, then `PlaceLine` finds its height,
// aligns it and puts its pieces in the order of display. The top of a line comes last, since it
// depends on the line above.
class Builder {
public:
    // A width that is negative, infinite or not a number means no limit. `source` is kept by
    // reference and must outlive the builder.
    Builder(const LayoutSource& source, LayoutItems&& items, double width)
        : source_(source),
          text_(source.text),
          format_(source.format),
          faces_(source.faces),
          width_(width >= 0 && std::isfinite(width) ? width : INFINITY),
          styles_(std::move(items.styles)),
          style_of_unit_(std::move(items.style_of_unit)),
          boundaries_(std::move(items.boundaries)),
          items_(std::move(items.items)),
          clusters_(std::move(items.clusters))
    {}

    void BreakLines(LayoutResult& result);

private:
    bool IsBlankCluster(const Cluster& cluster) const { return IsBlank(text_[cluster.first]); }
    double GetTabWidth(const Cluster& cluster, double x) const;
    std::uint32_t FindLineEnd(std::uint32_t first, double& width, double& full_width);
    PlacedLine BeginLine(std::uint32_t first, std::uint32_t end, std::uint32_t end_of_ink);
    double Align(PlacedLine& line) const;
    PlacedLine PlaceLine(std::uint32_t first, std::uint32_t end, double width, double full_width);
    std::optional<double> MeasureLine(std::uint32_t first, std::uint32_t end, Layout::Line& line);
    std::vector<Piece> SplitLine(std::uint32_t first, std::uint32_t end, std::uint32_t end_of_ink,
                                 std::uint8_t paragraph_level) const;
    void PlacePiece(const Piece& piece, double x, PlacedLine& line);
    void PlaceCells(const Cluster& cluster, std::uint8_t level, double x, PlacedLine& line);
    double Shorten(std::uint32_t first, std::uint32_t& end, std::optional<PlacedRun>& ellipsis);

    const LayoutSource& source_;
    const std::u16string& text_;
    const Format& format_;
    FaceSource* faces_;
    double width_;
    // See `LayoutItems`; tabs get their width here.
    std::vector<Style> styles_;
    std::vector<std::uint32_t> style_of_unit_;
    std::vector<Boundary> boundaries_;
    std::vector<Item> items_;
    std::vector<Cluster> clusters_;
};

double Builder::GetTabWidth(const Cluster& cluster, double x) const
{
    const Item& item = items_[cluster.item];
    const double size = styles_[item.style].size;
    constexpr double blanks = 4;
    // In documents a tab has the same width wherever it stands: at size 10, with a blank of 250 in
    // an em of 1000, it is 4 * 10 * 0.25 = 10.
    if (format_.is_for_documents && item.face)
        return blanks * size * item.face->GetAdvance(item.face->GetGlyph(' ')) / item.face->GetMetrics().units_per_em;
    const double stop = TabStopsInEm * size;
    // At size 12 the stops are 48 apart, so a tab at 50 reaches 96 and is 46 wide. The small
    // addend lets a sum that ended just short of 48 count as being on that stop; the tab would
    // otherwise have almost no width.
    return stop > 0 ? (std::floor(x / stop + 1e-6) + 1) * stop - x : 0;
}

/// Answers the cluster behind the line.
std::uint32_t Builder::FindLineEnd(std::uint32_t first, double& width, double& full_width)
{
    // What was laid out to its own width must fit into that width again.
    const double rounding = format_.is_for_documents ? 0.001 * format_.size : 0;
    const double bound = width_ * (1 + 1e-9) + 1e-6 + rounding;
    // The latest place where the line may end, with both widths as they were there. While it
    // equals `first`, none has been found.
    std::uint32_t last_break = first;
    double width_at_break = 0, full_width_at_break = 0;
    width = full_width = 0;
    for (std::uint32_t index = first; index < clusters_.size(); ++index) {
        Cluster& cluster = clusters_[index];
        if (IsLineBreak(text_[cluster.first])) return index + 1;
        // Depends on what stands before the tab on this line, so it is set again when the tab
        // moves to the next one. `PlacePiece` reads the width from the cluster later.
        if (text_[cluster.first] == '\t') cluster.width = GetTabWidth(cluster, full_width);
        if (index > first && boundaries_[cluster.first].may_break_line) {
            last_break = index;
            width_at_break = width;
            full_width_at_break = full_width;
        }
        const bool is_blank = IsBlankCluster(cluster);
        // A blank doesn't end a line, but it takes room from the letters behind it. In a width of
        // 100, with a word of 60, a blank of 5 and a word of 50, the line ends before the second
        // word, with a `width` of 60 and a `full_width` of 65.
        if (format_.wraps && !is_blank && index > first && full_width + cluster.width > bound) {
            // A word wider than the line is cut before the cluster that no longer fits. Since
            // `index > first`, a line has at least one cluster and `BreakLines` moves on even at a
            // width of 0.
            if (last_break == first) return index;
            width = width_at_break;
            full_width = full_width_at_break;
            return last_break;
        }
        full_width += cluster.width;
        if (!is_blank) width = full_width;
    }
    return std::uint32_t(clusters_.size());
}

/// Answers how far its baseline stands below the one before it, where styles say that.
std::optional<double> Builder::MeasureLine(std::uint32_t first, std::uint32_t end, Layout::Line& line)
{
    std::optional<double> distance;
    const auto include = [&](const FacePtr& face, const Style& style) {
        if (style.line_height > 0) distance = std::max(distance.value_or(0), style.line_height);
        if (!face) return;
        const FontMetrics& metrics = face->GetMetrics();
        const double unit = style.size / metrics.units_per_em;
        // The line gap goes above the letters: ascent 800, descent 200 and gap 100 in an em of
        // 1000 give, at size 10, a height of 11 and a baseline at 9.
        line.height = std::max(line.height, (metrics.ascent + metrics.descent + metrics.line_gap) * unit);
        line.baseline = std::max(line.baseline, (metrics.ascent + metrics.line_gap) * unit);
        const FontExtent extent = faces_ ? faces_->GetExtent(style.font, *face) : FontExtent();
        // Raised text reaches further up and less far down by the same amount.
        line.extent.ascent = std::max(line.extent.ascent, extent.ascent * style.size + style.rise);
        line.extent.descent = std::max(line.extent.descent, extent.descent * style.size - style.rise);
    };
    for (std::uint32_t index = first; index < end; ++index) {
        const Item& item = items_[clusters_[index].item];
        if (index == first || clusters_[index].item != clusters_[index - 1].item)
            include(item.face, styles_[item.style]);
    }
    // A line without clusters takes its height from the style at its position. At the end of the
    // text this reads the extra entry that `style_of_unit_` has behind the last unit.
    if (first == end) {
        const Style& style = styles_[style_of_unit_[line.first]];
        include(source_.GetFace(style.font), style);
    }
    // A fixed spacing also drops the distance, so that `BreakLines` stacks the lines by their
    // height. The extent stays as measured.
    if (!format_.line_spacing) return distance;
    line.height = format_.line_spacing->height;
    line.baseline = format_.line_spacing->baseline;
    return {};
}

std::vector<Piece> Builder::SplitLine(std::uint32_t first, std::uint32_t end, std::uint32_t end_of_ink,
                                      std::uint8_t paragraph_level) const
{
    std::vector<Piece> pieces;
    for (std::uint32_t index = first; index < end; ++index) {
        const std::uint32_t item = clusters_[index].item;
        // Blanks at the end of a line go where reading ends, whatever stands before them.
        const std::uint8_t level = index >= end_of_ink ? paragraph_level : items_[item].level;
        // One item can give two pieces: if its level is 1 and it ends in a blank, that blank gets
        // level 0 in a left-to-right paragraph and lands to the right of the word.
        if (pieces.empty() || clusters_[index - 1].item != item || pieces.back().level != level)
            pieces.push_back({index, index, level});
        pieces.back().end = index + 1;
    }
    return pieces;
}

// Shares the width of a cluster evenly among its characters, so that carets can stop inside a
// ligature: a width of 10 for two characters gives two cells of 5. Cells are added from left to
// right, which at an odd level means the last character first.
void Builder::PlaceCells(const Cluster& cluster, std::uint8_t level, double x, PlacedLine& line)
{
    std::vector<std::uint32_t> starts;
    for (std::uint32_t unit = cluster.first; unit < cluster.end; ++unit)
        if (unit == cluster.first || boundaries_[unit].begins_character) starts.push_back(unit);
    const double width = cluster.width / double(starts.size());
    for (std::size_t place = 0; place < starts.size(); ++place) {
        const std::size_t index = level & 1 ? starts.size() - 1 - place : place;
        const std::uint32_t end = index + 1 < starts.size() ? starts[index + 1] : cluster.end;
        line.cells.push_back({x + width * double(place), width, starts[index], end - starts[index], level});
    }
}

// Adds one run with its cells. `x` is the left end of the piece in both directions; the caller
// moves on by the width of the run added here.
void Builder::PlacePiece(const Piece& piece, double x, PlacedLine& line)
{
    const Item& item = items_[clusters_[piece.first].item];
    const Style& style = styles_[item.style];
    const bool is_reversed = piece.level & 1;
    PlacedRun run{x, 0, style.rise, {}, style.underline, style.strikethrough, style.effect};
    run.glyphs.face = item.face;
    run.glyphs.em_size = style.size;
    run.glyphs.bidi_level = piece.level;
    run.glyphs.text_end = clusters_[piece.end - 1].end;
    for (std::uint32_t index = piece.first; index < piece.end; ++index) {
        const Cluster& cluster = clusters_[index];
        run.width += cluster.width;
        // In a reversed cluster with the glyphs 4 to 6, this takes 6, 5 and 4.
        for (std::uint32_t glyph = cluster.first_glyph; glyph < cluster.end_glyph; ++glyph) {
            // Glyphs come in the order of display; a run that goes to the left wants the rightmost first.
            const ShapedGlyph& shaped =
                item.glyphs[is_reversed ? cluster.first_glyph + cluster.end_glyph - 1 - glyph : glyph];
            run.glyphs.glyphs.push_back(shaped.glyph);
            run.glyphs.clusters.push_back(shaped.cluster);
            run.glyphs.advances.push_back(float(shaped.advance * style.size));
            const double along = (is_reversed ? -1 : 1) * shaped.offset_x * style.size;
            run.glyphs.offsets.push_back({float(along), float(shaped.offset_y * style.size)});
        }
    }
    // Cells go from left to right, unlike the glyphs above, so a reversed piece starts with its
    // last cluster.
    for (std::uint32_t place = 0; place < piece.end - piece.first; ++place) {
        const Cluster& cluster = clusters_[is_reversed ? piece.end - 1 - place : piece.first + place];
        PlaceCells(cluster, piece.level, x, line);
        x += cluster.width;
    }
    line.runs.push_back(std::move(run));
}

/// Moves `end` to the front until an ellipsis has room behind the line, and answers the width of what is left.
double Builder::Shorten(std::uint32_t first, std::uint32_t& end, std::optional<PlacedRun>& ellipsis)
{
    // The first cluster of the line gives the ellipsis its font, size and effect. There is one,
    // since `PlaceLine` calls this for lines wider than `width_`.
    const Style& style = styles_[items_[clusters_[first].item].style];
    FacePtr face = source_.GetFace(style.font);
    if (faces_ && !(face && face->HasCharacter(u'…')))
        face = faces_->GetFaces(u"…", GetBoundaries(u"…"), 0, 1, style.font).front().face;
    if (!face) return 0;
    const std::uint16_t glyph = face->GetGlyph(0x2026);
    ellipsis.emplace();
    ellipsis->glyphs.face = face;
    ellipsis->glyphs.em_size = style.size;
    ellipsis->glyphs.glyphs = {glyph};
    ellipsis->width = face->GetAdvance(glyph) * style.size / face->GetMetrics().units_per_em;
    ellipsis->effect = style.effect;
    double width = 0;
    // In a width of 50, with an ellipsis of 8 and clusters of 10, four clusters stay: 40 + 8 fits,
    // 50 + 8 doesn't. If the first one is too wide already, the ellipsis stands alone.
    std::uint32_t index = first;
    while (index < end && width + clusters_[index].width + ellipsis->width <= width_) width += clusters_[index++].width;
    end = index;
    return width;
}

/// Which part of the text it has, and how high it is.
PlacedLine Builder::BeginLine(std::uint32_t first, std::uint32_t end, std::uint32_t end_of_ink)
{
    // Clusters follow the text without gaps, so a line ends where the first cluster of the next
    // one starts.
    const auto get_start = [&](std::uint32_t cluster) {
        return cluster < clusters_.size() ? clusters_[cluster].first : std::uint32_t(text_.size());
    };
    PlacedLine line;
    line.line.first = get_start(first);
    line.line.length = get_start(end) - line.line.first;
    // For "ab", two blanks and a line break of one unit, the length is 5, the trailing length 3
    // and the break length 1.
    if (end_of_ink < end) line.line.trailing_length = line.line.first + line.line.length - clusters_[end_of_ink].first;
    if (end > first && IsLineBreak(text_[clusters_[end - 1].first]))
        line.line.break_length = clusters_[end - 1].end - clusters_[end - 1].first;
    line.distance = MeasureLine(first, end, line.line);
    return line;
}

/// Gives it its place between the edges; answers where its first run begins.
double Builder::Align(PlacedLine& line) const
{
    const Paragraph paragraph = source_.GetParagraph(line.line.first);
    const bool is_right_to_left = line.line.is_right_to_left = paragraph.is_right_to_left;
    const double room = std::isfinite(width_) ? width_ - line.width : 0;
    // Of a text that is too long the beginning shows.
    const double indent = paragraph.alignment == Alignment::Leading || (room < 0 && format_.is_for_documents) ? 0
                          : paragraph.alignment == Alignment::Center                                          ? room / 2
                                                                                                              : room;
    // Blanks at the end hang over the edge on the side where reading ends.
    const double x = is_right_to_left ? room - indent - (line.full_width - line.width) : indent;
    line.start = is_right_to_left ? x + line.full_width : x;
    line.line.x = is_right_to_left ? x + line.full_width - line.width : x;
    line.line.width = line.width;
    return x;
}

PlacedLine Builder::PlaceLine(std::uint32_t first, std::uint32_t end, double width, double full_width)
{
    std::uint32_t end_of_ink = end;
    while (end_of_ink > first && IsBlankCluster(clusters_[end_of_ink - 1])) --end_of_ink;
    // Comes before any shortening, so the line still counts the units that an ellipsis hides.
    PlacedLine line = BeginLine(first, end, end_of_ink);

    std::uint32_t end_of_shown = end;
    std::optional<PlacedRun> ellipsis;
    if (format_.has_ellipsis && width > width_) {
        full_width = Shorten(first, end_of_shown, ellipsis);
        if (ellipsis) full_width += ellipsis->width;
        width = full_width;
        // Blanks before the ellipsis no longer end the line, so they keep the level of their item.
        end_of_ink = end_of_shown;
    }
    line.width = width;
    line.full_width = full_width;

    double x = Align(line);
    const bool is_right_to_left = line.line.is_right_to_left;
    // Reading ends on the left here: the ellipsis goes first and the text moves to the right by
    // its width.
    if (ellipsis && is_right_to_left) {
        ellipsis->x = x;
        x += ellipsis->width;
        line.runs.push_back(*ellipsis);
    }
    const std::vector<Piece> pieces = SplitLine(first, end_of_shown, end_of_ink, is_right_to_left);
    std::vector<std::uint8_t> levels;
    for (const Piece& piece : pieces) levels.push_back(piece.level);
    for (const std::uint32_t index : GetVisualOrder(levels)) {
        PlacePiece(pieces[index], x, line);
        x += line.runs.back().width;
    }
    if (ellipsis && !is_right_to_left) {
        ellipsis->x = x;
        line.runs.push_back(*ellipsis);
    }
    return line;
}

/// The room between two lines belongs to the upper one, so that carets and marks leave no gap.
static void PlaceBelow(PlacedLine& upper, PlacedLine& line)
{
    // With the upper line at 0, its baseline at 9, a distance of 20 and an ascent of 8, the new
    // baseline lies at 29. The line then starts at 21, and the upper one becomes 21 high.
    const double baseline = upper.line.top + upper.line.baseline + *line.distance;
    // Without this limit a small distance would give the upper line a negative height.
    line.line.top = std::max(upper.line.top, baseline - line.line.extent.ascent);
    line.line.baseline = baseline - line.line.top;
    upper.line.height = line.line.top - upper.line.top;
}

void Builder::BreakLines(LayoutResult& result)
{
    double top = 0;
    const auto add = [&](std::uint32_t first, std::uint32_t end, double width, double full_width) {
        PlacedLine line = PlaceLine(first, end, width, full_width);
        line.line.top = top;
        if (line.distance) {
            line.line.baseline = line.line.extent.ascent;
            line.line.height = line.line.extent.ascent + line.line.extent.descent;
            if (!result.content.empty()) PlaceBelow(result.content.back(), line);
        }
        // Read after `PlaceBelow`, which may have moved the line.
        top = line.line.top + line.line.height;
        result.metrics.width = std::max(result.metrics.width, line.width);
        result.metrics.full_width = std::max(result.metrics.full_width, line.full_width);
        result.content.push_back(std::move(line));
    };
    for (std::uint32_t first = 0; first < clusters_.size();) {
        double width = 0, full_width = 0;
        const std::uint32_t end = FindLineEnd(first, width, full_width);
        add(first, end, width, full_width);
        first = end;
    }
    const std::uint32_t end = std::uint32_t(clusters_.size());
    // This last line has no clusters and starts at the end of the text.
    if (result.content.empty() || result.content.back().line.break_length) add(end, end, 0, 0);
    result.metrics.height = top;
    result.metrics.line_count = std::uint32_t(result.content.size());
}

} // namespace

// Items and glyphs are made for the whole text before `width` plays a part. `height` serves the
// vertical alignment alone and cuts nothing off.
std::unique_ptr<const LayoutResult> BuildLayout(const std::u16string& text, const Format& format,
                                                const std::vector<StyledRange>& changes,
                                                const std::vector<Paragraph>& paragraphs, double width, double height,
                                                FaceSource* faces)
{
    auto result = std::make_unique<LayoutResult>();
    const LayoutSource source{text, format, paragraphs, faces};
    Builder(source, MakeItems(source, changes), width).BreakLines(*result);
    if (format.vertical_alignment != VerticalAlignment::Top && height >= 0 && std::isfinite(height)) {
        // Text of 60 in a height of 100 moves down by 20 when centred and by 40 at the bottom.
        // Text that is too high has negative room and moves up.
        const double room = height - result->metrics.height;
        for (PlacedLine& line : result->content)
            line.line.top += format.vertical_alignment == VerticalAlignment::Center ? room / 2 : room;
    }
    // Copied after the shift, so that `lines` and `content` have the same tops.
    for (const PlacedLine& line : result->content) result->lines.push_back(line.line);
    return result;
}

} // namespace QV::Text
