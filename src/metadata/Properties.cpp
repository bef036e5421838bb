/*
 * Reads and changes the properties of one namespace in the XML tree of a packet, where they may
 * stand as elements or attributes and in several descriptions. `GetHolders` yields the elements
 * that may hold properties, `CMembers` tells which of their content belongs to the namespace, and
 * the methods of `CProperties` search, rewrite or add on that basis. Lists are wrapped in
 * containers that `containers_` owns and hands out again, so whatever rewrites or removes a
 * property has to drop its container first. New properties go beside the first one of the
 * namespace, or into a new description.
 */
#include "metadata/Properties.h"

#include "platform/Log.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::XMP {

bool IsDeclaration(const XML::Attribute& attribute)
{
    // Covers both forms: `xmlns:dc` has the prefix `xmlns`, while a plain `xmlns` has no prefix
    // and is known by its name.
    return attribute.GetPrefix().value_or(attribute.GetName()) == u"xmlns";
}

namespace {

bool IsRdf(const XML::Node* node, std::u16string_view name)
{
    return XML::NodeMatches(node, name, Namespace::RDF);
}

/// The packet's own child, or rdf:RDF itself.
XML::Node& FindDeclarationPlace(XML::Node& element)
{
    XML::Node* place = &element;
    // Climbs until the parent is rdf:RDF: from a Seq inside a property inside a description, the
    // description is the answer. An element outside of any rdf:RDF throws.
    while (!IsRdf(place, u"RDF")) {
        XML::Node* parent = place->GetParent();
        if (!parent) ThrowError(Error::InvalidUse);
        if (IsRdf(parent, u"RDF")) break;
        place = parent;
    }
    return *place;
}

template<class Fits>
void RemoveAttributes(XML::Node& element, Fits fits)
{
    for (XML::Attribute* attribute = element.GetFirstAttribute(); attribute;) {
        // Fetched first, as the attribute may be gone afterwards. `fits` is asked once for each
        // attribute, in order, and `SetTexts` uses that to write values on the way.
        XML::Attribute* next = attribute->GetNextAttribute();
        if (fits(*attribute)) element.RemoveAttribute(attribute->GetName());
        attribute = next;
    }
}

/// What belongs to some namespaces, in a description or a structure. Each element would search all declarations for its
/// own namespace, and there may be thousands of both.
class CMembers {
public:
    using Fits = std::function<bool(std::u16string_view uri)>;

    // Climbs from the holder to the root once and keeps the prefixes that have a fitting meaning
    // at the holder, so that `Has` mostly needs a lookup. The prefixes are views into the tree, so
    // the object may not be used once those declarations are removed.
    CMembers(const XML::Node& holder, Fits fits) : holder_(holder), fits_(std::move(fits))
    {
        std::set<std::u16string_view> declared;
        for (const XML::Node* node = &holder; node; node = node->GetParent())
            for (const XML::Attribute* attribute = node->GetFirstAttribute(); attribute;
                 attribute = attribute->GetNextAttribute()) {
                if (!IsDeclaration(*attribute)) continue;
                const auto prefix = attribute->GetPrefix() ? attribute->GetLocalName() : std::u16string_view();
                // The nearest one counts.
                if (declared.insert(prefix).second && fits_(attribute->GetValue())) prefixes_.insert(prefix);
            }
    }
    CMembers(const XML::Node& holder, std::u16string_view uri)
        : CMembers(holder, [uri](std::u16string_view other) { return other == uri; })
    {}

