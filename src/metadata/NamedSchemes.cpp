#include "metadata/NamedSchemes.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "base/Unicode.h"
#include "metadata/Scheme.h"
#include "platform/text/DateText.h"

namespace QV::XMP {

namespace {

constexpr std::u16string_view InfoNamespace = u"http://ns.adobe.com/pdfx/1.3/";

qv_datetime ReadDate(const OptionalText& text)
{
    qv_datetime date;
    ParsePDFDate(date, ToUtf8(text.value_or(u"")));
    return date;
}

OptionalText WriteDate(const qv_datetime& date)
{
    const std::string text = FormatDateTime(date, false);
    return text.empty() ? std::nullopt : OptionalText(FromUtf8(text));
}

class CDublinCoreScheme final : public CScheme<IDublinCoreScheme, SchemeType::DublinCore> {
public:
    explicit CDublinCoreScheme(XML::Node& element) : CScheme(element, u"http://purl.org/dc/elements/1.1/", u"dc") {}

    OptionalText GetContributor() override { return Get(u"contributor"); }
    void SetContributor(OptionalView value) override { Set(u"contributor", value, ContainerKind::Bag); }
    IRdfContainer* GetContributorContainer(bool create) override
    {
        return GetContainer(u"contributor", create, ContainerKind::Bag);
    }
    OptionalText GetCoverage() override { return Get(u"coverage"); }
    void SetCoverage(OptionalView value) override { Set(u"coverage", value); }
    OptionalText GetCreator() override { return Get(u"creator"); }
    void SetCreator(OptionalView value) override { Set(u"creator", value, ContainerKind::Seq); }
    IRdfContainer* GetCreatorContainer(bool create) override
    {
        return GetContainer(u"creator", create, ContainerKind::Seq);
    }
    qv_datetime GetDate() override { return ReadDate(Get(u"date")); }
    void SetDate(const qv_datetime& date) override { Set(u"date", WriteDate(date), ContainerKind::Seq); }
    OptionalText GetDescription() override { return Get(u"description"); }
    void SetDescription(OptionalView value) override { Set(u"description", value, ContainerKind::Alt); }
    IRdfContainer* GetDescriptionContainer(bool create) override
    {
        return GetContainer(u"description", create, ContainerKind::Alt);
    }
    OptionalText GetFormat() override { return Get(u"format"); }
    void SetFormat(OptionalView value) override { Set(u"format", value); }
    OptionalText GetIdentifier() override { return Get(u"identifier"); }
    void SetIdentifier(OptionalView value) override { Set(u"identifier", value); }
    OptionalText GetLanguage() override { return Get(u"language"); }
    void SetLanguage(OptionalView value) override { Set(u"language", value, ContainerKind::Bag); }
    IRdfContainer* GetLanguageContainer(bool create) override
    {
        return GetContainer(u"language", create, ContainerKind::Bag);
    }
    OptionalText GetPublisher() override { return Get(u"publisher"); }
    void SetPublisher(OptionalView value) override { Set(u"publisher", value, ContainerKind::Bag); }
    IRdfContainer* GetPublisherContainer(bool create) override
    {
        return GetContainer(u"publisher", create, ContainerKind::Bag);
    }
    OptionalText GetRelation() override { return Get(u"relation"); }
    void SetRelation(OptionalView value) override { Set(u"relation", value, ContainerKind::Bag); }
    IRdfContainer* GetRelationContainer(bool create) override
    {
        return GetContainer(u"relation", create, ContainerKind::Bag);
    }
    OptionalText GetRights() override { return Get(u"rights"); }
    void SetRights(OptionalView value) override { Set(u"rights", value, ContainerKind::Alt); }
    IRdfContainer* GetRightsContainer(bool create) override
    {
        return GetContainer(u"rights", create, ContainerKind::Alt);
    }
    OptionalText GetSource() override { return Get(u"source"); }
    void SetSource(OptionalView value) override { Set(u"source", value); }
    OptionalText GetSubject() override { return Get(u"subject"); }
    void SetSubject(OptionalView value) override { Set(u"subject", value, ContainerKind::Bag); }
    IRdfContainer* GetSubjectContainer(bool create) override
    {
        return GetContainer(u"subject", create, ContainerKind::Bag);
    }
    OptionalText GetTitle() override { return Get(u"title"); }
    void SetTitle(OptionalView value) override { Set(u"title", value, ContainerKind::Alt); }
    IRdfContainer* GetTitleContainer(bool create) override
    {
        return GetContainer(u"title", create, ContainerKind::Alt);
    }
    OptionalText GetType() override { return Get(u"type"); }
    void SetType(OptionalView value) override { Set(u"type", value, ContainerKind::Bag); }
    IRdfContainer* GetTypeContainer(bool create) override { return GetContainer(u"type", create, ContainerKind::Bag); }
};

class CXMPBasicScheme final : public CScheme<IXMPBasicScheme, SchemeType::XMPBasic> {
public:
    explicit CXMPBasicScheme(XML::Node& element) : CScheme(element, u"http://ns.adobe.com/xap/1.0/", u"xmp") {}

