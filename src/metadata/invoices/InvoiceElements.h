// What an invoice consists of, as hosts see it.
//
// All of these look into the invoice: what is read is what stands there now, and what is written stands there at once.
// They belong to the invoice and go when it is loaded or made anew. Once an element is removed, its operations raise
// 0x4008; so do children that don't belong where it stands, such as a seller in a line item.
//
// `create` makes a child that is missing, at its place; otherwise it is null. Children that may stand several times are
// counted from 0, and only the next one can be made.
#pragma once

#include "base/DateTime.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace QV::ZUGFeRD {

using OptionalText = std::optional<std::u16string>;
using OptionalView = std::optional<std::u16string_view>;

/// Up to four characters, the first one in the highest byte that is used: EUR is 0x455552. 0 is none. Codes that are
/// long names are counted from 1 instead.
using Code = std::uint32_t;

class IElement {
public:
    /// False once it was removed.
    virtual bool Exists() = 0;
    /// Code 0x4008 for the header and the transaction.
    virtual void Remove() = 0;

    // What the named operations of all elements stand on.

    virtual IElement* FindChild(std::u16string_view name, std::uint32_t index, bool create) = 0;
    /// Children that hold a code, or 0 and 1 for no and yes. 0 for what is missing or in no list.
    virtual Code GetChildCode(std::u16string_view name) = 0;
    /// 0 takes a code away. Code 0x4007 for one that isn't in its list.
    virtual void SetChildCode(std::u16string_view name, Code code) = 0;

protected:
    ~IElement() = default;

    template<class Child>
    Child* Get(std::u16string_view name, bool create, std::uint32_t index = 0)
    {
        return dynamic_cast<Child*>(FindChild(name, index, create));
    }
};

// Values

class ITextElement : public IElement {
public:
    virtual OptionalText GetValue() = 0;
    virtual void SetValue(OptionalView text) = 0;
};

/// Only the number of a mandate has one of the two, its agency; code 0x4007 otherwise.
class IIDElement : public ITextElement {
public:
    virtual OptionalText GetSchemeID() = 0;
    virtual void SetSchemeID(OptionalView scheme) = 0;
    virtual OptionalText GetSchemeAgencyID() = 0;
    virtual void SetSchemeAgencyID(OptionalView agency) = 0;
};

/// An identifier with a scheme out of a list: numbers of products, parties, taxes and transports. A new one gets a
/// usual scheme with its text. Global ones are numbers from 1 to 9999, those of transports are counted:
/// SHIPMENT_REFERENCE, FLIGHT_NO, NUMBER_PLATE, SSCC, GINC, GSIN.
class ICodedIDElement : public IIDElement {
public:
    virtual Code GetSchemeCode() = 0;
    virtual void SetSchemeCode(Code scheme) = 0;
};

/// Only classifications of products have a list of their own (code 0x4007 for all else).
class ICodeElement : public ITextElement {
public:
    virtual OptionalText GetListID() = 0;
    virtual void SetListID(OptionalView list) = 0;
    virtual OptionalText GetListVersionID() = 0;
    virtual void SetListVersionID(OptionalView version) = 0;
};

/// A text out of a list. But for classifications, it can't be had as a text (code 0x4007).
class ICodedTextElement : public ICodeElement {
public:
    virtual Code GetCode() = 0;
    /// Code 0x4007 for what isn't in the list, or doesn't belong into this place.
    virtual void SetCode(Code code) = 0;
};

class ILanguageID : public IElement {
public:
    virtual Code GetCode() = 0;
    /// 0 takes it away.
    virtual void SetCode(Code language) = 0;
};

class IProfileElement : public IElement {
public:
    /// 1 basic, 2 comfort, 3 extended; 0 for what is none of them.
    virtual std::uint32_t GetLevel() = 0;
    virtual void SetLevel(std::uint32_t level) = 0;
};

class IDateTime : public IElement {
public:
    /// One of zeros when there is none.
    virtual qv_datetime GetDateTime() = 0;
    virtual void SetDateTime(const qv_datetime& date) = 0;
    /// "102" has the day, "610" the month, "616" the week. Dates without a format get the first.
    virtual Code GetFormat() = 0;
    virtual void SetFormat(Code format) = 0;
};