    bool Has(const XML::Node& child) const
    {
        if (child.GetType() != XML::NodeType::Element) return false;
        const std::u16string_view prefix = child.GetPrefix().value_or(u"");
        // A child with declarations of its own may give its prefix another meaning than the holder
        // does, so it is looked up from the child itself.
        for (const XML::Attribute* attribute = child.GetFirstAttribute(); attribute;
             attribute = attribute->GetNextAttribute())
            if (IsDeclaration(*attribute)) return fits_(child.LookupNamespace(prefix));
        return prefixes_.contains(prefix);
    }
    bool Has(const XML::Attribute& attribute) const
    {
        // An attribute without a prefix is taken as one of the holder's own namespace: `about` in
        // an rdf:Description counts as rdf.
        return !IsDeclaration(attribute) &&
               prefixes_.contains(attribute.GetPrefix().value_or(holder_.GetPrefix().value_or(u"")));
    }

private:
    const XML::Node& holder_;
    Fits fits_;
    std::set<std::u16string_view> prefixes_;
};

// What the names in a tree still need, `top` included. Names without a prefix count as the empty
// one, which keeps a default declaration in use. Declarations themselves don't count.
std::set<std::u16string_view> CollectPrefixes(const XML::Node& top)
{
    std::set<std::u16string_view> prefixes;
    for (const XML::Node* node = &top; node; node = XML::GetNextNode(*node, &top)) {
        prefixes.insert(node->GetPrefix().value_or(u""));
        for (const XML::Attribute* attribute = node->GetFirstAttribute(); attribute;
             attribute = attribute->GetNextAttribute())
            if (!IsDeclaration(*attribute)) prefixes.insert(attribute->GetPrefix().value_or(u""));
    }
    return prefixes;
}

} // namespace

// Answers a prefix that means `uri` at the element, declaring one if there is none. The result may
// differ from `wanted`, so callers have to build names with what is returned.
std::u16string EnsurePrefix(XML::Node& element, std::u16string_view uri, std::u16string_view wanted)
{
    for (const XML::Node* node = &element; node; node = node->GetParent())
        for (const XML::Attribute* attribute = node->GetFirstAttribute(); attribute;
             attribute = attribute->GetNextAttribute())
            // Further in, the same prefix may mean something else.
            if (XML::IsNamespaceDeclarationOf(*attribute, uri) &&
                element.LookupNamespace(attribute->GetLocalName()) == uri)
                return std::u16string(attribute->GetLocalName());
    XML::Node& place = FindDeclarationPlace(element);
    std::u16string prefix(wanted);
    // With `rdf` taken, `rdf2` is tried, then `rdf3`. A prefix without a meaning at the element
    // isn't declared on the way up either, so the declaration further out reaches the element.
    for (int number = 2; !element.LookupNamespace(prefix).empty(); ++number) {
        const std::string digits = std::to_string(number);
        prefix = std::u16string(wanted) + std::u16string(digits.begin(), digits.end());
    }
    place.SetAttribute(u"xmlns:" + prefix, uri);
    return prefix;
}

void ClearElement(XML::Node& element)
{
    // Each child has to forget its parent, so that nobody writes into it for nothing.
    while (XML::Node* child = element.GetLastChild()) element.RemoveChild(*child);
    // Declarations stay, as the element's own name may depend on one, and attributes such as
    // `xml:lang` stay with them.
    RemoveAttributes(element, [](const XML::Attribute& attribute) {
        return !IsDeclaration(attribute) && attribute.GetPrefix() != u"xml";
    });
}

void RemoveNamespaces(XML::Node& rdf, const std::set<std::u16string, std::less<>>& uris)
{
    for (XML::Node* holder = rdf.GetFirstChild(); holder; holder = holder->GetNextSibling()) {
        // Built anew for each holder, as the same prefix may have another meaning in each.
        const CMembers members(*holder, [&](std::u16string_view uri) { return uris.contains(uri); });
        for (XML::Node* child = holder->GetFirstChild(); child;) {
            XML::Node* next = child->GetNextSibling();
            if (members.Has(*child)) {
                Log::WriteLine(5, "Remove XMP property: ", child->GetName());
                holder->RemoveChild(*child);
            }
            child = next;
        }
        RemoveAttributes(*holder, [&](const XML::Attribute& attribute) { return members.Has(attribute); });
        // Declarations go last: `members` is built on them, and which prefixes are still in use
        // shows only after the properties are gone. The set is collected at the first declaration
        // that might go, and stays right because this pass removes nothing but declarations.
        std::optional<std::set<std::u16string_view>> used;
        RemoveAttributes(*holder, [&](const XML::Attribute& attribute) {
            if (!IsDeclaration(attribute) || !uris.contains(attribute.GetValue())) return false;
            // Fields of structures may use it further in.
            if (!used) used = CollectPrefixes(*holder);
            return !used->contains(attribute.GetPrefix() ? attribute.GetLocalName() : std::u16string_view());
        });
    }
}

CProperties::CProperties(XML::Node& element, Scope scope, std::u16string_view uri, std::u16string_view prefix)
    : document_(&element.GetDocument()),
      element_(element),
      scope_(scope),
      uri_(uri),
      prefix_(prefix)
{}

