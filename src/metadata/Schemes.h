// What a packet of metadata says, by namespaces.
//
// All of these look into the packet: what is read is what stands there now, and what is written stands there at once. A
// text that is missing is none; setting none takes a property out. Containers and their items belong to whoever hands
// them out, and go with the property.
#pragma once

#include "base/DateTime.h"
#include "base/RefObject.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::XMP {

using OptionalText = std::optional<std::u16string>;
using OptionalView = std::optional<std::u16string_view>;

/// Which interface a scheme or a structure has, and what the items of a container are: texts up to 99, structures from
/// 100 on.
enum class SchemeType : std::int32_t {
    Custom = 0,
    DublinCore = 1,
    XMPBasic = 2,
    MediaManagement = 3,
    AdobePDF = 10,
    PDFExtension = 12,
    PDFAIdentification = 20,
    PDFAExtension = 21,
    Invoice = 30,
    CustomStructure = 100,
    PDFAProperty = 101,
    PDFASchema = 102,
    PDFAValueType = 103,
    PDFAField = 104,
    ResourceEvent = 105
};

class IRdfContainer;

class IScheme : public IRefObject {
public:
    virtual SchemeType GetSchemeType() const = 0;
    /// Whether the packet has, or at least declares, the namespace.
    virtual bool Exists() = 0;
    /// Takes out all properties.
    virtual void Remove() = 0;

protected:
    // What the named operations of all schemes stand on.

    virtual OptionalText ReadText(std::u16string_view name) = 0;
    virtual void WriteText(std::u16string_view name, OptionalView value) = 0;
    virtual qv_datetime ReadDate(std::u16string_view name) = 0;
    virtual void WriteDate(std::u16string_view name, const qv_datetime& date) = 0;
    virtual IRdfContainer* GetList(std::u16string_view name, bool create) = 0;
};

/// One item of a container.
class IRdfProperty {
public:
    /// Code 0x4008 for structures.
    virtual OptionalText GetValue() = 0;
    virtual void SetValue(std::u16string_view text) = 0;
    virtual OptionalText GetLanguage() = 0;
    virtual void SetLanguage(OptionalView language) = 0;
    /// Both with code 0x4008 for other items.
    virtual ISmartPtr<IScheme> GetCustomStructure(std::u16string_view uri) = 0;
    virtual ISmartPtr<IScheme> GetStructure() = 0;

protected:
    ~IRdfProperty() = default;
};

enum class ContainerKind : std::uint32_t {
    None = 0,
    /// Without an order.
    Bag = 1,
    Seq = 2,
    /// One text in several languages.
    Alt = 3
};

class IRdfContainer {
public:
    virtual ContainerKind GetKind() = 0;
    virtual std::uint32_t GetCount() = 0;
    /// Null past the end.
    virtual IRdfProperty* GetItem(std::uint32_t index) = 0;
    /// At the end. The first title, description or other text of the Dublin Core in languages is for all of them.
    virtual IRdfProperty* AddItem() = 0;
    /// Code 0x4007 for an index that isn't there.
    virtual void MoveItem(std::uint32_t from, std::uint32_t to) = 0;
    /// False when there is none.
    virtual bool RemoveItem(std::uint32_t index) = 0;

protected:
    ~IRdfContainer() = default;
};

/// A namespace that the library doesn't know. Its properties can be used (else code 0x4008) once it has a prefix: from
/// `SetPrefix`, or from the packet as soon as `Exists` was asked.
class ICustomScheme : public IScheme {
public:
    virtual std::u16string GetNamespace() = 0;
    virtual std::u16string GetPrefix() = 0;
    /// Declares the namespace: where another one is declared, or in a new place. Code 0x4008 when the packet has it
    /// already, or not the other one.
    virtual void SetPrefix(std::u16string_view prefix, OptionalView shared_uri) = 0;
    virtual OptionalText GetProperty(std::u16string_view name) = 0;
    virtual void SetProperty(std::u16string_view name, OptionalView value) = 0;
    /// Its items are custom structures.
    virtual IRdfContainer* GetContainer(std::u16string_view name) = 0;
    /// Empty; without a kind the container goes.
    virtual IRdfContainer* SetContainer(std::u16string_view name, ContainerKind kind) = 0;
};

// Containers are only looked up without `create`, and null when they are missing; with it they are made, or emptied.
// Setting a text makes it the only item; getting one gives the first.

