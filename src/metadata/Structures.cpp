/*
 * Wraps an XML element in an object that reads and writes the element's fields as named
 * properties. MakeStructure is the one way in: it picks a class from the anonymous namespace by
 * type and hands it back as a plain IScheme. The typed classes give their element, a fixed
 * namespace and a prefix to CScheme, then go through the inherited properties_ for their fields,
 * so they hold no state of their own. The PDF/A classes form a tree: a schema lists properties and
 * value types, and a value type lists fields.
 */
#include "metadata/Structures.h"

#include "metadata/Scheme.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::XMP {

namespace {

/// Only marks a structure: its fields are out of reach.
class CCustomStructure final : public CScheme<ICustomScheme, SchemeType::CustomStructure> {
public:
    // No prefix is given to the base, because the one in use is looked up in the XML each time.
    // The element is kept here as well for that lookup.
    CCustomStructure(XML::Node& element, std::u16string_view uri) : CScheme(element, uri, {}), element_(element) {}

    std::u16string GetNamespace() override { return properties_.GetNamespace(); }
    std::u16string GetPrefix() override
    {
        // Asks which prefix is bound to the namespace as seen from this element, so the answer
        // follows the declarations in scope. Without such a binding the result is empty text.
        return std::u16string(XML::LookupPrefixOf(&element_, properties_.GetNamespace()).value_or(u""));
    }
    // Setters drop their value without an error and getters answer nothing, so a caller can't tell
    // from the call that nothing was stored.
    void SetPrefix(std::u16string_view, OptionalView) override {}
    OptionalText GetProperty(std::u16string_view) override { return std::nullopt; }
    void SetProperty(std::u16string_view, OptionalView) override {}
    IRdfContainer* GetContainer(std::u16string_view) override { return nullptr; }
    IRdfContainer* SetContainer(std::u16string_view, ContainerKind) override { return nullptr; }

private:
    // A reference, not ownership: the element must outlive this object, or GetPrefix reads freed
    // memory.
    XML::Node& element_;
};

class CResEventScheme final : public CScheme<IResEventScheme, SchemeType::ResourceEvent> {
public:
    explicit CResEventScheme(XML::Node& element)
        : CScheme(element, u"http://ns.adobe.com/xap/1.0/sType/ResourceEvent#", u"stEvt")
    {}

    OptionalText GetAction() override { return properties_.GetText(u"action"); }
    // A missing value is passed on as empty text, so from here on null and empty are the same
    // request. The other text setters of these classes do likewise.
    void SetAction(OptionalView value) override { properties_.SetText(u"action", value.value_or(u"")); }
    OptionalText GetInstanceID() override { return properties_.GetText(u"instanceID"); }
    void SetInstanceID(OptionalView value) override { properties_.SetText(u"instanceID", value.value_or(u"")); }
    OptionalText GetParameters() override { return properties_.GetText(u"parameters"); }
    void SetParameters(OptionalView value) override { properties_.SetText(u"parameters", value.value_or(u"")); }
    OptionalText GetSoftwareAgent() override { return properties_.GetText(u"softwareAgent"); }
    void SetSoftwareAgent(OptionalView value) override { properties_.SetText(u"softwareAgent", value.value_or(u"")); }
    OptionalText GetWhen() override { return properties_.GetText(u"when"); }
    void SetWhen(OptionalView value) override { properties_.SetText(u"when", value.value_or(u"")); }
};

// Describes a single property of a schema. Here valueType is plain text that names a type, while
// in CPDFASchemaScheme a property of the same name holds a list.
class CPDFAPropScheme final : public CScheme<IPDFAPropScheme, SchemeType::PDFAProperty> {
public:
    explicit CPDFAPropScheme(XML::Node& element)
        : CScheme(element, u"http://www.aiim.org/pdfa/ns/property#", u"pdfaProperty")
    {}

    OptionalText GetCategory() override { return properties_.GetText(u"category"); }
    void SetCategory(OptionalView value) override { properties_.SetText(u"category", value.value_or(u"")); }
    OptionalText GetDescription() override { return properties_.GetText(u"description"); }
    void SetDescription(OptionalView value) override { properties_.SetText(u"description", value.value_or(u"")); }
    OptionalText GetName() override { return properties_.GetText(u"name"); }
    void SetName(OptionalView value) override { properties_.SetText(u"name", value.value_or(u"")); }
    OptionalText GetValueType() override { return properties_.GetText(u"valueType"); }
    void SetValueType(OptionalView value) override { properties_.SetText(u"valueType", value.value_or(u"")); }
};

class CPDFASchemaScheme final : public CScheme<IPDFASchemaScheme, SchemeType::PDFASchema> {
public:
    explicit CPDFASchemaScheme(XML::Node& element)
        : CScheme(element, u"http://www.aiim.org/pdfa/ns/schema#", u"pdfaSchema")
    {}

