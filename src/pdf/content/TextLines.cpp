#include "pdf/content/TextLines.h"

#include "platform/TextRegion.h"

#include <limits>

namespace QV::PDF::Content {

namespace {

/// What has no place of its own stands at the right edge of the glyph before it.
qv_quad GetRightEdge(const qv_quad& quad)
{
    return {quad.p1, quad.p1, quad.p3, quad.p3};
}

void Append(ExtractedText& result, std::u16string_view text, const qv_quad& quad, std::uint32_t glyph)
{
    for (std::size_t index = 0; index < text.size(); ++index) result.quads.push_back(index ? GetRightEdge(quad) : quad);
    result.glyph_numbers.insert(result.glyph_numbers.end(), text.size(), glyph);
    result.text += text;
}

void AppendSeparator(ExtractedText& result, std::u16string_view separator)
{
    if (separator.empty()) return;
    const qv_quad edge = result.quads.empty() ? qv_quad() : GetRightEdge(result.quads.back());
    Append(result, separator, edge, ExtractedText::NoGlyph);
}

/// From top to bottom, with those on one height joined.
std::vector<TextLine> MergeLines(std::vector<TextLine> lines)
{
    std::multimap<double, TextLine> merged;
    const auto is_near = [&](const auto& entry, const TextLine& line) {
        return std::fabs(entry.first - line.origin.y) < entry.second.height / 2;
    };
    for (TextLine& line : lines) {
        auto found = merged.lower_bound(line.origin.y);
        if ((found == merged.end() || !is_near(*found, line)) && found != merged.begin()) --found;
        if (found == merged.end() || !is_near(*found, line)) {
            merged.emplace(line.origin.y, std::move(line));
            continue;
        }
        TextLine& other = found->second;
        other.height = std::max(other.height, line.height);
        std::move(line.glyphs.begin(), line.glyphs.end(), std::back_inserter(other.glyphs));
    }
    std::vector<TextLine> ordered;
    for (auto& [height, line] : merged) ordered.push_back(std::move(line));
    return ordered;
}

/// Numbers in tables are often set over a row of blanks, and marks above letters may say that they are one. For glyphs
/// from left to right, where gaps are measured anyway.
void RemoveCoveredBlanks(std::vector<TextGlyph>& glyphs)
{
    double covered = -std::numeric_limits<double>::infinity();
    const auto is_covered = [&](const TextGlyph& glyph) {
        if (glyph.text != u" ") {
            covered = std::max(covered, glyph.box.GetMaxX());
            return false;
        }
        return glyph.box.IsEmpty() || glyph.box.GetCenter().x < covered;
    };
    std::erase_if(glyphs, is_covered);
}

void AppendLine(ExtractedText& result, const TextLine& line, std::uint32_t options)
{
    const bool is_ordered = options & TextOption::OrderCharacters;
    const TextGlyph* previous = nullptr;
    for (const TextGlyph& glyph : line.glyphs) {
        if (is_ordered && previous && !previous->text.ends_with(u' ') && !glyph.text.starts_with(u' '))
            AppendSeparator(result, GetGapText(MeasureGap(previous->box, glyph.box, previous->widest_gap), options));
        Append(result, glyph.text, glyph.quad, glyph.number);
        AppendSeparator(result, glyph.gap);
        previous = &glyph;
    }
}

} // namespace

TextGap MeasureGap(const qv_rect& left, const qv_rect& right, double widest_gap)
{
    const double gap = right.x - left.GetMaxX();
    return gap > 4 * left.height ? TextGap::Column : gap > widest_gap ? TextGap::Space : TextGap::None;
}

std::u16string_view GetGapText(TextGap gap, std::uint32_t options)
{
    if (gap == TextGap::None) return {};
    if (gap == TextGap::Column && options & TextOption::Tabs) return u"\t";
    return options & TextOption::Spaces ? u" " : u"";
}

std::u16string_view GetLineEnd(std::uint32_t options)
{
    if (!(options & TextOption::Lines)) return GetGapText(TextGap::Space, options);
    return options & TextOption::BareReturns ? u"\r" : u"\r\n";
}

void JoinLines(ExtractedText& result, std::vector<TextLine> lines, std::uint32_t options)
{
    if (options & TextOption::OrderLines) lines = MergeLines(std::move(lines));
    for (TextLine& line : lines) {
        if (options & TextOption::OrderCharacters) {
            std::stable_sort(line.glyphs.begin(), line.glyphs.end(),
                             [](const TextGlyph& a, const TextGlyph& b) { return a.box.x < b.box.x; });
            if (options & TextOption::Spaces) RemoveCoveredBlanks(line.glyphs);
        }
        ExtractedText joined;
        AppendLine(joined, line, options);
        if (options & TextOption::OrderCharacters && options & TextOption::RightToLeft)
            ReverseRightToLeftRuns(joined.text, &joined.quads, &joined.glyph_numbers);
        result.text += joined.text;
        result.quads.insert(result.quads.end(), joined.quads.begin(), joined.quads.end());
        result.glyph_numbers.insert(result.glyph_numbers.end(), joined.glyph_numbers.begin(),
                                    joined.glyph_numbers.end());
        if (options & TextOption::Lines || !result.text.ends_with(u' ')) AppendSeparator(result, GetLineEnd(options));
    }
}

} // namespace QV::PDF::Content