// Not a mere question: the prefix found in the packet replaces `prefix_`, so later elements are
// written with it.
bool CProperties::Exists()
{
    const auto is_declared = [&](const XML::Node* node) {
        if (const auto prefix = XML::LookupPrefixOf(node, uri_)) return prefix_ = *prefix, true;
        // A default declaration counts too, but gives no prefix to take over.
        return node->LookupNamespace({}) == uri_;
    };
    if (scope_ == Scope::Structure) return is_declared(GetHolders().front());
    for (const XML::Node* holder : GetHolders()) {
        if (is_declared(holder)) return true;
        // A property may declare the namespace on itself, where the description doesn't know it.
        for (const XML::Node* child = holder->GetFirstChild(); child; child = child->GetNextSibling())
            if (XML::NodeMatches(child, {}, uri_)) return is_declared(child);
    }
    return false;
}

void CProperties::RemoveAll()
{
    // The containers stand over elements that are about to go.
    containers_.clear();
    if (scope_ == Scope::Structure)
        ClearElement(element_);
    else
        RemoveNamespaces(element_, {uri_});
}

void CProperties::Declare(std::u16string_view prefix, OptionalView shared_uri)
{
    if (Exists()) ThrowError(Error::InvalidUse);
    // Names that start with `xml` are reserved in XML, and a colon would make two prefixes of one.
    const bool is_prefix = XML::IsName(prefix) && prefix.find(u':') == prefix.npos && !prefix.starts_with(u"xml");
    if (!is_prefix) ThrowError(Error::InvalidFormat);
    XML::Node* place = nullptr;
    if (shared_uri) {
        // Takes the first description that itself declares the shared namespace; a declaration
        // further out doesn't count.
        for (XML::Node* holder : GetHolders())
            for (const XML::Attribute* attribute = holder->GetFirstAttribute(); attribute && !place;
                 attribute = attribute->GetNextAttribute())
                if (IsDeclaration(*attribute) && attribute->GetValue() == *shared_uri) place = holder;
        // The prefix may stand for another namespace there.
        if (!place || !place->LookupNamespace(prefix).empty()) ThrowError(Error::InvalidUse);
    } else {
        place = &AddDescription();
    }
    place->SetAttribute(u"xmlns:" + std::u16string(prefix), uri_);
    // Set last, so that a refused prefix leaves the old one in place.
    prefix_ = prefix;
}

/// A structure's fields may stand in a description of their own.
std::vector<XML::Node*> CProperties::GetHolders() const
{
    // A structure has exactly one holder, so callers may use `front` without a test. For a packet
    // the list may be empty.
    if (scope_ == Scope::Structure) {
        XML::Node* first = element_.GetFirstChild();
        return {IsRdf(first, u"Description") ? first : &element_};
    }
    std::vector<XML::Node*> holders;
    for (XML::Node* child = element_.GetFirstChild(); child; child = child->GetNextSibling())
        if (child->GetType() == XML::NodeType::Element) holders.push_back(child);
    return holders;
}

OptionalText CProperties::GetText(std::u16string_view name) const
{
    for (const XML::Node* holder : GetHolders()) {
        const CMembers members(*holder, uri_);
        for (const XML::Node* child = holder->GetFirstChild(); child; child = child->GetNextSibling()) {
            // A list or an empty element has no text as its first child and is passed over. A
            // property that was written as an empty element therefore reads as missing, while an
            // empty attribute reads as an empty text.
            const XML::Node* text = child->GetLocalName() == name ? child->GetFirstChild() : nullptr;
            if (text && text->GetType() == XML::NodeType::Text && members.Has(*child))
                return std::u16string(text->GetValue());
        }
        for (const XML::Attribute* attribute = holder->GetFirstAttribute(); attribute;
             attribute = attribute->GetNextAttribute())
            if (attribute->GetLocalName() == name && members.Has(*attribute))
                return std::u16string(attribute->GetValue());
    }
    return std::nullopt;
}

OptionalText CProperties::GetValue(std::u16string_view name, SchemeType items)
{
    // A plain text wins over a list, and an empty list gives nothing.
    if (OptionalText text = GetText(name)) return text;
    IRdfContainer* container = FindContainer(name, items);
    IRdfProperty* first = container ? container->GetItem(0) : nullptr;
    return first ? first->GetValue() : std::nullopt;
}

