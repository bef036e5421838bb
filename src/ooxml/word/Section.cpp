#include "ooxml/word/Section.h"

#include "ooxml/Limits.h"

#include <algorithm>
#include <cmath>

namespace QV::OOXML::Word {

std::vector<SColumn> CTextColumns::GetColumns(double total_width) const
{
    // Less than this holds no word, and each takes as much room as a whole line.
    constexpr double least = 20;
    std::vector<SColumn> shown;
    double x = 0;
    for (const SColumn& column : columns) {
        if (x >= total_width) break;
        const double width = std::min(column.width, total_width - x);
        if (width >= least) shown.push_back({width, column.space});
        x += std::max(column.width, 0.) + column.space;
    }
    if (!shown.empty()) return shown;
    std::uint32_t number = count;
    const auto get_width = [&] { return (total_width - (number - 1) * space) / number; };
    while (number > 1 && get_width() < least) --number;
    return std::vector<SColumn>(number, {get_width(), space});
}

CPageSetup::CPageSetup(const CSection& section, const SDocSettings& settings)
    : page_(section.page),
      margins_(section.margins),
      gutter_(section.gutter),
      is_gutter_at_top_(settings.is_gutter_at_top),
      is_gutter_on_right_(section.is_rtl_gutter),
      header_distance_(section.header_distance),
      footer_distance_(section.footer_distance)
{}

qv_rect CPageSetup::GetHeaderRect() const
{
    const double width = page_.width - margins_.left - margins_.right;
    if (width <= 0) return {0, header_distance_, page_.width, header_extent_};
    return {margins_.left, header_distance_, width, header_extent_};
}

qv_rect CPageSetup::GetFooterRect() const
{
    qv_rect rect = GetHeaderRect();
    rect.y = page_.height - footer_distance_ - footer_extent_;
    rect.height = footer_extent_;
    return rect;
}

qv_rect CPageSetup::GetBodyRect() const
{
    const double bottom =
        margins_.bottom < 0 ? -margins_.bottom : std::max(margins_.bottom, footer_distance_ + footer_extent_);
    double top = std::abs(margins_.top) + (is_gutter_at_top_ ? gutter_ : 0);
    if (margins_.top >= 0) top = std::max(top, header_distance_ + header_extent_);
    const double left = margins_.left + (is_gutter_at_top_ || is_gutter_on_right_ ? 0 : gutter_);
    qv_rect rect{left, top, page_.width - margins_.right - left, page_.height - bottom - top};
    if (rect.width <= 0) rect.x = 0, rect.width = page_.width;
    if (rect.height <= 0) rect.y = 0, rect.height = page_.height;
    return rect;
}

} // namespace QV::OOXML::Word
