/*
 * Rewrites the namespace declarations of a packet, one description after another. PDF/A schemas
 * are first split off into a description of their own; then `CDescription` reads the whole
 * subtree, notes the names with their namespaces and judges whether anything has to change. If so,
 * it chooses one prefix for each namespace, writes the attributes anew and renames the elements.
 * Its reading is complete before its first change, so it can leave a description in good order
 * alone.
 */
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
        // Declarations around the description are in force before its own, so that prefixes
        // declared on the frame can be resolved.
        scopes_.EnterAll(description.GetParent());
    }

    void Gather()
    {
        for (const auto& [prefix, meanings] : scopes_.GetAll())
            if (!prefix.empty() && !meanings.empty() && meanings.back() == Namespace::RDF) outer_frame_ = prefix;
        Collect(description_);
        if (is_good_) return;
        ChoosePrefixes();
        WriteAttributes();
        for (const SName& name : names_)
            if (!name.attribute) name.element->SetName(GetNewName(name));
        // Nobody knows what they mean, and some can't read the rest any more.
        for (XML::Node* element : undeclared_)
            if (XML::Node* parent = element->GetParent()) parent->RemoveChild(*element);
    }

private:
    struct SName {
        XML::Node* element;
        /// Null for the element's own name.
        const XML::Attribute* attribute;
        u16string uri, prefix, local_name;
    };
    using Attributes = std::map<u16string, u16string>;

    static bool HasOnePrefix(std::u16string_view uri) { return uri.starts_with(ArchiveNamespaces); }

    void Collect(XML::Node& element)
    {
        const CPrefixScopes::Prefixes declared = scopes_.Enter(element);
        if (&element == &description_)
            own_.insert(declared.begin(), declared.end());
        else
            is_good_ &= declared.empty();
        // Made even for an element without attributes to keep, so that its old declarations vanish
        // when the attributes are replaced.
        Attributes& kept = attributes_[&element];
        const u16string prefix(element.GetPrefix().value_or(u""));
        if (!Note({&element, nullptr, {}, prefix, u16string(element.GetLocalName())})) undeclared_.push_back(&element);
        // Attributes without a prefix have no namespace, not even the default one, so they keep
        // their names. Declarations are left out here; `WriteAttributes` adds the new ones.
        for (const XML::Attribute* one = element.GetFirstAttribute(); one; one = one->GetNextAttribute())
            if (!one->GetPrefix() && !IsDeclaration(*one))
                kept.emplace(one->GetName(), one->GetValue());
            else if (!IsDeclaration(*one))
                Note({&element, one, {}, u16string(*one->GetPrefix()), u16string(one->GetLocalName())});
        for (XML::Node* child = element.GetFirstChild(); child; child = child->GetNextSibling())
            if (child->GetType() == XML::NodeType::Element) Collect(*child);
        scopes_.Leave(declared);
    }

    /// False for a prefix that isn't declared.
    bool Note(SName name)
    {
        name.uri = scopes_.Find(name.prefix);
        // `xml` needs no declaration, and an element with neither prefix nor default namespace has
        // nothing to rename. An attribute with an undeclared prefix isn't kept and so is lost in
        // the rewrite.
        if (name.uri.empty()) {
            if (name.attribute && name.prefix == u"xml")
                attributes_[name.element].emplace(name.attribute->GetName(), name.attribute->GetValue());
            const bool needs_none = name.prefix.empty() || name.prefix == u"xml";
            is_good_ &= needs_none;
            return needs_none;
        }
        // RDF may be declared by the frame; the prefix of any other namespace has to be declared
        // by the description itself.
        is_good_ &= name.uri == Namespace::RDF || own_.contains(name.prefix);
        if (HasOnePrefix(name.uri)) is_good_ &= name.prefix == GetUsualPrefix(name.uri);
        names_.push_back(std::move(name));
        return true;
    }

    void ChoosePrefixes()
    {
        // The empty prefix, those that XML reserves, and that of the frame, which stays with RDF,
        // are not to be given out.
        std::set<u16string, std::less<>> taken{u"", u"xml", u"xmlns", outer_frame_};
        if (!outer_frame_.empty()) prefixes_.emplace(Namespace::RDF, outer_frame_);
        std::map<u16string, int> last_numbers;
        // Those that have no choice come first.
        for (const bool is_free : {false, true})
            for (const SName& name : names_) {
                // The first pass takes the PDF/A namespaces, the second the others. So another
                // namespace that uses a PDF/A prefix can't keep it from its owner and gets a
                // number instead.
                if (HasOnePrefix(name.uri) == is_free || prefixes_.contains(name.uri)) continue;
                u16string wanted(is_free && !name.prefix.empty() ? name.prefix : GetUsualPrefix(name.uri));
                if (wanted.empty()) wanted = u"ns";
                u16string prefix = wanted;
                // Thousands may want the same one.
                for (int& number = last_numbers[wanted]; !taken.insert(prefix).second;) {
                    // The count goes on for each wanted prefix: the second namespace that wants
                    // `a` gets `a2`, the third gets `a3` without trying `a2` again.
                    const std::string digits = std::to_string(++number + 1);
                    prefix = wanted + u16string(digits.begin(), digits.end());
                }
                prefixes_.emplace(name.uri, prefix);
            }
    }

    u16string GetNewName(const SName& name) { return prefixes_[name.uri] + u':' + name.local_name; }

    void WriteAttributes()
    {
        for (const auto& [uri, prefix] : prefixes_)
            if (prefix != outer_frame_) attributes_[&description_].emplace(u"xmlns:" + prefix, uri);
        // Two prefixes of one namespace become one, so two attributes may get the same name; the
        // later value stays.
        for (const SName& name : names_)
            if (name.attribute)
                attributes_[name.element].insert_or_assign(GetNewName(name), name.attribute->GetValue());
        // Comes last, because the values above are read from the attributes that this replaces.
        for (const auto& [element, attributes] : attributes_) element->ReplaceAttributes(attributes);
    }

    XML::Node& description_;
    CPrefixScopes scopes_;
    std::vector<SName> names_;
    std::vector<XML::Node*> undeclared_;
    /// What each element will have.
    std::map<XML::Node*, Attributes> attributes_;
    // Checks can only turn it off, and one that fails is enough to have the whole description
    // rewritten.
    bool is_good_ = true;
    /// By namespace.
    std::map<u16string, u16string> prefixes_;
    /// The prefixes that the description declares.
    std::set<u16string, std::less<>> own_;
    /// That of the frame around all descriptions, which stays where it is declared.
    u16string outer_frame_;
};

/// Some readers learn of schemas only where nothing else stands beside them.
void SeparateSchemas(XML::Node& description)
{
    constexpr std::u16string_view uri = u"http://www.aiim.org/pdfa/ns/extension/";
    XML::Node* schemas = description.GetFirstChild();
    while (schemas && !schemas->MatchesName(uri, u"schemas")) schemas = schemas->GetNextSibling();
    if (!schemas || description.GetChildCount() == 1) return;
    XML::Node& own = *description.GetParent()->InsertChild(&description, description.GetName());
    // The new description takes over what the old one is about, and the declaration of the prefix
    // that `schemas` keeps in its name.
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
            // A new object each time: prefixes are chosen for each description on its own, so two
            // may name the same namespace differently.
            CDescription(*child).Gather();
        }
}

} // namespace QV::XMP
