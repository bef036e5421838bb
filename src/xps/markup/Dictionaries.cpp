/*
 * Looks up resources by key and the values of properties, which may be attributes, references or
 * nested elements. CResourceStack holds one CResourceMap for each dictionary pushed and asks them
 * from the innermost outwards. FindValue and ReadTransform resolve references through it. Results
 * point into the documents and maps, so they must not be used after the map that gave them is
 * gone.
 */
#include "xps/markup/Dictionaries.h"

#include "xps/Values.h"
#include "xps/package/Elements.h"

namespace QV::XPS {

XML::Node* FindPropertyElement(const XML::Node& element, std::u16string_view property)
{
    // A canvas may have thousands of children behind them.
    constexpr int most_properties = 10;
    const std::u16string_view owner = element.GetName();
    XML::Node* child = element.GetFirstChild();
    for (int index = 0; child && index < most_properties; ++index, child = child->GetNextSibling()) {
        const std::u16string_view name = child->GetName();
        // Compares without building a string: "Path.Fill" has 4 + 1 + 4 characters. Full names are
        // compared, so a prefix has to be the same on both elements.
        if (name.size() == owner.size() + 1 + property.size() && name.starts_with(owner) &&
            name[owner.size()] == u'.' && name.ends_with(property))
            return child;
    }
    return nullptr;
}

/// "x:Key", whatever its prefix.
static std::u16string_view GetKey(const XML::Node& resource)
{
    for (const XML::Attribute* item = resource.GetFirstAttribute(); item; item = item->GetNextAttribute())
        if (item->GetLocalName() == u"Key") return item->GetValue();
    return {};
}

// The folder is copied, as the caller's view need not outlive this call, while results of Find
// point to the copy.
CResourceMap::CResourceMap(SMarkup dictionary, const ISmartPtr<CResourceMap>& part)
    : dictionary_(dictionary.node),
      folder_(dictionary.folder),
      part_(part)
{}

template<class Use>
void CResourceMap::ForEachEntry(Use use) const
{
    for (XML::Node* child = dictionary_->GetFirstChild(); child; child = child->GetNextSibling())
        if (const std::u16string_view key = GetKey(*child); !key.empty()) use(key, *child);
}

SMarkup CResourceMap::Find(std::u16string_view key) const
{
    // What the other part defines wins over entries of the dictionary itself.
    if (const SMarkup found = part_ ? part_->Find(key) : SMarkup()) return found;
    // Thousands of pages may each ask a large dictionary for one brush.
    constexpr std::uint32_t few = 4;
    XML::Node* found = nullptr;
    // The first four questions scan the children, the fifth builds the index. Both let the last of
    // several equal keys win, so answers don't change when the index takes over.
    if (questions_ < few) {
        ++questions_;
        ForEachEntry([&](std::u16string_view own, XML::Node& resource) {
            if (own == key) found = &resource;
        });
    } else {
        if (entries_.empty())
            ForEachEntry([&](std::u16string_view own, XML::Node& resource) { entries_[own] = &resource; });
        if (const auto known = entries_.find(key); known != entries_.end()) found = known->second;
    }
    return found ? SMarkup{found, folder_} : SMarkup();
}

ISmartPtr<CResourceMap> CResourceStack::FindPart(const std::string& name)
{
    // The null entry goes in before the part is read, so one that fails isn't tried again. Maps
    // made here get no part of their own: a "Source" inside the part isn't followed.
    const auto [found, is_new] = parts_->try_emplace(name);
    if (XML::Node* root = is_new ? resources_->GetDictionaryRoot(name) : nullptr)
        found->second = MakeRef<CResourceMap>(SMarkup{root, GetFolder(name)}, nullptr);
    return found->second;
}

void CResourceStack::Push(SMarkup dictionary)
{
    const std::u16string_view source = dictionary.Get(u"Source");
    const ISmartPtr<CResourceMap> part = source.empty() ? nullptr : FindPart(ResolvePath(dictionary, source));
    maps_.push_back(MakeRef<CResourceMap>(dictionary, part));
}

// May push nothing. Callers have to compare GetDepth before and after to know whether a Pop is
// due.
void CResourceStack::PushOwn(SMarkup element)
{
    const XML::Node* resources = FindPropertyElement(*element.node, u"Resources");
    if (XML::Node* dictionary = resources ? FindElement(*resources, u"ResourceDictionary") : nullptr)
        Push({dictionary, element.folder});
}

SMarkup CResourceStack::Find(std::u16string_view key) const
{
    for (auto map = maps_.rbegin(); map != maps_.rend(); ++map)
        if (const SMarkup found = (*map)->Find(key)) return found;
    return {};
}

SMarkup CResourceStack::FindReference(std::u16string_view value) const
{
    const auto key = ParseStaticResourceRef(value);
    return key ? Find(*key) : SMarkup();
}

SMarkup CResourceStack::FindValue(SMarkup element, std::u16string_view property) const
{
    // An attribute decides even if its reference leads nowhere. What it finds brings the folder of
    // its dictionary, while a nested value keeps that of the element.
    if (element.Has(property)) return FindReference(element.Get(property));
    XML::Node* container = FindPropertyElement(*element.node, property);
    return {container ? container->GetFirstChild() : nullptr, element.folder};
}

std::optional<qv_matrix> CResourceStack::ReadTransform(SMarkup element, std::u16string_view property) const
{
    std::u16string_view text = element.Get(property);
    if (text.empty() || text.starts_with(u'{')) {
        const SMarkup transform = FindValue(element, property);
        if (!transform) return std::nullopt;
        text = transform.Get(u"Matrix");
        if (text.empty()) {
            // A transform without "Matrix" may refer to another by "Data"; this is followed for
            // one step.
            const SMarkup referred = FindReference(transform.Get(u"Data"));
            if (referred) text = referred.Get(u"Matrix");
        }
    }
    double values[6];
    // "1,0,0,1,10,20" moves by 10 and 20; with five numbers there is no transform at all, and the
    // unset sixth value is never read.
    if (ParseNumberList(text, values) < 6) return std::nullopt;
    return qv_matrix(values[0], values[1], values[2], values[3], values[4], values[5]);
}

} // namespace QV::XPS
