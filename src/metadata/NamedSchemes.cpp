/*
 * Gives typed access to the properties of an XMP packet: for a namespace it makes an object whose
 * texts, dates and lists are read from and written to the XML tree. The factory functions at the
 * end pick the class by type, `CScheme` turns the calls of the interface into calls of
 * `CProperties`, and two constant tables supply the namespace and tell which properties are lists.
 * Types from `CustomStructure` on work on the element that holds a structure, the others on the
 * packet's rdf:RDF. A custom scheme needs a prefix before its properties can be reached, from
 * `Exists` or from `SetPrefix`.
 */
#include "metadata/NamedSchemes.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "base/Unicode.h"
#include "metadata/Properties.h"
#include "platform/text/DateText.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::XMP {

namespace {

struct SNamedScheme {
    std::u16string_view uri, prefix;
    /// `Custom` for those without a scheme.
    SchemeType type = SchemeType::Custom;
};
// `GetNamespace` takes the first row of a type, so a type that `CScheme` is built with alone needs
// a row here. Rows without a type still count for `IsKnownNamespace` and `GetUsualPrefix`.
constexpr SNamedScheme Namespaces[] = {
    {u"http://purl.org/dc/elements/1.1/", u"dc", SchemeType::DublinCore},
    {u"http://ns.adobe.com/xap/1.0/", u"xmp", SchemeType::XMPBasic},
    {u"http://ns.adobe.com/xap/1.0/mm/", u"xmpMM", SchemeType::MediaManagement},
    {u"http://ns.adobe.com/pdf/1.3/", u"pdf", SchemeType::AdobePDF},
    {u"http://ns.adobe.com/pdfx/1.3/", u"pdfx", SchemeType::PDFExtension},
    {u"http://www.aiim.org/pdfa/ns/id/", u"pdfaid", SchemeType::PDFAIdentification},
    {u"http://www.aiim.org/pdfa/ns/extension/", u"pdfaExtension", SchemeType::PDFAExtension},
    {u"urn:ferd:pdfa:CrossIndustryDocument:invoice:1p0#", u"zf", SchemeType::Invoice},
    {u"http://www.aiim.org/pdfa/ns/property#", u"pdfaProperty", SchemeType::PDFAProperty},
    {u"http://www.aiim.org/pdfa/ns/schema#", u"pdfaSchema", SchemeType::PDFASchema},
    {u"http://www.aiim.org/pdfa/ns/type#", u"pdfaType", SchemeType::PDFAValueType},
    {u"http://www.aiim.org/pdfa/ns/field#", u"pdfaField", SchemeType::PDFAField},
    {u"http://ns.adobe.com/xap/1.0/sType/ResourceEvent#", u"stEvt", SchemeType::ResourceEvent},
    {u"http://www.w3.org/XML/1998/namespace", u"xml"},
    {Namespace::Packet, u"x"},
    {Namespace::RDF, u"rdf"},
    {u"http://ns.adobe.com/photoshop/1.0/", u"photoshop"},
    {u"http://ns.adobe.com/xap/1.0/rights/", u"xmpRights"},
};

// The type must have a row, as the result of the search is used without a test for the end.
// `CustomStructure` has none and `Custom` would give the row of `xml`, so the custom classes hand
// their own names to `CScheme` instead.
const SNamedScheme& GetNamespace(SchemeType type)
{
    return *std::ranges::find(Namespaces, type, &SNamedScheme::type);
}

/// Properties that are no plain texts.
struct SList {
    SchemeType scheme;
    std::u16string_view name;
    /// None for those that can only be taken out.
    ContainerKind kind = ContainerKind::None;
    // `Custom` stands for the type of the scheme itself; `GetList` replaces it.
    SchemeType items = SchemeType::Custom;
};
// Names are compared exactly, so case counts: `description` of DublinCore is an Alt, while
// `Description` of XMPBasic is a row without a kind.
constexpr SList Lists[] = {
    {SchemeType::DublinCore, u"contributor", ContainerKind::Bag},
    {SchemeType::DublinCore, u"creator", ContainerKind::Seq},
    {SchemeType::DublinCore, u"date", ContainerKind::Seq},
    {SchemeType::DublinCore, u"description", ContainerKind::Alt},
    {SchemeType::DublinCore, u"language", ContainerKind::Bag},
    {SchemeType::DublinCore, u"publisher", ContainerKind::Bag},
    {SchemeType::DublinCore, u"relation", ContainerKind::Bag},
    {SchemeType::DublinCore, u"rights", ContainerKind::Alt},
    {SchemeType::DublinCore, u"subject", ContainerKind::Bag},
    {SchemeType::DublinCore, u"title", ContainerKind::Alt},
    {SchemeType::DublinCore, u"type", ContainerKind::Bag},
    {SchemeType::XMPBasic, u"Advisory"},
    {SchemeType::XMPBasic, u"Description"},
    {SchemeType::XMPBasic, u"Identifier", ContainerKind::Bag},
    {SchemeType::XMPBasic, u"Title"},
    {SchemeType::MediaManagement, u"History", ContainerKind::Seq, SchemeType::ResourceEvent},
    {SchemeType::MediaManagement, u"LastURL"},
    {SchemeType::MediaManagement, u"Manifest"},
    {SchemeType::MediaManagement, u"RenditionOf"},
    {SchemeType::MediaManagement, u"SaveID"},
    {SchemeType::PDFAExtension, u"schemas", ContainerKind::Bag, SchemeType::PDFASchema},
    {SchemeType::PDFASchema, u"property", ContainerKind::Seq, SchemeType::PDFAProperty},
    {SchemeType::PDFASchema, u"valueType", ContainerKind::Seq, SchemeType::PDFAValueType},
    {SchemeType::PDFAValueType, u"field", ContainerKind::Seq, SchemeType::PDFAField},
};

// Null means that the property is a plain text.
const SList* FindList(SchemeType scheme, std::u16string_view name)
{
    for (const SList& list : Lists)
        if (list.scheme == scheme && list.name == name) return &list;
    return nullptr;
}

/// What all schemes and structures are: their interfaces differ by the names of properties alone.
template<class Interface>
class CScheme : public CRefCounter<Interface> {
public:
    /// `element` is the packet's rdf:RDF, or what holds the structure.
    CScheme(XML::Node& element, SchemeType type) : CScheme(element, type, GetNamespace(type)) {}