void CProperties::SetText(std::u16string_view name, OptionalView value)
{
    SetTexts({{std::u16string(name), value ? OptionalText(*value) : std::nullopt}});
}

void CProperties::SetValue(std::u16string_view name, OptionalView value, ContainerKind kind, SchemeType items)
{
    // Removing needs no kind: `SetTexts` takes out the element with the list in it.
    if (!value || kind == ContainerKind::None) return SetText(name, value);
    // The kind isn't `None` here, so there is a container to add to.
    MakeContainer(name, kind, items)->AddItem()->SetValue(*value);
}

// Taken by value, as it is used up: a text is erased once it is written, and what remains after
// the walk needs new elements. Entries without a text stay in to the end, so that they remove the
// property wherever it occurs.
void CProperties::SetTexts(Texts texts)
{
    // Done first, as the elements below these containers are cleared or removed next.
    for (const auto& [name, text] : texts) containers_.erase(name);
    for (XML::Node* holder : GetHolders()) {
        const CMembers members(*holder, uri_);
        for (XML::Node* child = holder->GetFirstChild(); child;) {
            XML::Node* next = child->GetNextSibling();
            const auto found = texts.find(child->GetLocalName());
            const bool fits = found != texts.end() && members.Has(*child);
            if (fits && !found->second) {
                holder->RemoveChild(*child);
            } else if (fits) {
                // Also empties an element that held a list, so a property can turn from a list
                // into a plain text in its place.
                ClearElement(*child);
                if (!found->second->empty()) child->AppendText(*found->second);
                texts.erase(found);
            }
            child = next;
        }
        RemoveAttributes(*holder, [&](const XML::Attribute& attribute) {
            const auto found = texts.find(attribute.GetLocalName());
            if (found == texts.end() || !members.Has(attribute)) return false;
            if (!found->second) return true;
            // Changes the value in place, so the attribute is kept and `false` is the answer.
            holder->SetAttribute(attribute.GetName(), *found->second);
            texts.erase(found);
            return false;
        });
    }
    // Requests to remove are done by now and mustn't create anything.
    std::erase_if(texts, [](const auto& entry) { return !entry.second; });
    XML::Node* home = texts.empty() ? nullptr : FindHome();
    for (const auto& [name, text] : texts) {
        XML::Node& element = AddElement(home, name);
        if (!text->empty()) element.AppendText(*text);
        // The next text goes where this one went. Without this, each text of a new namespace would
        // get a description of its own.
        home = element.GetParent();
    }
}

// Answers the same object at each call, with the `items` of the call that made it. It belongs to
// `containers_` and is gone after `SetTexts` for that name or after `RemoveAll`, so callers may
// not keep it beyond that.
IRdfContainer* CProperties::FindContainer(std::u16string_view name, SchemeType items)
{
    if (const auto found = containers_.find(name); found != containers_.end()) return found->second.get();
    for (const XML::Node* holder : GetHolders()) {
        const CMembers members(*holder, uri_);
        for (const XML::Node* child = holder->GetFirstChild(); child; child = child->GetNextSibling()) {
            XML::Node* list = child->GetLocalName() == name ? child->GetFirstChild() : nullptr;
            if (GetContainerKind(list) == ContainerKind::None || !members.Has(*child)) continue;
            return (containers_[std::u16string(name)] = std::make_unique<CRdfContainer>(*list, items)).get();
        }
    }
    return nullptr;
}

// Gives the container the wanted kind, whether the property is missing, a plain text or a list of
// another kind. Null is the answer for `None` alone, which removes a list that is there.
IRdfContainer* CProperties::MakeContainer(std::u16string_view name, ContainerKind kind, SchemeType items)
{
    if (kind > ContainerKind::Alt) ThrowError(Error::InvalidParam);
    if (FindContainer(name, items)) {
        // `FindContainer` has just put it into the map, so the search can't fail.
        CRdfContainer* container = containers_.find(name)->second.get();
        if (kind != ContainerKind::None) return container->SetKind(kind), container;
        SetText(name, std::nullopt);
    }
    if (kind == ContainerKind::None) return nullptr;
    // A plain text of that name is lost here: its element is emptied to take the list.
    XML::Node& element = AddContainerElement(EmptyProperty(name), kind);
    return (containers_[std::u16string(name)] = std::make_unique<CRdfContainer>(element, items)).get();
}