    OptionalText GetAdvisory() override { return Get(u"Advisory"); }
    void SetAdvisory(OptionalView value) override { SetNone(u"Advisory", value); }
    OptionalText GetBaseURL() override { return Get(u"BaseURL"); }
    void SetBaseURL(OptionalView value) override { Set(u"BaseURL", value); }
    qv_datetime GetCreateDate() override { return ReadDate(Get(u"CreateDate")); }
    void SetCreateDate(const qv_datetime& date) override { Set(u"CreateDate", WriteDate(date)); }
    OptionalText GetCreatorTool() override { return Get(u"CreatorTool"); }
    void SetCreatorTool(OptionalView value) override { Set(u"CreatorTool", value); }
    OptionalText GetDescription() override { return Get(u"Description"); }
    void SetDescription(OptionalView value) override { SetNone(u"Description", value); }
    OptionalText GetIdentifier() override { return Get(u"Identifier"); }
    void SetIdentifier(OptionalView value) override { Set(u"Identifier", value, ContainerKind::Bag); }
    OptionalText GetLabel() override { return Get(u"Label"); }
    void SetLabel(OptionalView value) override { Set(u"Label", value); }
    qv_datetime GetMetadataDate() override { return ReadDate(Get(u"MetadataDate")); }
    void SetMetadataDate(const qv_datetime& date) override { Set(u"MetadataDate", WriteDate(date)); }
    qv_datetime GetModifyDate() override { return ReadDate(Get(u"ModifyDate")); }
    void SetModifyDate(const qv_datetime& date) override { Set(u"ModifyDate", WriteDate(date)); }
    OptionalText GetNickname() override { return Get(u"Nickname"); }
    void SetNickname(OptionalView value) override { Set(u"Nickname", value); }
    OptionalText GetRating() override { return Get(u"Rating"); }
    void SetRating(OptionalView value) override { Set(u"Rating", value); }
    OptionalText GetTitle() override { return Get(u"Title"); }
    void SetTitle(OptionalView value) override { SetNone(u"Title", value); }
};

class CXMPMMScheme final : public CScheme<IXMPMMScheme, SchemeType::MediaManagement> {
public:
    explicit CXMPMMScheme(XML::Node& element) : CScheme(element, u"http://ns.adobe.com/xap/1.0/mm/", u"xmpMM") {}

    OptionalText GetDocumentID() override { return Get(u"DocumentID"); }
    void SetDocumentID(OptionalView value) override { Set(u"DocumentID", value); }
    IRdfContainer* GetHistoryContainer(bool create) override
    {
        return GetContainer(u"History", create, ContainerKind::Seq, SchemeType::ResourceEvent);
    }
    OptionalText GetInstanceID() override { return Get(u"InstanceID"); }
    void SetInstanceID(OptionalView value) override { Set(u"InstanceID", value); }
    OptionalText GetLastURL() override { return Get(u"LastURL"); }
    void SetLastURL(OptionalView value) override { SetNone(u"LastURL", value); }
    OptionalText GetManager() override { return Get(u"Manager"); }
    void SetManager(OptionalView value) override { Set(u"Manager", value); }
    OptionalText GetManageTo() override { return Get(u"ManageTo"); }
    void SetManageTo(OptionalView value) override { Set(u"ManageTo", value); }
    OptionalText GetManageUI() override { return Get(u"ManageUI"); }
    void SetManageUI(OptionalView value) override { Set(u"ManageUI", value); }
    OptionalText GetManagerVariant() override { return Get(u"ManagerVariant"); }
    void SetManagerVariant(OptionalView value) override { Set(u"ManagerVariant", value); }
    OptionalText GetManifest() override { return Get(u"Manifest"); }
    void SetManifest(OptionalView value) override { SetNone(u"Manifest", value); }
    OptionalText GetOriginalDocumentID() override { return Get(u"OriginalDocumentID"); }
    void SetOriginalDocumentID(OptionalView value) override { Set(u"OriginalDocumentID", value); }
    OptionalText GetRenditionClass() override { return Get(u"RenditionClass"); }
    void SetRenditionClass(OptionalView value) override { Set(u"RenditionClass", value); }
    OptionalText GetRenditionOf() override { return Get(u"RenditionOf"); }
    void SetRenditionOf(OptionalView value) override { SetNone(u"RenditionOf", value); }
    OptionalText GetRenditionParams() override { return Get(u"RenditionParams"); }
    void SetRenditionParams(OptionalView value) override { Set(u"RenditionParams", value); }
    OptionalText GetSaveID() override { return Get(u"SaveID"); }
    void SetSaveID(OptionalView value) override { SetNone(u"SaveID", value); }
    OptionalText GetVersionID() override { return Get(u"VersionID"); }
    void SetVersionID(OptionalView value) override { Set(u"VersionID", value); }
};

class CAdobePDFScheme final : public CScheme<IAdobePDFScheme, SchemeType::AdobePDF> {
public:
    explicit CAdobePDFScheme(XML::Node& element) : CScheme(element, u"http://ns.adobe.com/pdf/1.3/", u"pdf") {}