    SchemeType GetSchemeType() const override { return type_; }
    bool Exists() override { return properties_.Exists(); }
    void Remove() override { properties_.RemoveAll(); }

protected:
    CScheme(XML::Node& element, SchemeType type, const SNamedScheme& names)
        : type_(type),
          properties_(element, IsStructure() ? CProperties::Scope::Structure : CProperties::Scope::Packet, names.uri,
                      names.prefix)
    {}

    OptionalText ReadText(std::u16string_view name) override
    {
        // A scheme also answers for a property that is a list, with its first item: `creator` with
        // the items Ann and Bob reads as Ann. A field of a structure is read as text alone.
        return IsStructure() ? properties_.GetText(name) : properties_.GetValue(name, type_);
    }
    void WriteText(std::u16string_view name, OptionalView value) override
    {
        // Without a value a field of a structure isn't removed but left with an empty text.
        if (IsStructure()) {
            properties_.SetText(name, value.value_or(u""));
            return;
        }
        const SList* list = FindList(type_, name);
        // Removing passes, as there is no value then: for `Title` of XMPBasic a text throws, while
        // an empty optional goes on to `SetValue` and takes the property out.
        if (list && list->kind == ContainerKind::None && value) ThrowError(Error::InvalidUse);
        // For a list the value becomes an item of its container: writing to `subject` of
        // DublinCore goes into a Bag, which is made if need be. Without a value the whole property
        // goes, whatever its kind.
        properties_.SetValue(name, value, list ? list->kind : ContainerKind::None, type_);
    }
    qv_datetime ReadDate(std::u16string_view name) override
    {
        qv_datetime date;
        // A missing property is parsed like an empty text.
        ParsePDFDate(date, ToUtf8(ReadText(name).value_or(u"")));
        return date;
    }
    void WriteDate(std::u16string_view name, const qv_datetime& date) override
    {
        const std::string text = FormatDateTime(date, false);
        // A date that formats to nothing removes the property of a scheme, and leaves an empty
        // field in a structure.
        WriteText(name, text.empty() ? std::nullopt : OptionalText(FromUtf8(text)));
    }
    IRdfContainer* GetList(std::u16string_view name, bool create) override
    {
        // The name must have a row in `Lists` for this type, as the pointer is used without a test
        // for null.
        const SList& list = *FindList(type_, name);
        // `History` of MediaManagement gets items of type ResourceEvent, `creator` of DublinCore
        // items of type DublinCore.
        const SchemeType items = list.items == SchemeType::Custom ? type_ : list.items;
        // With `create`, a list that is there is kept and given the kind of its row. Without it
        // the tree stays as it is, and the answer is null where no list is found.
        return create ? properties_.MakeContainer(name, list.kind, items) : properties_.FindContainer(name, items);
    }

private:
    // Relies on the order of `SchemeType`: a new structure has to come after `CustomStructure` and
    // a new scheme before it, or its properties are sought in the wrong elements.
    bool IsStructure() const { return type_ >= SchemeType::CustomStructure; }