class INumericElement : public IElement {
public:
    virtual double GetValue() = 0;
    /// With two decimals, quantities with four, amounts of prices with as many as they need in between.
    virtual void SetValue(double value) = 0;
};

class IQuantity : public INumericElement {
public:
    virtual Code GetUnitCode() = 0;
    virtual void SetUnitCode(Code unit) = 0;
};

class IAmount : public INumericElement {
public:
    virtual Code GetCurrencyID() = 0;
    /// A new amount is in the invoice's currency.
    virtual void SetCurrencyID(Code currency) = 0;
};

// Header

class IDocumentContext : public IElement {
public:
    bool IsTest() { return GetChildCode(u"TestIndicator"); }
    void SetTest(bool is_test) { SetChildCode(u"TestIndicator", is_test); }
    IProfileElement* GetProfile(bool create)
    {
        IElement* guideline = FindChild(u"GuidelineSpecifiedDocumentContextParameter", 0, create);
        return guideline ? dynamic_cast<IProfileElement*>(guideline->FindChild(u"ID", 0, create)) : nullptr;
    }
};

class INote : public IElement {
public:
    ITextElement* GetContent(bool create) { return Get<ITextElement>(u"Content", create); }
    ICodedTextElement* GetSubjectCode(bool create) { return Get<ICodedTextElement>(u"SubjectCode", create); }
    ICodedTextElement* GetContentCode(bool create) { return Get<ICodedTextElement>(u"ContentCode", create); }
};

class ITimePeriod : public IElement {
public:
    IDateTime* GetStartDateTime(bool create) { return Get<IDateTime>(u"StartDateTime", create); }
    IDateTime* GetEndDateTime(bool create) { return Get<IDateTime>(u"EndDateTime", create); }
    IDateTime* GetCompleteDateTime(bool create) { return Get<IDateTime>(u"CompleteDateTime", create); }
};

class IHeader : public IElement {
public:
    bool GetCopyIndicator() { return GetChildCode(u"CopyIndicator"); }
    void SetCopyIndicator(bool is_copy) { SetChildCode(u"CopyIndicator", is_copy); }
    /// "380" for an invoice, "84" for a debit note, "389" for one that the buyer writes.
    Code GetTypeCode() { return GetChildCode(u"TypeCode"); }
    void SetTypeCode(Code type) { SetChildCode(u"TypeCode", type); }
    IIDElement* GetID(bool create) { return Get<IIDElement>(u"ID", create); }
    ILanguageID* GetLanguageID(std::uint32_t index, bool create)
    {
        return Get<ILanguageID>(u"LanguageID", create, index);
    }
    ITextElement* GetName(bool create) { return Get<ITextElement>(u"Name", create); }
    IDateTime* GetIssueDateTime(bool create) { return Get<IDateTime>(u"IssueDateTime", create); }
    ITimePeriod* GetEffectiveSpecifiedPeriod(bool create)
    {
        return Get<ITimePeriod>(u"EffectiveSpecifiedPeriod", create);
    }
    INote* GetIncludedNote(std::uint32_t index, bool create) { return Get<INote>(u"IncludedNote", create, index); }
};

// Parties and what they refer to

class ICommunication : public IElement {
public:
    ITextElement* GetCompleteNumber(bool create) { return Get<ITextElement>(u"CompleteNumber", create); }
    /// For mail only, which has no number.
    IIDElement* GetURIID(bool create) { return Get<IIDElement>(u"URIID", create); }
};

class ITradeContact : public IElement {
public:
    ITextElement* GetPersonName(bool create) { return Get<ITextElement>(u"PersonName", create); }
    ITextElement* GetDepartmentName(bool create) { return Get<ITextElement>(u"DepartmentName", create); }
    ICommunication* GetTelephone(bool create)
    {
        return Get<ICommunication>(u"TelephoneUniversalCommunication", create);
    }
    ICommunication* GetFax(bool create) { return Get<ICommunication>(u"FaxUniversalCommunication", create); }
    ICommunication* GetEmail(bool create) { return Get<ICommunication>(u"EmailURIUniversalCommunication", create); }
};