    OptionalText GetKeywords() override { return Get(u"Keywords"); }
    void SetKeywords(OptionalView value) override { Set(u"Keywords", value); }
    OptionalText GetPDFVersion() override { return Get(u"PDFVersion"); }
    void SetPDFVersion(OptionalView value) override { Set(u"PDFVersion", value); }
    OptionalText GetProducer() override { return Get(u"Producer"); }
    void SetProducer(OptionalView value) override { Set(u"Producer", value); }
    OptionalText GetTrapped() override { return Get(u"Trapped"); }
    void SetTrapped(OptionalView value) override { Set(u"Trapped", value); }
};

/// Keys of "Info" may hold anything, names of XML hardly anything: what they can't hold is written as U+2182 and four
/// digits, as other programs do.
std::u16string EscapeKey(std::u16string_view key)
{
    std::u16string name;
    for (const char16_t unit : key) {
        const char16_t tried[] = {u'_', unit};
        const bool fits = XML::IsName(std::u16string_view(tried + (name.empty() ? 1 : 0), name.empty() ? 1 : 2));
        if (fits && unit != u':') {
            name += unit;
            continue;
        }
        name += u'\x2182';
        Ascii::AppendHex(name, unit, 4);
    }
    return name;
}

class CPDFExtScheme final : public CScheme<IPDFExtScheme, SchemeType::PDFExtension> {
public:
    explicit CPDFExtScheme(XML::Node& rdf) : CScheme(rdf, InfoNamespace, u"pdfx") {}

    OptionalText GetProperty(std::u16string_view name) override
    {
        return name.empty() ? std::nullopt : Get(EscapeKey(name));
    }
    void SetProperty(std::u16string_view name, OptionalView value) override
    {
        if (!name.empty()) Set(EscapeKey(name), value);
    }
};

class CPDFAIdentScheme final : public CScheme<IPDFAIdentScheme, SchemeType::PDFAIdentification> {
public:
    explicit CPDFAIdentScheme(XML::Node& rdf) : CScheme(rdf, u"http://www.aiim.org/pdfa/ns/id/", u"pdfaid") {}

    OptionalText GetAmd() override { return Get(u"amd"); }
    void SetAmd(OptionalView value) override { Set(u"amd", value); }
    OptionalText GetConformance() override { return Get(u"conformance"); }
    void SetConformance(OptionalView value) override { Set(u"conformance", value); }
    std::int32_t GetPart() override
    {
        const std::string text = ToUtf8(Get(u"part").value_or(u""));
        const std::size_t start = std::min(text.find_first_not_of(" \t\r\n"), text.size());
        return ParseNumber<std::int32_t>(std::string_view(text).substr(start)).value_or(0);
    }
    void SetPart(std::int32_t part) override { Set(u"part", FromUtf8(std::to_string(part))); }
};

class CPDFAExtScheme final : public CScheme<IPDFAExtScheme, SchemeType::PDFAExtension> {
public:
    explicit CPDFAExtScheme(XML::Node& rdf) : CScheme(rdf, u"http://www.aiim.org/pdfa/ns/extension/", u"pdfaExtension")
    {}

    IRdfContainer* GetSchemasContainer(bool create) override
    {
        return GetContainer(u"schemas", create, ContainerKind::Bag, SchemeType::PDFASchema);
    }
    ISmartPtr<IPDFASchemaScheme> FindSchema(std::u16string_view uri) override
    {
        IRdfContainer* schemas = GetSchemasContainer(false);
        for (std::uint32_t index = 0; schemas && index < schemas->GetCount(); ++index) {
            auto schema = QueryInterface<IPDFASchemaScheme>(schemas->GetItem(index)->GetStructure());
            if (schema->GetNamespaceURI() == uri) return schema;
        }
        return nullptr;
    }
};

class CZUGFeRDScheme final : public CScheme<IZUGFeRDScheme, SchemeType::Invoice> {
public:
    explicit CZUGFeRDScheme(XML::Node& element)
        : CScheme(element, u"urn:ferd:pdfa:CrossIndustryDocument:invoice:1p0#", u"zf")
    {}

