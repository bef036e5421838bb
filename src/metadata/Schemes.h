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

class IScheme : public IRefObject {
public:
    virtual SchemeType GetSchemeType() const = 0;
    /// Whether the packet has, or at least declares, the namespace.
    virtual bool Exists() = 0;
    /// Takes out all properties.
    virtual void Remove() = 0;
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
    virtual OptionalText GetContributor() = 0;
    virtual void SetContributor(OptionalView value) = 0;
    virtual IRdfContainer* GetContributorContainer(bool create) = 0;
    virtual OptionalText GetCoverage() = 0;
    virtual void SetCoverage(OptionalView value) = 0;
    virtual OptionalText GetCreator() = 0;
    virtual void SetCreator(OptionalView value) = 0;
    virtual IRdfContainer* GetCreatorContainer(bool create) = 0;
    virtual qv_datetime GetDate() = 0;
    virtual void SetDate(const qv_datetime& date) = 0;
    virtual OptionalText GetDescription() = 0;
    virtual void SetDescription(OptionalView value) = 0;
    virtual IRdfContainer* GetDescriptionContainer(bool create) = 0;
    virtual OptionalText GetFormat() = 0;
    virtual void SetFormat(OptionalView value) = 0;
    virtual OptionalText GetIdentifier() = 0;
    virtual void SetIdentifier(OptionalView value) = 0;
    virtual OptionalText GetLanguage() = 0;
    virtual void SetLanguage(OptionalView value) = 0;
    virtual IRdfContainer* GetLanguageContainer(bool create) = 0;
    virtual OptionalText GetPublisher() = 0;
    virtual void SetPublisher(OptionalView value) = 0;
    virtual IRdfContainer* GetPublisherContainer(bool create) = 0;
    virtual OptionalText GetRelation() = 0;
    virtual void SetRelation(OptionalView value) = 0;
    virtual IRdfContainer* GetRelationContainer(bool create) = 0;
    virtual OptionalText GetRights() = 0;
    virtual void SetRights(OptionalView value) = 0;
    virtual IRdfContainer* GetRightsContainer(bool create) = 0;
    virtual OptionalText GetSource() = 0;
    virtual void SetSource(OptionalView value) = 0;
    virtual OptionalText GetSubject() = 0;
    virtual void SetSubject(OptionalView value) = 0;
    virtual IRdfContainer* GetSubjectContainer(bool create) = 0;
    virtual OptionalText GetTitle() = 0;
    virtual void SetTitle(OptionalView value) = 0;
    virtual IRdfContainer* GetTitleContainer(bool create) = 0;
    virtual OptionalText GetType() = 0;
    virtual void SetType(OptionalView value) = 0;
    virtual IRdfContainer* GetTypeContainer(bool create) = 0;
};

/// Dates are in the zone of the application's settings; one that is none takes the property out. Advisory, description
/// and title can only be taken out: code 0x4008 for a value.
class IXMPBasicScheme : public IScheme {
public:
    virtual OptionalText GetAdvisory() = 0;
    virtual void SetAdvisory(OptionalView value) = 0;
    virtual OptionalText GetBaseURL() = 0;
    virtual void SetBaseURL(OptionalView value) = 0;
    virtual qv_datetime GetCreateDate() = 0;
    virtual void SetCreateDate(const qv_datetime& date) = 0;
    virtual OptionalText GetCreatorTool() = 0;
    virtual void SetCreatorTool(OptionalView value) = 0;
    virtual OptionalText GetDescription() = 0;
    virtual void SetDescription(OptionalView value) = 0;
    virtual OptionalText GetIdentifier() = 0;
    virtual void SetIdentifier(OptionalView value) = 0;
    virtual OptionalText GetLabel() = 0;
    virtual void SetLabel(OptionalView value) = 0;
    virtual qv_datetime GetMetadataDate() = 0;
    virtual void SetMetadataDate(const qv_datetime& date) = 0;
    virtual qv_datetime GetModifyDate() = 0;
    virtual void SetModifyDate(const qv_datetime& date) = 0;
    virtual OptionalText GetNickname() = 0;
    virtual void SetNickname(OptionalView value) = 0;
    virtual OptionalText GetRating() = 0;
    virtual void SetRating(OptionalView value) = 0;
    virtual OptionalText GetTitle() = 0;
    virtual void SetTitle(OptionalView value) = 0;
};

/// Last address, manifest, the original of a rendition and the number of the save can only be taken out.
class IXMPMMScheme : public IScheme {
public:
    virtual OptionalText GetDocumentID() = 0;
    virtual void SetDocumentID(OptionalView value) = 0;
    /// Resource events.
    virtual IRdfContainer* GetHistoryContainer(bool create) = 0;
    virtual OptionalText GetInstanceID() = 0;
    virtual void SetInstanceID(OptionalView value) = 0;
    virtual OptionalText GetLastURL() = 0;
    virtual void SetLastURL(OptionalView value) = 0;
    virtual OptionalText GetManager() = 0;
    virtual void SetManager(OptionalView value) = 0;
    virtual OptionalText GetManageTo() = 0;
    virtual void SetManageTo(OptionalView value) = 0;
    virtual OptionalText GetManageUI() = 0;
    virtual void SetManageUI(OptionalView value) = 0;
    virtual OptionalText GetManagerVariant() = 0;
    virtual void SetManagerVariant(OptionalView value) = 0;
    virtual OptionalText GetManifest() = 0;
    virtual void SetManifest(OptionalView value) = 0;
    virtual OptionalText GetOriginalDocumentID() = 0;
    virtual void SetOriginalDocumentID(OptionalView value) = 0;
    virtual OptionalText GetRenditionClass() = 0;
    virtual void SetRenditionClass(OptionalView value) = 0;
    virtual OptionalText GetRenditionOf() = 0;
    virtual void SetRenditionOf(OptionalView value) = 0;
    virtual OptionalText GetRenditionParams() = 0;
    virtual void SetRenditionParams(OptionalView value) = 0;
    virtual OptionalText GetSaveID() = 0;
    virtual void SetSaveID(OptionalView value) = 0;
    virtual OptionalText GetVersionID() = 0;
    virtual void SetVersionID(OptionalView value) = 0;
};

