// Properties as elements of a part state them. Null gives an empty set.
#pragma once

#include "ooxml/Markup.h"
#include "ooxml/word/TableProperties.h"
#include "ooxml/word/TextProperties.h"

#include <span>

namespace QV::OOXML::Word {

inline constexpr std::u16string_view MainNamespace = u"http://schemas.openxmlformats.org/wordprocessingml/2006/main";

CParagraphProperties ReadParagraphProperties(const XML::Node* element);
CRunProperties ReadRunProperties(const XML::Node* element);
CTableProperties ReadTableProperties(const XML::Node* element);
CTableRowProperties ReadTableRowProperties(const XML::Node* element);
CTableCellProperties ReadTableCellProperties(const XML::Node* element);

// For those who read values.

/// Twentieths of a point.
constexpr double TwipsToPoints(double twips)
{
    return twips * 0.05;
}

/// What an attribute says in them, or in a unit that it names, as points; 0 without it.
double GetPoints(const XML::Node& element, std::u16string_view attribute = u"w");
/// What an attribute says in twips, or in other units of so many points, unless it names one itself: "0.5in".
std::optional<std::int32_t> GetLength(const XML::Node& element, std::u16string_view attribute,
                                      double unit = TwipsToPoints(1));

template<class Value>
struct SWord {
    std::u16string_view text;
    Value value;
};
/// What a text means by a table of words.
template<class Value>
Value ParseWord(std::u16string_view text, std::span<const SWord<Value>> words, Value other)
{
    for (const SWord<Value>& word : words)
        if (word.text == text) return word.value;
    return other;
}
/// The same of an attribute; nothing when it isn't there.
template<class Value, std::size_t Count>
std::optional<Value> GetWord(const XML::Node& element, std::u16string_view attribute,
                             const SWord<Value> (&words)[Count], Value other)
{
    const auto text = GetAttribute(&element, attribute);
    return text ? std::optional(ParseWord<Value>(*text, words, other)) : std::nullopt;
}

CBorder ReadBorder(const XML::Node& element);
CShading ReadShading(const XML::Node& element);
/// The attribute names the colour itself.
CColor ReadColor(const XML::Node& element, std::u16string_view attribute);
LineRule ParseLineRule(std::u16string_view text);

} // namespace QV::OOXML::Word