    OptionalText GetDocumentType() override { return Get(u"DocumentType"); }
    void SetDocumentType(OptionalView value) override { Set(u"DocumentType", value); }
    OptionalText GetDocumentFileName() override { return Get(u"DocumentFileName"); }
    void SetDocumentFileName(OptionalView value) override { Set(u"DocumentFileName", value); }
    OptionalText GetVersion() override { return Get(u"Version"); }
    void SetVersion(OptionalView value) override { Set(u"Version", value); }
    OptionalText GetConformanceLevel() override { return Get(u"ConformanceLevel"); }
    void SetConformanceLevel(OptionalView value) override { Set(u"ConformanceLevel", value); }
};

class CCustomScheme final : public CScheme<ICustomScheme, SchemeType::Custom> {
public:
    CCustomScheme(XML::Node& rdf, std::u16string_view uri) : CScheme(rdf, uri, {}) {}

    std::u16string GetNamespace() override { return properties_.GetNamespace(); }
    std::u16string GetPrefix() override { return properties_.GetPrefix(); }
    void SetPrefix(std::u16string_view prefix, OptionalView shared_uri) override
    {
        properties_.Declare(prefix, shared_uri);
    }
    OptionalText GetProperty(std::u16string_view name) override
    {
        Check(name);
        return Get(name);
    }
    void SetProperty(std::u16string_view name, OptionalView value) override
    {
        Check(name);
        Set(name, value);
    }
    IRdfContainer* GetContainer(std::u16string_view name) override
    {
        Check(name);
        return properties_.FindContainer(name, SchemeType::CustomStructure);
    }
    IRdfContainer* SetContainer(std::u16string_view name, ContainerKind kind) override
    {
        Check(name);
        return properties_.MakeContainer(name, kind, SchemeType::CustomStructure);
    }

private:
    void Check(std::u16string_view name) const
    {
        if (properties_.GetPrefix().empty()) ThrowError(Error::InvalidUse);
        if (name.empty()) ThrowError(Error::InvalidFormat);
    }
};

} // namespace

bool IsKnownNamespace(std::u16string_view uri)
{
    constexpr std::u16string_view known[] = {
        u"http://www.w3.org/XML/1998/namespace",
        u"adobe:ns:meta/",
        u"http://www.w3.org/1999/02/22-rdf-syntax-ns#",
        u"http://purl.org/dc/elements/1.1/",
        u"http://ns.adobe.com/xap/1.0/",
        u"http://ns.adobe.com/xap/1.0/mm/",
        u"http://ns.adobe.com/pdf/1.3/",
        u"http://ns.adobe.com/pdfx/1.3/",
        u"http://www.aiim.org/pdfa/ns/id/",
        u"http://www.aiim.org/pdfa/ns/extension/",
        u"http://www.aiim.org/pdfa/ns/schema#",
        u"http://www.aiim.org/pdfa/ns/property#",
        u"http://www.aiim.org/pdfa/ns/field#",
        u"http://www.aiim.org/pdfa/ns/type#",
        u"http://ns.adobe.com/photoshop/1.0/",
        u"http://ns.adobe.com/xap/1.0/rights/",
        u"http://ns.adobe.com/xap/1.0/sType/ResourceEvent#",
        u"urn:ferd:pdfa:CrossIndustryDocument:invoice:1p0#",
    };
    return std::ranges::find(known, uri) != std::end(known);
}

ISmartPtr<IScheme> MakeScheme(XML::Node& rdf, SchemeType type)
{
    switch (type) {
    case SchemeType::DublinCore: return MakeRef<CDublinCoreScheme>(rdf);
    case SchemeType::XMPBasic: return MakeRef<CXMPBasicScheme>(rdf);
    case SchemeType::MediaManagement: return MakeRef<CXMPMMScheme>(rdf);
    case SchemeType::AdobePDF: return MakeRef<CAdobePDFScheme>(rdf);
    case SchemeType::PDFExtension: return MakeRef<CPDFExtScheme>(rdf);
    case SchemeType::PDFAIdentification: return MakeRef<CPDFAIdentScheme>(rdf);
    case SchemeType::PDFAExtension: return MakeRef<CPDFAExtScheme>(rdf);
    case SchemeType::Invoice: return MakeRef<CZUGFeRDScheme>(rdf);
    default: return nullptr;
    }
}

ISmartPtr<ICustomScheme> MakeCustomScheme(XML::Node& rdf, std::u16string_view uri)
{
    return MakeRef<CCustomScheme>(rdf, uri);
}

void SetInfoProperties(XML::Node& rdf, const std::map<std::u16string, OptionalText>& properties)
{
    CProperties::Texts texts;
    for (const auto& [key, text] : properties)
        if (!key.empty()) texts[EscapeKey(key)] = text;
    CProperties(rdf, CProperties::Scope::Packet, InfoNamespace, u"pdfx").SetTexts(std::move(texts));
}

} // namespace QV::XMP