class ITradeAddress : public IElement {
public:
    Code GetCountryID() { return GetChildCode(u"CountryID"); }
    void SetCountryID(Code country) { SetChildCode(u"CountryID", country); }
    OptionalText GetPostcode()
    {
        auto* postcode = Get<ICodeElement>(u"PostcodeCode", false);
        return postcode ? postcode->GetValue() : std::nullopt;
    }
    void SetPostcode(OptionalView text)
    {
        if (auto* postcode = Get<ICodeElement>(u"PostcodeCode", text.has_value())) postcode->SetValue(text);
    }
    ITextElement* GetCityName(bool create) { return Get<ITextElement>(u"CityName", create); }
    ITextElement* GetLineOne(bool create) { return Get<ITextElement>(u"LineOne", create); }
    ITextElement* GetLineTwo(bool create) { return Get<ITextElement>(u"LineTwo", create); }
};

class ITaxRegistration : public IElement {
public:
    ICodedIDElement* GetID(bool create) { return Get<ICodedIDElement>(u"ID", create); }
};

class ITradeParty : public IElement {
public:
    IIDElement* GetID(bool create) { return Get<IIDElement>(u"ID", create); }
    ICodedIDElement* GetGlobalID(std::uint32_t index, bool create)
    {
        return Get<ICodedIDElement>(u"GlobalID", create, index);
    }
    ITextElement* GetName(bool create) { return Get<ITextElement>(u"Name", create); }
    ITradeContact* GetDefinedTradeContact(bool create) { return Get<ITradeContact>(u"DefinedTradeContact", create); }
    ITradeAddress* GetPostalTradeAddress(bool create) { return Get<ITradeAddress>(u"PostalTradeAddress", create); }
    ITaxRegistration* GetSpecifiedTaxRegistration(std::uint32_t index, bool create)
    {
        return Get<ITaxRegistration>(u"SpecifiedTaxRegistration", create, index);
    }
};

class IReferencedDocument : public IElement {
public:
    /// For additional documents of the whole invoice.
    Code GetTypeCode() { return GetChildCode(u"TypeCode"); }
    void SetTypeCode(Code type) { SetChildCode(u"TypeCode", type); }
    /// For additional documents of a line item.
    Code GetReferenceTypeCode() { return GetChildCode(u"ReferenceTypeCode"); }
    void SetReferenceTypeCode(Code type) { SetChildCode(u"ReferenceTypeCode", type); }
    /// As it stands there, whatever the zone.
    qv_datetime GetIssueDateTime()
    {
        auto* date = Get<IDateTime>(u"IssueDateTime", false);
        return date ? date->GetDateTime() : qv_datetime();
    }
    void SetIssueDateTime(const qv_datetime& date) { Get<IDateTime>(u"IssueDateTime", true)->SetDateTime(date); }
    IIDElement* GetID(bool create) { return Get<IIDElement>(u"ID", create); }
    IIDElement* GetLineID(bool create) { return Get<IIDElement>(u"LineID", create); }
};

// Prices, quantities and charges

class ITradeTax : public IElement {
public:
    /// 1 is the tax on insurances.
    Code GetTypeCode() { return GetChildCode(u"TypeCode"); }
    void SetTypeCode(Code type) { SetChildCode(u"TypeCode", type); }
    Code GetCategoryCode() { return GetChildCode(u"CategoryCode"); }
    void SetCategoryCode(Code category) { SetChildCode(u"CategoryCode", category); }
    IAmount* GetCalculatedAmount(std::uint32_t index, bool create)
    {
        return Get<IAmount>(u"CalculatedAmount", create, index);
    }
    ITextElement* GetExemptionReason(bool create) { return Get<ITextElement>(u"ExemptionReason", create); }
    IAmount* GetBasisAmount(std::uint32_t index, bool create) { return Get<IAmount>(u"BasisAmount", create, index); }
    IAmount* GetLineTotalBasisAmount(std::uint32_t index, bool create)
    {
        return Get<IAmount>(u"LineTotalBasisAmount", create, index);
    }
    IAmount* GetAllowanceChargeBasisAmount(std::uint32_t index, bool create)
    {
        return Get<IAmount>(u"AllowanceChargeBasisAmount", create, index);
    }
    INumericElement* GetApplicablePercent(bool create) { return Get<INumericElement>(u"ApplicablePercent", create); }
};

