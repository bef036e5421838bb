/*
 * Fills the gaps in a packet's PDF/A extension descriptions, adds a description for
 * `OriginalDocumentID`, and collects which properties are described. Completion runs from the
 * schemas down to their properties, value types and fields; each level fills in texts first and
 * then tells the list above whether the entry may stay. `DescribeOriginalDocument` asks
 * `GetDescribedProperties` before it adds anything, so a second call adds no second entry. Nothing
 * is kept between calls: the packet itself is the only shared state.
 */
#include "metadata/SchemaDescriptions.h"

#include "metadata/NamedSchemes.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::XMP {

namespace {

// An empty text counts as missing, just like none; any other text stays as it is. The caller works
// out `otherwise` in each case, even when it isn't used.
template<class Scheme>
void Complete(Scheme& scheme, OptionalText (Scheme::*get)(), void (Scheme::*set)(OptionalView),
              std::u16string_view otherwise)
{
    if ((scheme.*get)().value_or(u"").empty()) (scheme.*set)(otherwise);
}

/// Takes out the items for which `complete` answers false.
template<class Scheme, class Function>
void CompleteAll(IRdfContainer* list, Function complete)
{
    // Goes from the end, so that a removal doesn't shift items still to be visited: with three
    // items the indexes are 2, 1, 0. A null list counts as empty.
    for (std::uint32_t index = list ? list->GetCount() : 0; index-- > 0;) {
        const auto scheme = QueryInterface<Scheme>(list->GetItem(index)->GetStructure());
        // An item that doesn't have the expected interface goes too, without `complete` being
        // asked.
        if (!scheme || !complete(*scheme)) list->RemoveItem(index);
    }
}

/// Properties, and the fields of structures.
template<class Scheme>
bool CompleteProperty(Scheme& property)
{
    const std::u16string name = property.GetName().value_or(u"");
    Complete(property, &Scheme::GetValueType, &Scheme::SetValueType, u"Text");
    Complete(property, &Scheme::GetDescription, &Scheme::SetDescription, name);
    // Fields have no category, so this part must not be compiled for them. The comparison is
    // exact: "Internal" with a capital becomes "external".
    if constexpr (std::is_same_v<Scheme, IPDFAPropScheme>) {
        const std::u16string category = property.GetCategory().value_or(u"");
        if (category != u"internal" && category != u"external") property.SetCategory(u"external");
    }
    return !name.empty();
}

std::u16string FindPrefix(const XML::Node& rdf, std::u16string_view uri)
{
    // The first description that knows a prefix for the namespace decides; "ns" is only for when
    // none does.
    for (const XML::Node* description = rdf.GetFirstChild(); description; description = description->GetNextSibling())
        if (const auto prefix = XML::LookupPrefixOf(description, uri)) return std::u16string(*prefix);
    return u"ns";
}

/// Of the type's own prefix, or else the schema's.
std::u16string FindNamespace(const XML::Node& rdf, const OptionalText& prefix, const std::u16string& otherwise)
{
    for (const XML::Node* description = rdf.GetFirstChild(); description; description = description->GetNextSibling())
        if (const auto uri = description->LookupNamespace(prefix.value_or(u"")); !uri.empty())
            return std::u16string(uri);
    return otherwise;
}

// Without a namespace, or with no property left after the clean-up, the schema goes. Value types
// alone don't keep it.
bool CompleteSchema(IPDFASchemaScheme& schema, const XML::Node& rdf)
{
    const std::u16string uri = schema.GetNamespaceURI().value_or(u"");
    if (uri.empty()) return false;
    Complete(schema, &IPDFASchemaScheme::GetSchema, &IPDFASchemaScheme::SetSchema, uri);
    Complete(schema, &IPDFASchemaScheme::GetPrefix, &IPDFASchemaScheme::SetPrefix, FindPrefix(rdf, uri));
    CompleteAll<IPDFAPropScheme>(schema.GetProperties(false), CompleteProperty<IPDFAPropScheme>);
    CompleteAll<IPDFAValTypeScheme>(schema.GetValueTypes(false), [&](IPDFAValTypeScheme& type) {
        using Type = IPDFAValTypeScheme;
        const std::u16string name = type.GetType().value_or(u"");
        // Has to come before the prefix is filled in below: the lookup needs the type's own
        // prefix, not the one taken from the schema.
        Complete(type, &Type::GetNamespaceURI, &Type::SetNamespaceURI, FindNamespace(rdf, type.GetPrefix(), uri));
        // Relies on the schema's prefix having been completed above.
        Complete(type, &Type::GetPrefix, &Type::SetPrefix, schema.GetPrefix().value_or(u""));
        Complete(type, &Type::GetDescription, &Type::SetDescription, name);
        CompleteAll<IPDFAFieldScheme>(type.GetFields(false), CompleteProperty<IPDFAFieldScheme>);
        return !name.empty();
    });
    IRdfContainer* properties = schema.GetProperties(false);
    return properties && properties->GetCount();
}

} // namespace

