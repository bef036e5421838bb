// One element or text of a page, with its style.
#pragma once

#include "css/NodeStyler.h"
#include "html/source/ElementKinds.h"
#include "html/source/HtmlObject.h"
#include "html/style/Style.h"
#include "platform/xml/XmlDocument.h"

namespace QV::XHTML {

class CXHTMLProvider;
class CEntity;
using EntityPtr = ISmartPtr<CEntity>;

/// Made when the walk over the page comes to it, and then has its whole style: that of its kind, what its attributes
/// say, and what the page's style sheets do. The nodes belong to the document, which has to outlive the walk.
class CEntity final : public CBaseHTMLObject, public CSS::INodeStyler {
public:
    /// `parent` is null for the outermost one.
    CEntity(XML::Node& node, CXHTMLProvider& provider, const EntityPtr& parent);
    /// What style sheets put before or behind the content of an element.
    CEntity(CEntity& owner, ElementKind pseudo);

    ObjectType GetObjectType() const override { return ObjectType::Entity; }
    IStyle* GetStyle() const override { return style_.Get(); }
    const StylePtr& GetStylePtr() const { return style_; }
    ElementKind GetElementKind() const { return kind_; }
    /// Of a text or a pseudo-element; the rules of a style element; the address of a link.
    const std::u16string& GetText() const { return text_; }
    XML::Node& GetNode() const { return node_; }
    std::u16string GetAttributeW(std::u16string_view name) const;
    /// Of an attribute that holds an address: see `ReadAddress`.
    std::u16string GetAddress(std::u16string_view name) const;
    /// Null for the outermost one.
    CEntity* GetParentEntity() const { return parent_.Get(); }

    /// An element that has content comes twice: open, and closed behind it.
    bool IsClosed() const { return is_closed_; }
    void SetClosed(bool is_closed) { is_closed_ = is_closed; }
    bool IsOpenContainer() const { return IsContainerKind(kind_) && !is_closed_; }
    bool IsClosedContainer() const { return IsContainerKind(kind_) && is_closed_; }
    /// A block or an item of a list.
    bool IsBlockDisplay() const;
    /// Of the texts that stand in it: they look alike.
    const StylePtr& GetTextStyle();
    /// Null where no style sheet has made one.
    const EntityPtr& GetBefore() const { return before_; }
    const EntityPtr& GetAfter() const { return after_; }

    // CSS::INodeStyler

    std::string GetTagName() override;
    CSS::INodeStyler* GetParentStyler() override { return parent_.Get(); }
    std::string GetAttribute(std::u16string_view name) override;
    bool HasAttribute(std::u16string_view name) override { return node_.FindAttribute(name) != nullptr; }
    void SetProperty(std::string_view name, std::string_view value) override;
    std::uint32_t GetChildIndex(std::uint32_t* count) override;
    CSS::INodeStyler* GetPseudoElement(CSS::PseudoElement which) override;

private:
    void TakeElement(CXHTMLProvider& provider);
    void TakeText(std::u16string_view text);
    std::uint32_t CountChildren();

    XML::Node& node_;
    EntityPtr parent_;
    StylePtr style_;
    StylePtr text_style_;
    EntityPtr before_, after_;
    std::u16string text_;
    /// Among the elements of its parent, from 1 on.
    std::uint32_t child_number_ = 0;
    /// Elements inside: those that the walk has met, and all, once somebody has asked.
    std::uint32_t met_children_ = 0;
    std::uint32_t child_count_ = 0;
    ElementKind kind_ = ElementKind::Dropped;
    bool is_closed_ = false;
};

} // namespace QV::XHTML