class IDublinCoreScheme : public IScheme {
public:
    OptionalText GetContributor() { return ReadText(u"contributor"); }
    void SetContributor(OptionalView value) { WriteText(u"contributor", value); }
    IRdfContainer* GetContributorContainer(bool create) { return GetList(u"contributor", create); }
    OptionalText GetCoverage() { return ReadText(u"coverage"); }
    void SetCoverage(OptionalView value) { WriteText(u"coverage", value); }
    OptionalText GetCreator() { return ReadText(u"creator"); }
    void SetCreator(OptionalView value) { WriteText(u"creator", value); }
    IRdfContainer* GetCreatorContainer(bool create) { return GetList(u"creator", create); }
    qv_datetime GetDate() { return ReadDate(u"date"); }
    void SetDate(const qv_datetime& date) { WriteDate(u"date", date); }
    OptionalText GetDescription() { return ReadText(u"description"); }
    void SetDescription(OptionalView value) { WriteText(u"description", value); }
    IRdfContainer* GetDescriptionContainer(bool create) { return GetList(u"description", create); }
    OptionalText GetFormat() { return ReadText(u"format"); }
    void SetFormat(OptionalView value) { WriteText(u"format", value); }
    OptionalText GetIdentifier() { return ReadText(u"identifier"); }
    void SetIdentifier(OptionalView value) { WriteText(u"identifier", value); }
    OptionalText GetLanguage() { return ReadText(u"language"); }
    void SetLanguage(OptionalView value) { WriteText(u"language", value); }
    IRdfContainer* GetLanguageContainer(bool create) { return GetList(u"language", create); }
    OptionalText GetPublisher() { return ReadText(u"publisher"); }
    void SetPublisher(OptionalView value) { WriteText(u"publisher", value); }
    IRdfContainer* GetPublisherContainer(bool create) { return GetList(u"publisher", create); }
    OptionalText GetRelation() { return ReadText(u"relation"); }
    void SetRelation(OptionalView value) { WriteText(u"relation", value); }
    IRdfContainer* GetRelationContainer(bool create) { return GetList(u"relation", create); }
    OptionalText GetRights() { return ReadText(u"rights"); }
    void SetRights(OptionalView value) { WriteText(u"rights", value); }
    IRdfContainer* GetRightsContainer(bool create) { return GetList(u"rights", create); }
    OptionalText GetSource() { return ReadText(u"source"); }
    void SetSource(OptionalView value) { WriteText(u"source", value); }
    OptionalText GetSubject() { return ReadText(u"subject"); }
    void SetSubject(OptionalView value) { WriteText(u"subject", value); }
    IRdfContainer* GetSubjectContainer(bool create) { return GetList(u"subject", create); }
    OptionalText GetTitle() { return ReadText(u"title"); }
    void SetTitle(OptionalView value) { WriteText(u"title", value); }
    IRdfContainer* GetTitleContainer(bool create) { return GetList(u"title", create); }
    OptionalText GetType() { return ReadText(u"type"); }
    void SetType(OptionalView value) { WriteText(u"type", value); }
    IRdfContainer* GetTypeContainer(bool create) { return GetList(u"type", create); }
};

/// Dates are in the zone of the application's settings; one that is none takes the property out. Advisory, description
/// and title can only be taken out: code 0x4008 for a value.
class IXMPBasicScheme : public IScheme {
public:
    OptionalText GetAdvisory() { return ReadText(u"Advisory"); }
    void SetAdvisory(OptionalView value) { WriteText(u"Advisory", value); }
    OptionalText GetBaseURL() { return ReadText(u"BaseURL"); }
    void SetBaseURL(OptionalView value) { WriteText(u"BaseURL", value); }
    qv_datetime GetCreateDate() { return ReadDate(u"CreateDate"); }
    void SetCreateDate(const qv_datetime& date) { WriteDate(u"CreateDate", date); }
    OptionalText GetCreatorTool() { return ReadText(u"CreatorTool"); }
    void SetCreatorTool(OptionalView value) { WriteText(u"CreatorTool", value); }
    OptionalText GetDescription() { return ReadText(u"Description"); }
    void SetDescription(OptionalView value) { WriteText(u"Description", value); }
    OptionalText GetIdentifier() { return ReadText(u"Identifier"); }
    void SetIdentifier(OptionalView value) { WriteText(u"Identifier", value); }
    OptionalText GetLabel() { return ReadText(u"Label"); }
    void SetLabel(OptionalView value) { WriteText(u"Label", value); }
    qv_datetime GetMetadataDate() { return ReadDate(u"MetadataDate"); }
    void SetMetadataDate(const qv_datetime& date) { WriteDate(u"MetadataDate", date); }
    qv_datetime GetModifyDate() { return ReadDate(u"ModifyDate"); }
    void SetModifyDate(const qv_datetime& date) { WriteDate(u"ModifyDate", date); }
    OptionalText GetNickname() { return ReadText(u"Nickname"); }
    void SetNickname(OptionalView value) { WriteText(u"Nickname", value); }
    OptionalText GetRating() { return ReadText(u"Rating"); }
    void SetRating(OptionalView value) { WriteText(u"Rating", value); }
    OptionalText GetTitle() { return ReadText(u"Title"); }
    void SetTitle(OptionalView value) { WriteText(u"Title", value); }
};

