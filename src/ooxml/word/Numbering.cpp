#include "ooxml/word/Numbering.h"

#include "ooxml/Limits.h"
#include "ooxml/word/PropertyReader.h"

#include <algorithm>
#include <map>

namespace QV::OOXML::Word {

namespace {

const SWord<NumberFormat> number_formats[] = {
    {u"none", NumberFormat::None},
    {u"bullet", NumberFormat::Bullet},
    {u"lowerLetter", NumberFormat::LowerLetter},
    {u"upperLetter", NumberFormat::UpperLetter},
    {u"lowerRoman", NumberFormat::LowerRoman},
    {u"upperRoman", NumberFormat::UpperRoman},
    {u"russianLower", NumberFormat::RussianLower},
    {u"russianUpper", NumberFormat::RussianUpper},
};
const SWord<MultiLevelType> multi_level_types[] = {
    {u"multilevel", MultiLevelType::Multilevel},
    {u"hybridMultilevel", MultiLevelType::HybridMultilevel},
};

std::int32_t GetNumber(const XML::Node& element, std::u16string_view attribute = u"val")
{
    return GetIntAttribute(&element, attribute).value_or(0);
}

CLevel ReadLevel(const XML::Node& element)
{
    CLevel level;
    level.index = GetNumber(element, u"ilvl");
    for (const XML::Node& child : CElements(&element)) {
        const std::u16string_view name = child.GetLocalName();
        const auto value = GetAttribute(&child, u"val");
        if (name == u"lvlText" && value) level.text = *value;
        if (name == u"numFmt") level.format = ParseNumberFormat(value.value_or(u""));
        if (name == u"pPr") level.paragraph = ReadParagraphProperties(&child);
        if (name == u"rPr") level.run = ReadRunProperties(&child);
        if (name == u"start") level.start = GetNumber(child);
        if (name == u"lvlRestart") level.restart = GetNumber(child);
        if (name == u"isLgl") level.is_legal = IsTrueElement(child);
        if (name == u"pStyle" && value) level.paragraph_style = *value;
    }
    return level;
}

/// The "ilvl" of the override counts, not that of the level in it.
CLevel ReadLevelOverride(const XML::Node& element)
{
    const XML::Node* inner = FindChild(&element, u"lvl");
    CLevel level = inner ? ReadLevel(*inner) : CLevel();
    level.index = GetIntAttribute(&element, u"ilvl").value_or(level.index);
    if (const XML::Node* start = FindChild(&element, u"startOverride")) {
        level.start = GetNumber(*start);
        level.begins_anew = true;
    }
    return level;
}

CAbstractNum ReadAbstractNum(const XML::Node& element)
{
    CAbstractNum numbering;
    numbering.id = GetNumber(element, u"abstractNumId");
    for (const XML::Node& child : CElements(&element)) {
        if (child.GetLocalName() == u"lvl" && numbering.levels.size() < Limits::ListLevels)
            numbering.levels.push_back(ReadLevel(child));
        if (child.GetLocalName() == u"multiLevelType")
            numbering.type = ParseWord<MultiLevelType>(GetAttribute(&child, u"val").value_or(u""), multi_level_types,
                                                       MultiLevelType::SingleLevel);
    }
    return numbering;
}

/// The first one of a number counts.
template<class T>
void SortByNumber(std::vector<T>& entries, std::int32_t T::*number)
{
    std::stable_sort(entries.begin(), entries.end(),
                     [&](const T& left, const T& right) { return left.*number < right.*number; });
}

template<class T>
const T* FindByNumber(const std::vector<T>& entries, std::int32_t T::*number, std::int32_t wanted)
{
    const auto found = std::lower_bound(entries.begin(), entries.end(), wanted,
                                        [&](const T& entry, std::int32_t value) { return entry.*number < value; });
    return found != entries.end() && (*found).*number == wanted ? &*found : nullptr;
}

const CLevel* FindIndex(const std::vector<CLevel>& levels, std::int32_t index)
{
    const auto found =
        std::find_if(levels.begin(), levels.end(), [&](const CLevel& level) { return level.index == index; });
    return found == levels.end() ? nullptr : &*found;
}

} // namespace

NumberFormat ParseNumberFormat(std::u16string_view text)
{
    return ParseWord<NumberFormat>(text, number_formats, NumberFormat::Decimal);
}

const CLevel* CAbstractNum::FindLevel(std::int32_t index) const
{
    return FindIndex(GetLevels(), index);
}

const CLevel* CNumberingInstance::FindLevelOverride(std::int32_t index) const
{
    return FindIndex(overrides, index);
}

CNumbering::CNumbering(const XML::Node* root)
{
    for (const XML::Node& element : CElements(root))
        if (element.GetLocalName() == u"abstractNum") abstracts_.push_back(ReadAbstractNum(element));
    SortByNumber(abstracts_, &CAbstractNum::id);
    if (root) ShareLinkedLevels(*root);

    // A list may stand before what it names.
    for (const XML::Node& element : CElements(root)) {
        if (element.GetLocalName() != u"num") continue;
        CNumberingInstance& instance = instances_.emplace_back();
        instance.num_id = GetNumber(element, u"numId");
        for (const XML::Node& child : CElements(&element)) {
            if (child.GetLocalName() == u"abstractNumId" && !instance.abstract)
                instance.abstract = FindAbstractNum(GetNumber(child));
            if (child.GetLocalName() == u"lvlOverride" && instance.overrides.size() < Limits::ListLevels)
                instance.overrides.push_back(ReadLevelOverride(child));
        }
    }
    SortByNumber(instances_, &CNumberingInstance::num_id);
}

/// Definitions that only name a numbering style have the levels of the one that defines it.
void CNumbering::ShareLinkedLevels(const XML::Node& root)
{
    const auto get_link = [](const XML::Node& element, std::u16string_view name) {
        return GetAttribute(FindChild(&element, name), u"val").value_or(u"");
    };
    std::map<std::u16string_view, std::int32_t> defined;
    for (const XML::Node& element : CElements(&root)) {
        const std::u16string_view style = get_link(element, u"styleLink");
        if (!style.empty()) defined.emplace(style, GetNumber(element, u"abstractNumId"));
    }
    for (const XML::Node& element : CElements(&root)) {
        const auto found = defined.find(get_link(element, u"numStyleLink"));
        if (found == defined.end()) continue;
        const CAbstractNum* source = FindAbstractNum(found->second);
        auto* target = const_cast<CAbstractNum*>(FindAbstractNum(GetNumber(element, u"abstractNumId")));
        if (source && target && target->levels.empty()) target->linked = source;
    }
}

const CNumberingInstance* CNumbering::FindNumberingInstance(std::int32_t num_id) const
{
    return FindByNumber(instances_, &CNumberingInstance::num_id, num_id);
}

const CAbstractNum* CNumbering::FindAbstractNum(std::int32_t id) const
{
    return FindByNumber(abstracts_, &CAbstractNum::id, id);
}

} // namespace QV::OOXML::Word