    OptionalText GetNamespaceURI() override { return properties_.GetText(u"namespaceURI"); }
    void SetNamespaceURI(OptionalView value) override { properties_.SetText(u"namespaceURI", value.value_or(u"")); }
    // Reads a stored field named prefix, which belongs to the schema being described. It is not
    // the prefix of this element's own namespace, unlike GetPrefix of CCustomStructure.
    OptionalText GetPrefix() override { return properties_.GetText(u"prefix"); }
    void SetPrefix(OptionalView value) override { properties_.SetText(u"prefix", value.value_or(u"")); }
    OptionalText GetSchema() override { return properties_.GetText(u"schema"); }
    void SetSchema(OptionalView value) override { properties_.SetText(u"schema", value.value_or(u"")); }
    IRdfContainer* GetProperties(bool create) override
    {
        // Ordered list whose entries are of type PDFAProperty; that type has to agree with what
        // CPDFAPropScheme reads. The create flag is handed through, so the base decides what a
        // missing list means.
        return GetContainer(u"property", create, ContainerKind::Seq, SchemeType::PDFAProperty);
    }
    IRdfContainer* GetValueTypes(bool create) override
    {
        // The list is stored under the singular name valueType, although the method's name is
        // plural. Its entries are of type PDFAValueType, which is the type that leads to
        // CPDFAValTypeScheme in MakeStructure.
        return GetContainer(u"valueType", create, ContainerKind::Seq, SchemeType::PDFAValueType);
    }
};

class CPDFAValTypeScheme final : public CScheme<IPDFAValTypeScheme, SchemeType::PDFAValueType> {
public:
    explicit CPDFAValTypeScheme(XML::Node& element)
        : CScheme(element, u"http://www.aiim.org/pdfa/ns/type#", u"pdfaType")
    {}

    OptionalText GetDescription() override { return properties_.GetText(u"description"); }
    void SetDescription(OptionalView value) override { properties_.SetText(u"description", value.value_or(u"")); }
    OptionalText GetNamespaceURI() override { return properties_.GetText(u"namespaceURI"); }
    void SetNamespaceURI(OptionalView value) override { properties_.SetText(u"namespaceURI", value.value_or(u"")); }
    OptionalText GetPrefix() override { return properties_.GetText(u"prefix"); }
    void SetPrefix(OptionalView value) override { properties_.SetText(u"prefix", value.value_or(u"")); }
    OptionalText GetType() override { return properties_.GetText(u"type"); }
    void SetType(OptionalView value) override { properties_.SetText(u"type", value.value_or(u"")); }
    IRdfContainer* GetFields(bool create) override
    {
        // The lowest list of the tree: its entries are of type PDFAField, and CPDFAFieldScheme has
        // text alone and no further lists.
        return GetContainer(u"field", create, ContainerKind::Seq, SchemeType::PDFAField);
    }
};

// Its three fields are spelled as in CPDFAPropScheme, so the namespace given to the base is what
// keeps the two apart. Mixing up the URIs would still compile.
class CPDFAFieldScheme final : public CScheme<IPDFAFieldScheme, SchemeType::PDFAField> {
public:
    explicit CPDFAFieldScheme(XML::Node& element)
        : CScheme(element, u"http://www.aiim.org/pdfa/ns/field#", u"pdfaField")
    {}

    OptionalText GetDescription() override { return properties_.GetText(u"description"); }
    void SetDescription(OptionalView value) override { properties_.SetText(u"description", value.value_or(u"")); }
    OptionalText GetName() override { return properties_.GetText(u"name"); }
    void SetName(OptionalView value) override { properties_.SetText(u"name", value.value_or(u"")); }
    OptionalText GetValueType() override { return properties_.GetText(u"valueType"); }
    void SetValueType(OptionalView value) override { properties_.SetText(u"valueType", value.value_or(u"")); }
};

} // namespace

ISmartPtr<IScheme> MakeStructure(XML::Node& element, SchemeType type, std::u16string_view uri)
{
    // A new structure needs a case here besides its class; without one it ends in the default
    // branch and callers get null.
    switch (type) {
    // The one case that uses uri. The others have their namespace fixed in the constructor and
    // ignore whatever was passed.
    case SchemeType::CustomStructure: return MakeRef<CCustomStructure>(element, uri);
    case SchemeType::PDFAProperty: return MakeRef<CPDFAPropScheme>(element);
    case SchemeType::PDFASchema: return MakeRef<CPDFASchemaScheme>(element);
    case SchemeType::PDFAValueType: return MakeRef<CPDFAValTypeScheme>(element);
    case SchemeType::PDFAField: return MakeRef<CPDFAFieldScheme>(element);
    case SchemeType::ResourceEvent: return MakeRef<CResEventScheme>(element);
    default: return nullptr;
    }
}

} // namespace QV::XMP