class ITradeAllowanceCharge : public IElement {
public:
    /// False for an allowance, which is said, too.
    bool GetChargeIndicator() { return GetChildCode(u"ChargeIndicator"); }
    void SetChargeIndicator(bool is_charge) { SetChildCode(u"ChargeIndicator", is_charge); }
    Code GetReasonCode() { return GetChildCode(u"ReasonCode"); }
    void SetReasonCode(Code reason) { SetChildCode(u"ReasonCode", reason); }
    INumericElement* GetSequenceNumeric(bool create) { return Get<INumericElement>(u"SequenceNumeric", create); }
    INumericElement* GetCalculationPercent(bool create) { return Get<INumericElement>(u"CalculationPercent", create); }
    IAmount* GetBasisAmount(bool create) { return Get<IAmount>(u"BasisAmount", create); }
    IQuantity* GetBasisQuantity(bool create) { return Get<IQuantity>(u"BasisQuantity", create); }
    IAmount* GetActualAmount(std::uint32_t index, bool create) { return Get<IAmount>(u"ActualAmount", create, index); }
    ITextElement* GetReason(bool create) { return Get<ITextElement>(u"Reason", create); }
    ITradeTax* GetCategoryTradeTax(std::uint32_t index, bool create)
    {
        return Get<ITradeTax>(u"CategoryTradeTax", create, index);
    }
};

class ITradePrice : public IElement {
public:
    IAmount* GetChargeAmount(bool create) { return Get<IAmount>(u"ChargeAmount", create); }
    IQuantity* GetBasisQuantity(bool create) { return Get<IQuantity>(u"BasisQuantity", create); }
    /// For gross prices.
    ITradeAllowanceCharge* GetAppliedTradeAllowanceCharge(std::uint32_t index, bool create)
    {
        return Get<ITradeAllowanceCharge>(u"AppliedTradeAllowanceCharge", create, index);
    }
};

class ILogisticsServiceCharge : public IElement {
public:
    ITextElement* GetDescription(std::uint32_t index, bool create)
    {
        return Get<ITextElement>(u"Description", create, index);
    }
    IAmount* GetAppliedAmount(bool create) { return Get<IAmount>(u"AppliedAmount", create); }
    ITradeTax* GetAppliedTradeTax(std::uint32_t index, bool create)
    {
        return Get<ITradeTax>(u"AppliedTradeTax", create, index);
    }
};

// Agreement

class ITradeDeliveryTerms : public IElement {
public:
    Code GetDeliveryTypeCode() { return GetChildCode(u"DeliveryTypeCode"); }
    void SetDeliveryTypeCode(Code type) { SetChildCode(u"DeliveryTypeCode", type); }
};

/// Parties, the buyer's reference and terms belong to the whole invoice, prices to line items.
class ITradeAgreement : public IElement {
public:
    ITextElement* GetBuyerReference(std::uint32_t index, bool create)
    {
        return Get<ITextElement>(u"BuyerReference", create, index);
    }
    ITradeParty* GetSellerTradeParty(bool create) { return Get<ITradeParty>(u"SellerTradeParty", create); }
    ITradeParty* GetBuyerTradeParty(bool create) { return Get<ITradeParty>(u"BuyerTradeParty", create); }
    ITradeParty* GetProductEndUserTradeParty(bool create)
    {
        return Get<ITradeParty>(u"ProductEndUserTradeParty", create);
    }
    ITradeDeliveryTerms* GetApplicableTradeDeliveryTerms(bool create)
    {
        return Get<ITradeDeliveryTerms>(u"ApplicableTradeDeliveryTerms", create);
    }
    IReferencedDocument* GetContractReferencedDocument(std::uint32_t index, bool create)
    {
        return Get<IReferencedDocument>(u"ContractReferencedDocument", create, index);
    }
    IReferencedDocument* GetBuyerOrderReferencedDocument(std::uint32_t index, bool create)
    {
        return Get<IReferencedDocument>(u"BuyerOrderReferencedDocument", create, index);
    }
    IReferencedDocument* GetAdditionalReferencedDocument(std::uint32_t index, bool create)
    {
        return Get<IReferencedDocument>(u"AdditionalReferencedDocument", create, index);
    }
    ITradePrice* GetGrossPriceProductTradePrice(std::uint32_t index, bool create)
    {
        return Get<ITradePrice>(u"GrossPriceProductTradePrice", create, index);
    }
    ITradePrice* GetNetPriceProductTradePrice(std::uint32_t index, bool create)
    {
        return Get<ITradePrice>(u"NetPriceProductTradePrice", create, index);
    }
    IReferencedDocument* GetCustomerOrderReferencedDocument(std::uint32_t index, bool create)
    {
        return Get<IReferencedDocument>(u"CustomerOrderReferencedDocument", create, index);
    }
};

