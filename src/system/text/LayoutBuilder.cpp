// From text to lines of placed glyphs: fonts, shaping, breaking, and the order of display.
#include "base/Unicode.h"
#include "system/text/LayoutResult.h"

#include <array>
#include <cmath>
#include <numeric>
#include <set>

namespace QV::Text {

namespace {

constexpr double TabStopsInEm = 4;

struct Style {
    SFontChoice font;
    double size = 0;
    bool underline = false;
    bool strikethrough = false;
    double letter_spacing = 0;
    double rise = 0;
    double line_height = 0;
    ISmartPtr<IRefObject> effect{};
};

void Apply(const StyleChange& change, Style& style)
{
    if (change.font) style.font = *change.font;
    if (change.size) style.size = *change.size;
    if (change.underline) style.underline = *change.underline;
    if (change.strikethrough) style.strikethrough = *change.strikethrough;
    if (change.letter_spacing) style.letter_spacing = *change.letter_spacing;
    if (change.rise) style.rise = *change.rise;
    if (change.line_height) style.line_height = *change.line_height;
    if (change.effect) style.effect = *change.effect;
}

/// The changes that count at one place of a text, of which others may overlap: for each property the last one that sets
/// it.
class StyleSweep {
public:
    explicit StyleSweep(const std::vector<StyledRange>& changes) : changes_(changes) {}

    void Begin(std::uint32_t index)
    {
        ForEachProperty(index, [&](std::set<std::uint32_t>& setters) { setters.insert(index); });
    }
    void End(std::uint32_t index)
    {
        ForEachProperty(index, [&](std::set<std::uint32_t>& setters) { setters.erase(index); });
    }
    void ApplyTo(Style& style) const
    {
        std::set<std::uint32_t> last;
        for (const std::set<std::uint32_t>& setters : setters_)
            if (!setters.empty()) last.insert(*setters.rbegin());
        for (const std::uint32_t index : last) Apply(changes_[index].change, style);
    }

private:
    static constexpr std::size_t PropertyCount = 8;

    template<class Action>
    void ForEachProperty(std::uint32_t index, Action&& action)
    {
        const StyleChange& change = changes_[index].change;
        const bool are_set[PropertyCount] = {change.font.has_value(),           change.size.has_value(),
                                             change.underline.has_value(),      change.strikethrough.has_value(),
                                             change.letter_spacing.has_value(), change.rise.has_value(),
                                             change.line_height.has_value(),    change.effect.has_value()};
        for (std::size_t property = 0; property < PropertyCount; ++property)
            if (are_set[property]) action(setters_[property]);
    }

    const std::vector<StyledRange>& changes_;
    std::array<std::set<std::uint32_t>, PropertyCount> setters_;
};

bool IsLineBreak(char16_t unit)
{
    return (unit >= '\n' && unit <= '\r') || unit == 0x85 || unit == 0x2028 || unit == 0x2029;
}

/// Blanks at the end of a line may stand beyond its width.
bool IsBlank(char16_t unit)
{
    return unit == ' ' || unit == '\t' || IsLineBreak(unit) || unit == 0x1680 || unit == 0x3000 || unit == 0x205F ||
           (unit >= 0x2000 && unit <= 0x200B && unit != 0x2007);
}

/// Text of one style, face, direction and script.
struct Item {
    std::uint32_t first = 0;
    std::uint32_t end = 0;
    std::uint32_t style = 0;
    std::uint8_t level = 0;
    FacePtr face;
    std::vector<ShapedGlyph> glyphs;
};

/// What belongs together for the font: a letter with its accents, a ligature.
struct Cluster {
    std::uint32_t first = 0;
    std::uint32_t end = 0;
    std::uint32_t item = 0;
    std::uint32_t first_glyph = 0;
    std::uint32_t end_glyph = 0;
    double width = 0;
};

/// Clusters of one item and one level on a line.
struct Piece {
    std::uint32_t first = 0;
    std::uint32_t end = 0;
    std::uint8_t level = 0;
};

class Builder {
public:
    Builder(const std::u16string& text, const Format& format, const std::vector<Paragraph>& paragraphs, double width,
            FaceSource* faces)
        : text_(text),
          format_(format),
          paragraphs_(paragraphs),
          width_(width >= 0 && std::isfinite(width) ? width : INFINITY),
          faces_(faces)
    {}

