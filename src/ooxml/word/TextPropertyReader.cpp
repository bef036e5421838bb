/*
 * Turns the property elements of runs and paragraphs into CRunProperties and CParagraphProperties.
 * Two tables pair element names with small functions that store one value; the two functions at
 * the end give ReadProperties a fresh struct, the element and the matching table. The paragraph
 * table goes further down by itself: borders have a nested table, and "rPr" calls
 * ReadRunProperties. Attribute words become enum values through the word lists and GetWord. What
 * the element does not mention stays unset, so that layers of properties can tell "not said" from
 * "off" or 0.
 */
#include "ooxml/word/PropertyReader.h"

namespace QV::OOXML::Word {

namespace {

// The unit for font sizes. "12pt" gives 12 / 0.5 = 24, the same number that a plain "24" stands
// for, so both spellings end up in half-points.
constexpr double HalfPoint = 0.5;

// The heavy names do not follow from the light ones: "dash" goes with "dashedHeavy", and "dotDash"
// with "dashDotHeavy". Keep the spelling of the format when adding one, as a word that does not
// match ends as the fallback in ReadUnderline.
const SWord<UnderlineStyle> underline_styles[] = {
    {u"none", UnderlineStyle::None},
    {u"single", UnderlineStyle::Single},
    {u"words", UnderlineStyle::Words},
    {u"double", UnderlineStyle::Double},
    {u"thick", UnderlineStyle::Thick},
    {u"dotted", UnderlineStyle::Dotted},
    {u"dottedHeavy", UnderlineStyle::DottedHeavy},
    {u"dash", UnderlineStyle::Dash},
    {u"dashedHeavy", UnderlineStyle::DashedHeavy},
    {u"dashLong", UnderlineStyle::DashLong},
    {u"dashLongHeavy", UnderlineStyle::DashLongHeavy},
    {u"dotDash", UnderlineStyle::DotDash},
    {u"dashDotHeavy", UnderlineStyle::DashDotHeavy},
    {u"dotDotDash", UnderlineStyle::DotDotDash},
    {u"dashDotDotHeavy", UnderlineStyle::DashDotDotHeavy},
    {u"wave", UnderlineStyle::Wave},
    {u"wavyHeavy", UnderlineStyle::WavyHeavy},
    {u"wavyDouble", UnderlineStyle::WavyDouble},
};
// "none" is not listed, as the fallback of the "highlight" reader gives the same value.
const SWord<HighlightColor> highlight_colors[] = {
    {u"black", HighlightColor::Black},         {u"blue", HighlightColor::Blue},
    {u"cyan", HighlightColor::Cyan},           {u"green", HighlightColor::Green},
    {u"magenta", HighlightColor::Magenta},     {u"red", HighlightColor::Red},
    {u"yellow", HighlightColor::Yellow},       {u"white", HighlightColor::White},
    {u"darkBlue", HighlightColor::DarkBlue},   {u"darkCyan", HighlightColor::DarkCyan},
    {u"darkGreen", HighlightColor::DarkGreen}, {u"darkMagenta", HighlightColor::DarkMagenta},
    {u"darkRed", HighlightColor::DarkRed},     {u"darkYellow", HighlightColor::DarkYellow},
    {u"darkGray", HighlightColor::DarkGray},   {u"lightGray", HighlightColor::LightGray},
};
// "baseline" is left to the fallback of the "vertAlign" reader.
const SWord<RunVerticalAlignment> vertical_alignments[] = {
    {u"superscript", RunVerticalAlignment::Superscript},
    {u"subscript", RunVerticalAlignment::Subscript},
};
// "left" is left to the fallback of the "jc" reader. "start" and "end" keep values of their own
// here, because which side they mean depends on the direction of the paragraph.
const SWord<Justification> justifications[] = {
    {u"center", Justification::Center},         {u"right", Justification::Right}, {u"both", Justification::Both},
    {u"distribute", Justification::Distribute}, {u"end", Justification::End},     {u"start", Justification::Start},
    {u"numTab", Justification::NumTab},
};
// "baseline" is missing here, too; the "textAlignment" reader falls back to it.
const SWord<TextAlignment> text_alignments[] = {
    {u"top", TextAlignment::Top},
    {u"center", TextAlignment::Center},
    {u"bottom", TextAlignment::Bottom},
    {u"auto", TextAlignment::Auto},
};
// Other alignments, such as "decimal", become Left in ReadTabs. "clear" is no alignment and must
// be caught before this list is asked.
const SWord<TabAlignment> tab_alignments[] = {{u"center", TabAlignment::Center}, {u"right", TabAlignment::Right}};
const SWord<TabLeader> tab_leaders[] = {
    {u"dot", TabLeader::Dot},     {u"hyphen", TabLeader::Hyphen},       {u"underscore", TabLeader::Underscore},
    {u"heavy", TabLeader::Heavy}, {u"middleDot", TabLeader::MiddleDot},
};

// Copies the text, so that the properties do not depend on the node. An empty attribute gives an
// empty string, a missing one gives nothing.
std::optional<std::u16string> FindText(const XML::Node& element, std::u16string_view attribute)
{
    const auto text = GetAttribute(&element, attribute);
    return text ? std::optional<std::u16string>(*text) : std::nullopt;
}

// A present attribute gives true or false, a missing one stays unset. Returning false for both
// would make a layer that says nothing turn off what a lower layer turned on.
std::optional<bool> GetTrueAttribute(const XML::Node& element, std::u16string_view attribute)
{
    const auto text = GetAttribute(&element, attribute);
    return text ? std::optional(IsTrueValue(*text)) : std::nullopt;
}

// Names and theme references are read side by side, without a choice between them; whoever uses
// the fonts has to decide which one counts.
CRunFonts ReadRunFonts(const XML::Node& element)
{
    return {.ascii = FindText(element, u"ascii"),
            .ascii_theme = FindText(element, u"asciiTheme"),
            .complex_script = FindText(element, u"cs"),
            .complex_script_theme = FindText(element, u"cstheme"),
            .east_asia = FindText(element, u"eastAsia"),
            .east_asia_theme = FindText(element, u"eastAsiaTheme"),
            .high_ansi = FindText(element, u"hAnsi"),
            .high_ansi_theme = FindText(element, u"hAnsiTheme")};
}

// The colour stands in "color" here, because "val" already holds the style. The values go in by
// position: colour first, then style, in the order of the fields of CUnderline.
CUnderline ReadUnderline(const XML::Node& element)
{
    return {ReadColor(element, u"color"), GetWord(element, u"val", underline_styles, UnderlineStyle::Single)};
}

/// One attribute, or the other one without it.
std::optional<std::int32_t> GetEither(const XML::Node& element, std::u16string_view first, std::u16string_view second)
{
    const auto value = GetIntAttribute(&element, first);
    // Tests whether there is a number, not whether it differs from 0: "leftChars" of 0 wins over
    // "startChars" of 200.
    return value ? value : GetIntAttribute(&element, second);
}

// Like GetEither, for lengths that may carry a unit. Here, too, a first value of 0 wins over the
// second.
std::optional<std::int32_t> GetEitherLength(const XML::Node& element, std::u16string_view first,
                                            std::u16string_view second)
{
    const auto value = GetLength(element, first);
    return value ? value : GetLength(element, second);
}

// "start" and "end" are other names for the same sides, asked for when "left" or "right" gives
// nothing. Lengths and counts of characters are kept apart, as are "firstLine" and "hanging", even
// if the element has them all.
CIndentation ReadIndentation(const XML::Node& element)
{
    return {.first_line = GetLength(element, u"firstLine"),
            .hanging = GetLength(element, u"hanging"),
            .left = GetEitherLength(element, u"left", u"start"),
            .right = GetEitherLength(element, u"right", u"end"),
            .first_line_chars = GetIntAttribute(&element, u"firstLineChars"),
            .hanging_chars = GetIntAttribute(&element, u"hangingChars"),
            .left_chars = GetEither(element, u"leftChars", u"startChars"),
            .right_chars = GetEither(element, u"rightChars", u"endChars")};
}

// `line` is read the same way whatever the rule is, so its meaning has to be taken from
// `line_rule` by whoever uses it.
CSpacingBetweenLines ReadSpacing(const XML::Node& element)
{
    // Looked up first, because ParseLineRule turns unknown words into Auto; a missing rule has to
    // stay unset instead.
    const auto rule = GetAttribute(&element, u"lineRule");
    return {.before = GetLength(element, u"before"),
            .after = GetLength(element, u"after"),
            .before_lines = GetIntAttribute(&element, u"beforeLines"),
            .after_lines = GetIntAttribute(&element, u"afterLines"),
            .before_autospacing = GetTrueAttribute(element, u"beforeAutospacing"),
            .after_autospacing = GetTrueAttribute(element, u"afterAutospacing"),
            .line_rule = rule ? std::optional(ParseLineRule(*rule)) : std::nullopt,
            .line = GetLength(element, u"line")};
}

// Collects stops and cleared positions in one list. A cleared position is recorded rather than
// skipped, since the stop it takes away may come from another layer.
CTabs ReadTabs(const XML::Node& element)
{
    CTabs tabs;
    for (const XML::Node& tab : CElements(&element)) {
        // A stop without a readable position stands at 0.
        const std::int32_t position = GetLength(tab, u"pos").value_or(0);
        // Asked before the alignment, or "clear" would fall back to Left and add the very stop
        // that it should take away.
        if (GetAttribute(&tab, u"val") == u"clear")
            tabs.AddCleared(position);
        else
            tabs.Add({.position = position,
                      .alignment = GetWord(tab, u"val", tab_alignments, TabAlignment::Left),
                      .leader = GetWord(tab, u"leader", tab_leaders, TabLeader::None)});
    }
    return tabs;
}

// A missing child stays unset, but a child without a number counts as 0. The difference matters
// for "numId", where Word uses 0 to take numbering away.
std::optional<std::int32_t> GetChildValue(const XML::Node& element, std::u16string_view name)
{
    const XML::Node* child = FindChild(&element, name, MainNamespace);
    return child ? std::optional(GetIntAttribute(child, u"val").value_or(0)) : std::nullopt;
}

// Used by the "pBdr" entry below. Sides without an element stay unset.
const SPropertyReader<CParagraphBorders> border_sides[] = {
    {u"top", [](auto& borders, auto& element) { borders.top = ReadBorder(element); }},
    {u"bottom", [](auto& borders, auto& element) { borders.bottom = ReadBorder(element); }},
    {u"right", [](auto& borders, auto& element) { borders.right = ReadBorder(element); }},
    {u"between", [](auto& borders, auto& element) { borders.between = ReadBorder(element); }},
    {u"bar", [](auto& borders, auto& element) { borders.bar = ReadBorder(element); }},
    {u"left", [](auto& borders, auto& element) { borders.left = ReadBorder(element); }},
};

// Switches such as "b" go through IsTrueElement, so an element that turns something off stores
// false instead of leaving it unset. Sizes are the entries that pass HalfPoint. Names are those of
// a run: "spacing" is a single length between characters here, while the paragraph table reads a
// whole struct under the same name, so entries cannot simply be moved between the tables.
const SPropertyReader<CRunProperties> run_properties[] = {
    {u"rStyle", [](auto& run, auto& element) { run.style = FindText(element, u"val"); }},
    {u"rFonts", [](auto& run, auto& element) { run.fonts = ReadRunFonts(element); }},
    {u"b", [](auto& run, auto& element) { run.bold = IsTrueElement(element); }},
    {u"bCs", [](auto& run, auto& element) { run.bold_complex_script = IsTrueElement(element); }},
    {u"i", [](auto& run, auto& element) { run.italic = IsTrueElement(element); }},
    {u"iCs", [](auto& run, auto& element) { run.italic_complex_script = IsTrueElement(element); }},
    {u"caps", [](auto& run, auto& element) { run.caps = IsTrueElement(element); }},
    {u"strike", [](auto& run, auto& element) { run.strike = IsTrueElement(element); }},
    {u"vanish", [](auto& run, auto& element) { run.vanish = IsTrueElement(element); }},
    {u"color", [](auto& run, auto& element) { run.color = ReadColor(element, u"val"); }},
    {u"spacing", [](auto& run, auto& element) { run.spacing = GetLength(element, u"val"); }},
    {u"sz", [](auto& run, auto& element) { run.size = GetLength(element, u"val", HalfPoint); }},
    {u"szCs", [](auto& run, auto& element) { run.size_complex_script = GetLength(element, u"val", HalfPoint); }},
    {u"highlight",
     [](auto& run, auto& element) {
         // "none" and unknown words both give None, which is a set value and covers a highlight
         // from a lower layer.
         run.highlight = GetWord(element, u"val", highlight_colors, HighlightColor::None);
     }},
    {u"shd", [](auto& run, auto& element) { run.shading = ReadShading(element); }},
    {u"u", [](auto& run, auto& element) { run.underline = ReadUnderline(element); }},
    {u"vertAlign",
     [](auto& run, auto& element) {
         // "baseline" arrives here as the fallback. Being set, it can undo a superscript of a
         // lower layer.
         run.vertical_alignment = GetWord(element, u"val", vertical_alignments, RunVerticalAlignment::Baseline);
     }},
    {u"cs", [](auto& run, auto& element) { run.complex_script = IsTrueElement(element); }},
};

// Besides formatting, this stores the style, the look of the paragraph's end and the mark for a
// section, which GetMembers leaves out of merging.
const SPropertyReader<CParagraphProperties> paragraph_properties[] = {
    {u"pStyle", [](auto& paragraph, auto& element) { paragraph.style = FindText(element, u"val"); }},
    {u"pageBreakBefore", [](auto& paragraph, auto& element) { paragraph.page_break_before = IsTrueElement(element); }},
    {u"bidi", [](auto& paragraph, auto& element) { paragraph.right_to_left = IsTrueElement(element); }},
    {u"numPr",
     [](auto& paragraph, auto& element) {
         // Set as soon as the element is there, even if both children are missing; each part can
         // still be unset on its own.
         paragraph.numbering = {.num_id = GetChildValue(element, u"numId"), .level = GetChildValue(element, u"ilvl")};
     }},
    {u"pBdr",
     [](auto& paragraph, auto& element) {
         // Makes empty borders first, so the nested table has something to write into. An element
         // without sides therefore still gives set borders, with nothing in them.
         ReadProperties(paragraph.borders.emplace(), &element, MainNamespace, border_sides);
     }},
    {u"shd", [](auto& paragraph, auto& element) { paragraph.shading = ReadShading(element); }},
    {u"tabs", [](auto& paragraph, auto& element) { paragraph.tabs = ReadTabs(element); }},
    {u"spacing", [](auto& paragraph, auto& element) { paragraph.spacing = ReadSpacing(element); }},
    {u"ind", [](auto& paragraph, auto& element) { paragraph.indentation = ReadIndentation(element); }},
    {u"jc",
     [](auto& paragraph, auto& element) {
         // "left" comes out of the fallback, as do words that the list does not know.
         paragraph.justification = GetWord(element, u"val", justifications, Justification::Left);
     }},
    {u"textAlignment",
     [](auto& paragraph, auto& element) {
         // Baseline is the fallback for the same reason as Left above.
         paragraph.text_alignment = GetWord(element, u"val", text_alignments, TextAlignment::Baseline);
     }},
    {u"rPr", [](auto& paragraph, auto& element) { paragraph.run = ReadRunProperties(&element); }},
    {u"sectPr", [](auto& paragraph, auto&) { paragraph.has_section = true; }},
};

} // namespace

// The paragraph table above already calls this for "rPr", so it needs its declaration in the
// header.
CRunProperties ReadRunProperties(const XML::Node* element)
{
    CRunProperties properties;
    ReadProperties(properties, element, MainNamespace, run_properties);
    return properties;
}

// Fills the run properties of the paragraph's end as well, through the "rPr" entry. The "sectPr"
// entry notes just that a section ends here and reads nothing of it.
CParagraphProperties ReadParagraphProperties(const XML::Node* element)
{
    CParagraphProperties properties;
    ReadProperties(properties, element, MainNamespace, paragraph_properties);
    return properties;
}

} // namespace QV::OOXML::Word