// Delivery

class ILogisticsTransportMovement : public IElement {
public:
    /// From "1" to "9": by sea, by rail, by road, by air and so on.
    ICodedTextElement* GetModeCode(bool create) { return Get<ICodedTextElement>(u"ModeCode", create); }
    ICodedIDElement* GetID(bool create) { return Get<ICodedIDElement>(u"ID", create); }
};

class IChainConsignment : public IElement {
public:
    ILogisticsTransportMovement* GetSpecifiedLogisticsTransportMovement(std::uint32_t index, bool create)
    {
        return Get<ILogisticsTransportMovement>(u"SpecifiedLogisticsTransportMovement", create, index);
    }
};

class IChainEvent : public IElement {
public:
    IDateTime* GetOccurrenceDateTime(std::uint32_t, bool create)
    {
        return Get<IDateTime>(u"OccurrenceDateTime", create);
    }
};

/// Quantities belong to line items, consignments and where it all comes from to the whole invoice.
class ITradeDelivery : public IElement {
public:
    IQuantity* GetBilledQuantity(bool create) { return Get<IQuantity>(u"BilledQuantity", create); }
    IQuantity* GetChargeFreeQuantity(bool create) { return Get<IQuantity>(u"ChargeFreeQuantity", create); }
    /// In packages, not in units of measure.
    IQuantity* GetPackageQuantity(bool create) { return Get<IQuantity>(u"PackageQuantity", create); }
    IChainConsignment* GetRelatedSupplyChainConsignment(std::uint32_t index, bool create)
    {
        return Get<IChainConsignment>(u"RelatedSupplyChainConsignment", create, index);
    }
    ITradeParty* GetShipFromTradeParty(bool create) { return Get<ITradeParty>(u"ShipFromTradeParty", create); }
    ITradeParty* GetShipToTradeParty(bool create) { return Get<ITradeParty>(u"ShipToTradeParty", create); }
    ITradeParty* GetUltimateShipToTradeParty(bool create)
    {
        return Get<ITradeParty>(u"UltimateShipToTradeParty", create);
    }
    IChainEvent* GetActualDeliverySupplyChainEvent(std::uint32_t index, bool create)
    {
        return Get<IChainEvent>(u"ActualDeliverySupplyChainEvent", create, index);
    }
    IReferencedDocument* GetDespatchAdviceReferencedDocument(bool create)
    {
        return Get<IReferencedDocument>(u"DespatchAdviceReferencedDocument", create);
    }
    IReferencedDocument* GetReceivingAdviceReferencedDocument(std::uint32_t index, bool create)
    {
        return Get<IReferencedDocument>(u"ReceivingAdviceReferencedDocument", create, index);
    }
    IReferencedDocument* GetDeliveryNoteReferencedDocument(bool create)
    {
        return Get<IReferencedDocument>(u"DeliveryNoteReferencedDocument", create);
    }
};

// Settlement

class ICreditorAccount : public IElement {
public:
    ITextElement* GetAccountName(bool create) { return Get<ITextElement>(u"AccountName", create); }
    IIDElement* GetIBANID(bool create) { return Get<IIDElement>(u"IBANID", create); }
    IIDElement* GetProprietaryID(bool create) { return Get<IIDElement>(u"ProprietaryID", create); }
};

class IDebtorAccount : public IElement {
public:
    IIDElement* GetIBANID(bool create) { return Get<IIDElement>(u"IBANID", create); }
    IIDElement* GetProprietaryID(bool create) { return Get<IIDElement>(u"ProprietaryID", create); }
};

class IFinancialInstitution : public IElement {
public:
    ITextElement* GetName(bool create) { return Get<ITextElement>(u"Name", create); }
    IIDElement* GetBICID(bool create) { return Get<IIDElement>(u"BICID", create); }
    IIDElement* GetGermanBankleitzahlID(bool create) { return Get<IIDElement>(u"GermanBankleitzahlID", create); }
};