/// Last address, manifest, the original of a rendition and the number of the save can only be taken out.
class IXMPMMScheme : public IScheme {
public:
    OptionalText GetDocumentID() { return ReadText(u"DocumentID"); }
    void SetDocumentID(OptionalView value) { WriteText(u"DocumentID", value); }
    /// Resource events.
    IRdfContainer* GetHistoryContainer(bool create) { return GetList(u"History", create); }
    OptionalText GetInstanceID() { return ReadText(u"InstanceID"); }
    void SetInstanceID(OptionalView value) { WriteText(u"InstanceID", value); }
    OptionalText GetLastURL() { return ReadText(u"LastURL"); }
    void SetLastURL(OptionalView value) { WriteText(u"LastURL", value); }
    OptionalText GetManager() { return ReadText(u"Manager"); }
    void SetManager(OptionalView value) { WriteText(u"Manager", value); }
    OptionalText GetManageTo() { return ReadText(u"ManageTo"); }
    void SetManageTo(OptionalView value) { WriteText(u"ManageTo", value); }
    OptionalText GetManageUI() { return ReadText(u"ManageUI"); }
    void SetManageUI(OptionalView value) { WriteText(u"ManageUI", value); }
    OptionalText GetManagerVariant() { return ReadText(u"ManagerVariant"); }
    void SetManagerVariant(OptionalView value) { WriteText(u"ManagerVariant", value); }
    OptionalText GetManifest() { return ReadText(u"Manifest"); }
    void SetManifest(OptionalView value) { WriteText(u"Manifest", value); }
    OptionalText GetOriginalDocumentID() { return ReadText(u"OriginalDocumentID"); }
    void SetOriginalDocumentID(OptionalView value) { WriteText(u"OriginalDocumentID", value); }
    OptionalText GetRenditionClass() { return ReadText(u"RenditionClass"); }
    void SetRenditionClass(OptionalView value) { WriteText(u"RenditionClass", value); }
    OptionalText GetRenditionOf() { return ReadText(u"RenditionOf"); }
    void SetRenditionOf(OptionalView value) { WriteText(u"RenditionOf", value); }
    OptionalText GetRenditionParams() { return ReadText(u"RenditionParams"); }
    void SetRenditionParams(OptionalView value) { WriteText(u"RenditionParams", value); }
    OptionalText GetSaveID() { return ReadText(u"SaveID"); }
    void SetSaveID(OptionalView value) { WriteText(u"SaveID", value); }
    OptionalText GetVersionID() { return ReadText(u"VersionID"); }
    void SetVersionID(OptionalView value) { WriteText(u"VersionID", value); }
};

class IAdobePDFScheme : public IScheme {
public:
    OptionalText GetKeywords() { return ReadText(u"Keywords"); }
    void SetKeywords(OptionalView value) { WriteText(u"Keywords", value); }
    OptionalText GetPDFVersion() { return ReadText(u"PDFVersion"); }
    void SetPDFVersion(OptionalView value) { WriteText(u"PDFVersion", value); }
    OptionalText GetProducer() { return ReadText(u"Producer"); }
    void SetProducer(OptionalView value) { WriteText(u"Producer", value); }
    OptionalText GetTrapped() { return ReadText(u"Trapped"); }
    void SetTrapped(OptionalView value) { WriteText(u"Trapped", value); }
};

/// A document's own entries of "Info", by any name but an empty one.
class IPDFExtScheme : public IScheme {
public:
    virtual OptionalText GetProperty(std::u16string_view name) = 0;
    virtual void SetProperty(std::u16string_view name, OptionalView value) = 0;
};

class IPDFAIdentScheme : public IScheme {
public:
    OptionalText GetAmd() { return ReadText(u"amd"); }
    void SetAmd(OptionalView value) { WriteText(u"amd", value); }
    OptionalText GetConformance() { return ReadText(u"conformance"); }
    void SetConformance(OptionalView value) { WriteText(u"conformance", value); }
    /// 0 when there is none.
    virtual std::int32_t GetPart() = 0;
    virtual void SetPart(std::int32_t part) = 0;
};

class IPDFASchemaScheme;