    // Has to be declared before `properties_`: the constructor asks `IsStructure` while it
    // initialises that one, and members are initialised in the order of their declaration.
    SchemeType type_;

protected:
    CProperties properties_;
};

/// Keys of "Info" may hold anything, names of XML hardly anything: what they can't hold is written as U+2182 and four
/// digits, as other programs do.
std::u16string EscapeKey(std::u16string_view key)
{
    std::u16string name;
    for (const char16_t unit : key) {
        // The first unit is tested alone, as a name can't start with a digit, for instance. Later
        // ones are tested behind an underscore, which may start a name, so that the unit alone
        // decides. For the key `1a`, the `1` fails and becomes U+2182 and 0031, then `a` passes
        // behind the underscore and is kept.
        const char16_t tried[] = {u'_', unit};
        const bool fits = XML::IsName(std::u16string_view(tried + (name.empty() ? 1 : 0), name.empty() ? 1 : 2));
        // A colon is allowed in names of XML but would split off a prefix, and
        // `CProperties::AddElement` refuses it.
        if (fits && unit != u':') {
            name += unit;
            continue;
        }
        name += u'\x2182';
        Ascii::AppendHex(name, unit, 4);
    }
    return name;
}

// Keys are escaped on reading as on writing, so that a key is found again under the name it was
// stored with.
class CPDFExtScheme final : public CScheme<IPDFExtScheme> {
public:
    using CScheme::CScheme;

    OptionalText GetProperty(std::u16string_view name) override
    {
        // An empty key would stay empty and is no name. Reading it finds nothing, and writing it
        // does nothing instead of throwing.
        return name.empty() ? std::nullopt : ReadText(EscapeKey(name));
    }
    void SetProperty(std::u16string_view name, OptionalView value) override
    {
        if (!name.empty()) WriteText(EscapeKey(name), value);
    }
};

class CPDFAIdentScheme final : public CScheme<IPDFAIdentScheme> {
public:
    using CScheme::CScheme;

