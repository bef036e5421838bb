#include "html/source/DrawingStyles.h"

#include "base/Unicode.h"

namespace QV::XHTML {

namespace {

/// A place among the elements of a parent, from 1 on.
struct SPlace {
    std::uint32_t number = 1, count = 1;
};

class CPartStyler final : public CSS::INodeStyler {
public:
    CPartStyler(XML::Node& node, CSS::INodeStyler* parent, const SPlace& place, bool is_outermost = false)
        : node_(node),
          parent_(parent),
          place_(place),
          is_outermost_(is_outermost)
    {}

    std::string GetTagName() override { return ToUtf8(node_.GetLocalName()); }
    CSS::INodeStyler* GetParentStyler() override { return parent_; }
    std::string GetAttribute(std::u16string_view name) override { return ToUtf8(node_.GetAttributeValue(name)); }
    bool HasAttribute(std::u16string_view name) override { return node_.FindAttribute(name); }
    void SetProperty(std::string_view name, std::string_view value) override
    {
        // The page lays it out, and has read all that this takes.
        if (is_outermost_ && !name.starts_with("fill") && !name.starts_with("stroke")) return;
        style_.append(name).append(":").append(value).append(";");
    }
    std::uint32_t GetChildIndex(std::uint32_t* count) override
    {
        if (count) *count = place_.count;
        return place_.number;
    }

    void TakeStyle(CSS::CManager& rules)
    {
        rules.ApplyStyles(*this);
        if (style_.empty()) return;
        // What the attribute says is stronger.
        node_.SetAttribute(u"style", FromUtf8(style_) + std::u16string(node_.GetAttributeValue(u"style")));
    }

private:
    XML::Node& node_;
    CSS::INodeStyler* parent_;
    SPlace place_;
    bool is_outermost_;
    std::string style_;
};

void StyleParts(CSS::CManager& rules, XML::Node& parent, CSS::INodeStyler& styler, std::uint32_t depth)
{
    // Nothing that lies deeper is drawn.
    constexpr std::uint32_t deepest = 200;
    if (depth == deepest) return;
    const auto is_element = [](const XML::Node& node) { return node.GetType() == XML::NodeType::Element; };
    SPlace place{0, 0};
    for (const XML::Node* child = parent.GetFirstChild(); child; child = child->GetNextSibling())
        place.count += is_element(*child);
    for (XML::Node* child = parent.GetFirstChild(); child; child = child->GetNextSibling()) {
        if (!is_element(*child)) continue;
        ++place.number;
        CPartStyler part(*child, &styler, place);
        part.TakeStyle(rules);
        StyleParts(rules, *child, part, depth + 1);
    }
}

} // namespace

void ApplyPageStyles(CSS::CManager& rules, CEntity& drawing)
{
    SPlace place;
    place.number = drawing.GetChildIndex(&place.count);
    CPartStyler outermost(drawing.GetNode(), drawing.GetParentStyler(), place, true);
    try {
        outermost.TakeStyle(rules);
        StyleParts(rules, drawing.GetNode(), outermost, 0);
    } catch (const CException& error) {
        // Large maps and many rules would take minutes: the rest stays as it is.
        if (error.GetCode() != Error::InvalidFormat) throw;
    }
}

} // namespace QV::XHTML