/// Descriptions of the namespaces that PDF/A doesn't know itself.
class IPDFAExtScheme : public IScheme {
public:
    /// PDF/A schemas.
    IRdfContainer* GetSchemasContainer(bool create) { return GetList(u"schemas", create); }
    /// Null when the namespace isn't described.
    virtual ISmartPtr<IPDFASchemaScheme> FindSchema(std::u16string_view uri) = 0;
};

/// Which invoice lies in the document.
class IZUGFeRDScheme : public IScheme {
public:
    OptionalText GetDocumentType() { return ReadText(u"DocumentType"); }
    void SetDocumentType(OptionalView value) { WriteText(u"DocumentType", value); }
    OptionalText GetDocumentFileName() { return ReadText(u"DocumentFileName"); }
    void SetDocumentFileName(OptionalView value) { WriteText(u"DocumentFileName", value); }
    OptionalText GetVersion() { return ReadText(u"Version"); }
    void SetVersion(OptionalView value) { WriteText(u"Version", value); }
    OptionalText GetConformanceLevel() { return ReadText(u"ConformanceLevel"); }
    void SetConformanceLevel(OptionalView value) { WriteText(u"ConformanceLevel", value); }
};

// Structures. A field that is set to no text stays, empty.

class IResEventScheme : public IScheme {
public:
    OptionalText GetAction() { return ReadText(u"action"); }
    void SetAction(OptionalView value) { WriteText(u"action", value); }
    OptionalText GetInstanceID() { return ReadText(u"instanceID"); }
    void SetInstanceID(OptionalView value) { WriteText(u"instanceID", value); }
    OptionalText GetParameters() { return ReadText(u"parameters"); }
    void SetParameters(OptionalView value) { WriteText(u"parameters", value); }
    OptionalText GetSoftwareAgent() { return ReadText(u"softwareAgent"); }
    void SetSoftwareAgent(OptionalView value) { WriteText(u"softwareAgent", value); }
    OptionalText GetWhen() { return ReadText(u"when"); }
    void SetWhen(OptionalView value) { WriteText(u"when", value); }
};

class IPDFAPropScheme : public IScheme {
public:
    OptionalText GetCategory() { return ReadText(u"category"); }
    void SetCategory(OptionalView value) { WriteText(u"category", value); }
    OptionalText GetDescription() { return ReadText(u"description"); }
    void SetDescription(OptionalView value) { WriteText(u"description", value); }
    OptionalText GetName() { return ReadText(u"name"); }
    void SetName(OptionalView value) { WriteText(u"name", value); }
    OptionalText GetValueType() { return ReadText(u"valueType"); }
    void SetValueType(OptionalView value) { WriteText(u"valueType", value); }
};

class IPDFASchemaScheme : public IScheme {
public:
    OptionalText GetNamespaceURI() { return ReadText(u"namespaceURI"); }
    void SetNamespaceURI(OptionalView value) { WriteText(u"namespaceURI", value); }
    OptionalText GetPrefix() { return ReadText(u"prefix"); }
    void SetPrefix(OptionalView value) { WriteText(u"prefix", value); }
    OptionalText GetSchema() { return ReadText(u"schema"); }
    void SetSchema(OptionalView value) { WriteText(u"schema", value); }
    /// PDF/A properties.
    IRdfContainer* GetProperties(bool create) { return GetList(u"property", create); }
    /// PDF/A value types.
    IRdfContainer* GetValueTypes(bool create) { return GetList(u"valueType", create); }
};

class IPDFAValTypeScheme : public IScheme {
public:
    OptionalText GetDescription() { return ReadText(u"description"); }
    void SetDescription(OptionalView value) { WriteText(u"description", value); }
    OptionalText GetNamespaceURI() { return ReadText(u"namespaceURI"); }
    void SetNamespaceURI(OptionalView value) { WriteText(u"namespaceURI", value); }
    OptionalText GetPrefix() { return ReadText(u"prefix"); }
    void SetPrefix(OptionalView value) { WriteText(u"prefix", value); }
    OptionalText GetType() { return ReadText(u"type"); }
    void SetType(OptionalView value) { WriteText(u"type", value); }
    /// PDF/A fields.
    IRdfContainer* GetFields(bool create) { return GetList(u"field", create); }
};

class IPDFAFieldScheme : public IScheme {
public:
    OptionalText GetDescription() { return ReadText(u"description"); }
    void SetDescription(OptionalView value) { WriteText(u"description", value); }
    OptionalText GetName() { return ReadText(u"name"); }
    void SetName(OptionalView value) { WriteText(u"name", value); }
    OptionalText GetValueType() { return ReadText(u"valueType"); }
    void SetValueType(OptionalView value) { WriteText(u"valueType", value); }
};

} // namespace QV::XMP
