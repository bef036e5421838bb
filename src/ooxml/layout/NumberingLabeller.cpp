#include "ooxml/layout/NumberingLabeller.h"

#include "base/Numbers.h"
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
    made.start = choose(&Word::CLevel::start).value_or(1);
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
    const auto [entry, is_new] = lists_.try_emplace(num_id);
    SList& list = entry->second;
    const Word::CNumberingInstance* instance = is_new ? numbering_.FindNumberingInstance(num_id) : nullptr;
    if (!instance || !instance->abstract) return list;
    list.counters = &counters_[instance->abstract];
    for (const Word::CLevel& level : instance->abstract->GetLevels()) {
        const Word::CLevel* changes = instance->FindLevelOverride(level.index);
        list.levels.push_back(MakeLevel(level, changes));
        if (changes && changes->begins_anew) list.counters->erase(level.index);
    }
    for (const Word::CLevel& level : instance->overrides)
        if (level.IsWhole() && !instance->abstract->FindLevel(level.index))
            list.levels.push_back(MakeLevel(level, nullptr));
    return list;
}

/// That level, or the nearest one above it.
const CNumberingLabeller::SLevel* CNumberingLabeller::FindLevel(const SList& list, std::int32_t index)
{
    const SLevel* found = nullptr;
    for (const SLevel& level : list.levels)
        if (level.index <= index && (!found || level.index > found->index)) found = &level;
    return found;
}

std::u16string CNumberingLabeller::GetLabel(const Word::CNumberingProperties& numbering)
{
    const std::int32_t num_id = numbering.num_id.value_or(0);
    if (!num_id) return {};
    const SList& list = GetList(num_id);
    const SLevel* level = FindLevel(list, numbering.level.value_or(0));
    if (!level) return {};
    const auto [counter, begins] = list.counters->try_emplace(level->index, level->start);
    if (!begins) counter->second = GetNextNumber(counter->second);
    for (const SLevel& other : list.levels) {
        // What was passed over counts as if it had been there.
        if (other.index < level->index) list.counters->try_emplace(other.index, other.start);
        if (other.index > level->index && (!other.restart || level->index < *other.restart))
            list.counters->erase(other.index);
    }
    const std::u16string text = ExpandText(list, *level);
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
        const auto counter = list.counters->find(named->index);
        const std::int32_t value = counter == list.counters->end() ? named->start : counter->second;
        expanded += FormatListNumber(value, level.is_legal ? NumberFormat::Decimal : named->format);
    }
    return expanded;
}

} // namespace QV::OOXML