    void FindStyles(const std::vector<StyledRange>& changes);
    void MakeItems();
    void MakeClusters();
    void BreakLines(LayoutResult& result);

private:
    FacePtr GetFace(const Style& style);
    void FindFaces();
    void FindFaces(std::uint32_t first, std::uint32_t end, const Style& style);
    void AddItem(std::uint32_t first, std::uint32_t end, const FacePtr& face);

    bool IsBlankCluster(const Cluster& cluster) const { return IsBlank(text_[cluster.first]); }
    std::uint32_t FindLineEnd(std::uint32_t first, double& width, double& full_width);
    PlacedLine PlaceLine(std::uint32_t first, std::uint32_t end, double width, double full_width);
    std::optional<double> MeasureLine(std::uint32_t first, std::uint32_t end, Layout::Line& line);
    std::vector<Piece> SplitLine(std::uint32_t first, std::uint32_t end, std::uint32_t end_of_ink,
                                 std::uint8_t paragraph_level) const;
    void PlacePiece(const Piece& piece, double x, PlacedLine& line);
    void PlaceCells(const Cluster& cluster, std::uint8_t level, double x, PlacedLine& line);
    double Shorten(std::uint32_t first, std::uint32_t& end, std::optional<PlacedRun>& ellipsis);

    Paragraph GetParagraph(std::uint32_t unit) const;
    void FindLevels();
    void SpaceGlyphs(const Style& style, std::vector<ShapedGlyph>& glyphs) const;
    double GetTabWidth(const Cluster& cluster, double x) const;

