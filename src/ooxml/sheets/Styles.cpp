#include "ooxml/sheets/Styles.h"

#include "base/Ascii.h"
#include "base/Exception.h"
#include "base/Numbers.h"
#include "system/Locale.h"

#include <algorithm>

namespace QV::OOXML::Excel {

namespace {

constexpr std::uint32_t DefaultPalette[] = {
    0x000000, 0xFFFFFF, 0xFF0000, 0x00FF00, 0x0000FF, 0xFFFF00, 0xFF00FF, 0x00FFFF, 0x000000, 0xFFFFFF, 0xFF0000,
    0x00FF00, 0x0000FF, 0xFFFF00, 0xFF00FF, 0x00FFFF, 0x800000, 0x008000, 0x000080, 0x808000, 0x800080, 0x008080,
    0xC0C0C0, 0x808080, 0x9999FF, 0x993366, 0xFFFFCC, 0xCCFFFF, 0x660066, 0xFF8080, 0x0066CC, 0xCCCCFF, 0x0000CC,
    0xFF00FF, 0xFFFF00, 0x00FFFF, 0x800080, 0x800000, 0x008080, 0x0000FF, 0x00CCFF, 0xCCFFFF, 0xCCFFCC, 0xFFFF99,
    0x99CCFF, 0xFF99CC, 0xCC99FF, 0xFFCC99, 0x3366FF, 0x33CCCC, 0x99CC00, 0xFFCC00, 0xFF9900, 0xFF6600, 0x666699,
    0x969696, 0x003366, 0x339966, 0x003300, 0x333300, 0x993300, 0x993366, 0x333399, 0x333333,
};

struct SBuiltInFormat {
    std::uint32_t id;
    const char16_t* code;
};
/// "$" in quotes stands for the currency of the user.
constexpr SBuiltInFormat BuiltInFormats[] = {
    {1, u"0"},
    {2, u"0.00"},
    {3, u"#,##0"},
    {4, u"#,##0.00"},
    {5, u"\"$\"#,##0_);(\"$\"#,##0)"},
    {6, u"\"$\"#,##0_);[Red](\"$\"#,##0)"},
    {7, u"\"$\"#,##0.00_);(\"$\"#,##0.00)"},
    {8, u"\"$\"#,##0.00_);[Red](\"$\"#,##0.00)"},
    {9, u"0%"},
    {10, u"0.00%"},
    {11, u"0.00E+00"},
    {12, u"# ?/?"},
    {13, u"# ?\?/??"},
    {14, u"mm-dd-yy"},
    {15, u"d-mmm-yy"},
    {16, u"d-mmm"},
    {17, u"mmm-yy"},
    {18, u"h:mm AM/PM"},
    {19, u"h:mm:ss AM/PM"},
    {20, u"h:mm"},
    {21, u"h:mm:ss"},
    {22, u"m/d/yy h:mm"},
    {37, u"#,##0 ;(#,##0)"},
    {38, u"#,##0 ;[Red](#,##0)"},
    {39, u"#,##0.00;(#,##0.00)"},
    {40, u"#,##0.00;[Red](#,##0.00)"},
    {41, u"_(* #,##0_);_(* (#,##0);_(* \"-\"_);_(@_)"},
    {42, u"_(\"$\"* #,##0_);_(\"$\"* (#,##0);_(\"$\"* \"-\"_);_(@_)"},
    {43, u"_(* #,##0.00_);_(* (#,##0.00);_(* \"-\"??_);_(@_)"},
    {44, u"_(\"$\"* #,##0.00_);_(\"$\"* (#,##0.00);_(\"$\"* \"-\"??_);_(@_)"},
    {45, u"mm:ss"},
    {46, u"[h]:mm:ss"},
    {47, u"mmss.0"},
    {48, u"##0.0E+0"},
    {49, u"@"},
};
constexpr std::uint32_t DateFormat = 14, TimeFormat = 21;
constexpr std::uint32_t EastAsianDates[] = {27, 28, 29, 30, 31, 36, 50, 51, 52, 53, 54, 55, 56, 57, 58};
constexpr std::uint32_t EastAsianTimes[] = {32, 33, 34, 35};

const char16_t* GetBuiltInCode(std::uint32_t id)
{
    return std::ranges::find(BuiltInFormats, id, &SBuiltInFormat::id)->code;
}

std::u16string PutCurrency(std::u16string_view code, std::u16string_view currency)
{
    std::u16string result(code);
    constexpr std::u16string_view sign = u"\"$\"";
    for (std::size_t found = result.find(sign); found != result.npos; found = result.find(sign, found)) {
        result.replace(found + 1, 1, currency);
        found += currency.size() + 2;
    }
    return result;
}

/// Settings of a format count unless they are turned off.
bool Applies(const XML::Node& style, std::u16string_view name)
{
    const auto value = GetAttribute(&style, name);
    return !value || IsTrueValue(*value);
}

/// What a number in `style` names in a list.
template<class Item>
Item FindItem(const XML::Node& style, std::u16string_view flag, std::u16string_view name,
              const std::vector<Item>& items)
{
    const auto index = GetIntAttribute(&style, name);
    return Applies(style, flag) && index && std::size_t(*index) < items.size() ? items[std::size_t(*index)] : Item();
}

std::optional<SHexColor> ReadFill(const XML::Node& element, const Palette& palette)
{
    const XML::Node* pattern = FindChild(&element, u"patternFill");
    if (GetAttribute(pattern, u"patternType") == u"none") return std::nullopt;
    return ReadColor(FindChild(pattern, u"fgColor"), palette);
}

LineStyle ReadLineStyle(const XML::Node& side)
{
    constexpr std::pair<std::u16string_view, LineStyle> styles[] = {{u"thick", LineStyle::Thick},
                                                                    {u"thin", LineStyle::Thin},
                                                                    {u"medium", LineStyle::Medium},
                                                                    {u"double", LineStyle::Double}};
    const auto name = GetAttribute(&side, u"style");
    for (const auto& [known, style] : styles)
        if (name == known) return style;
    return LineStyle::None;
}

std::shared_ptr<const CBorder> ReadBorder(const XML::Node& element, const Palette& palette)
{
    constexpr std::pair<std::u16string_view, CBorder::Side> names[] = {
        {u"left", CBorder::Left}, {u"top", CBorder::Top}, {u"right", CBorder::Right}, {u"bottom", CBorder::Bottom}};
    CBorder border;
    for (const XML::Node& side : CElements(&element))
        for (const auto& [name, number] : names)
            if (side.GetLocalName() == name)
                border.sides[number] = {ReadLineStyle(side),
                                        ReadColor(FindChild(&side, u"color"), palette).value_or(SHexColor())};
    return border.IsVisible() ? std::make_shared<const CBorder>(border) : nullptr;
}

CellAlignment ReadAlignment(const XML::Node* alignment)
{
    constexpr std::pair<std::u16string_view, CellAlignment> names[] = {{u"left", CellAlignment::Left},
                                                                       {u"right", CellAlignment::Right},
                                                                       {u"center", CellAlignment::Center},
                                                                       {u"justify", CellAlignment::Justify}};
    const auto name = GetAttribute(alignment, u"horizontal");
    for (const auto& [known, value] : names)
        if (name == known) return value;
    return CellAlignment::General;
}

} // namespace

std::optional<SHexColor> ReadColor(const XML::Node* element, const Palette& palette)
{
    if (const auto rgb = GetAttribute(element, u"rgb")) {
        std::uint8_t bytes[4] = {};
        ParseHexBytes(*rgb, bytes);
        return SHexColor{bytes[1], bytes[2], bytes[3]};
    }
    const auto index = GetIntAttribute(element, u"indexed");
    if (index && std::size_t(*index) < palette.size()) return palette[std::size_t(*index)];
    return std::nullopt;
}

FontPtr ReadFont(const XML::Node& element, std::u16string_view family_name, const Palette& palette)
{
    constexpr double most_size = 409;
    const auto is_set = [&](std::u16string_view name) {
        const XML::Node* toggle = FindChild(&element, name);
        return toggle && IsTrueElement(*toggle);
    };
    CFontDescription font;
    const auto family = GetAttribute(FindChild(&element, family_name), u"val");
    if (family && !family->empty()) font.face.family = *family;
    font.face.style = MakeSimpleStyle(is_set(u"b"), is_set(u"i"));
    if (const XML::Node* size = FindChild(&element, u"sz"))
        font.size = std::clamp(double(GetIntAttribute(size, u"val").value_or(0)), 0.0, most_size);
    font.is_strike = is_set(u"strike");
    font.is_underlined = FindChild(&element, u"u");
    font.color = ReadColor(FindChild(&element, u"color"), palette).value_or(SHexColor());
    return std::make_shared<const CFontDescription>(std::move(font));
}

bool CBorder::IsVisible() const
{
    return std::ranges::any_of(sides, [](const SLine& line) { return line.style != LineStyle::None; });
}

CStylesPart::CStylesPart(const XML::Node* root)
{
    for (const std::uint32_t color : DefaultPalette)
        palette_.push_back({std::uint8_t(color >> 16), std::uint8_t(color >> 8), std::uint8_t(color)});
    ReadPalette(FindChild(root, u"colors"));
    ReadNumberFormats(FindChild(root, u"numFmts"));
    for (const XML::Node& font : CElements(FindChild(root, u"fonts")))
        fonts_.push_back(ReadFont(font, u"name", palette_));
    default_font_ = fonts_.empty() ? std::make_shared<const CFontDescription>() : fonts_.front();
    for (const XML::Node& border : CElements(FindChild(root, u"borders")))
        borders_.push_back(ReadBorder(border, palette_));
    for (const XML::Node& fill : CElements(FindChild(root, u"fills"))) fills_.push_back(ReadFill(fill, palette_));
    for (const XML::Node& style : CElements(FindChild(root, u"cellStyleXfs"))) parents_.push_back(ReadStyle(style));
    for (const XML::Node& element : CElements(FindChild(root, u"cellXfs"))) {
        CStyle style = ReadStyle(element);
        const auto parent = GetIntAttribute(&element, u"xfId");
        if (!style.font && parent && std::size_t(*parent) < parents_.size())
            style.font = parents_[std::size_t(*parent)].font;
        styles_.push_back(std::move(style));
    }
    if (styles_.empty()) styles_.emplace_back();
    for (CStyle& style : styles_)
        if (!style.font) style.font = default_font_;
}

void CStylesPart::ReadPalette(const XML::Node* colors)
{
    const XML::Node* indexed = FindChild(colors, u"indexedColors");
    if (!indexed) return;
    palette_.clear();
    for (const XML::Node& color : CElements(indexed)) palette_.push_back(ReadColor(&color, {}).value_or(SHexColor()));
}

void CStylesPart::ReadNumberFormats(const XML::Node* formats)
{
    const std::u16string currency = MakeRef<OS::CSysLocale>()->GetCurrencySymbol(0).value_or(u"$");
    for (const SBuiltInFormat& format : BuiltInFormats) AddFormat(format.id, PutCurrency(format.code, currency));
    for (const std::uint32_t id : EastAsianDates) AddFormat(id, GetBuiltInCode(DateFormat));
    for (const std::uint32_t id : EastAsianTimes) AddFormat(id, GetBuiltInCode(TimeFormat));
    for (const XML::Node& format : CElements(formats))
        if (const auto code = GetAttribute(&format, u"formatCode"))
            AddFormat(std::uint32_t(GetIntAttribute(&format, u"numFmtId").value_or(0)), *code);
}

void CStylesPart::AddFormat(std::uint32_t id, std::u16string_view code)
{
    formats_.erase(id);
    broken_formats_.erase(id);
    try {
        formats_.emplace(id, CNumberFormat(code));
    } catch (const CException&) {
        broken_formats_.insert(id);
    }
}

CStyle CStylesPart::ReadStyle(const XML::Node& element) const
{
    const XML::Node* alignment = FindChild(&element, u"alignment");
    CStyle style;
    style.font = FindItem(element, u"applyFont", u"fontId", fonts_);
    style.fill = FindItem(element, u"applyFill", u"fillId", fills_);
    style.border = FindItem(element, u"applyBorder", u"borderId", borders_);
    if (Applies(element, u"applyNumberFormat"))
        style.number_format = std::uint32_t(GetIntAttribute(&element, u"numFmtId").value_or(0));
    style.alignment = ReadAlignment(alignment);
    style.wraps = IsTrueValue(GetAttribute(alignment, u"wrapText").value_or(u""));
    return style;
}

const CStyle& CStylesPart::GetStyle(std::uint32_t index) const
{
    return styles_[index < styles_.size() ? index : 0];
}

const CNumberFormat* CStylesPart::GetNumberFormat(std::uint32_t id) const
{
    const auto found = formats_.find(id);
    return found == formats_.end() || found->second.IsGeneral() ? nullptr : &found->second;
}

// Texts

std::u16string DecodeText(std::u16string_view text)
{
    constexpr std::size_t length = 7;
    const auto is_hex = [](char16_t unit) {
        const char16_t letter = Ascii::ToLower(unit);
        return Ascii::IsDigit(unit) || (letter >= u'a' && letter <= u'f');
    };
    std::u16string result;
    for (std::size_t start = 0;;) {
        const std::size_t found = text.find(u"_x", start);
        result += text.substr(start, found - start);
        if (found == text.npos) return result;
        const std::u16string_view code = text.substr(found, length);
        const bool is_character =
            code.size() == length && code.back() == u'_' && std::ranges::all_of(code.substr(2, 4), is_hex);
        result += is_character ? char16_t(ParseHexNumber(code.substr(2, 4))) : text[found];
        start = found + (is_character ? length : 1);
    }
}

CCellString ReadRichText(const XML::Node& item, const Palette& palette)
{
    CCellString result;
    for (const XML::Node& run : CElements(&item)) {
        if (run.GetLocalName() != u"r") continue;
        const std::u16string text = DecodeText(XML::GetInnerText(FindChild(&run, u"t")));
        if (text.empty()) continue;
        const XML::Node* properties = FindChild(&run, u"rPr");
        result.runs.push_back(
            {std::uint32_t(text.size()), properties ? ReadFont(*properties, u"rFont", palette) : nullptr});
        result.text += text;
    }
    if (result.text.empty()) result.text = DecodeText(XML::GetInnerText(FindChild(&item, u"t")));
    return result;
}

} // namespace QV::OOXML::Excel