class IPaymentMeans : public IElement {
public:
    Code GetTypeCode() { return GetChildCode(u"TypeCode"); }
    void SetTypeCode(Code type) { SetChildCode(u"TypeCode", type); }
    ITextElement* GetInformation(std::uint32_t index, bool create)
    {
        return Get<ITextElement>(u"Information", create, index);
    }
    /// The number of a direct debit mandate, whose agency it needs.
    IIDElement* GetID(bool create) { return Get<IIDElement>(u"ID", create); }
    IDebtorAccount* GetPayerPartyDebtorFinancialAccount(bool create)
    {
        return Get<IDebtorAccount>(u"PayerPartyDebtorFinancialAccount", create);
    }
    ICreditorAccount* GetPayeePartyCreditorFinancialAccount(bool create)
    {
        return Get<ICreditorAccount>(u"PayeePartyCreditorFinancialAccount", create);
    }
    IFinancialInstitution* GetPayerSpecifiedDebtorFinancialInstitution(bool create)
    {
        return Get<IFinancialInstitution>(u"PayerSpecifiedDebtorFinancialInstitution", create);
    }
    IFinancialInstitution* GetPayeeSpecifiedCreditorFinancialInstitution(bool create)
    {
        return Get<IFinancialInstitution>(u"PayeeSpecifiedCreditorFinancialInstitution", create);
    }
};

class IPaymentConditions : public IElement {
public:
    IDateTime* GetBasisDateTime(bool create) { return Get<IDateTime>(u"BasisDateTime", create); }
    IQuantity* GetBasisPeriodMeasure(bool create) { return Get<IQuantity>(u"BasisPeriodMeasure", create); }
    IAmount* GetBasisAmount(bool create) { return Get<IAmount>(u"BasisAmount", create); }
    INumericElement* GetCalculationPercent(bool create) { return Get<INumericElement>(u"CalculationPercent", create); }
};

class IPaymentPenaltyTerms : public IPaymentConditions {
public:
    IAmount* GetActualPenaltyAmount(bool create) { return Get<IAmount>(u"ActualPenaltyAmount", create); }
};

class IPaymentDiscountTerms : public IPaymentConditions {
public:
    IAmount* GetActualDiscountAmount(bool create) { return Get<IAmount>(u"ActualDiscountAmount", create); }
};

class IPaymentTerms : public IElement {
public:
    ITextElement* GetDescription(std::uint32_t index, bool create)
    {
        return Get<ITextElement>(u"Description", create, index);
    }
    IDateTime* GetDueDateDateTime(bool create) { return Get<IDateTime>(u"DueDateDateTime", create); }
    IAmount* GetPartialPaymentAmount(std::uint32_t index, bool create)
    {
        return Get<IAmount>(u"PartialPaymentAmount", create, index);
    }
    IPaymentPenaltyTerms* GetApplicableTradePaymentPenaltyTerms(bool create)
    {
        return Get<IPaymentPenaltyTerms>(u"ApplicableTradePaymentPenaltyTerms", create);
    }
    IPaymentDiscountTerms* GetApplicableTradePaymentDiscountTerms(bool create)
    {
        return Get<IPaymentDiscountTerms>(u"ApplicableTradePaymentDiscountTerms", create);
    }
};

class IAccountingAccount : public IElement {
public:
    IIDElement* GetID(bool create) { return Get<IIDElement>(u"ID", create); }
};

/// A line item has only the total of its line, and of its allowances and charges, which the whole invoice lacks.
class IMonetarySummation : public IElement {
public:
    IAmount* GetLineTotalAmount(bool create) { return Get<IAmount>(u"LineTotalAmount", create); }
    IAmount* GetChargeTotalAmount(bool create) { return Get<IAmount>(u"ChargeTotalAmount", create); }
    IAmount* GetAllowanceTotalAmount(bool create) { return Get<IAmount>(u"AllowanceTotalAmount", create); }
    IAmount* GetTaxBasisTotalAmount(bool create) { return Get<IAmount>(u"TaxBasisTotalAmount", create); }
    IAmount* GetTaxTotalAmount(bool create) { return Get<IAmount>(u"TaxTotalAmount", create); }
    IAmount* GetGrandTotalAmount(bool create) { return Get<IAmount>(u"GrandTotalAmount", create); }
    IAmount* GetTotalPrepaidAmount(bool create) { return Get<IAmount>(u"TotalPrepaidAmount", create); }
    IAmount* GetTotalAllowanceChargeAmount(bool create) { return Get<IAmount>(u"TotalAllowanceChargeAmount", create); }
    IAmount* GetDuePayableAmount(bool create) { return Get<IAmount>(u"DuePayableAmount", create); }
};

