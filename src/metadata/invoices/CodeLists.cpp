/*
 * Turns the codes of invoices from text into integers and back, and checks them against fixed
 * lists. Short codes are packed a byte per character, while long names are stood for by their
 * position in a table, counted from 1. ReadCode and WriteCode both ask FindCode whether a packed
 * code is known, and FindCode also weighs the profile for document types. ReadScheme and
 * WriteScheme do the same work for schemes of identifiers, with rules of their own for shipments,
 * taxes and numbers.
 */
#include "metadata/invoices/CodeLists.h"

#include "base/Numbers.h"
#include "base/Unicode.h"

#include <algorithm>
#include <array>

namespace QV::ZUGFeRD {

namespace {

// 0 has to be refused before the search: MakeCodes may leave zeros at the end of a list, and
// PackCode answers 0 for bad text, so the two would match.
constexpr bool Contains(std::span<const Code> codes, Code code)
{
    return code != 0 && std::ranges::find(codes, code) != codes.end();
}

/// From codes with blanks between them. The rest of the array is 0.
template<std::size_t Size>
consteval auto MakeCodes(const char (&text)[Size])
{
    // Size counts the closing null, and a code takes at least one character and one separator, so
    // this is room enough. For "FC VA" Size is 6, which gives three places: two codes and a 0. The
    // null ends the last code as a blank would.
    std::array<Code, (Size + 1) / 2> codes{};
    std::size_t count = 0;
    for (const char character : text) {
        if (character != ' ' && character != '\0')
            codes[count] = codes[count] << 8 | std::uint8_t(character);
        else if (codes[count])
            ++count;
    }
    return codes;
}

#include "metadata/invoices/CountryCodes.inc"

// Document types beyond 380 and 84 count as Extended in FindCode, so a code added here needs a
// look there too.
constexpr auto DocumentTypes = MakeCodes("380 84 389");
constexpr auto DeliveryTypes = MakeCodes("CFR CIF CIP CPT DAP DAT DDP EXW FAS FCA FOB");
constexpr auto ReferenceTypes = MakeCodes(
    "AAA AAB AAG AAJ AAL AAM AAS ABT AER AGG AJS ALO ALQ API ASI AUD AWR BC BO CD DL MG OI PK PL POR PP TIN VN");
constexpr auto PaymentTypes = MakeCodes("1 3 10 20 31 42 48 49 97");
// The insurance tax is missing here on purpose of its length: its name doesn't fit into four
// bytes, so it goes by the code 1 instead.
constexpr auto TaxTypes = MakeCodes("VAT AAJ");
constexpr auto TaxCategories = MakeCodes("AE E IC O S Z");
constexpr auto TaxSchemes = MakeCodes("FC VA");
constexpr auto ChargeReasons = MakeCodes("AA ADR AEO DI EAB FC IN MAC NAA PC RAA SH");
constexpr auto SubjectCodes = MakeCodes("AAJ AAK AAY PMT PRD PRF REG");
constexpr auto ContentCodes = MakeCodes("EEV ST1 ST2 ST3 VEV WEV");
constexpr auto TransportModes = MakeCodes("1 2 3 4 5 6 7 8 9");
constexpr auto PackageUnits = MakeCodes("BA BC BG BO BX CS CT CX NE PX RO SA");
constexpr auto MeasureUnits =
    MakeCodes("C62 DAY HAR HUR KGM KTM KWH LS LTR MIN MMK MMT MTK MTQ MTR NAR NPR P1 SET TNE WEE");
constexpr auto DateFormats = MakeCodes("102 610 616");

using Names = std::span<const std::u16string_view>;
// The order is part of the code: FLIGHT_NO is 2 because it stands second. New names belong at the
// end, or codes already held by callers change their meaning.
constexpr std::u16string_view ShipmentSchemes[] = {
    u"SHIPMENT_REFERENCE", u"FLIGHT_NO", u"NUMBER_PLATE", u"SSCC", u"GINC", u"GSIN",
};
constexpr std::u16string_view Characteristics[] = {
    u"LENGTH",
    u"WIDTH",
    u"HEIGHT",
    u"DIAMETER",
    u"WEIGHT_GROSS",
    u"WEIGHT_NET",
    u"VOLUME_GROSS",
    u"VOLUME_NET",
    u"SIZE_TEXT",
    u"SIZE_CODE",
    u"SERIAL_NUMBER",
    u"LOT_NUMBER",
    u"EXPIRATION_DATE",
    u"MATERIAL",
    u"PACKAGING_MATERIAL",
    u"PACKAGING_TYPE",
    u"COLOR_TEXT",
    u"COLOR_CODE",
    u"ENERGY_CLASS",
    u"WEEE_NUMBER",
    u"PROMOTIONAL_VARIANT",
    u"METER_LOCATION",
    u"METER_NUMBER",
    u"SEAL_NUMBER",
    u"WASTE_CODE",
    u"WASTE_FRACTION",
    u"ORGANIC_CONTROL_BODY",
    u"KIND_OF_ARTICLE",
    u"FEE",
    u"COMMISSION",
    u"TRADING_UNIT",
    u"DEPOSIT_SYSTEM",
    u"DEPOSIT_TYPE",
};
constexpr std::u16string_view ClassificationSystems[] = {
    u"GPC", u"ECL", u"UNSPSC", u"HS", u"CBV", u"SELLER_ASSIGNED", u"BUYER_ASSIGNED",
};

/// Counted from 1.
Code FindName(Names names, std::u16string_view text)
{
    // Exact comparison, so case and blanks count. The 1 added to the position leaves 0 free for
    // "not found".
    const auto found = std::ranges::find(names, text);
    return found == names.end() ? 0 : Code(found - names.begin()) + 1;
}

std::u16string GetName(Names names, Code code)
{
    // Codes run from 1 to the size itself, hence the <=. Anything else gives empty text, which
    // FindCode takes as a sign that the name is unknown.
    return code && code <= names.size() ? std::u16string(names[code - 1]) : std::u16string();
}

// An empty list for a type without codes makes Contains fail, so such types come out as unknown.
// ReferencedDocumentType has no case because FindCode searches two lists for it.
std::span<const Code> GetCodes(ElementType type)
{
    switch (type) {
    case ElementType::LanguageID: return Languages;
    case ElementType::SubjectCode: return SubjectCodes;
    case ElementType::ContentCode: return ContentCodes;
    case ElementType::TransportCode: return TransportModes;
    case ElementType::Packages: return PackageUnits;
    case ElementType::Quantity: return MeasureUnits;
    case ElementType::CurrencyCode: return Currencies;
    case ElementType::DocumentType: return DocumentTypes;
    case ElementType::ReferenceType: return ReferenceTypes;
    case ElementType::DeliveryType: return DeliveryTypes;
    case ElementType::PaymentType: return PaymentTypes;
    case ElementType::TaxType: return TaxTypes;
    case ElementType::TaxCategory: return TaxCategories;
    case ElementType::ChargeReason: return ChargeReasons;
    case ElementType::CountryCode: return Countries;
    default: return {};
    }
}

/// Types whose codes are names in a list, and where it is.
Names GetNames(ElementType type)
{
    if (type == ElementType::CharacteristicCode) return Characteristics;
    if (type == ElementType::ClassificationCode) return ClassificationSystems;
    if (type == ElementType::ShipmentID) return ShipmentSchemes;
    return {};
}

constexpr std::u16string_view InsuranceTax = u"ZF_INSURANCE_TAX";

} // namespace

Code PackCode(std::u16string_view text)
{
    // Checked before packing, since a fifth character would push the first out of the code and a
    // wide one would spill into its neighbour.
    if (text.size() > 4 || std::ranges::any_of(text, [](char16_t character) { return character > 0xFF; })) return 0;
    Code code = 0;
    // The first character ends up highest: "84" becomes 0x3834 and "380" becomes 0x333830. Empty
    // text leaves 0.
    for (const char16_t character : text) code = code << 8 | character;
    return code;
}

std::u16string UnpackCode(Code code)
{
    std::u16string text;
    // Goes from the highest byte down and skips zeros, so 0x3834 gives "84" without padding in
    // front.
    for (int shift = 24; shift >= 0; shift -= 8)
        if (const char16_t character = code >> shift & 0xFF) text += character;
    return text;
}

CodeUse FindCode(ElementType type, Code code, std::uint32_t profile)
{
    // A reference type is allowed in any profile. Any other code is then judged as a document
    // type, with the limits by profile below.
    if (type == ElementType::ReferencedDocumentType) {
        if (Contains(ReferenceTypes, code)) return CodeUse::Allowed;
        type = ElementType::DocumentType;
    }
    const bool is_insurance = type == ElementType::TaxType && code == 1;
    // A code is known if it is the insurance tax, a packed code in the list or a position in the
    // names. A type has a list of one kind at most, so the two searches don't compete.
    if (!is_insurance && !Contains(GetCodes(type), code) && GetName(GetNames(type), code).empty())
        return CodeUse::Unknown;
    if (type != ElementType::DocumentType) return CodeUse::Allowed;
    // 380 needs Basic, 84 needs Comfort and the remaining 389 needs Extended. The comparison
    // relies on the profile constants rising in that order.
    const std::uint32_t lowest = code == PackCode(u"380") ? Basic : code == PackCode(u"84") ? Comfort : Extended;
    return profile < lowest ? CodeUse::HigherProfile : CodeUse::Allowed;
}

Code ReadCode(ElementType type, std::u16string_view text)
{
    // Must come before packing, which would turn this long name into 0.
    if (type == ElementType::TaxType && text == InsuranceTax) return 1;
    if (const Names names = GetNames(type); !names.empty()) return FindName(names, text);
    const Code code = PackCode(text);
    // Nobody may write the 1 itself.
    return code == 1 || FindCode(type, code) == CodeUse::Unknown ? 0 : code;
}

std::u16string WriteCode(ElementType type, Code code)
{
    // Uses the default profile, so a code that a lower profile forbids is still written; limits by
    // profile are left to callers of FindCode.
    if (FindCode(type, code) == CodeUse::Unknown) return {};
    if (type == ElementType::TaxType && code == 1) return std::u16string(InsuranceTax);
    const Names names = GetNames(type);
    return names.empty() ? UnpackCode(code) : GetName(names, code);
}

bool IsCurrencyCode(Code code)
{
    return Contains(Currencies, code);
}

bool IsDateFormat(Code code)
{
    return Contains(DateFormats, code);
}

Code ReadScheme(ElementType type, std::u16string_view text)
{
    if (type == ElementType::ShipmentID) return FindName(ShipmentSchemes, text);
    if (type == ElementType::TaxID) return Contains(TaxSchemes, PackCode(text)) ? PackCode(text) : 0;
    const std::string digits = ToUtf8(text);
    // For text of nothing but blanks the search answers npos; min brings that down to the size, so
    // that substr gets a valid start and doesn't throw.
    const std::size_t start = std::min(digits.find_first_not_of(" \t\r\n"), digits.size());
    const auto number = ParseNumber<std::int32_t>(std::string_view(digits).substr(start)).value_or(0);
    // The bounds match those of WriteScheme, which writes with a width of four digits. 0 means no
    // scheme, as it does for codes.
    return number > 0 && number < 10000 ? Code(number) : 0;
}

std::u16string WriteScheme(ElementType type, Code code)
{
    if (type == ElementType::ShipmentID) return GetName(ShipmentSchemes, code);
    if (type == ElementType::TaxID) return Contains(TaxSchemes, code) ? UnpackCode(code) : std::u16string();
    if (code < 1 || code > 9999) return {};
    return FromUtf8(FormatPadded(code, 4));
}

bool IsClassificationSystem(std::u16string_view text)
{
    return FindName(ClassificationSystems, text) != 0;
}

} // namespace QV::ZUGFeRD
