#include "metadata/Declarations.h"

#include "metadata/NamedSchemes.h"
#include "metadata/PrefixScopes.h"

#include <set>
#include <vector>

namespace QV::XMP {

namespace {

using std::u16string;

constexpr std::u16string_view ArchiveNamespaces = u"http://www.aiim.org/pdfa/ns/";

class CDescription {
public:
    explicit CDescription(XML::Node& description) : description_(description)
    {
        scopes_.EnterAll(description.GetParent());
    }

    void Gather()
    {
        const CPrefixScopes::Meanings outer = scopes_.GetAll();
        Collect(description_);
        if (is_good_) return;
        ChoosePrefixes(outer);
        RemoveUndeclared();
        for (const auto& [element, name] : declarations_) element->RemoveAttribute(name);
        for (const auto& [uri, prefix] : prefixes_)
            if (!is_outer_.contains(uri)) description_.SetAttribute(u"xmlns:" + prefix, uri);
        WriteNames();
    }

private:
    struct SName {
        XML::Node* element;
        u16string uri, prefix, local_name;
        /// Of an attribute; an element's own name has neither.
        u16string written, value;
    };

    static bool HasOnePrefix(std::u16string_view uri) { return uri.starts_with(ArchiveNamespaces); }

    void Collect(XML::Node& element)
    {
        const CPrefixScopes::Prefixes declared = scopes_.Enter(element);
        is_good_ &= declared.empty() || &element == &description_;
        Note({&element, {}, u16string(element.GetPrefix().value_or(u"")), u16string(element.GetLocalName()), {}, {}});
        for (const XML::Attribute* attribute = element.GetFirstAttribute(); attribute;
             attribute = attribute->GetNextAttribute())
            if (IsDeclaration(*attribute))
                declarations_.emplace_back(&element, attribute->GetName());
            else if (attribute->GetPrefix())
                Note({&element,
                      {},
                      u16string(*attribute->GetPrefix()),
                      u16string(attribute->GetLocalName()),
                      u16string(attribute->GetName()),
                      u16string(attribute->GetValue())});
        for (XML::Node* child = element.GetFirstChild(); child; child = child->GetNextSibling())
            if (child->GetType() == XML::NodeType::Element) Collect(*child);
        scopes_.Leave(declared);
    }

    void Note(SName name)
    {
        name.uri = scopes_.Find(name.prefix);
        if (name.uri.empty()) {
            if (name.prefix.empty() || name.prefix == u"xml") return;
            is_good_ = false;
            undeclared_.push_back(std::move(name));
            return;
        }
        if (HasOnePrefix(name.uri)) is_good_ &= name.prefix == GetUsualPrefix(name.uri);
        names_.push_back(std::move(name));
    }

    /// Nobody knows what it means, and some can't read the rest any more.
    void RemoveUndeclared()
    {
        for (const SName& name : undeclared_)
            if (!name.written.empty())
                name.element->RemoveAttribute(name.written);
            else if (name.element->GetParent())
                name.element->GetParent()->RemoveChild(*name.element);
    }

    void ChoosePrefixes(const CPrefixScopes::Meanings& outer)
    {
        std::set<u16string, std::less<>> taken{u"", u"xml", u"xmlns"};
        for (const auto& [prefix, meanings] : outer)
            if (!prefix.empty() && !meanings.empty() && taken.emplace(prefix).second) {
                prefixes_.emplace(meanings.back(), prefix);
                is_outer_.emplace(meanings.back());
            }
        std::map<u16string, int> last_numbers;
        // Those that have no choice come first.
        for (const bool is_free : {false, true})
            for (const SName& name : names_) {
                if (HasOnePrefix(name.uri) == is_free || prefixes_.contains(name.uri)) continue;
                u16string wanted(is_free && !name.prefix.empty() ? name.prefix : GetUsualPrefix(name.uri));
                if (wanted.empty()) wanted = u"ns";
                u16string prefix = wanted;
                // Thousands may want the same one.
                for (int& number = last_numbers[wanted]; !taken.insert(prefix).second;) {
                    const std::string digits = std::to_string(++number + 1);
                    prefix = wanted + u16string(digits.begin(), digits.end());
                }
                prefixes_.emplace(name.uri, prefix);
            }
    }

    /// Two prefixes may have changed places, so all attributes go before the first one comes back.
    void WriteNames()
    {
        for (const SName& name : names_)
            if (!name.written.empty()) name.element->RemoveAttribute(name.written);
        for (const SName& name : names_) {
            const u16string written = prefixes_[name.uri] + u':' + name.local_name;
            if (name.written.empty())
                name.element->SetName(written);
            else
                name.element->SetAttribute(written, name.value);
        }
    }

    XML::Node& description_;
    CPrefixScopes scopes_;
    std::vector<SName> names_, undeclared_;
    std::vector<std::pair<XML::Node*, u16string>> declarations_;
    bool is_good_ = true;
    /// By namespace.
    std::map<u16string, u16string> prefixes_;
    /// Namespaces declared above the description.
    std::set<u16string> is_outer_;
};

/// Some readers learn of schemas only where nothing else stands beside them.
void SeparateSchemas(XML::Node& description)
{
    constexpr std::u16string_view uri = u"http://www.aiim.org/pdfa/ns/extension/";
    XML::Node* schemas = description.GetFirstChild();
    while (schemas && !schemas->MatchesName(uri, u"schemas")) schemas = schemas->GetNextSibling();
    if (!schemas || description.GetChildCount() == 1) return;
    XML::Node& own = *description.GetParent()->InsertChild(&description, description.GetName());
    for (const XML::Attribute* attribute = description.GetFirstAttribute(); attribute;
         attribute = attribute->GetNextAttribute())
        if (attribute->GetLocalName() == u"about" || attribute->GetValue().starts_with(ArchiveNamespaces))
            own.SetAttribute(attribute->GetName(), attribute->GetValue());
    own.AddChild(schemas->GetName())->CopyFrom(*schemas, true);
    description.RemoveChild(*schemas);
}

} // namespace

void GatherDeclarations(XML::Node& rdf)
{
    for (XML::Node* child = rdf.GetFirstChild(); child; child = child->GetNextSibling())
        if (child->GetType() == XML::NodeType::Element) {
            SeparateSchemas(*child);
            CDescription(*child).Gather();
        }
}

} // namespace QV::XMP