/// Line items have only taxes, a period, one account and totals.
class ITradeSettlement : public IElement {
public:
    Code GetInvoiceCurrencyCode() { return GetChildCode(u"InvoiceCurrencyCode"); }
    void SetInvoiceCurrencyCode(Code currency) { SetChildCode(u"InvoiceCurrencyCode", currency); }
    ITextElement* GetPaymentReference(std::uint32_t index, bool create)
    {
        return Get<ITextElement>(u"PaymentReference", create, index);
    }
    ITradeParty* GetInvoiceeTradeParty(bool create) { return Get<ITradeParty>(u"InvoiceeTradeParty", create); }
    ITradeParty* GetPayeeTradeParty(std::uint32_t index, bool create)
    {
        return Get<ITradeParty>(u"PayeeTradeParty", create, index);
    }
    IPaymentMeans* GetPaymentMeans(std::uint32_t index, bool create)
    {
        return Get<IPaymentMeans>(u"SpecifiedTradeSettlementPaymentMeans", create, index);
    }
    ITradeTax* GetApplicableTradeTax(std::uint32_t index, bool create)
    {
        return Get<ITradeTax>(u"ApplicableTradeTax", create, index);
    }
    ITimePeriod* GetBillingSpecifiedPeriod(std::uint32_t index, bool create)
    {
        return Get<ITimePeriod>(u"BillingSpecifiedPeriod", create, index);
    }
    ITradeAllowanceCharge* GetTradeAllowanceCharge(std::uint32_t index, bool create)
    {
        return Get<ITradeAllowanceCharge>(u"SpecifiedTradeAllowanceCharge", create, index);
    }
    ILogisticsServiceCharge* GetLogisticsServiceCharge(std::uint32_t index, bool create)
    {
        return Get<ILogisticsServiceCharge>(u"SpecifiedLogisticsServiceCharge", create, index);
    }
    IPaymentTerms* GetPaymentTerms(std::uint32_t index, bool create)
    {
        return Get<IPaymentTerms>(u"SpecifiedTradePaymentTerms", create, index);
    }
    IAccountingAccount* GetTradeAccountingAccount(std::uint32_t index, bool create)
    {
        return Get<IAccountingAccount>(u"SpecifiedTradeAccountingAccount", create, index);
    }
    IMonetarySummation* GetMonetarySummation(bool create)
    {
        return Get<IMonetarySummation>(u"SpecifiedTradeSettlementMonetarySummation", create);
    }
    IAccountingAccount* GetReceivableAccountingAccount(std::uint32_t index, bool create)
    {
        return Get<IAccountingAccount>(u"ReceivableSpecifiedTradeAccountingAccount", create, index);
    }
};

// Line items

class ILineDocument : public IElement {
public:
    IIDElement* GetLineID(bool create) { return Get<IIDElement>(u"LineID", create); }
    INote* GetIncludedNote(std::uint32_t index, bool create) { return Get<INote>(u"IncludedNote", create, index); }
};

class IProductCharacteristic : public IElement {
public:
    /// Counted: LENGTH, WIDTH, HEIGHT, DIAMETER, WEIGHT_GROSS and so on.
    ICodedTextElement* GetTypeCode(bool create) { return Get<ICodedTextElement>(u"TypeCode", create); }
    ITextElement* GetDescription(std::uint32_t index, bool create)
    {
        return Get<ITextElement>(u"Description", create, index);
    }
    IQuantity* GetValueMeasure(bool create) { return Get<IQuantity>(u"ValueMeasure", create); }
    ITextElement* GetValue(bool create) { return Get<ITextElement>(u"Value", create); }
};

class IProductClassification : public IElement {
public:
    /// The number of the class as a text, and its system as the list. Systems are counted, too: GPC, ECL, UNSPSC, HS,
    /// CBV, SELLER_ASSIGNED, BUYER_ASSIGNED.
    ICodedTextElement* GetClassCode(bool create) { return Get<ICodedTextElement>(u"ClassCode", create); }
    ITextElement* GetClassName(std::uint32_t index, bool create)
    {
        return Get<ITextElement>(u"ClassName", create, index);
    }
};

