/*
 * Decides whether two packets state the same properties, however they are written down.
 * `CStatements` walks a tree once and turns it into a sorted list of names and values, with
 * prefixes replaced by their namespaces and nested content folded into one text; `SayTheSame` then
 * compares two such lists. `AddEntries` and `Describe` call each other for each level of nesting,
 * and share the prefixes in force and the depth.
 */
#include "metadata/PacketComparison.h"

#include "base/Guards.h"
#include "metadata/PrefixScopes.h"

#include <algorithm>

namespace QV::XMP {

namespace {

// Bounds the recursion of `AddEntries`, which enters its guard once for each level.
constexpr std::uint32_t DeepestProperty = 32;

/// As no text of XML holds them.
constexpr char16_t NameStart = 1, ValueStart = 2, ValueEnd = 3;

struct SRenewed {
    std::u16string_view uri, name;
};
// Taken out of the top list alone: a field of the same name inside a structure is part of that
// structure's text by then, and still counts.
constexpr SRenewed Renewed[] = {{u"http://ns.adobe.com/xap/1.0/", u"ModifyDate"},
                                {u"http://ns.adobe.com/xap/1.0/", u"MetadataDate"},
                                {u"http://ns.adobe.com/pdf/1.3/", u"Producer"},
                                {u"http://ns.adobe.com/xap/1.0/mm/", u"InstanceID"}};

std::u16string MakeName(std::u16string_view uri, std::u16string_view name)
{
    // The mark keeps the two parts apart: without it `ab` with `c` and `a` with `bc` would be the
    // same name.
    return std::u16string(uri) + NameStart + std::u16string(name);
}

/// Programs write entries as elements or attributes, in any order, and choose their prefixes.
class CStatements {
public:
    using List = std::vector<std::pair<std::u16string, std::u16string>>;

    explicit CStatements(const XML::Node& rdf)
    {
        // Prefixes may be declared on rdf:RDF or on elements around it, so these have to be known
        // before the first name is resolved.
        scopes_.EnterAll(&rdf);
        // The descriptions share one list, so it doesn't matter how the properties are spread over
        // them.
        for (const XML::Node* node = rdf.GetFirstChild(); node; node = node->GetNextSibling()) AddEntries(*node, list_);
        std::erase_if(list_, [](const auto& statement) {
            return std::ranges::any_of(Renewed, [&](const SRenewed& renewed) {
                return statement.first == MakeName(renewed.uri, renewed.name);
            });
        });
        Sort(list_);
    }
    const List& Get() const { return list_; }

private:
    /// The items of a list have one name, and keep their order.
    static void Sort(List& list) { std::ranges::stable_sort(list, {}, &List::value_type::first); }

    template<class Named>
    std::u16string GetFullName(const Named& named) const
    {
        const std::u16string_view prefix = named.GetPrefix().value_or(u""), uri = scopes_.Find(prefix);
        // A prefix that is declared nowhere stands for itself.
        return MakeName(uri.empty() ? prefix : uri, named.GetLocalName());
    }

    /// Those of a description, of a structure or of a list.
    void AddEntries(const XML::Node& holder, List& entries)
    {
        // `about` and `parseType` belong to the notation and state no property, so they are
        // skipped below.
        static const std::u16string description = MakeName(Namespace::RDF, u"Description"),
                                    about = MakeName(Namespace::RDF, u"about"),
                                    form = MakeName(Namespace::RDF, u"parseType");
        const CDepthGuard guard(depth_, DeepestProperty);
        // Entered before the attributes are read, as a declaration also holds for attributes that
        // stand before it in the same element.
        const CPrefixScopes::Prefixes declared = scopes_.Enter(holder);
        for (const XML::Attribute* one = holder.GetFirstAttribute(); one; one = one->GetNextAttribute()) {
            if (IsDeclaration(*one)) continue;
            std::u16string name = GetFullName(*one);
            if (name != about && name != form) entries.emplace_back(std::move(name), one->GetValue());
        }
        for (const XML::Node* node = holder.GetFirstChild(); node; node = node->GetNextSibling()) {
            // Text gets an empty name, by which `Describe` knows it.
            if (node->GetType() == XML::NodeType::Text) entries.emplace_back(u"", node->GetValue());
            if (node->GetType() != XML::NodeType::Element) continue;
            // An element may declare the prefix of its own name. `AddEntries` enters the element
            // again for its content, so this is undone at once.
            const CPrefixScopes::Prefixes inner = scopes_.Enter(*node);
            std::u16string name = GetFullName(*node);
            scopes_.Leave(inner);
            // The fields of an inner description count as those of the holder, so a structure
            // reads the same with and without one.
            if (name == description)
                AddEntries(*node, entries);
            else
                entries.emplace_back(std::move(name), Describe(*node));
        }
        scopes_.Leave(declared);
    }

    std::u16string Describe(const XML::Node& node)
    {
        List entries;
        AddEntries(node, entries);
        // As an attribute has it.
        if (entries.size() == 1 && entries[0].first.empty()) return entries[0].second;
        // Fields `b` = 2 and `a` = 1 without a namespace become NameStart, a, ValueStart, 1,
        // ValueEnd, NameStart, b, ValueStart, 2, ValueEnd, whichever came first. An element
        // without content gives an empty text, like an empty attribute.
        Sort(entries);
        std::u16string text;
        for (const auto& [name, value] : entries) text += name + ValueStart + value + ValueEnd;
        return text;
    }

    CPrefixScopes scopes_;
    std::uint32_t depth_ = 0;
    List list_;
};

} // namespace

bool SayTheSame(const XML::Node& rdf, const XML::Node& other_rdf)
{
    try {
        return CStatements(rdf).Get() == CStatements(other_rdf).Get();
    } catch (const CException& error) {
        // Nesting beyond `DeepestProperty` is expected to arrive as `InvalidFormat`; other errors
        // go on to the caller.
        if (error.GetCode() != Error::InvalidFormat) throw;
        return false;
    }
}

} // namespace QV::XMP
