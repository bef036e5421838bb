/*
 * Holds a table of allowed children for each kind of element that has them, and hands the tables
 * out by element type. A row gives the child's name, the type that says how it is read in turn,
 * how often it stands, the lowest profile that has it, and the places of the parent where the row
 * holds. Row order is document order, so moving a row moves where a child belongs. Where a child
 * differs between places it has several adjacent rows, and a lookup needs the parent's place as
 * well as its type. The arrays are static, so spans and references to rows stay valid throughout
 * the run.
 */
#include "metadata/invoices/ElementTables.h"

namespace QV::ZUGFeRD {

using enum ElementType;
using enum Occurrence;

// All three are required from the basic profile on, so even the smallest invoice has them. Leaving
// out the places gives a row the default `Anywhere`, 0xFFFF, in which every bit is set.
static constexpr SChild InvoiceChildren[] = {
    {u"SpecifiedExchangedDocumentContext", Context, One, Basic},
    {u"HeaderExchangedDocument", Header, One, Basic},
    {u"SpecifiedSupplyChainTradeTransaction", Transaction, One, Basic},
};

// Both parameters share one type although their names differ; the place of the parameter then
// decides which `ID` row holds for it. The guideline is required, the business process is not.
static constexpr SChild ContextChildren[] = {
    {u"TestIndicator", Indicator, Optional, Basic},
    {u"BusinessProcessSpecifiedDocumentContextParameter", Parameter, AtMostOne, Extended},
    {u"GuidelineSpecifiedDocumentContextParameter", Parameter, OnlyOne, Basic},
};

// One name with two types: at `Guideline` the text is a `ProfileID`, a value with an element of
// its own, while at `Process` it is `AnyID`, which belongs to the element around it. Only the
// place tells the two rows apart.
static constexpr SChild ParameterChildren[] = {
    {u"ID", ProfileID, One, Basic, Guideline},
    {u"ID", AnyID, One, Basic, Process},
};

// `OnlyOne` for `Name` means that the rules ask for exactly one while the schema would let more
// pass. With `One`, as for `ID`, both agree.
static constexpr SChild HeaderChildren[] = {
    {u"ID", ID, One, Basic},
    {u"Name", Text, OnlyOne, Basic},
    {u"TypeCode", DocumentType, One, Basic},
    {u"IssueDateTime", Date, One, Basic},
    {u"CopyIndicator", Indicator, Optional, Extended},
    {u"LanguageID", LanguageID, Any, Extended},
    {u"IncludedNote", Note, Any, Basic},
    {u"EffectiveSpecifiedPeriod", Period, Optional, Extended},
};

// A note at `InLine` has no row for `ContentCode`, whose mask holds `InHeader` alone. `Several`
// asks for at least one `Content` and lets it repeat.
static constexpr SChild NoteChildren[] = {
    {u"ContentCode", ContentCode, AtMostOne, Extended, InHeader},
    {u"Content", Text, Several, Basic},
    {u"SubjectCode", SubjectCode, Optional, Comfort},
};

// The two kinds of period share no child. At `Billing` the first two rows hold and both dates are
// required; at `Effective` only `CompleteDateTime` holds, and it is required there.
static constexpr SChild PeriodChildren[] = {
    {u"StartDateTime", Date, One, Basic, Billing},
    {u"EndDateTime", Date, One, Basic, Billing},
    {u"CompleteDateTime", Date, One, Extended, Effective},
};

// The line items stand behind the settlement, so the totals of the invoice come before the lines
// they add up. At least one line item is required.
static constexpr SChild TransactionChildren[] = {
    {u"ApplicableSupplyChainTradeAgreement", Agreement, OnlyOne, Basic},
    {u"ApplicableSupplyChainTradeDelivery", Delivery, One, Basic},
    {u"ApplicableSupplyChainTradeSettlement", Settlement, One, Basic},
    {u"IncludedSupplyChainTradeLineItem", LineItem, Several, Basic},
};

// Serves the agreement of the whole invoice and that of a single line. Parties and delivery terms
// hold in the header only, the two prices in lines only. `BuyerOrderReferencedDocument` needs two
// rows because its profile differs: comfort in the header, extended in a line.
// `AdditionalReferencedDocument` is the same in both, so one row without places is enough.
static constexpr SChild AgreementChildren[] = {
    {u"BuyerReference", Text, AtMostOne, Comfort, InHeader},
    {u"SellerTradeParty", Party, One, Basic, InHeader},
    {u"BuyerTradeParty", Party, One, Basic, InHeader},
    {u"ProductEndUserTradeParty", Party, Optional, Extended, InHeader},
    {u"ApplicableTradeDeliveryTerms", DeliveryTerms, Optional, Extended, InHeader},
    {u"BuyerOrderReferencedDocument", ReferencedDocument, AtMostOne, Comfort, InHeader},
    {u"BuyerOrderReferencedDocument", ReferencedDocument, AtMostOne, Extended, InLine},
    {u"ContractReferencedDocument", ReferencedDocument, AtMostOne, Comfort, InHeader},
    {u"ContractReferencedDocument", ReferencedDocument, AtMostOne, Extended, InLine},
    {u"AdditionalReferencedDocument", ReferencedDocument, Any, Extended},
    {u"GrossPriceProductTradePrice", Price, AtMostOne, Comfort, InLine},
    {u"NetPriceProductTradePrice", Price, AtMostOne, Comfort, InLine},
    {u"CustomerOrderReferencedDocument", ReferencedDocument, AtMostOne, Comfort, InHeader},
    {u"CustomerOrderReferencedDocument", ReferencedDocument, AtMostOne, Extended, InLine},
};

// `BilledQuantity` is required, but only in a line. In the header no child is required, so the
// delivery may be empty there although the element itself must stand. `PackageQuantity` has the
// type `Packages`, so it isn't treated as a `Quantity`.
static constexpr SChild DeliveryChildren[] = {
    {u"BilledQuantity", Quantity, One, Basic, InLine},
    {u"ChargeFreeQuantity", Quantity, Optional, Extended, InLine},
    {u"PackageQuantity", Packages, Optional, Extended, InLine},
    {u"RelatedSupplyChainConsignment", Consignment, AtMostOne, Extended, InHeader},
    {u"ShipToTradeParty", Party, Optional, Extended},
    {u"UltimateShipToTradeParty", Party, Optional, Extended},
    {u"ShipFromTradeParty", Party, Optional, Extended, InHeader},
    {u"ActualDeliverySupplyChainEvent", Event, AtMostOne, Basic},
    {u"DespatchAdviceReferencedDocument", ReferencedDocument, Optional, Extended},
    {u"ReceivingAdviceReferencedDocument", ReferencedDocument, AtMostOne, Extended, InLine},
    {u"DeliveryNoteReferencedDocument", ReferencedDocument, Optional, Comfort, InHeader},
    {u"DeliveryNoteReferencedDocument", ReferencedDocument, Optional, Extended, InLine},
};

// Here the place changes the occurrence as well as the profile: `IsRequired` is true for the
// summation's `InHeader` row and false for its `InLine` row. The order differs too, as a line's
// account stands before the summation and the header's receivable account behind it.
static constexpr SChild SettlementChildren[] = {
    {u"PaymentReference", Text, AtMostOne, Basic, InHeader},
    {u"InvoiceCurrencyCode", CurrencyCode, One, Basic, InHeader},
    {u"InvoiceeTradeParty", Party, Optional, Comfort, InHeader},
    {u"PayeeTradeParty", Party, AtMostOne, Extended, InHeader},
    {u"SpecifiedTradeSettlementPaymentMeans", PaymentMeans, Any, Basic, InHeader},
    {u"ApplicableTradeTax", Tax, Any, Basic, InHeader},
    {u"ApplicableTradeTax", Tax, Any, Comfort, InLine},
    {u"BillingSpecifiedPeriod", Period, AtMostOne, Comfort, InHeader},
    {u"BillingSpecifiedPeriod", Period, AtMostOne, Extended, InLine},
    {u"SpecifiedTradeAllowanceCharge", AllowanceCharge, Any, Comfort, InHeader},
    {u"SpecifiedLogisticsServiceCharge", ServiceCharge, Any, Comfort, InHeader},
    {u"SpecifiedTradePaymentTerms", PaymentTerms, Any, Comfort, InHeader},
    {u"SpecifiedTradeAccountingAccount", AccountingAccount, AtMostOne, Extended, InLine},
    {u"SpecifiedTradeSettlementMonetarySummation", Summation, One, Basic, InHeader},
    {u"SpecifiedTradeSettlementMonetarySummation", Summation, Optional, Comfort, InLine},
    {u"ReceivableSpecifiedTradeAccountingAccount", AccountingAccount, AtMostOne, Extended, InHeader},
};

// The names begin otherwise than those in the transaction, but agreement, delivery and settlement
// have the same types and so use the same tables. What differs inside them is told by `InHeader`
// and `InLine`.
static constexpr SChild LineItemChildren[] = {
    {u"AssociatedDocumentLineDocument", LineDocument, One, Basic},
    {u"SpecifiedSupplyChainTradeAgreement", Agreement, Optional, Comfort},
    {u"SpecifiedSupplyChainTradeDelivery", Delivery, Optional, Basic},
    {u"SpecifiedSupplyChainTradeSettlement", Settlement, One, Basic},
    {u"SpecifiedTradeProduct", Product, Optional, Basic},
};

// No row names a place, so a seller, a payee or a ship-to party all take the same children. Only
// `Name` is required.
static constexpr SChild PartyChildren[] = {
    {u"ID", ID, AtMostOne, Comfort},
    {u"GlobalID", GlobalID, Any, Comfort},
    {u"Name", Text, One, Basic},
    {u"DefinedTradeContact", Contact, AtMostOne, Basic},
    {u"PostalTradeAddress", Address, Optional, Basic},
    {u"SpecifiedTaxRegistration", TaxRegistration, Any, Basic},
};

// The mask of `LineID` is 2 | 8 = 10. A document at `MoreInLine` (8) shares a bit with it and may
// have one; at `MoreInHeader` (4) it shares none. The two type codes are required, but each at
// just one place, and `PlainDate` keeps this date apart from those that wrap their text in another
// element.
static constexpr SChild ReferencedDocumentChildren[] = {
    {u"IssueDateTime", PlainDate, Optional, Comfort},
    {u"LineID", ID, Optional, Comfort, InLine | MoreInLine},
    {u"TypeCode", ReferencedDocumentType, One, Comfort, MoreInHeader},
    {u"ID", ID, OnlyOne, Comfort},
    {u"ReferenceTypeCode", ReferenceType, One, Comfort, MoreInLine},
};

// The delivery type is one of the values that belong to the element around them, so it is read as
// a code of the terms.
static constexpr SChild DeliveryTermsChildren[] = {
    {u"DeliveryTypeCode", DeliveryType, One, Extended},
};

// Only a gross price takes allowances and charges. A net price has its amount and, if needed, the
// quantity that the amount is for.
static constexpr SChild PriceChildren[] = {
    {u"ChargeAmount", Amount, OnlyOne, Comfort},
    {u"BasisQuantity", Quantity, Optional, Comfort},
    {u"AppliedTradeAllowanceCharge", AllowanceCharge, Any, Comfort, Gross},
};

static constexpr SChild ConsignmentChildren[] = {
    {u"SpecifiedLogisticsTransportMovement", TransportMovement, Any, Extended},
};

// Type and occurrence are the same in both rows; they are split for the profile alone. A basic
// invoice may date the delivery as a whole, but a date for a single line needs the extended one.
static constexpr SChild EventChildren[] = {
    {u"OccurrenceDateTime", Date, AtMostOne, Basic, InHeader},
    {u"OccurrenceDateTime", Date, AtMostOne, Extended, InLine},
};

// A line item must have this element from the basic profile on, yet both children begin with
// comfort, so in a basic invoice it can be empty.
static constexpr SChild LineDocumentChildren[] = {
    {u"LineID", ID, Optional, Comfort},
    {u"IncludedNote", Note, Any, Comfort},
};

// `Name` is required once the product is there, though a line item may do without a product.
// Compare `ReferencedProductChildren`, where names, descriptions and global numbers may repeat.
static constexpr SChild ProductChildren[] = {
    {u"GlobalID", GlobalID, AtMostOne, Comfort},
    {u"SellerAssignedID", ID, Optional, Comfort},
    {u"BuyerAssignedID", ID, Optional, Comfort},
    {u"Name", Text, OnlyOne, Basic},
    {u"Description", Text, AtMostOne, Comfort},
    {u"ApplicableProductCharacteristic", Characteristic, Any, Extended},
    {u"DesignatedProductClassification", Classification, Any, Extended},
    {u"OriginTradeCountry", Country, Any, Extended},
    {u"IncludedReferencedProduct", ReferencedProduct, Any, Extended},
};

// The payee's account and institution are basic, the payer's begin with comfort. Both accounts
// come before both institutions, so the two sides alternate instead of standing together.
static constexpr SChild PaymentMeansChildren[] = {
    {u"TypeCode", PaymentType, Optional, Comfort},
    {u"Information", Text, Any, Comfort},
    {u"ID", MandateID, AtMostOne, Basic},
    {u"PayerPartyDebtorFinancialAccount", DebtorAccount, Optional, Comfort},
    {u"PayeePartyCreditorFinancialAccount", CreditorAccount, Optional, Basic},
    {u"PayerSpecifiedDebtorFinancialInstitution", DebtorInstitution, Optional, Comfort},
    {u"PayeeSpecifiedCreditorFinancialInstitution", CreditorInstitution, Optional, Basic},
};

// `CalculatedAmount` and `ExemptionReason` have the mask 1 | 2 = 3, which shares no bit with
// `InCharge` (16). At that place only the rows without places remain: type, category and
// percentage. The basis amounts hold in the header alone.
static constexpr SChild TaxChildren[] = {
    {u"CalculatedAmount", Amount, OnlyOne, Basic, InHeader | InLine},
    {u"TypeCode", TaxType, One, Basic},
    {u"ExemptionReason", Text, Optional, Comfort, InHeader | InLine},
    {u"BasisAmount", Amount, OnlyOne, Basic, InHeader},
    {u"LineTotalBasisAmount", Amount, AtMostOne, Extended, InHeader},
    {u"AllowanceChargeBasisAmount", Amount, AtMostOne, Extended, InHeader},
    {u"CategoryCode", TaxCategory, Optional, Comfort},
    {u"ApplicablePercent", Number, One, Basic},
};

// Two rows share a source line here; the order runs from left to right and then down, so
// `SequenceNumeric` follows `ChargeIndicator`. The indicator is required, so a no has to be
// written out as well. Taxes hold only at `InHeader`.
static constexpr SChild AllowanceChargeChildren[] = {
    {u"ChargeIndicator", Indicator, One, Comfort},       {u"SequenceNumeric", Number, Optional, Extended},
    {u"CalculationPercent", Number, Optional, Extended}, {u"BasisAmount", Amount, Optional, Extended},
    {u"BasisQuantity", Quantity, Optional, Extended},    {u"ActualAmount", Amount, OnlyOne, Comfort},
    {u"ReasonCode", ChargeReason, Optional, Extended},   {u"Reason", Text, Optional, Comfort},
    {u"CategoryTradeTax", Tax, Any, Comfort, InHeader},
};

// Without places, since a service charge stands only in the header's settlement. Its tax may be
// missing or repeat.
static constexpr SChild ServiceChargeChildren[] = {
    {u"Description", Text, Several, Comfort},
    {u"AppliedAmount", Amount, OnlyOne, Comfort},
    {u"AppliedTradeTax", Tax, Any, Comfort},
};

// Terms must have a description, even when the due date says it all. Partial payments may repeat,
// but penalty and discount terms stand at most once.
static constexpr SChild PaymentTermsChildren[] = {
    {u"Description", Text, Several, Comfort},
    {u"DueDateDateTime", Date, Optional, Comfort},
    {u"PartialPaymentAmount", Amount, Any, Extended},
    {u"ApplicableTradePaymentPenaltyTerms", PenaltyTerms, AtMostOne, Extended},
    {u"ApplicableTradePaymentDiscountTerms", DiscountTerms, AtMostOne, Extended},
};

static constexpr SChild AccountingAccountChildren[] = {
    {u"ID", ID, One, Extended},
};

// A line has just two of these sums, `LineTotalAmount` and `TotalAllowanceChargeAmount`. In the
// header the first six sums are required, so charges and allowances need an amount even when there
// are none. `LineTotalAmount` has two rows because it is basic there and comfort in a line.
static constexpr SChild SummationChildren[] = {
    {u"LineTotalAmount", Amount, OnlyOne, Basic, InHeader},
    {u"LineTotalAmount", Amount, OnlyOne, Comfort, InLine},
    {u"ChargeTotalAmount", Amount, OnlyOne, Basic, InHeader},
    {u"AllowanceTotalAmount", Amount, OnlyOne, Basic, InHeader},
    {u"TaxBasisTotalAmount", Amount, OnlyOne, Basic, InHeader},
    {u"TaxTotalAmount", Amount, OnlyOne, Basic, InHeader},
    {u"GrandTotalAmount", Amount, OnlyOne, Basic, InHeader},
    {u"TotalPrepaidAmount", Amount, AtMostOne, Comfort, InHeader},
    {u"TotalAllowanceChargeAmount", Amount, AtMostOne, Extended, InLine},
    {u"DuePayableAmount", Amount, AtMostOne, Comfort, InHeader},
};

// All children are extended, although a party lists the contact itself as basic. Phone, fax and
// mail share the type `Communication`, whose place decides what it holds.
static constexpr SChild ContactChildren[] = {
    {u"PersonName", Text, Optional, Extended},
    {u"DepartmentName", Text, Optional, Extended},
    {u"TelephoneUniversalCommunication", Communication, AtMostOne, Extended},
    {u"FaxUniversalCommunication", Communication, AtMostOne, Extended},
    {u"EmailURIUniversalCommunication", Communication, Optional, Extended},
};

// Exactly one row holds at each place: `URIID` for `Mail`, `CompleteNumber` for `Phone`. Either is
// required there.
static constexpr SChild CommunicationChildren[] = {
    {u"URIID", ID, One, Extended, Mail},
    {u"CompleteNumber", Text, One, Extended, Phone},
};

// Nothing is required, so an address may be just a city. The postcode comes first, before the
// street lines.
static constexpr SChild AddressChildren[] = {
    {u"PostcodeCode", PlainCode, AtMostOne, Basic},
    {u"LineOne", Text, Optional, Basic},
    {u"LineTwo", Text, Optional, Basic},
    {u"CityName", Text, Optional, Basic},
    {u"CountryID", CountryCode, Optional, Basic},
};

static constexpr SChild TaxRegistrationChildren[] = {
    {u"ID", TaxID, Optional, Basic},
};

static constexpr SChild TransportMovementChildren[] = {
    {u"ModeCode", TransportCode, Optional, Extended},
    {u"ID", ShipmentID, Optional, Extended},
};

// Differs from the debtor's account in its profile and in having `AccountName`, so one table with
// places wouldn't be shorter.
static constexpr SChild CreditorAccountChildren[] = {
    {u"IBANID", ID, Optional, Basic},
    {u"AccountName", Text, Optional, Basic},
    {u"ProprietaryID", ID, Optional, Basic},
};

static constexpr SChild DebtorAccountChildren[] = {
    {u"IBANID", ID, Optional, Comfort},
    {u"ProprietaryID", ID, Optional, Comfort},
};

// Same names and types as for the debtor's institution. The tables are apart because the profile
// differs, and the element type, not a place, chooses between them.
static constexpr SChild CreditorInstitutionChildren[] = {
    {u"BICID", ID, Optional, Basic},
    {u"GermanBankleitzahlID", ID, Optional, Basic},
    {u"Name", Text, Optional, Basic},
};

static constexpr SChild DebtorInstitutionChildren[] = {
    {u"BICID", ID, Optional, Comfort},
    {u"GermanBankleitzahlID", ID, Optional, Comfort},
    {u"Name", Text, Optional, Comfort},
};

// Read from left to right, then down. The same as the discount terms but for the name of the last
// amount.
static constexpr SChild PenaltyTermsChildren[] = {
    {u"BasisDateTime", Date, Optional, Extended},          {u"BasisPeriodMeasure", Quantity, Optional, Extended},
    {u"BasisAmount", Amount, AtMostOne, Extended},         {u"CalculationPercent", Number, Optional, Extended},
    {u"ActualPenaltyAmount", Amount, AtMostOne, Extended},
};

static constexpr SChild DiscountTermsChildren[] = {
    {u"BasisDateTime", Date, Optional, Extended},           {u"BasisPeriodMeasure", Quantity, Optional, Extended},
    {u"BasisAmount", Amount, AtMostOne, Extended},          {u"CalculationPercent", Number, Optional, Extended},
    {u"ActualDiscountAmount", Amount, AtMostOne, Extended},
};

// `ValueMeasure` and `Value` are both optional, and nothing in the table keeps them from standing
// together.
static constexpr SChild CharacteristicChildren[] = {
    {u"TypeCode", CharacteristicCode, OnlyOne, Extended},
    {u"Description", Text, Several, Extended},
    {u"ValueMeasure", Quantity, AtMostOne, Extended},
    {u"Value", Text, AtMostOne, Extended},
};

// The code stands once, while its name is required and may repeat.
static constexpr SChild ClassificationChildren[] = {
    {u"ClassCode", ClassificationCode, One, Extended},
    {u"ClassName", Text, Several, Extended},
};

static constexpr SChild CountryChildren[] = {
    {u"ID", CountryCode, OnlyOne, Extended},
};

// Also read from left to right, then down. `UnitQuantity` may repeat, unlike the other quantities
// in these tables.
static constexpr SChild ReferencedProductChildren[] = {
    {u"GlobalID", GlobalID, Any, Extended},       {u"SellerAssignedID", ID, Optional, Extended},
    {u"BuyerAssignedID", ID, Optional, Extended}, {u"Name", Text, Several, Extended},
    {u"Description", Text, Any, Extended},        {u"UnitQuantity", Quantity, Any, Extended},
};

// Gives a view of the table without copying it. The rows are those of all places; picking the ones
// that hold at a given place is left to the caller. A new type with children needs its case here,
// or it counts as a value without any.
std::span<const SChild> GetChildren(ElementType type)
{
    switch (type) {
    case Invoice: return InvoiceChildren;
    case Context: return ContextChildren;
    case Parameter: return ParameterChildren;
    case Header: return HeaderChildren;
    case Note: return NoteChildren;
    case Period: return PeriodChildren;
    case Transaction: return TransactionChildren;
    case Agreement: return AgreementChildren;
    case Delivery: return DeliveryChildren;
    case Settlement: return SettlementChildren;
    case LineItem: return LineItemChildren;
    case Party: return PartyChildren;
    case ReferencedDocument: return ReferencedDocumentChildren;
    case DeliveryTerms: return DeliveryTermsChildren;
    case Price: return PriceChildren;
    case Consignment: return ConsignmentChildren;
    case Event: return EventChildren;
    case LineDocument: return LineDocumentChildren;
    case Product: return ProductChildren;
    case PaymentMeans: return PaymentMeansChildren;
    case Tax: return TaxChildren;
    case AllowanceCharge: return AllowanceChargeChildren;
    case ServiceCharge: return ServiceChargeChildren;
    case PaymentTerms: return PaymentTermsChildren;
    case AccountingAccount: return AccountingAccountChildren;
    case Summation: return SummationChildren;
    case Contact: return ContactChildren;
    case Communication: return CommunicationChildren;
    case Address: return AddressChildren;
    case TaxRegistration: return TaxRegistrationChildren;
    case TransportMovement: return TransportMovementChildren;
    case CreditorAccount: return CreditorAccountChildren;
    case DebtorAccount: return DebtorAccountChildren;
    case CreditorInstitution: return CreditorInstitutionChildren;
    case DebtorInstitution: return DebtorInstitutionChildren;
    case PenaltyTerms: return PenaltyTermsChildren;
    case DiscountTerms: return DiscountTermsChildren;
    case Characteristic: return CharacteristicChildren;
    case Classification: return ClassificationChildren;
    case Country: return CountryChildren;
    case ReferencedProduct: return ReferencedProductChildren;
    // The types of values end here, with an empty span rather than an error, so callers can loop
    // over the result without asking first.
    default: return {};
    }
}

} // namespace QV::ZUGFeRD
