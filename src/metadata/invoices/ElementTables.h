// What stands in which element of an invoice, in which order, how often, and from which profile on.
//
// Accessors, the place of new children, the checks and the schemas in the resource pack all come from these tables:
// `tools/MakeInvoiceSchemas.py` reads them.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace QV::ZUGFeRD {

enum class ElementType : std::uint8_t {
    // With children
    Invoice,
    Context,
    Parameter,
    Header,
    Note,
    Period,
    Transaction,
    Agreement,
    Delivery,
    Settlement,
    LineItem,
    Party,
    ReferencedDocument,
    DeliveryTerms,
    Price,
    Consignment,
    Event,
    LineDocument,
    Product,
    PaymentMeans,
    Tax,
    AllowanceCharge,
    ServiceCharge,
    PaymentTerms,
    AccountingAccount,
    Summation,
    Contact,
    Communication,
    Address,
    TaxRegistration,
    TransportMovement,
    CreditorAccount,
    DebtorAccount,
    CreditorInstitution,
    DebtorInstitution,
    PenaltyTerms,
    DiscountTerms,
    Characteristic,
    Classification,
    Country,
    ReferencedProduct,

    // Values with an element of their own
    Text,
    ID,
    GlobalID,
    TaxID,
    ShipmentID,
    MandateID,
    LanguageID,
    ProfileID,
    PlainCode,
    SubjectCode,
    ContentCode,
    TransportCode,
    CharacteristicCode,
    ClassificationCode,
    Number,
    Packages,
    Quantity,
    Amount,
    Date,
    /// In the form of XML schemas.
    PlainDate,

    // Values that belong to the element around them
    Indicator,
    AnyID,
    CurrencyCode,
    DocumentType,
    ReferencedDocumentType,
    ReferenceType,
    DeliveryType,
    PaymentType,
    TaxType,
    TaxCategory,
    ChargeReason,
    CountryCode
};

enum class Occurrence : std::uint8_t {
    One,
    Optional,
    Several,
    Any,
    // The schema lets these stand more often than the rules do.
    OnlyOne,
    AtMostOne
};

/// Some elements stand in several places, and have other children in each.
enum Place : std::uint16_t {
    InHeader = 1,
    InLine = 2,
    /// Additional documents.
    MoreInHeader = 4,
    MoreInLine = 8,
    InCharge = 16,
    Gross = 32,
    Net = 64,
    Mail = 128,
    Phone = 256,
    Effective = 512,
    Billing = 1024,
    Guideline = 2048,
    Process = 4096,
    Anywhere = 0xFFFF
};

enum Profile : std::uint8_t { Basic = 1, Comfort = 2, Extended = 3 };

struct SChild {
    std::u16string_view name;
    ElementType type;
    Occurrence occurrence;
    Profile profile;
    std::uint16_t places = Anywhere;

    bool IsRequired() const
    {
        return occurrence == Occurrence::One || occurrence == Occurrence::Several || occurrence == Occurrence::OnlyOne;
    }
    bool MayRepeat() const { return occurrence == Occurrence::Several || occurrence == Occurrence::Any; }
};

/// In their order; the same child in several places makes several rows, one behind the other. Empty for values.
std::span<const SChild> GetChildren(ElementType type);

} // namespace QV::ZUGFeRD
