// The tag of an object: what stands around it in the page's content.
#pragma once

#include "content/MarkInfo.h"
#include "content/RichContent.h"
#include "pdf/core/objects/MarkProperties.h"

namespace QV::Content {

/// Tags of our own, by which groups, shapes, automatic texts and whole contents are found again.
namespace MarkTag {
constexpr std::u16string_view Group = u"qvgroup";
constexpr std::u16string_view Shape = u"qvshape";
constexpr std::u16string_view AutoText = u"qvautotext";
constexpr std::u16string_view Content = u"qvcontent";
constexpr std::u16string_view Start = u"qvstart";
constexpr std::u16string_view Layer = u"OC";
} // namespace MarkTag

/// Several objects may have the same one. Its properties are counted, and live as long as the content.
class CMarkInfo final : public PDF::IMarkInfo {
public:
    /// `tag` is an interned one. The properties may be null.
    CMarkInfo(CRichContent& content, const std::u16string* tag, ISmartPtr<IMarkPropertiesEx> properties)
        : content_(content),
          tag_(tag),
          properties_(std::move(properties))
    {}
    static CMarkInfo& Create(CRichContent& content, std::u16string_view tag,
                             ISmartPtr<IMarkPropertiesEx> properties = nullptr);

    std::u16string GetTag() const override { return *tag_; }
    ISmartPtr<IMarkPropertiesEx> GetProperties() const override;
    std::int32_t GetMCID() const override;
    void SetMCID(std::int32_t id) override;
    ISmartPtr<PDF::ILayer> GetOC() const override;
    void SetOC(PDF::ILayer* layer) override;
    void CreateProperties(bool as_dictionary) override;
    void RemoveProperties() override;

    const std::u16string& GetTagName() const { return *tag_; }
    /// Those of a layer, too.
    const ISmartPtr<IMarkPropertiesEx>& GetRawProperties() const { return properties_; }
    /// For a copied object. In another content a copy; what stands in another document is imported. The structure of
    /// the page knows the first object alone, so the number goes.
    CMarkInfo& CloneTo(CRichContent& target);
    /// One with properties of its own, in any content.
    CMarkInfo& Copy(CRichContent& target) const;

private:
    CRichContent& content_;
    const std::u16string* tag_;
    ISmartPtr<IMarkPropertiesEx> properties_;
};

} // namespace QV::Content
