/*
 * Turns the children of a font table's root into descriptions kept by name, and opens the font
 * files that these refer to. The constructor runs the readers of `font_properties` over the
 * elements and fills `fonts_`, which nothing changes afterwards. Names and descriptions are
 * answered from that map, while an embedded font is fetched from the package at each call, through
 * the relationships of the part.
 */
#include "ooxml/word/FontTable.h"

#include "base/Ascii.h"
#include "codecs/packages/OpcRelationships.h"
#include "ooxml/Values.h"
#include "ooxml/word/PropertyReader.h"

namespace QV::OOXML::Word {

namespace {

const SWord<FontPitch> pitches[] = {{u"fixed", FontPitch::Fixed}, {u"variable", FontPitch::Variable}};
const SWord<FontFamily> families[] = {
    {u"decorative", FontFamily::Decorative}, {u"modern", FontFamily::Modern}, {u"roman", FontFamily::Roman},
    {u"script", FontFamily::Script},         {u"swiss", FontFamily::Swiss},
};

std::u16string GetText(const XML::Node& element, std::u16string_view attribute = u"val")
{
    return std::u16string(GetAttribute(&element, attribute).value_or(u""));
}

CFontRel ReadFontRel(const XML::Node& element)
{
    return {GetText(element, u"id"), GetText(element, u"fontKey")};
}

// Without the attribute `panose` stays unset. With it, it is set whatever the digits are,
// beginning with ten zero bytes.
void ReadPanose(CFontDescription& font, const XML::Node& element)
{
    if (const auto digits = GetAttribute(&element, u"val")) ParseHexBytes(*digits, font.panose.emplace());
}

void ReadSignature(CFontDescription& font, const XML::Node& element)
{
    // The place in this list is the place in `signature`, so both need the same six entries in the
    // same order.
    constexpr std::u16string_view names[] = {u"usb0", u"usb1", u"usb2", u"usb3", u"csb0", u"csb1"};
    for (std::size_t index = 0; index < font.signature.size(); ++index)
        font.signature[index] = ParseHexNumber(GetAttribute(&element, names[index]).value_or(u""));
}

const SPropertyReader<CFontDescription> font_properties[] = {
    {u"altName", [](auto& font, auto& element) { font.alt_name = GetText(element); }},
    {u"panose1", &ReadPanose},
    {u"sig", &ReadSignature},
    {u"charset", [](auto& font, auto& element) { font.charset = GetText(element); }},
    {u"pitch", [](auto& font,
                  auto& element) { font.pitch = ParseWord<FontPitch>(GetText(element), pitches, FontPitch::Default); }},
    {u"family",
     [](auto& font, auto& element) {
         font.family = ParseWord<FontFamily>(GetText(element), families, FontFamily::Auto);
     }},
    {u"notTrueType", [](auto& font, auto& element) { font.is_not_true_type = IsTrueElement(element); }},
    {u"embedRegular", [](auto& font, auto& element) { font.embed_regular = ReadFontRel(element); }},
    {u"embedItalic", [](auto& font, auto& element) { font.embed_italic = ReadFontRel(element); }},
    {u"embedBold", [](auto& font, auto& element) { font.embed_bold = ReadFontRel(element); }},
    {u"embedBoldItalic", [](auto& font, auto& element) { font.embed_bold_italic = ReadFontRel(element); }},
};

using Key = std::array<std::uint8_t, 16>;

/// "{1DF903B3-14E6-…}". A digit without its second one is lost.
Key ParseFontKey(std::u16string_view text)
{
    // The first sign is dropped unseen, so the text must not be empty; `OpenEmbeddedFont` checks
    // that. Digits are then taken in pairs and other signs one by one: "{1DF9-03" gives 1D, F9,
    // 03. Fewer than 16 pairs leave zeros at the end.
    Key key{};
    text.remove_prefix(1);
    for (std::size_t count = 0; count < key.size() && !text.empty();) {
        const bool is_digit = Ascii::GetHexValue(text.front()) >= 0;
        if (is_digit) count += ParseHexBytes(text.substr(0, 2), {&key[count], 1});
        text.remove_prefix(std::min<std::size_t>(text.size(), is_digit ? 2 : 1));
    }
    return key;
}

} // namespace

CFontTable::CFontTable(OPC::Package& package, std::string part_name, const XML::Node* root)
    : package_(package),
      part_name_(std::move(part_name))
{
    for (const XML::Node& element : CElements(root)) {
        CFontDescription font;
        font.name = GetText(element, u"name");
        ReadProperties(font, &element, MainNamespace, font_properties);
        // The description is moved into the map, so its key is a copy. A later font of the same
        // name replaces the whole earlier one.
        std::u16string name = font.name;
        fonts_.insert_or_assign(std::move(name), std::move(font));
    }
}

std::u16string CFontTable::GetFontName(std::uint32_t index) const
{
    if (index >= fonts_.size()) ThrowError(Error::OutOfRange);
    return std::next(fonts_.begin(), index)->first;
}

const CFontDescription* CFontTable::FindFont(std::u16string_view name) const
{
    const auto found = fonts_.find(name);
    return found == fonts_.end() ? nullptr : &found->second;
}

StreamPtr CFontTable::OpenEmbeddedFont(const CFontRel& font) const
{
    const ISmartPtr<OPC::RelsPart> relationships = package_.GetRelsPart(part_name_, false);
    // Without relationships the name stays empty, and an empty name or a null part gives null
    // rather than an error.
    const std::string name = relationships ? relationships->GetPartById(font.id) : "";
    const ISmartPtr<OPC::Part> part = name.empty() ? nullptr : package_.GetPart(name);
    if (!part) return nullptr;
    const StreamPtr plain = part->ReadData();
    if (font.font_key.empty()) return plain;

    std::string data = ReadWholeStream(*plain);
    constexpr std::size_t disguised = 32;
    // The loop below changes 32 bytes in place and would overrun a shorter file. One of exactly 32
    // is refused too.
    if (data.size() <= disguised) ThrowError(Error::InvalidFormat);
    const Key key = ParseFontKey(font.font_key);
    // The key runs backwards, twice: bytes 0 and 16 meet `key[15]`, bytes 15 and 31 meet `key[0]`.
    // XOR undoes itself, so the same step would disguise a plain font.
    for (std::size_t index = 0; index < disguised; ++index) data[index] ^= char(key[15 - index % 16]);
    return CreateMemoryStream(data.data(), data.size());
}

} // namespace QV::OOXML::Word
