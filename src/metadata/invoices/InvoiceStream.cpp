#include "metadata/invoices/InvoiceStream.h"

#include "metadata/invoices/CodeLists.h"
#include "metadata/invoices/InvoiceCheck.h"
#include "platform/App.h"
#include "platform/Log.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::ZUGFeRD {

namespace {

constexpr std::string_view Template =
    "<?xml version=\"1.0\" encoding=\"UTF-8\"?>"
    "<rsm:CrossIndustryDocument xmlns:rsm=\"urn:ferd:CrossIndustryDocument:invoice:1p0\" "
    "xmlns:ram=\"urn:un:unece:uncefact:data:standard:ReusableAggregateBusinessInformationEntity:12\" "
    "xmlns:udt=\"urn:un:unece:uncefact:data:standard:UnqualifiedDataType:15\" "
    "xmlns:xsi=\"http://www.w3.org/2001/XMLSchema-instance\">"
    "<rsm:SpecifiedExchangedDocumentContext><ram:GuidelineSpecifiedDocumentContextParameter>"
    "<ram:ID>urn:ferd:CrossIndustryDocument:invoice:1p0:basic</ram:ID>"
    "</ram:GuidelineSpecifiedDocumentContextParameter></rsm:SpecifiedExchangedDocumentContext>"
    "<rsm:HeaderExchangedDocument/><rsm:SpecifiedSupplyChainTradeTransaction/></rsm:CrossIndustryDocument>";

std::string WriteText(XML::Document& document, bool indent)
{
    const StreamPtr text = CreateMemoryStream();
    document.Save(*text, indent);
    return ReadWholeStream(*text);
}

} // namespace

void CInvoiceStream::Replace(XML::DocumentPtr document)
{
    elements_.clear();
    document_ = std::move(document);
    profile_ = 0;
}

void CInvoiceStream::New()
{
    const auto document = MakeRef<XML::Document>();
    document->LoadFromMemory(Template.data(), Template.size());
    Replace(document);
    TakeProfile();
    ITradeTransaction* transaction = GetTradeTransaction(true);
    transaction->GetTradeAgreement(true);
    transaction->GetTradeDelivery(true);
    transaction->GetTradeSettlement(true);
    transaction->GetLineItem(0, true);
}

void CInvoiceStream::Load(const StreamPtr& source)
{
    const StreamPtr stream = TakeHostStream(source);
    if (!stream) ThrowError(Error::InvalidParam);
    Replace(nullptr);
    bool is_invoice = false;
    try {
        const auto document = MakeRef<XML::Document>();
        document->Load(*stream);
        Replace(document);
        is_invoice = TakeProfile();
    } catch (const CException&) {
        Replace(nullptr);
        ThrowError(Error::InvalidUse);
    }
    if (is_invoice) return;
    Replace(nullptr);
    ThrowError(Error::InvalidFormat);
}

bool CInvoiceStream::TakeProfile()
{
    const XML::Node& root = GetRoot();
    for (const std::u16string_view uri : {Namespace::Invoice, Namespace::Parts, Namespace::Values})
        if (!XML::LookupPrefixOf(&root, uri)) {
            Log::WriteLine(2, "ZF Namespaces are not found");
            return false;
        }
    IProfileElement* profile = GetProfile(false);
    profile_ = profile ? profile->GetLevel() : 0;
    return profile_ && GetHeader(false) && GetTradeTransaction(false);
}

void CInvoiceStream::Save(ISequentialStream& target)
{
    GetRoot();
    const std::string text = WriteText(*document_, true);
    target.Write(text.data(), std::uint32_t(text.size()));
}

XML::Node& CInvoiceStream::GetRoot()
{
    XML::Node* root = document_ ? document_->GetRoot() : nullptr;
    if (!root) ThrowError(Error::InvalidUse);
    return *root;
}

IElement* CInvoiceStream::GetElement(XML::Node& node, ElementType type)
{
    std::unique_ptr<CElementBase>& element = elements_[&node];
    if (!element) element = MakeElement(*this, node, type);
    return element ? element->GetElement() : nullptr;
}

template<class Element>
Element* CInvoiceStream::GetPart(std::u16string_view name, bool create)
{
    XML::Node* node = FindChildNode(GetRoot(), ElementType::Invoice, name, 0, create);
    return node ? dynamic_cast<Element*>(GetElement(*node, FindRule(ElementType::Invoice, Anywhere, name)->type))
                : nullptr;
}

bool CInvoiceStream::IsTest()
{
    auto* context = GetPart<IDocumentContext>(u"SpecifiedExchangedDocumentContext", false);
    return context && context->IsTest();
}

void CInvoiceStream::SetTest(bool is_test)
{
    GetPart<IDocumentContext>(u"SpecifiedExchangedDocumentContext", true)->SetTest(is_test);
}

IProfileElement* CInvoiceStream::GetProfile(bool create)
{
    auto* context = GetPart<IDocumentContext>(u"SpecifiedExchangedDocumentContext", create);
    if (!context) ThrowError(Error::InvalidUse);
    return context->GetProfile(create);
}

IHeader* CInvoiceStream::GetHeader(bool create)
{
    return GetPart<IHeader>(u"HeaderExchangedDocument", create);
}

ITradeTransaction* CInvoiceStream::GetTradeTransaction(bool create)
{
    return GetPart<ITradeTransaction>(u"SpecifiedSupplyChainTradeTransaction", create);
}

Code CInvoiceStream::GetCurrency()
{
    ITradeTransaction* transaction = GetTradeTransaction(false);
    ITradeSettlement* settlement = transaction ? transaction->GetTradeSettlement(false) : nullptr;
    const Code currency = settlement ? settlement->GetInvoiceCurrencyCode() : 0;
    return currency ? currency : PackCode(u"EUR");
}

bool CInvoiceStream::Validate(std::uint32_t options, IValidationStatus* status)
{
    XML::Node& root = GetRoot();
    for (const SChild& part : GetChildren(ElementType::Invoice))
        if (!FindSibling(root.GetFirstChild(), ElementType::Invoice, part.name)) ThrowError(Error::InvalidFormat);
    if (document_->IsModified()) SortBranch(root, ElementType::Invoice);
    CInvoiceCheck check(profile_, options, status);
    if (options & ValidationOption::Schema && !check.CheckSchema(WriteText(*document_, false))) return false;
    if (options & ValidationOption::Structure) check.CheckChildren(root, ElementType::Invoice);
    return true;
}

} // namespace QV::ZUGFeRD

namespace QV {

ISmartPtr<ZUGFeRD::IInvoiceStream> CAppFactory::CreateInvoiceStream()
{
    return MakeRef<ZUGFeRD::CInvoiceStream>();
}

} // namespace QV
