/*
 * Carries out what hosts ask of an invoice's elements, directly on the XML nodes. Each access by
 * name first finds the row for the element's type and place, then the child node, and then treats
 * the child by the type in that row. Children with objects of their own are handed out by the
 * stream, while codes and indicators are read and written through their parent. `MakeElement`
 * chooses the interface that an object shows for its type.
 */
#include "metadata/invoices/Elements.h"

#include "metadata/invoices/CodeLists.h"
#include "metadata/invoices/InvoiceStream.h"

namespace QV::ZUGFeRD {

// The object keeps a reference to its node after removal, so a detached node has to stay in memory
// for this check to work.
XML::Node& CElementBase::GetNode() const
{
    if (!IsThere()) ThrowError(Error::InvalidUse);
    return node_;
}

// Header and transaction refuse this, whether they are still there or not. For others a second
// call does nothing.
void CElementBase::RemoveNode()
{
    if (type_ == ElementType::Header || type_ == ElementType::Transaction) ThrowError(Error::InvalidUse);
    if (IsThere()) node_.GetParent()->RemoveChild(node_);
}

// The place counts as well as the name: asking the header's agreement for
// `GrossPriceProductTradePrice` ends with an error, since that row holds only in lines. The
// reference points into the static tables.
const SChild& CElementBase::GetRule(std::u16string_view name) const
{
    const SChild* rule = FindRule(type_, place_, name);
    if (!rule) ThrowError(Error::InvalidUse);
    return *rule;
}

// The rule is looked up before the node, so a name that doesn't belong here is an error even
// without `create`. Null means only that the child is missing.
IElement* CElementBase::FindElement(std::u16string_view name, std::uint32_t index, bool create)
{
    const SChild& rule = GetRule(name);
    XML::Node* child = FindChildNode(GetNode(), type_, name, index, create);
    // A date's text lies one level deeper, so the object is made for the inner node. `PlainDate`
    // has no such wrapper and skips this.
    if (child && rule.type == ElementType::Date) child = FindWrapped(*child, u"DateTimeString", create);
    return child ? stream_.GetElement(*child, rule.type) : nullptr;
}

// A missing child reads as 0, just like an indicator that says no or can't be read.
Code CElementBase::ReadChildCode(std::u16string_view name)
{
    const SChild& rule = GetRule(name);
    XML::Node* child = FindChildNode(GetNode(), type_, name, 0, false);
    if (!child) return 0;
    if (rule.type == ElementType::Indicator)
        return ReadIndicator(FindWrapped(*child, u"Indicator", false)).value_or(false);
    return ReadCode(rule.type, GetText(*child).value_or(u""));
}

// Setting an optional indicator to no while it is missing leaves the document alone. If it says
// yes, the node stays and its word becomes false. A required one, such as `ChargeIndicator`, is
// written in any case.
void CElementBase::WriteIndicator(const SChild& rule, bool value)
{
    // No is what a missing one means, unless the rules ask for it.
    if (!rule.IsRequired() && ReadChildCode(rule.name) == Code(value)) return;
    XML::Node* child = FindChildNode(GetNode(), type_, rule.name, 0, true);
    SetText(*FindWrapped(*child, u"Indicator", true), value ? u"true" : u"false");
}

// Code 0 takes the child away, except for indicators, where it means no.
void CElementBase::WriteChildCode(std::u16string_view name, Code code)
{
    const SChild& rule = GetRule(name);
    if (rule.type == ElementType::Indicator) {
        WriteIndicator(rule, code != 0);
        return;
    }
    const std::u16string text = WriteCode(rule.type, code);
    // Checked before the child is made, so an unknown code leaves no empty element behind.
    if (code && text.empty()) ThrowError(Error::InvalidParam);
    // Creates only when there is something to write; for 0 a missing child stays missing.
    XML::Node* child = FindChildNode(GetNode(), type_, name, 0, code != 0);
    if (code)
        SetText(*child, text);
    else if (child)
        node_.RemoveChild(*child);
}

// Keeps a missing attribute apart from an empty one: the first gives nothing, the second an empty
// text.
OptionalText CElementBase::ReadAttribute(std::u16string_view name) const
{
    const XML::Attribute* attribute = GetNode().FindAttribute(name);
    return attribute ? OptionalText(attribute->GetValue()) : std::nullopt;
}

// No value removes the attribute, while an empty text is a value and is written.
void CElementBase::WriteAttribute(std::u16string_view name, OptionalView value)
{
    if (value)
        GetNode().SetAttribute(name, *value);
    else
        GetNode().RemoveAttribute(name);
}

// The interface is fixed by the case, but the type is passed on too, as it still selects the rows.
std::unique_ptr<CElementBase> MakeElement(CInvoiceStream& stream, XML::Node& node, ElementType type)
{
    // The tag argument carries only the interface's type, so the template parameter can be
    // deduced.
    const auto make = [&]<class Interface>(std::type_identity<Interface>) -> std::unique_ptr<CElementBase> {
        return std::make_unique<CElement<Interface>>(stream, node, type);
    };
    switch (type) {
    case ElementType::Context: return make(std::type_identity<IDocumentContext>());
    // A parameter needs nothing beyond the common methods, as its `ID` is reached by name.
    case ElementType::Parameter: return make(std::type_identity<IElement>());
    case ElementType::Header: return make(std::type_identity<IHeader>());
    case ElementType::Note: return make(std::type_identity<INote>());
    case ElementType::Period: return make(std::type_identity<ITimePeriod>());
    case ElementType::Transaction: return make(std::type_identity<ITradeTransaction>());
    case ElementType::Agreement: return make(std::type_identity<ITradeAgreement>());
    case ElementType::Delivery: return make(std::type_identity<ITradeDelivery>());
    case ElementType::Settlement: return make(std::type_identity<ITradeSettlement>());
    case ElementType::LineItem: return make(std::type_identity<ITradeLineItem>());
    case ElementType::Party: return make(std::type_identity<ITradeParty>());
    case ElementType::ReferencedDocument: return make(std::type_identity<IReferencedDocument>());
    case ElementType::DeliveryTerms: return make(std::type_identity<ITradeDeliveryTerms>());
    case ElementType::Price: return make(std::type_identity<ITradePrice>());
    case ElementType::Consignment: return make(std::type_identity<IChainConsignment>());
    case ElementType::Event: return make(std::type_identity<IChainEvent>());
    case ElementType::LineDocument: return make(std::type_identity<ILineDocument>());
    case ElementType::Product: return make(std::type_identity<ITradeProduct>());
    case ElementType::PaymentMeans: return make(std::type_identity<IPaymentMeans>());
    case ElementType::Tax: return make(std::type_identity<ITradeTax>());
    case ElementType::AllowanceCharge: return make(std::type_identity<ITradeAllowanceCharge>());
    case ElementType::ServiceCharge: return make(std::type_identity<ILogisticsServiceCharge>());
    case ElementType::PaymentTerms: return make(std::type_identity<IPaymentTerms>());
    case ElementType::AccountingAccount: return make(std::type_identity<IAccountingAccount>());
    case ElementType::Summation: return make(std::type_identity<IMonetarySummation>());
    case ElementType::Contact: return make(std::type_identity<ITradeContact>());
    case ElementType::Communication: return make(std::type_identity<ICommunication>());
    case ElementType::Address: return make(std::type_identity<ITradeAddress>());
    case ElementType::TaxRegistration: return make(std::type_identity<ITaxRegistration>());
    case ElementType::TransportMovement: return make(std::type_identity<ILogisticsTransportMovement>());
    case ElementType::CreditorAccount: return make(std::type_identity<ICreditorAccount>());
    case ElementType::DebtorAccount: return make(std::type_identity<IDebtorAccount>());
    // One interface serves both; the stored type keeps their different profiles apart.
    case ElementType::CreditorInstitution:
    case ElementType::DebtorInstitution: return make(std::type_identity<IFinancialInstitution>());
    case ElementType::PenaltyTerms: return make(std::type_identity<IPaymentPenaltyTerms>());
    case ElementType::DiscountTerms: return make(std::type_identity<IPaymentDiscountTerms>());
    case ElementType::Characteristic: return make(std::type_identity<IProductCharacteristic>());
    case ElementType::Classification: return make(std::type_identity<IProductClassification>());
    case ElementType::Country: return make(std::type_identity<ITradeCountry>());
    case ElementType::ReferencedProduct: return make(std::type_identity<IReferencedProduct>());
    default: return MakeValueElement(stream, node, type);
    }
}

} // namespace QV::ZUGFeRD
