#include "ooxml/layout/NumberingLabeller.h"

#include "fonts/SymbolCharacters.h"
#include "platform/text/TextHelpers.h"

#include <algorithm>

namespace QV::OOXML {

using Word::NumberFormat;

static std::u16string ToText(std::int32_t value)
{
    const std::string digits = std::to_string(value);
    return {digits.begin(), digits.end()};
}

/// a to z, then aa to zz, and so on.
static std::u16string FormatListLetter(std::int32_t value, bool upper)
{
    constexpr std::int32_t most = 780;
    if (value < 1 || value > most) return ToText(value);
    return std::u16string(std::size_t((value - 1) / 26 + 1), char16_t((upper ? u'A' : u'a') + (value - 1) % 26));
}

std::u16string FormatListNumber(std::int32_t value, NumberFormat format)
{
    const bool upper = format == NumberFormat::UpperLetter || format == NumberFormat::UpperRoman;
    switch (format) {
    case NumberFormat::None: return {};
    case NumberFormat::LowerLetter:
    case NumberFormat::UpperLetter: return FormatListLetter(value, upper);
    case NumberFormat::LowerRoman:
    case NumberFormat::UpperRoman:
        return value > 0 && value < 10000 ? FormatRomanNumeral(std::uint32_t(value), upper) : ToText(value);
    default: return ToText(value);
    }
}

CNumberingLabeller::SLevel CNumberingLabeller::MakeLevel(const Word::CLevel& level, const Word::CLevel* changes)
{
    const auto choose = [&](auto member) { return changes && changes->*member ? changes->*member : level.*member; };
    SLevel made;
    made.index = level.index;
    made.counter = made.start = choose(&Word::CLevel::start).value_or(1);
    made.restart = choose(&Word::CLevel::restart);
    made.format = choose(&Word::CLevel::format).value_or(NumberFormat::Decimal);
    made.is_legal = level.is_legal || (changes && changes->is_legal);
    made.text = choose(&Word::CLevel::text).value_or(u"%" + ToText(level.index + 1) + u".");
    const auto& fonts = changes && changes->run.fonts ? changes->run.fonts : level.run.fonts;
    if (fonts) made.font = fonts->high_ansi.value_or(u"");
    return made;
}

CNumberingLabeller::SList& CNumberingLabeller::GetList(std::int32_t num_id)
{
    const auto [list, is_new] = lists_.try_emplace(num_id);
    const Word::CNumberingInstance* instance = is_new ? numbering_.FindNumberingInstance(num_id) : nullptr;
    if (instance && instance->abstract)
        for (const Word::CLevel& level : instance->abstract->levels)
            list->second.levels.push_back(MakeLevel(level, instance->FindLevelOverride(level.index)));
    return list->second;
}

/// That level, or the nearest one above it.
std::optional<std::size_t> CNumberingLabeller::FindLevel(const SList& list, std::int32_t index)
{
    std::optional<std::size_t> found;
    for (std::size_t level = 0; level < list.levels.size(); ++level) {
        const std::int32_t next = list.levels[level].index;
        if (next <= index && (!found || next > list.levels[*found].index)) found = level;
    }
    return found;
}

std::u16string CNumberingLabeller::GetLabel(const Word::CNumberingProperties& numbering)
{
    const std::int32_t num_id = numbering.num_id.value_or(0);
    if (!num_id) return {};
    SList& list = GetList(num_id);
    const std::optional<std::size_t> found = FindLevel(list, numbering.level.value_or(0));
    if (!found) return {};
    SLevel& level = list.levels[*found];
    if (list.last) {
        const std::int32_t last = list.levels[*list.last].index;
        for (SLevel& deeper : list.levels) {
            if (deeper.index <= level.index || deeper.index > last) continue;
            const bool is_reset = !deeper.restart || level.index < *deeper.restart;
            // A level that never begins anew counts on when it comes again.
            deeper.counter = is_reset ? deeper.start : deeper.counter + 1;
        }
        if (level.index <= last) ++level.counter;
    }
    list.last = found;
    const std::u16string text = ExpandText(list, level);
    return text.empty() ? text : text + u' ';
}

std::u16string CNumberingLabeller::ExpandText(const SList& list, const SLevel& level)
{
    if (level.format == NumberFormat::Bullet) {
        std::u16string bullet = level.text.empty() ? u"\u2022" : level.text;
        for (char16_t& unit : bullet) unit = GetSymbolCharacter(level.font, unit).value_or(unit);
        return bullet;
    }
    std::u16string expanded;
    for (std::size_t unit = 0; unit < level.text.size(); ++unit) {
        const char16_t digit = unit + 1 < level.text.size() ? level.text[unit + 1] : u' ';
        if (level.text[unit] != u'%' || digit < u'0' || digit > u'9') {
            expanded += level.text[unit];
            continue;
        }
        ++unit;
        const auto named = std::ranges::find(list.levels, digit - u'1', &SLevel::index);
        if (named == list.levels.end()) continue;
        expanded += FormatListNumber(named->counter, level.is_legal ? NumberFormat::Decimal : named->format);
    }
    return expanded;
}

} // namespace QV::OOXML
