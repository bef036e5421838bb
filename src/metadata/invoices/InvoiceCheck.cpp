/*
 * Walks the element tree of an invoice by the tables of permitted children and reports what is
 * missing, misplaced, repeated or badly filled. `CheckChildren`, `CheckChild` and `CheckElement`
 * call each other down the tree until an element has no child table; its text and attributes are
 * then checked by type. `CheckSchema` is a separate pass that runs the XML text through a schema
 * validator. Findings of both end in `Report`, which may throw, so a check can be left from any
 * depth.
 */
#include "metadata/invoices/InvoiceCheck.h"

#include "metadata/invoices/CodeLists.h"
#include "metadata/invoices/Elements.h"
#include "platform/App.h"
#include "platform/Log.h"
#include "platform/xml/XmlFunctions.h"
#include "platform/xml/XmlValidator.h"

namespace QV::ZUGFeRD {

using namespace ValidationFinding;

namespace {

// Holds only a view of the text, and `Report` makes it as a temporary for one `OnMessage` call. A
// receiver that needs the text later must copy it.
class CMessage final : public IValidationMessage {
public:
    CMessage(bool is_error, std::uint32_t number, std::u16string_view text)
        : is_error_(is_error),
          number_(number),
          text_(text)
    {}
    bool IsError() const override { return is_error_; }
    std::uint32_t GetNumber() const override { return number_; }
    std::u16string_view GetText() const override { return text_; }

private:
    bool is_error_;
    std::uint32_t number_;
    std::u16string_view text_;
};

// Serves the validator during `CheckSchema`: passes its errors on as findings and fetches the
// schema files it asks for.
class CSchemas final : public XML::IXmlCallback {
public:
    explicit CSchemas(CInvoiceCheck& check) : check_(check) {}