/// Where the first property of the namespace stands.
XML::Node* CProperties::FindHome() const
{
    // Null when the namespace has no property yet; `AddElement` then makes a description.
    for (XML::Node* holder : GetHolders()) {
        const CMembers members(*holder, uri_);
        for (const XML::Node* child = holder->GetFirstChild(); child; child = child->GetNextSibling())
            if (members.Has(*child)) return holder;
        for (const XML::Attribute* attribute = holder->GetFirstAttribute(); attribute;
             attribute = attribute->GetNextAttribute())
            if (members.Has(*attribute)) return holder;
    }
    return nullptr;
}

XML::Node& CProperties::AddDescription()
{
    Log::WriteLine(5, "Add XMP scheme: ", uri_);
    // The packet may use another prefix than `rdf` for that namespace, and the names below have to
    // follow it.
    const std::u16string prefix = EnsurePrefix(element_, Namespace::RDF, u"rdf") + u':';
    XML::Node* description = element_.AddChild(prefix + u"Description");
    description->SetAttribute(prefix + u"about", {});
    return *description;
}

/// An element can hold fields as attributes or as elements, never both: those that are there become elements.
XML::Node& CProperties::PrepareStructure()
{
    XML::Node& holder = *GetHolders().front();
    const XML::Node* first = holder.GetFirstChild();
    // Fields that stand in a description or as elements already need no change.
    if (&holder != &element_ || (first && first->GetType() == XML::NodeType::Element)) return holder;
    // Copies, as the attributes are removed before the elements are made.
    std::vector<std::pair<std::u16string, std::u16string>> fields;
    for (const XML::Attribute* attribute = holder.GetFirstAttribute(); attribute;
         attribute = attribute->GetNextAttribute()) {
        const auto prefix = attribute->GetPrefix();
        // Left out are declarations, `xml:` attributes and those of rdf, such as `parseType`,
        // which are no fields.
        const bool is_field = prefix && !IsDeclaration(*attribute) && prefix != u"xml" &&
                              holder.LookupNamespace(*prefix) != Namespace::RDF;
        if (is_field) fields.emplace_back(attribute->GetName(), attribute->GetValue());
    }
    const std::u16string rdf = EnsurePrefix(holder, Namespace::RDF, u"rdf");
    // Keeps the declarations, so the prefixes in the saved names still work for the new elements.
    // An item with the attribute `stEvt:action` ends up with `parseType` and a child
    // `stEvt:action` of the same text.
    ClearElement(holder);
    // Lets the element hold fields as children without a description between them.
    holder.SetAttribute(rdf + u":parseType", u"Resource");
    for (const auto& [name, text] : fields) holder.AddChild(name)->AppendText(text);
    return holder;
}

XML::Node& CProperties::AddElement(XML::Node* home, std::u16string_view name)
{
    // Tested before anything is added, so a bad name leaves no empty description behind. The
    // prefix is put in front below, so the name may not bring one.
    if (!XML::IsName(name) || name.find(u':') != name.npos) ThrowError(Error::InvalidFormat);
    if (scope_ == Scope::Structure)
        home = &PrepareStructure();
    else if (!home)
        home = &AddDescription();
    // `prefix_` is a wish: where the namespace is declared under another prefix, that one is used.
    return *home->AddChild(EnsurePrefix(*home, uri_, prefix_) + u':' + std::u16string(name));
}

/// The first element of the name, made when there is none.
XML::Node& CProperties::EmptyProperty(std::u16string_view name)
{
    // Found before `SetText` below: if the attribute removed there was the namespace's one
    // property, no home would be found afterwards, and the list would land in a new description.
    XML::Node* home = FindHome();
    for (const XML::Node* holder : GetHolders()) {
        const CMembers members(*holder, uri_);
        for (XML::Node* child = holder->GetFirstChild(); child; child = child->GetNextSibling())
            if (child->GetLocalName() == name && members.Has(*child)) return ClearElement(*child), *child;
    }
    // It may still be there as an attribute.
    SetText(name, std::nullopt);
    return AddElement(home, name);
}

} // namespace QV::XMP
