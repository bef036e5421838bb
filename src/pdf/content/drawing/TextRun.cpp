#include "pdf/content/drawing/TextRun.h"

namespace QV::PDF::Content {

namespace {

struct PlacedCode {
    EncodedCode code;
    double left = 0;
    double width = 0;
};

/// In the order in which they are read.
std::vector<PlacedCode> PlaceCodes(IFontEx& font, std::u16string_view text, bool by_glyph)
{
    std::vector<PlacedCode> codes;
    double left = 0;
    for (const char16_t character : text) {
        const EncodedCode code = font.GetEncoding().FindCode(character, by_glyph);
        const double width = font.GetGlyphMetrics().GetWidth(code.code);
        codes.push_back({code, left, width});
        left += width;
    }
    return codes;
}

} // namespace

double LayoutTextRun(IFontEx& font, std::u16string_view text, std::vector<TextItem>& items,
                     std::span<const std::uint32_t> order, std::optional<double> maximum, bool by_glyph)
{
    items.clear();
    const std::vector<PlacedCode> codes = PlaceCodes(font, text, by_glyph);
    double left = 0, right = 0, end = 0;
    for (std::size_t index = 0; index < codes.size(); ++index) {
        const PlacedCode& next = codes[order.empty() ? index : order[index]];
        const bool is_first = index == 0;
        const double new_left = is_first ? next.left : std::min(left, next.left);
        const double new_right = is_first ? next.left + next.width : std::max(right, next.left + next.width);
        if (maximum && new_right - new_left > *maximum) {
            // The run begins where its first character does.
            if (!items.empty() && items[0].bytes.empty()) items[0].adjustment += 1000 * left;
            break;
        }
        left = new_left, right = new_right;
        if (items.empty()) items.emplace_back();
        if (const double gap = next.left - end; gap != 0) {
            items.back().adjustment -= 1000 * gap;
            items.emplace_back();
        }
        for (std::uint32_t byte = 0; byte < next.code.length; ++byte)
            items.back().bytes += char(next.code.code >> 8 * byte);
        end = next.left + next.width;
    }
    return right - left;
}

} // namespace QV::PDF::Content