    void OnError(std::uint32_t, std::u16string_view text) override
    {
        // Set before the report, since `ReportError` may throw and the flag would then stay true.
        is_valid = false;
        check_.ReportError(AgainstSchema, text);
    }
    std::optional<std::string> ReadSchema(std::u16string_view location) override
    {
        // Schemas are read from the `zugferd/` folder of the main storage: `ZUGFeRD1p0.xsd` is
        // opened as `zugferd/ZUGFeRD1p0.xsd`. One that can't be opened gives no value.
        const StreamPtr entry = CApp::Instance().OpenMainStorageStream(std::u16string(u"zugferd/").append(location));
        return entry ? std::optional(ReadWholeStream(*entry)) : std::nullopt;
    }
    bool is_valid = true;

private:
    CInvoiceCheck& check_;
};

// An attribute that is not required is forbidden, not optional: `CheckAttributes` reports it when
// it is there. For an attribute that may be there or not, leave out the row; it is then not looked
// at.
struct SAttribute {
    ElementType type;
    std::u16string_view name;
    bool is_required;
};
using enum ElementType;
constexpr SAttribute Attributes[] = {
    {ID, u"schemeID", false},
    {ID, u"schemeAgencyID", false},
    {GlobalID, u"schemeID", true},
    {GlobalID, u"schemeAgencyID", false},
    {TaxID, u"schemeID", true},
    {TaxID, u"schemeAgencyID", false},
    {ShipmentID, u"schemeID", true},
    {ShipmentID, u"schemeAgencyID", false},
    {MandateID, u"schemeID", false},
    {MandateID, u"schemeAgencyID", true},
    {LanguageID, u"schemeID", false},
    {LanguageID, u"schemeAgencyID", false},
    {PlainCode, u"listID", false},
    {PlainCode, u"listVersionID", false},
    {CurrencyCode, u"listID", false},
    {CurrencyCode, u"listVersionID", false},
    {SubjectCode, u"listID", false},
    {SubjectCode, u"listVersionID", false},
    {ContentCode, u"listID", false},
    {ContentCode, u"listVersionID", false},
    {TransportCode, u"listID", false},
    {TransportCode, u"listVersionID", false},
    {CharacteristicCode, u"listID", false},
    {CharacteristicCode, u"listVersionID", false},
    {ClassificationCode, u"listID", true},
    {ClassificationCode, u"listVersionID", false},
    {Packages, u"unitCode", true},
    {Quantity, u"unitCode", true},
    {Amount, u"currencyID", true},
};

std::u16string GetAttributePath(const XML::Node& node, std::u16string_view attribute)
{
    return GetPath(node).append(u"@").append(attribute);
}

/// A sign, digits, and at most one point among them.
bool IsDecimal(std::u16string_view text)
{
    // After the sign is dropped, digits and points must make up the whole length. `-12.5` leaves 3
    // digits and 1 point for 4 characters and passes; `1,5` has 2 digits for 3 characters and
    // fails. `5.` and `.5` pass, but a lone point or empty text has no digit and fails.
    if (text.starts_with(u'+') || text.starts_with(u'-')) text.remove_prefix(1);
    const auto is_digit = [](char16_t character) { return character >= u'0' && character <= u'9'; };
    const auto digits = std::ranges::count_if(text, is_digit);
    return digits && std::ranges::count(text, u'.') <= 1 && digits + std::ranges::count(text, u'.') == std::ssize(text);
}

} // namespace

// With a status object, errors and warnings both go to it, and its answer false stops the whole
// check with `BreakProcessing`. Without one, warnings are only logged and the first error throws
// `NonConform`.
void CInvoiceCheck::Report(bool is_error, std::uint32_t number, std::u16string_view text)
{
    Log::WriteLine(is_error ? 2 : 4, is_error ? "ZF Val Err: " : "ZF Val Warn: ", number, " # ", text);
    if (status_) {
        if (!status_->OnMessage(CMessage(is_error, number, text))) ThrowError(Error::BreakProcessing);
    } else if (is_error) {
        ThrowError(Error::NonConform);
    }
}

void CInvoiceCheck::ReportValue(const std::u16string& path)
{
    // A warning unless the option makes it an error, so without a status object such a finding
    // stops the check only in strict mode. `ReportProfile` works the same way with its own option.
    Report(options_ & ValidationOption::StrictValues, WrongValue, path);
}

void CInvoiceCheck::ReportProfile(const std::u16string& path)
{
    Report(options_ & ValidationOption::StrictProfile, HigherProfile, path);
}

void CInvoiceCheck::CheckChildren(XML::Node& node, ElementType type)
{
    // What taxes hold is laid down for those of the whole invoice alone.
    if (type == Tax && GetPlace(node, type) != InHeader) return;
    // A name can have several rows, from which `FindRule` later picks by place. Comparing with the
    // previous row checks each name once, provided that rows of the same name stand together in
    // the table.
    std::u16string_view last;
    for (const SChild& row : GetChildren(type)) {
        if (row.name != last) CheckChild(node, type, row.name);
        last = row.name;
    }
}

void CInvoiceCheck::CheckChild(XML::Node& node, ElementType type, std::u16string_view name)
{
    // Null means that the tables don't allow this name at this place. A child that is then absent
    // is in order, and one that is present is a `WrongElement`.
    const SChild* rule = FindRule(type, GetPlace(node, type), name);
    // Built only when there is something to report. Children of the root are named without a path
    // before them.
    const auto get_path = [&] {
        return type == Invoice ? std::u16string(name) : GetPath(node).append(u"\\").append(name);
    };
    XML::Node* child = FindSibling(node.GetFirstChild(), type, name);
    if (!child) {
        if (rule && rule->IsRequired()) ReportError(MissingElement, get_path());
        return;
    }
    if (!rule) {
        ReportError(WrongElement, get_path());
        return;
    }
    XML::Node* next = FindSibling(child->GetNextSibling(), type, name);
    // Repeats that the rule forbids are reported once and not looked into: three elements where
    // one is allowed give one finding and a check of the first alone.
    if (next && !rule->MayRepeat()) ReportError(rule->IsRequired() ? SecondElement : SecondOptionalElement, get_path());
    // An element of too high a profile is still checked inside. In a basic invoice (1), one whose
    // rule says 2 is reported here and then goes on to `CheckElement`.
    if (profile_ < rule->profile) ReportProfile(get_path());
    CheckElement(*child, rule->type);
    for (; next && rule->MayRepeat(); next = FindSibling(next->GetNextSibling(), type, name))
        CheckElement(*next, rule->type);
}

void CInvoiceCheck::CheckElement(XML::Node& node, ElementType type)
{
    if (!GetChildren(type).empty()) {
        CheckChildren(node, type);
        return;
    }
    switch (type) {
    case PlainDate:
    case AnyID: return;
    case Indicator: return CheckIndicator(node);
    case Date: return CheckDate(node);
    case ProfileID:
        // Always an error, whatever the strictness options say.
        if (!ReadProfile(node)) ReportError(WrongValue, GetPath(node));
        return;
    default: break;
    }
    const bool has_text = !GetText(node).value_or(u"").empty();
    // These four types may be empty without a `NoValue` finding.
    const bool needs_text = type != TaxID && type != ShipmentID && type != SubjectCode && type != TransportCode;
    if (!has_text && needs_text) ReportError(NoValue, GetPath(node));
    // No text is no language and no means of transport either.
    if (has_text || type == LanguageID || type == TransportCode) CheckText(node, type);
    CheckAttributes(node, type);
}

void CInvoiceCheck::CheckIndicator(XML::Node& node)
{
    XML::Node* indicator = FindWrapped(node, u"Indicator", false);
    // The cases are tried in order and give one finding at most. Two children are a
    // `SecondElement` even if neither is an indicator.
    const std::uint32_t fault = node.GetChildCount() > 1    ? SecondElement
                                : !indicator                ? MissingElement
                                : !ReadIndicator(indicator) ? WrongValue
                                                            : 0;
    if (fault) ReportError(fault, GetPath(node).append(u"\\Indicator"));
}

void CInvoiceCheck::CheckDate(XML::Node& node)
{
    XML::Node* date = FindWrapped(node, u"DateTimeString", false);
    if (!date) {
        ReportError(MissingElement, GetPath(node).append(u"\\DateTimeString"));
        return;
    }
    // The surplus element is reported, and the first is checked all the same.
    if (XML::FindChildElement(node, u"DateTimeString", Namespace::Values, false, 1))
        ReportError(SecondElement, GetPath(*date));
    const XML::Attribute* format = date->FindAttribute(u"format");
    const Code code = format ? PackCode(format->GetValue()) : 0;
    // The format comes first because the date can only be read by it. An unknown format may be a
    // mere warning, but text that doesn't yield a valid date is always an error, `NoValue` even
    // when it isn't empty.
    if (!format)
        ReportError(MissingAttribute, GetAttributePath(*date, u"format"));
    else if (!IsDateFormat(code))
        ReportValue(GetAttributePath(*date, u"format"));
    else if (!ReadDate(GetText(*date).value_or(u""), code).IsValid())
        ReportError(NoValue, GetPath(*date));
}

void CInvoiceCheck::CheckText(XML::Node& node, ElementType type)
{
    switch (type) {
    // Any text will do; currencies are left to the schema.
    case Text:
    case ID:
    case GlobalID:
    case TaxID:
    case ShipmentID:
    case MandateID:
    case PlainCode:
    case CurrencyCode: return;
    case Number:
    case Packages:
    case Quantity:
    case Amount:
        // The text can be dereferenced because `CheckElement` sends these types here only when
        // they have some.
        if (!IsDecimal(*GetText(node))) ReportError(WrongValue, GetPath(node));
        return;
    default: return CheckCode(node, type);
    }
}

void CInvoiceCheck::CheckCode(XML::Node& node, ElementType type)
{
    // With a known classification system in `listID`, the code itself is not looked up.
    if (type == ClassificationCode && IsClassificationSystem(node.GetAttributeValue(u"listID"))) return;
    const Code code = ReadCode(type, GetText(node).value_or(u""));
    // A code must be readable, and a subject code must belong to its place, a content code to its
    // subject. Only a code that passes all this is held against the profile.
    if (!code || (type == SubjectCode && GetSubjectPlace(code) != GetPlace(node, type)) ||
        (type == ContentCode && !FitsSubject(node, code)))
        ReportValue(GetPath(node));
    else if (FindCode(type, code, profile_) == CodeUse::HigherProfile)
        ReportProfile(GetPath(node));
}

void CInvoiceCheck::CheckAttributes(XML::Node& node, ElementType type)
{
    for (const SAttribute& attribute : Attributes) {
        if (attribute.type != type) continue;
        const bool is_there = node.FindAttribute(attribute.name) != nullptr;
        // One comparison covers both faults: an `Amount` without `currencyID` is a
        // `MissingAttribute`, a `CurrencyCode` with `listID` a `WrongAttribute`.
        if (is_there != attribute.is_required)
            ReportError(attribute.is_required ? MissingAttribute : WrongAttribute,
                        GetAttributePath(node, attribute.name));
    }
    if (type == GlobalID || type == TaxID || type == ShipmentID) {
        const bool is_known = ReadScheme(type, node.GetAttributeValue(u"schemeID")) != 0;
        // The finding names the attribute for a `GlobalID`, but the element itself for the other
        // two.
        if (!is_known) ReportValue(type == GlobalID ? GetAttributePath(node, u"schemeID") : GetPath(node));
    } else if (type == Packages || type == Quantity || type == Amount) {
        CheckUnit(node, type);
    }
}

void CInvoiceCheck::CheckUnit(XML::Node& node, ElementType type)
{
    const std::u16string_view name = type == Amount ? u"currencyID" : u"unitCode";
    const XML::Attribute* attribute = node.FindAttribute(name);
    // `CheckAttributes` has already reported the missing attribute.
    if (!attribute) return;
    const Code code = PackCode(attribute->GetValue());
    const bool is_known = type == Amount ? IsCurrencyCode(code) : FindCode(type, code) == CodeUse::Allowed;
    if (!is_known) ReportValue(GetAttributePath(node, name));
}

// True only if the validator ran to its end without an error. Where no validator is available the
// result is false, with no finding reported.
bool CInvoiceCheck::CheckSchema(std::string_view text)
{
    if (!XML::CXmlValidator::IsAvailable()) return false;
    CSchemas schemas(*this);
    XML::CXmlValidator validator(schemas);
    validator.AddSchema(Namespace::Invoice, u"ZUGFeRD1p0.xsd");
    validator.AddSchema(Namespace::Codes, u"ZUGFeRD1p0_QualifiedDataType_12.xsd");
    validator.AddSchema(Namespace::Parts, u"ZUGFeRD1p0_ReusableAggregateBusinessInformationEntity_12.xsd");
    validator.AddSchema(Namespace::Values, u"ZUGFeRD1p0_UnqualifiedDataType_15.xsd");
    bool has_ended = false;
    try {
        has_ended = validator.Validate(text);
    } catch (const CException&) {
        // The next report stops the validation again.
    }
    if (!has_ended) {
        // This may throw in its turn, and then neither the log line nor the return is reached. If
        // the status object lets it go on, the result is false.
        ReportError(AgainstSchema, u"Invalid schema");
        Log::WriteLine(2, "ZUGFeRD XSD exception!");
    }
    return has_ended && schemas.is_valid;
}

} // namespace QV::ZUGFeRD
