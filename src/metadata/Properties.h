// The properties of one namespace, in a whole packet or in one structure. Schemes and structures stand on them.
#pragma once

#include "metadata/Containers.h"
#include "platform/xml/XmlDocument.h"

#include <map>
#include <memory>
#include <set>
#include <vector>

namespace QV::XMP {

namespace Namespace {
constexpr std::u16string_view RDF = u"http://www.w3.org/1999/02/22-rdf-syntax-ns#";
constexpr std::u16string_view Packet = u"adobe:ns:meta/";
} // namespace Namespace

/// The prefix that stands for a namespace at an element. Where it has none, the wanted one is declared on the
/// description around it, as strict readers expect, with a number behind it when it means something else already. Code
/// 0x4008 for what was taken out of its packet.
std::u16string EnsurePrefix(XML::Node& element, std::u16string_view uri, std::u16string_view wanted);
/// `xmlns` or `xmlns:prefix`.
bool IsDeclaration(const XML::Attribute& attribute);
/// Takes away what an element holds, and all attributes that tell how to read it.
void ClearElement(XML::Node& element);
/// Takes all properties of these namespaces out of a packet. Declarations stay where something else needs them.
void RemoveNamespaces(XML::Node& rdf, const std::set<std::u16string, std::less<>>& uris);

/// Programs write simple properties as elements or as attributes; both are found, and keep their form when they are
/// written.
class CProperties {
public:
    enum class Scope : std::uint8_t { Packet, Structure };

    /// `element` is the packet's rdf:RDF, or what holds the structure.
    CProperties(XML::Node& element, Scope scope, std::u16string_view uri, std::u16string_view prefix);

    const std::u16string& GetNamespace() const { return uri_; }
    const std::u16string& GetPrefix() const { return prefix_; }
    /// Takes over the prefix that the packet has.
    bool Exists();
    void RemoveAll();
    /// Puts the namespace into the packet, see `ICustomScheme`.
    void Declare(std::u16string_view prefix, OptionalView shared_uri);

    /// A simple value only.
    OptionalText GetText(std::u16string_view name) const;
    /// A simple value, or the first item.
    OptionalText GetValue(std::u16string_view name, SchemeType items);
    void SetText(std::u16string_view name, OptionalView value);
    /// With a kind of container, the value becomes its only item.
    void SetValue(std::u16string_view name, OptionalView value, ContainerKind kind, SchemeType items);
    using Texts = std::map<std::u16string, OptionalText, std::less<>>;
    /// Many at once, in one pass through the packet; those without a value go.
    void SetTexts(Texts texts);

    IRdfContainer* FindContainer(std::u16string_view name, SchemeType items);
    /// Empty. Without a kind the container goes.
    IRdfContainer* MakeContainer(std::u16string_view name, ContainerKind kind, SchemeType items);

private:
    std::vector<XML::Node*> GetHolders() const;
    XML::Node* FindHome() const;
    XML::Node& PrepareStructure();
    XML::Node& AddDescription();
    XML::Node& AddElement(XML::Node* home, std::u16string_view name);
    XML::Node& EmptyProperty(std::u16string_view name);

    /// Keeps the nodes.
    XML::DocumentPtr document_;
    XML::Node& element_;
    Scope scope_;
    std::u16string uri_;
    std::u16string prefix_;
    std::map<std::u16string, std::unique_ptr<CRdfContainer>, std::less<>> containers_;
};

} // namespace QV::XMP