class IAdobePDFScheme : public IScheme {
public:
    virtual OptionalText GetKeywords() = 0;
    virtual void SetKeywords(OptionalView value) = 0;
    virtual OptionalText GetPDFVersion() = 0;
    virtual void SetPDFVersion(OptionalView value) = 0;
    virtual OptionalText GetProducer() = 0;
    virtual void SetProducer(OptionalView value) = 0;
    virtual OptionalText GetTrapped() = 0;
    virtual void SetTrapped(OptionalView value) = 0;
};

/// A document's own entries of "Info", by any name but an empty one.
class IPDFExtScheme : public IScheme {
public:
    virtual OptionalText GetProperty(std::u16string_view name) = 0;
    virtual void SetProperty(std::u16string_view name, OptionalView value) = 0;
};

class IPDFAIdentScheme : public IScheme {
public:
    virtual OptionalText GetAmd() = 0;
    virtual void SetAmd(OptionalView value) = 0;
    virtual OptionalText GetConformance() = 0;
    virtual void SetConformance(OptionalView value) = 0;
    /// 0 when there is none.
    virtual std::int32_t GetPart() = 0;
    virtual void SetPart(std::int32_t part) = 0;
};

class IPDFASchemaScheme;

/// Descriptions of the namespaces that PDF/A doesn't know itself.
class IPDFAExtScheme : public IScheme {
public:
    /// PDF/A schemas.
    virtual IRdfContainer* GetSchemasContainer(bool create) = 0;
    /// Null when the namespace isn't described.
    virtual ISmartPtr<IPDFASchemaScheme> FindSchema(std::u16string_view uri) = 0;
};

/// Which invoice lies in the document.
class IZUGFeRDScheme : public IScheme {
public:
    virtual OptionalText GetDocumentType() = 0;
    virtual void SetDocumentType(OptionalView value) = 0;
    virtual OptionalText GetDocumentFileName() = 0;
    virtual void SetDocumentFileName(OptionalView value) = 0;
    virtual OptionalText GetVersion() = 0;
    virtual void SetVersion(OptionalView value) = 0;
    virtual OptionalText GetConformanceLevel() = 0;
    virtual void SetConformanceLevel(OptionalView value) = 0;
};

// Structures. A field that is set to no text stays, empty.

class IResEventScheme : public IScheme {
public:
    virtual OptionalText GetAction() = 0;
    virtual void SetAction(OptionalView value) = 0;
    virtual OptionalText GetInstanceID() = 0;
    virtual void SetInstanceID(OptionalView value) = 0;
    virtual OptionalText GetParameters() = 0;
    virtual void SetParameters(OptionalView value) = 0;
    virtual OptionalText GetSoftwareAgent() = 0;
    virtual void SetSoftwareAgent(OptionalView value) = 0;
    virtual OptionalText GetWhen() = 0;
    virtual void SetWhen(OptionalView value) = 0;
};

class IPDFAPropScheme : public IScheme {
public:
    virtual OptionalText GetCategory() = 0;
    virtual void SetCategory(OptionalView value) = 0;
    virtual OptionalText GetDescription() = 0;
    virtual void SetDescription(OptionalView value) = 0;
    virtual OptionalText GetName() = 0;
    virtual void SetName(OptionalView value) = 0;
    virtual OptionalText GetValueType() = 0;
    virtual void SetValueType(OptionalView value) = 0;
};

class IPDFASchemaScheme : public IScheme {
public:
    virtual OptionalText GetNamespaceURI() = 0;
    virtual void SetNamespaceURI(OptionalView value) = 0;
    virtual OptionalText GetPrefix() = 0;
    virtual void SetPrefix(OptionalView value) = 0;
    virtual OptionalText GetSchema() = 0;
    virtual void SetSchema(OptionalView value) = 0;
    /// PDF/A properties.
    virtual IRdfContainer* GetProperties(bool create) = 0;
    /// PDF/A value types.
    virtual IRdfContainer* GetValueTypes(bool create) = 0;
};

class IPDFAValTypeScheme : public IScheme {
public:
    virtual OptionalText GetDescription() = 0;
    virtual void SetDescription(OptionalView value) = 0;
    virtual OptionalText GetNamespaceURI() = 0;
    virtual void SetNamespaceURI(OptionalView value) = 0;
    virtual OptionalText GetPrefix() = 0;
    virtual void SetPrefix(OptionalView value) = 0;
    virtual OptionalText GetType() = 0;
    virtual void SetType(OptionalView value) = 0;
    /// PDF/A fields.
    virtual IRdfContainer* GetFields(bool create) = 0;
};

class IPDFAFieldScheme : public IScheme {
public:
    virtual OptionalText GetDescription() = 0;
    virtual void SetDescription(OptionalView value) = 0;
    virtual OptionalText GetName() = 0;
    virtual void SetName(OptionalView value) = 0;
    virtual OptionalText GetValueType() = 0;
    virtual void SetValueType(OptionalView value) = 0;
};

} // namespace QV::XMP
