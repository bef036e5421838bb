// Resource dictionaries in scope, and how elements refer to what stands in them.
#pragma once

#include "base/Matrix.h"
#include "platform/xml/XmlDocument.h"
#include "xps/package/Resources.h"

#include <map>
#include <memory>
#include <vector>

namespace QV::XPS {

/// An element with the folder of the part that it stands in, from which all names in it count. Both live as long as the
/// part, or the dictionary in scope, that they come from.
struct SMarkup {
    XML::Node* node = nullptr;
    std::string_view folder;

    explicit operator bool() const { return node != nullptr; }
    std::u16string_view Get(std::u16string_view attribute) const { return node->GetAttributeValue(attribute); }
    bool Has(std::u16string_view attribute) const { return node->FindAttribute(attribute) != nullptr; }
};

/// "Path.Fill" in a "Path"; null when there is none. Such elements come first.
XML::Node* FindPropertyElement(const XML::Node& element, std::u16string_view property);

/// What one dictionary defines, with what it takes from another part.
class CResourceMap final : public CRefCounter<IRefObject> {
public:
    /// `part` is null for a dictionary that stands for itself.
    CResourceMap(SMarkup dictionary, const ISmartPtr<CResourceMap>& part);
    SMarkup Find(std::u16string_view key) const;

private:
    template<class Use>
    void ForEachEntry(Use use) const;

    XML::Node* dictionary_;
    std::string folder_;
    /// Made once somebody asks more than a few times.
    mutable std::map<std::u16string_view, XML::Node*> entries_;
    mutable std::uint32_t questions_ = 0;
    ISmartPtr<CResourceMap> part_;
};

/// Copies share the dictionaries. Thousands of canvases may name the same part, which is read once.
class CResourceStack {
public:
    explicit CResourceStack(CResources& resources)
        : resources_(&resources),
          parts_(std::make_shared<std::map<std::string, ISmartPtr<CResourceMap>>>())
    {}

    CResources& GetResources() const { return *resources_; }
    void Push(SMarkup dictionary);
    /// What a page or canvas defines for all that lies in it; many have nothing.
    void PushOwn(SMarkup element);
    void Pop() { maps_.pop_back(); }
    std::size_t GetDepth() const { return maps_.size(); }

    /// The innermost definition wins; nothing for an unknown key.
    SMarkup Find(std::u16string_view key) const;
    /// What "{StaticResource key}" leads to.
    SMarkup FindReference(std::u16string_view value) const;
    /// An element that is the value of a property: a resource that the attribute names, or what stands in the property
    /// element.
    SMarkup FindValue(SMarkup element, std::u16string_view property) const;
    /// "RenderTransform" of elements, "Transform" of brushes and geometries; nothing unless all six numbers are there.
    std::optional<qv_matrix> ReadTransform(SMarkup element, std::u16string_view property) const;
    /// The part that a name in this element means.
    std::string ResolvePath(SMarkup element, std::u16string_view name) const
    {
        return resources_->ResolvePartName(element.folder, name);
    }

private:
    ISmartPtr<CResourceMap> FindPart(const std::string& name);

    CResources* resources_;
    std::vector<ISmartPtr<CResourceMap>> maps_;
    /// By name; null for those that can't be read.
    std::shared_ptr<std::map<std::string, ISmartPtr<CResourceMap>>> parts_;
};

} // namespace QV::XPS