    std::int32_t GetPart() override
    {
        const std::string text = ToUtf8(ReadText(u"part").value_or(u""));
        // A text of blanks alone gives `npos`, for which `substr` would throw; the size gives an
        // empty rest instead. For a blank followed by `3` the start is 1, and `3` is parsed.
        const std::size_t start = std::min(text.find_first_not_of(" \t\r\n"), text.size());
        // Zero stands both for a missing part and for one that is no number.
        return ParseNumber<std::int32_t>(std::string_view(text).substr(start)).value_or(0);
    }
    void SetPart(std::int32_t part) override { WriteText(u"part", FromUtf8(std::to_string(part))); }
};

class CPDFAExtScheme final : public CScheme<IPDFAExtScheme> {
public:
    using CScheme::CScheme;

    ISmartPtr<IPDFASchemaScheme> FindSchema(std::u16string_view uri) override
    {
        IRdfContainer* schemas = GetSchemasContainer(false);
        // Without a container the loop ends before its count is asked. The first schema with the
        // namespace wins, and the comparison is exact.
        for (std::uint32_t index = 0; schemas && index < schemas->GetCount(); ++index) {
            auto schema = QueryInterface<IPDFASchemaScheme>(schemas->GetItem(index)->GetStructure());
            if (schema->GetNamespaceURI() == uri) return schema;
        }
        return nullptr;
    }
};

class CCustomScheme final : public CScheme<ICustomScheme> {
public:
    // Starts without a prefix: `CProperties::Exists` takes over the one that the packet declares,
    // `Declare` sets a new one. `Lists` has no rows for `Custom`, so `WriteText` writes plain
    // texts here.
    CCustomScheme(XML::Node& rdf, std::u16string_view uri) : CScheme(rdf, SchemeType::Custom, {uri, {}}) {}

    std::u16string GetNamespace() override { return properties_.GetNamespace(); }
    std::u16string GetPrefix() override { return properties_.GetPrefix(); }
    void SetPrefix(std::u16string_view prefix, OptionalView shared_uri) override
    {
        // Throws when the namespace is in the packet already. With `shared_uri` the prefix is
        // declared on the description that declares that other namespace, otherwise on a new one.
        properties_.Declare(prefix, shared_uri);
    }
    OptionalText GetProperty(std::u16string_view name) override
    {
        Check(name);
        return ReadText(name);
    }
    void SetProperty(std::u16string_view name, OptionalView value) override
    {
        Check(name);
        WriteText(name, value);
    }
    IRdfContainer* GetContainer(std::u16string_view name) override
    {
        Check(name);
        return properties_.FindContainer(name, SchemeType::CustomStructure);
    }
    IRdfContainer* SetContainer(std::u16string_view name, ContainerKind kind) override
    {
        Check(name);
        // `None` takes away a list that is there and gives null; for other kinds an existing list
        // is kept and changes its kind.
        return properties_.MakeContainer(name, kind, SchemeType::CustomStructure);
    }

private:
    // Without a prefix no element of the namespace could be given a valid name, so the prefix has
    // to be known even for reading.
    void Check(std::u16string_view name) const
    {
        if (properties_.GetPrefix().empty()) ThrowError(Error::InvalidUse);
        if (name.empty()) ThrowError(Error::InvalidFormat);
    }
};

/// Only marks a structure: its fields are out of reach.
class CCustomStructure final : public CScheme<ICustomScheme> {
public:
    CCustomStructure(XML::Node& element, std::u16string_view uri)
        : CScheme(element, SchemeType::CustomStructure, {uri, {}}),
          element_(element)
    {}

    std::u16string GetNamespace() override { return properties_.GetNamespace(); }
    std::u16string GetPrefix() override
    {
        // Looked up from the element outwards at each call, since the constructor leaves the
        // prefix in `properties_` empty. Empty when no prefix is declared for the namespace.
        return std::u16string(XML::LookupPrefixOf(&element_, properties_.GetNamespace()).value_or(u""));
    }
    // Calls that would change something are ignored, not refused, and `SetContainer` gives null
    // for each kind.
    void SetPrefix(std::u16string_view, OptionalView) override {}
    OptionalText GetProperty(std::u16string_view) override { return std::nullopt; }
    void SetProperty(std::u16string_view, OptionalView) override {}
    IRdfContainer* GetContainer(std::u16string_view) override { return nullptr; }
    IRdfContainer* SetContainer(std::u16string_view, ContainerKind) override { return nullptr; }

private:
    XML::Node& element_;
};

} // namespace