    const std::u16string& text_;
    const Format& format_;
    const std::vector<Paragraph>& paragraphs_;
    double width_;
    FaceSource* faces_;
    std::vector<Style> styles_;
    /// Index of the style of each unit, and of what follows the text.
    std::vector<std::uint32_t> style_of_unit_;
    std::vector<Boundary> boundaries_;
    std::vector<std::uint8_t> levels_;
    std::vector<FaceStretch> faces_of_text_;
    std::vector<Item> items_;
    std::vector<Cluster> clusters_;
};

void Builder::FindStyles(const std::vector<StyledRange>& changes)
{
    const std::uint32_t size = std::uint32_t(text_.size());
    struct Border {
        std::uint32_t place, change;
        bool is_end;
    };
    std::vector<Border> borders;
    for (std::uint32_t index = 0; index < changes.size(); ++index) {
        const StyledRange& range = changes[index];
        if (range.first >= range.end || range.first > size) continue;
        borders.push_back({std::min(range.first, size), index, false});
        // What is typed behind the text goes on in the style of its end.
        if (range.end < size) borders.push_back({range.end, index, true});
    }
    std::ranges::sort(borders, {}, &Border::place);
    style_of_unit_.resize(size + 1);
    StyleSweep sweep(changes);
    auto next = borders.begin();
    for (std::uint32_t place = 0; place <= size;) {
        for (; next != borders.end() && next->place == place; ++next)
            next->is_end ? sweep.End(next->change) : sweep.Begin(next->change);
        const std::uint32_t end = next == borders.end() ? size + 1 : next->place;
        Style style{format_.font, format_.size};
        sweep.ApplyTo(style);
        std::fill(style_of_unit_.begin() + place, style_of_unit_.begin() + end, std::uint32_t(styles_.size()));
        styles_.push_back(std::move(style));
        place = end;
    }
}

FacePtr Builder::GetFace(const Style& style)
{
    if (format_.face && style.font == format_.font) return format_.face;
    return faces_ ? faces_->GetFace(style.font) : nullptr;
}

/// A font goes on through all that differs in other ways only.
void Builder::FindFaces()
{
    const std::uint32_t size = std::uint32_t(text_.size());
    for (std::uint32_t first = 0; first < size;) {
        const Style& style = styles_[style_of_unit_[first]];
        std::uint32_t end = first + 1;
        while (end < size && (style_of_unit_[end] == style_of_unit_[end - 1] ||
                              styles_[style_of_unit_[end]].font == style.font || !boundaries_[end].begins_character))
            ++end;
        FindFaces(first, end, style);
        first = end;
    }
}

void Builder::FindFaces(std::uint32_t first, std::uint32_t end, const Style& style)
{
    const auto find_others = [&](std::uint32_t start, std::uint32_t behind) {
        std::ranges::move(faces_->GetFaces(text_, boundaries_, start, behind, style.font),
                          std::back_inserter(faces_of_text_));
    };
    if (!format_.face || style.font != format_.font)
        return faces_ ? find_others(first, end) : faces_of_text_.push_back({end, nullptr});
    const auto shows = [&](std::uint32_t start, std::uint32_t behind) {
        for (std::size_t unit = start; unit < behind;) {
            const char32_t character = NextCodePoint(text_, unit);
            if (!NeedsNoGlyph(character) && !format_.face->HasCharacter(character)) return false;
        }
        return true;
    };
    while (first < end) {
        const auto [next, is_shown] = FindStretch(text_, boundaries_, first, end, shows);
        if (is_shown || !faces_)
            faces_of_text_.push_back({next, format_.face});
        else
            find_others(first, next);
        first = next;
    }
}

/// Without a format of its own the whole text is one.
Paragraph Builder::GetParagraph(std::uint32_t unit) const
{
    if (paragraphs_.empty()) return {std::uint32_t(text_.size()), format_.alignment, format_.is_right_to_left};
    const auto found = std::ranges::partition_point(paragraphs_, [&](const Paragraph& one) { return one.end <= unit; });
    return found == paragraphs_.end() ? paragraphs_.back() : *found;
}

void Builder::FindLevels()
{
    const std::uint32_t size = std::uint32_t(text_.size());
    for (std::uint32_t first = 0; first < size;) {
        const bool is_right_to_left = GetParagraph(first).is_right_to_left;
        std::uint32_t end = first;
        while (end < size && GetParagraph(end).is_right_to_left == is_right_to_left)
            end = std::clamp(GetParagraph(end).end, end + 1, size);
        std::ranges::copy(GetBidiLevels(std::u16string_view(text_).substr(first, end - first), is_right_to_left),
                          std::back_inserter(levels_));
        first = end;
    }
}

/// All glyphs of a character move together.
void Builder::SpaceGlyphs(const Style& style, std::vector<ShapedGlyph>& glyphs) const
{
    if (!(style.size > 0) || (style.letter_spacing == 0 && !format_.comb)) return;
    for (std::size_t first = 0, end = 0; first < glyphs.size(); first = end) {
        double width = 0;
        for (; end < glyphs.size() && glyphs[end].cluster == glyphs[first].cluster; ++end) width += glyphs[end].advance;
        double added = style.letter_spacing / style.size;
        if (format_.comb) {
            const double moved = (format_.comb->cell / style.size - width) / 2;
            for (std::size_t index = first; index < end; ++index) glyphs[index].offset_x += float(moved);
            added = format_.comb->pitch / style.size - width;
        }
        glyphs[end - 1].advance += float(added);
    }
}

void Builder::AddItem(std::uint32_t first, std::uint32_t end, const FacePtr& face)
{
    Item item{first, end, style_of_unit_[first], levels_[first], face, {}};
    if (face && !IsLineBreak(text_[first]) && text_[first] != '\t') {
        constexpr char16_t first_joining_letter = 0x590;
        const auto joins = [](char16_t unit) { return unit >= first_joining_letter; };
        const std::u16string_view text = std::u16string_view(text_).substr(first, end - first);
        const bool keeps_letters = format_.is_for_documents && std::ranges::none_of(text, joins);
        const std::uint32_t shaping =
            (keeps_letters ? Shaping::NoLigatures : 0) | (format_.comb ? Shaping::NoKerning : 0);
        ShapeRun(*face, text_, first, end, item.level & 1, item.glyphs, shaping);
        const Style& style = styles_[item.style];
        if (faces_) faces_->FitAdvances(style.font, *face, text_, end, item.glyphs);
        SpaceGlyphs(style, item.glyphs);
    }
    items_.push_back(std::move(item));
}

void Builder::MakeItems()
{
    FindLevels();
    boundaries_ = GetBoundaries(text_);
    FindFaces();

    std::uint32_t start = 0;
    FacePtr face;
    auto stretch = faces_of_text_.begin();
    const auto is_alone = [this](std::uint32_t unit) { return IsLineBreak(text_[unit]) || text_[unit] == '\t'; };
    for (const std::uint32_t end : GetRunEnds(text_, levels_)) {
        for (std::uint32_t unit = start; unit < end;) {
            std::uint32_t next = unit + 1;
            while (next < end && !boundaries_[next].begins_character) ++next;
            const std::uint32_t style = style_of_unit_[unit];
            while (stretch->end <= unit) ++stretch;
            const FacePtr wanted = is_alone(unit) ? GetFace(styles_[style]) : stretch->face;
            const bool continues =
                unit > start && wanted == face && style == style_of_unit_[start] && !is_alone(unit) && !is_alone(start);
            if (!continues) {
                if (unit > start) AddItem(start, unit, face);
                start = unit;
                face = wanted;
            }
            unit = next;
        }
        if (end > start) AddItem(start, end, face);
        start = end;
    }
}

void Builder::MakeClusters()
{
    for (std::uint32_t index = 0; index < items_.size(); ++index) {
        const Item& item = items_[index];
        const std::size_t first_cluster = clusters_.size();
        const double size = styles_[item.style].size;
        for (std::uint32_t glyph = 0; glyph < item.glyphs.size(); ++glyph) {
            const ShapedGlyph& shaped = item.glyphs[glyph];
            if (clusters_.size() == first_cluster || clusters_.back().first != shaped.cluster)
                clusters_.push_back({shaped.cluster, 0, index, glyph, glyph, 0});
            clusters_.back().end_glyph = glyph + 1;
            clusters_.back().width += shaped.advance * size;
        }
        if (item.level & 1) std::reverse(clusters_.begin() + std::ptrdiff_t(first_cluster), clusters_.end());
        if (clusters_.size() == first_cluster) clusters_.push_back({item.first, item.end, index, 0, 0, 0});
        for (std::size_t cluster = first_cluster; cluster < clusters_.size(); ++cluster)
            clusters_[cluster].end = cluster + 1 < clusters_.size() ? clusters_[cluster + 1].first : item.end;
    }
}

double Builder::GetTabWidth(const Cluster& cluster, double x) const
{
    const Item& item = items_[cluster.item];
    const double size = styles_[item.style].size;
    constexpr double blanks = 4;
    if (format_.is_for_documents && item.face)
        return blanks * size * item.face->GetAdvance(item.face->GetGlyph(' ')) / item.face->GetMetrics().units_per_em;
    const double stop = TabStopsInEm * size;
    return stop > 0 ? (std::floor(x / stop + 1e-6) + 1) * stop - x : 0;
}

/// Answers the cluster behind the line.
std::uint32_t Builder::FindLineEnd(std::uint32_t first, double& width, double& full_width)
{
    // What was laid out to its own width must fit into that width again.
    const double rounding = format_.is_for_documents ? 0.001 * format_.size : 0;
    const double bound = width_ * (1 + 1e-9) + 1e-6 + rounding;
    std::uint32_t last_break = first;
    double width_at_break = 0, full_width_at_break = 0;
    width = full_width = 0;
    for (std::uint32_t index = first; index < clusters_.size(); ++index) {
        Cluster& cluster = clusters_[index];
        if (IsLineBreak(text_[cluster.first])) return index + 1;
        if (text_[cluster.first] == '\t') cluster.width = GetTabWidth(cluster, full_width);
        if (index > first && boundaries_[cluster.first].may_break_line) {
            last_break = index;
            width_at_break = width;
            full_width_at_break = full_width;
        }
        const bool is_blank = IsBlankCluster(cluster);
        if (format_.wraps && !is_blank && index > first && full_width + cluster.width > bound) {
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
        line.height = std::max(line.height, (metrics.ascent + metrics.descent + metrics.line_gap) * unit);
        line.baseline = std::max(line.baseline, (metrics.ascent + metrics.line_gap) * unit);
        const FontExtent extent = faces_ ? faces_->GetExtent(style.font, *face) : FontExtent();
        line.extent.ascent = std::max(line.extent.ascent, extent.ascent * style.size + style.rise);
        line.extent.descent = std::max(line.extent.descent, extent.descent * style.size - style.rise);
    };
    for (std::uint32_t index = first; index < end; ++index) {
        const Item& item = items_[clusters_[index].item];
        if (index == first || clusters_[index].item != clusters_[index - 1].item)
            include(item.face, styles_[item.style]);
    }
    if (first == end) {
        const Style& style = styles_[style_of_unit_[line.first]];
        include(GetFace(style), style);
    }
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
        if (pieces.empty() || clusters_[index - 1].item != item || pieces.back().level != level)
            pieces.push_back({index, index, level});
        pieces.back().end = index + 1;
    }
    return pieces;
}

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
    const Style& style = styles_[items_[clusters_[first].item].style];
    FacePtr face = GetFace(style);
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
    std::uint32_t index = first;
    while (index < end && width + clusters_[index].width + ellipsis->width <= width_) width += clusters_[index++].width;
    end = index;
    return width;
}

PlacedLine Builder::PlaceLine(std::uint32_t first, std::uint32_t end, double width, double full_width)
{
    PlacedLine line;
    line.line.first = first < clusters_.size() ? clusters_[first].first : std::uint32_t(text_.size());
    line.line.length = (end < clusters_.size() ? clusters_[end].first : std::uint32_t(text_.size())) - line.line.first;
    std::uint32_t end_of_ink = end;
    while (end_of_ink > first && IsBlankCluster(clusters_[end_of_ink - 1])) --end_of_ink;
    if (end_of_ink < end) line.line.trailing_length = line.line.first + line.line.length - clusters_[end_of_ink].first;
    if (end > first && IsLineBreak(text_[clusters_[end - 1].first]))
        line.line.break_length = clusters_[end - 1].end - clusters_[end - 1].first;
    line.distance = MeasureLine(first, end, line.line);

    std::uint32_t end_of_shown = end;
    std::optional<PlacedRun> ellipsis;
    if (format_.has_ellipsis && width > width_) {
        full_width = Shorten(first, end_of_shown, ellipsis);
        if (ellipsis) full_width += ellipsis->width;
        width = full_width;
        end_of_ink = end_of_shown;
    }
    line.width = width;
    line.full_width = full_width;

    const Paragraph paragraph = GetParagraph(line.line.first);
    const bool is_right_to_left = line.line.is_right_to_left = paragraph.is_right_to_left;
    const double room = std::isfinite(width_) ? width_ - width : 0;
    // Of a text that is too long the beginning shows.
    const double indent = paragraph.alignment == Alignment::Leading || (room < 0 && format_.is_for_documents) ? 0
                          : paragraph.alignment == Alignment::Center                                          ? room / 2
                                                                                                              : room;
    // Blanks at the end hang over the edge on the side where reading ends.
    double x = is_right_to_left ? room - indent - (full_width - width) : indent;
    line.start = is_right_to_left ? x + full_width : x;
    line.line.x = is_right_to_left ? x + full_width - width : x;
    line.line.width = width;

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
    const double baseline = upper.line.top + upper.line.baseline + *line.distance;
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
    if (result.content.empty() || result.content.back().line.break_length) add(end, end, 0, 0);
    result.metrics.height = top;
    result.metrics.line_count = std::uint32_t(result.content.size());
}

} // namespace

std::unique_ptr<const LayoutResult> BuildLayout(const std::u16string& text, const Format& format,
                                                const std::vector<StyledRange>& changes,
                                                const std::vector<Paragraph>& paragraphs, double width, double height,
                                                FaceSource* faces)
{
    auto result = std::make_unique<LayoutResult>();
    Builder builder(text, format, paragraphs, width, faces);
    builder.FindStyles(changes);
    builder.MakeItems();
    builder.MakeClusters();
    builder.BreakLines(*result);
    if (format.vertical_alignment != VerticalAlignment::Top && height >= 0 && std::isfinite(height)) {
        const double room = height - result->metrics.height;
        for (PlacedLine& line : result->content)
            line.line.top += format.vertical_alignment == VerticalAlignment::Center ? room / 2 : room;
    }
    for (const PlacedLine& line : result->content) result->lines.push_back(line.line);
    return result;
}

} // namespace QV::Text