class ITradeCountry : public IElement {
public:
    Code GetID() { return GetChildCode(u"ID"); }
    void SetID(Code country) { SetChildCode(u"ID", country); }
};

class IReferencedProduct : public IElement {
public:
    ICodedIDElement* GetGlobalID(std::uint32_t index, bool create)
    {
        return Get<ICodedIDElement>(u"GlobalID", create, index);
    }
    IIDElement* GetSellerAssignedID(bool create) { return Get<IIDElement>(u"SellerAssignedID", create); }
    IIDElement* GetBuyerAssignedID(bool create) { return Get<IIDElement>(u"BuyerAssignedID", create); }
    ITextElement* GetName(std::uint32_t index, bool create) { return Get<ITextElement>(u"Name", create, index); }
    ITextElement* GetDescription(std::uint32_t index, bool create)
    {
        return Get<ITextElement>(u"Description", create, index);
    }
    IQuantity* GetUnitQuantity(std::uint32_t index, bool create)
    {
        return Get<IQuantity>(u"UnitQuantity", create, index);
    }
};

class ITradeProduct : public IElement {
public:
    ICodedIDElement* GetGlobalID(bool create) { return Get<ICodedIDElement>(u"GlobalID", create); }
    IIDElement* GetSellerAssignedID(bool create) { return Get<IIDElement>(u"SellerAssignedID", create); }
    IIDElement* GetBuyerAssignedID(bool create) { return Get<IIDElement>(u"BuyerAssignedID", create); }
    ITextElement* GetName(bool create) { return Get<ITextElement>(u"Name", create); }
    ITextElement* GetDescription(bool create) { return Get<ITextElement>(u"Description", create); }
    IProductCharacteristic* GetApplicableProductCharacteristic(std::uint32_t index, bool create)
    {
        return Get<IProductCharacteristic>(u"ApplicableProductCharacteristic", create, index);
    }
    IProductClassification* GetDesignatedProductClassification(std::uint32_t index, bool create)
    {
        return Get<IProductClassification>(u"DesignatedProductClassification", create, index);
    }
    ITradeCountry* GetOriginTradeCountry(std::uint32_t index, bool create)
    {
        return Get<ITradeCountry>(u"OriginTradeCountry", create, index);
    }
    IReferencedProduct* GetIncludedReferencedProduct(std::uint32_t index, bool create)
    {
        return Get<IReferencedProduct>(u"IncludedReferencedProduct", create, index);
    }
};

class ITradeLineItem : public IElement {
public:
    ILineDocument* GetLineDocument(bool create)
    {
        return Get<ILineDocument>(u"AssociatedDocumentLineDocument", create);
    }
    ITradeAgreement* GetTradeAgreement(bool create)
    {
        return Get<ITradeAgreement>(u"SpecifiedSupplyChainTradeAgreement", create);
    }
    ITradeDelivery* GetTradeDelivery(bool create)
    {
        return Get<ITradeDelivery>(u"SpecifiedSupplyChainTradeDelivery", create);
    }
    ITradeSettlement* GetTradeSettlement(bool create)
    {
        return Get<ITradeSettlement>(u"SpecifiedSupplyChainTradeSettlement", create);
    }
    ITradeProduct* GetTradeProduct(bool create) { return Get<ITradeProduct>(u"SpecifiedTradeProduct", create); }
};

class ITradeTransaction : public IElement {
public:
    ITradeAgreement* GetTradeAgreement(bool create)
    {
        return Get<ITradeAgreement>(u"ApplicableSupplyChainTradeAgreement", create);
    }
    ITradeDelivery* GetTradeDelivery(bool create)
    {
        return Get<ITradeDelivery>(u"ApplicableSupplyChainTradeDelivery", create);
    }
    ITradeSettlement* GetTradeSettlement(bool create)
    {
        return Get<ITradeSettlement>(u"ApplicableSupplyChainTradeSettlement", create);
    }
    ITradeLineItem* GetLineItem(std::uint32_t index, bool create)
    {
        return Get<ITradeLineItem>(u"IncludedSupplyChainTradeLineItem", create, index);
    }
};

} // namespace QV::ZUGFeRD