void CompleteDescriptions(CDocument& packet)
{
    const auto extension = packet.Get<IPDFAExtScheme>(SchemeType::PDFAExtension);
    IRdfContainer* schemas = extension->GetSchemasContainer(false);
    CompleteAll<IPDFASchemaScheme>(schemas,
                                   [&](IPDFASchemaScheme& schema) { return CompleteSchema(schema, *packet.GetRdf()); });
    // Also reached when all schemas were just removed. With one schema without a namespace and
    // another whose only property has no name, both go, and then the extension.
    if (!schemas || !schemas->GetCount()) extension->Remove();
}

/// Asking for a new list empties the one that is there.
template<class Scheme>
static IRdfContainer& GetList(Scheme& scheme, IRdfContainer* (Scheme::*get)(bool))
{
    IRdfContainer* list = (scheme.*get)(false);
    return list ? *list : *(scheme.*get)(true);
}

void DescribeOriginalDocument(CDocument& packet)
{
    constexpr std::u16string_view uri = u"http://ns.adobe.com/xap/1.0/mm/", name = u"OriginalDocumentID";
    // Only presence counts here; an empty identifier is described as well.
    if (!packet.Get<IXMPMMScheme>(SchemeType::MediaManagement)->GetOriginalDocumentID()) return;
    const DescribedProperties described = GetDescribedProperties(packet);
    const auto known = described.find(uri);
    if (known != described.end() && known->second.contains(name)) return;
    const auto extension = packet.Get<IPDFAExtScheme>(SchemeType::PDFAExtension);
    // The namespace may be described already, only without this property. Then the entry is added
    // to that schema, whose texts stay untouched.
    ISmartPtr<IPDFASchemaScheme> schema = extension->FindSchema(uri);
    if (!schema) {
        schema = QueryInterface<IPDFASchemaScheme>(
            GetList(*extension, &IPDFAExtScheme::GetSchemasContainer).AddItem()->GetStructure());
        schema->SetNamespaceURI(uri);
        schema->SetPrefix(u"xmpMM");
        schema->SetSchema(u"XMP Media Management Schema");
    }
    const auto property =
        QueryInterface<IPDFAPropScheme>(GetList(*schema, &IPDFASchemaScheme::GetProperties).AddItem()->GetStructure());
    // `CompleteDescriptions` would make up anything left out here, with "Text" as value type and
    // "external" as category.
    property->SetName(name);
    property->SetValueType(u"URI");
    property->SetCategory(u"internal");
    property->SetDescription(u"The document from which this one was made first.");
}

DescribedProperties GetDescribedProperties(CDocument& packet)
{
    DescribedProperties described;
    IRdfContainer* schemas = packet.Get<IPDFAExtScheme>(SchemeType::PDFAExtension)->GetSchemasContainer(false);
    for (std::uint32_t index = 0; schemas && index < schemas->GetCount(); ++index) {
        const auto schema = QueryInterface<IPDFASchemaScheme>(schemas->GetItem(index)->GetStructure());
        // Makes an entry even for a schema without properties, so a namespace that is found may
        // have an empty set. Schemas with the same namespace share one set.
        auto& names = described[schema->GetNamespaceURI().value_or(u"")];
        IRdfContainer* properties = schema->GetProperties(false);
        for (std::uint32_t number = 0; properties && number < properties->GetCount(); ++number)
            names.insert(
                QueryInterface<IPDFAPropScheme>(properties->GetItem(number)->GetStructure())->GetName().value_or(u""));
    }
    return described;
}

} // namespace QV::XMP