bool IsKnownNamespace(std::u16string_view uri)
{
    // Also true for rows without a scheme of their own, such as `photoshop` and `rdf`.
    return std::ranges::find(Namespaces, uri, &SNamedScheme::uri) != std::end(Namespaces);
}

std::u16string_view GetUsualPrefix(std::u16string_view uri)
{
    const auto* found = std::ranges::find(Namespaces, uri, &SNamedScheme::uri);
    // The view is one of a literal in the table, so it stays valid as long as the program runs.
    return found == std::end(Namespaces) ? std::u16string_view() : found->prefix;
}

ISmartPtr<IScheme> MakeScheme(XML::Node& rdf, SchemeType type)
{
    // Interfaces that need nothing beyond texts, dates and lists get `CScheme` itself, the three
    // with methods of their own a class derived from it. `Custom` and the types of structures end
    // in null.
    switch (type) {
    case SchemeType::DublinCore: return MakeRef<CScheme<IDublinCoreScheme>>(rdf, type);
    case SchemeType::XMPBasic: return MakeRef<CScheme<IXMPBasicScheme>>(rdf, type);
    case SchemeType::MediaManagement: return MakeRef<CScheme<IXMPMMScheme>>(rdf, type);
    case SchemeType::AdobePDF: return MakeRef<CScheme<IAdobePDFScheme>>(rdf, type);
    case SchemeType::PDFExtension: return MakeRef<CPDFExtScheme>(rdf, type);
    case SchemeType::PDFAIdentification: return MakeRef<CPDFAIdentScheme>(rdf, type);
    case SchemeType::PDFAExtension: return MakeRef<CPDFAExtScheme>(rdf, type);
    case SchemeType::Invoice: return MakeRef<CScheme<IZUGFeRDScheme>>(rdf, type);
    default: return nullptr;
    }
}

ISmartPtr<ICustomScheme> MakeCustomScheme(XML::Node& rdf, std::u16string_view uri)
{
    return MakeRef<CCustomScheme>(rdf, uri);
}

ISmartPtr<IScheme> MakeStructure(XML::Node& element, SchemeType type, std::u16string_view uri)
{
    // Beside `CustomStructure` these are the types that `Lists` names for items. A new one there
    // needs a case here and a row in `Namespaces`.
    switch (type) {
    case SchemeType::CustomStructure: return MakeRef<CCustomStructure>(element, uri);
    case SchemeType::PDFAProperty: return MakeRef<CScheme<IPDFAPropScheme>>(element, type);
    case SchemeType::PDFASchema: return MakeRef<CScheme<IPDFASchemaScheme>>(element, type);
    case SchemeType::PDFAValueType: return MakeRef<CScheme<IPDFAValTypeScheme>>(element, type);
    case SchemeType::PDFAField: return MakeRef<CScheme<IPDFAFieldScheme>>(element, type);
    case SchemeType::ResourceEvent: return MakeRef<CScheme<IResEventScheme>>(element, type);
    default: return nullptr;
    }
}

void SetInfoProperties(XML::Node& rdf, const std::map<std::u16string, OptionalText>& properties)
{
    CProperties::Texts texts;
    // Empty keys are left out, as in `CPDFExtScheme::SetProperty`. An entry without a text stays
    // in, as it tells `SetTexts` to remove the property.
    for (const auto& [key, text] : properties)
        if (!key.empty()) texts[EscapeKey(key)] = text;
    const SNamedScheme& names = GetNamespace(SchemeType::PDFExtension);
    CProperties(rdf, CProperties::Scope::Packet, names.uri, names.prefix).SetTexts(std::move(texts));
}

} // namespace QV::XMP
