// What the prefixes of namespaces mean while a tree is walked.
#pragma once

#include "metadata/Properties.h"

#include <map>
#include <vector>

namespace QV::XMP {

/// Quicker than asking each element, which climbs up to the root. The texts are those of the tree.
class CPrefixScopes {
public:
    using Prefixes = std::vector<std::u16string_view>;
    /// The innermost meaning last; no prefix is an empty one.
    using Meanings = std::map<std::u16string_view, std::vector<std::u16string_view>>;

    /// Answers the prefixes that mean something else from here on, for `Leave`.
    Prefixes Enter(const XML::Node& element)
    {
        Prefixes declared;
        for (const XML::Attribute* one = element.GetFirstAttribute(); one; one = one->GetNextAttribute()) {
            if (!IsDeclaration(*one)) continue;
            declared.push_back(one->GetPrefix() ? one->GetLocalName() : std::u16string_view());
            meanings_[declared.back()].push_back(one->GetValue());
        }
        return declared;
    }
    /// An element and all around it, the outermost first.
    void EnterAll(const XML::Node* element)
    {
        std::vector<const XML::Node*> around;
        for (; element; element = element->GetParent()) around.push_back(element);
        for (auto node = around.rbegin(); node != around.rend(); ++node) Enter(**node);
    }
    void Leave(const Prefixes& declared)
    {
        for (const std::u16string_view prefix : declared) meanings_[prefix].pop_back();
    }

    /// Empty where it isn't declared.
    std::u16string_view Find(std::u16string_view prefix) const
    {
        const auto found = meanings_.find(prefix);
        return found == meanings_.end() || found->second.empty() ? std::u16string_view() : found->second.back();
    }
    const Meanings& GetAll() const { return meanings_; }

private:
    Meanings meanings_;
};

} // namespace QV::XMP
