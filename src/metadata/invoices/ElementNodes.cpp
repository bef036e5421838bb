/*
 * Finds, adds and orders the XML elements of an invoice by the tables that GetChildren gives for
 * an element type. A row's position in its table is the rank of a child: AddChildNode uses it to
 * put new children in their place, and SortBranch to put a whole branch in order. GetPlace works
 * out where an element stands when one type serves several positions, and FindRule uses that to
 * pick the fitting row. The remaining functions read and replace text and spell out paths.
 */
#include "metadata/invoices/ElementNodes.h"

#include "platform/xml/XmlFunctions.h"

namespace QV::ZUGFeRD {

std::uint16_t GetPlace(const XML::Node& node, ElementType type)
{
    const std::u16string_view name = node.GetLocalName();
    const XML::Node* above = node.GetParent();
    // A node without a parent gets an empty name here, so the tests below fail and mostly the
    // second choice is taken.
    const std::u16string_view parent = above ? above->GetLocalName() : u"";
    const XML::Node* higher = above ? above->GetParent() : nullptr;
    const auto choose = [](bool is_first, Place first, Place second) { return is_first ? first : second; };
    switch (type) {
    case ElementType::Parameter: return choose(name.starts_with(u"Guideline"), Guideline, Process);
    case ElementType::Note: return choose(parent == u"HeaderExchangedDocument", InHeader, InLine);
    case ElementType::SubjectCode:
        // A subject code stands inside a note, so the note's parent, two levels up, decides.
        return choose(higher && higher->GetLocalName() == u"HeaderExchangedDocument", InHeader, InLine);
    case ElementType::Period: return choose(name == u"EffectiveSpecifiedPeriod", Effective, Billing);
    case ElementType::Agreement:
    case ElementType::Delivery:
    case ElementType::Settlement: return choose(name.starts_with(u"Applicable"), InHeader, InLine);
    case ElementType::Event: return choose(parent == u"ApplicableSupplyChainTradeDelivery", InHeader, InLine);
    // Tests for the line first, the other way round from its neighbours: under any other parent a
    // summation counts as InHeader.
    case ElementType::Summation: return choose(parent == u"SpecifiedSupplyChainTradeSettlement", InLine, InHeader);
    case ElementType::AllowanceCharge:
        return choose(parent == u"ApplicableSupplyChainTradeSettlement", InHeader, InLine);
    case ElementType::Tax:
        // Three places are possible: a line's settlement, the header's settlement, and anything
        // else, which counts as a charge.
        if (parent == u"SpecifiedSupplyChainTradeSettlement") return InLine;
        return choose(parent == u"ApplicableSupplyChainTradeSettlement", InHeader, InCharge);
    case ElementType::ReferencedDocument: {
        // The shared start of the name covers the agreement, delivery and settlement of a line at
        // once, while those of the header start with Applicable.
        const bool in_line = parent.starts_with(u"SpecifiedSupplyChainTrade");
        if (name == u"AdditionalReferencedDocument") return choose(in_line, MoreInLine, MoreInHeader);
        return choose(in_line, InLine, InHeader);
    }
    case ElementType::Price: return choose(name == u"GrossPriceProductTradePrice", Gross, Net);
    case ElementType::Communication: return choose(name == u"EmailURIUniversalCommunication", Mail, Phone);
    default: return Anywhere;
    }
}

const SChild* FindRule(ElementType type, std::uint16_t place, std::u16string_view name)
{
    for (const SChild& child : GetChildren(type))
        if (child.name == name && (child.places & place)) return &child;
    return nullptr;
}

static std::u16string_view GetNamespace(ElementType parent_type)
{
    // The direct children of the root type have a namespace of their own; on all deeper levels it
    // is that of the parts.
    return parent_type == ElementType::Invoice ? Namespace::Invoice : Namespace::Parts;
}

/// The number of a child's first row; behind them all for one that no table knows.
static std::size_t GetRank(const XML::Node& child, ElementType parent_type)
{
    const auto rows = GetChildren(parent_type);
    const auto row = std::ranges::find(rows, child.GetLocalName(), &SChild::name);
    // The name alone isn't enough: an element from a foreign namespace may share it, and has to
    // rank as unknown.
    const bool is_known = row != rows.end() && XML::NodeMatches(&child, row->name, GetNamespace(parent_type));
    return is_known ? std::size_t(row - rows.begin()) : rows.size();
}

static XML::Node& AddChildNode(XML::Node& parent, ElementType parent_type, std::u16string_view name)
{
    const auto prefix = XML::LookupPrefixOf(&parent, GetNamespace(parent_type));
    // The new element's name needs a prefix that is already declared in scope. None is declared
    // here, so without one the call fails before the tree is changed.
    if (!prefix) ThrowError(Error::InvalidUse);
    const auto rows = GetChildren(parent_type);
    // A name that is in no row gets the number of rows as its rank and so goes behind all other
    // children.
    const auto rank = std::size_t(std::ranges::find(rows, name, &SChild::name) - rows.begin());
    // Despite its name, this ends as the child that the new one follows. With ranks 0, 2, 5 and a
    // new 2, the walk back passes 5 and stops at the existing 2, so equal children keep the order
    // in which they were added. Null means that the new one goes first.
    XML::Node* before = parent.GetLastChild();
    while (before && GetRank(*before, parent_type) > rank) before = before->GetPreviousSibling();
    return *parent.InsertChild(before, std::u16string(*prefix).append(u":").append(name));
}

XML::Node* FindSibling(XML::Node* node, ElementType parent_type, std::u16string_view name)
{
    // The node passed in is tested too, so a caller who wants the next match must start from the
    // sibling behind the last one.
    while (node && !(node->GetLocalName() == name && XML::NodeMatches(node, name, GetNamespace(parent_type))))
        node = node->GetNextSibling();
    return node;
}

XML::Node* FindChildNode(XML::Node& parent, ElementType parent_type, std::u16string_view name, std::uint32_t index,
                         bool create)
{
    // The parent goes on from its last search by number, which looking for other children would undo.
    std::uint32_t count = 0;
    XML::Node* child = index ? parent.FindElement(name, GetNamespace(parent_type), index, count)
                             : FindSibling(parent.GetFirstChild(), parent_type, name);
    if (child || !create) return child;
    // Only the next free number may be created: with two present, index 2 adds a third, while
    // index 5 would leave a gap and throws.
    if (count != index) ThrowError(Error::InvalidUse);
    return &AddChildNode(parent, parent_type, name);
}

XML::Node* FindWrapped(XML::Node& node, std::u16string_view name, bool create)
{
    return XML::FindChildElement(node, name, Namespace::Values, create);
}

void SortBranch(XML::Node& node, ElementType type)
{
    const auto rows = GetChildren(type);
    std::vector<std::pair<std::size_t, XML::Node*>> children;
    // Pointers are gathered first and moved later, as moving during the walk would change which
    // sibling comes next.
    for (XML::Node* child = node.GetFirstChild(); child; child = child->GetNextSibling()) {
        const std::size_t rank = GetRank(*child, type);
        children.emplace_back(rank, child);
        // Unknown children have no row and so no type to go by; their inside stays as it is.
        if (rank < rows.size()) SortBranch(*child, rows[rank].type);
    }
    const auto get_rank = [](const auto& child) { return child.first; };
    if (std::ranges::is_sorted(children, {}, get_rank)) return;
    // Stable, so that repeated elements such as lines keep their order: ranks 2, 0, 2 become 0, 2,
    // 2 with the first 2 still ahead.
    std::ranges::stable_sort(children, {}, get_rank);
    XML::Node* last = nullptr;
    for (const auto& [rank, child] : children) {
        // The first move has null before it and so goes to the front; each later child follows the
        // one just placed.
        node.MoveAfter(last, *child);
        last = child;
    }
}

OptionalText GetText(const XML::Node& node)
{
    const XML::Node* text = node.GetFirstChild();
    // Looks at the first child alone: an empty element, or one that starts with another element,
    // gives null and not empty text.
    const bool is_text = text && (text->GetType() == XML::NodeType::Text || text->GetType() == XML::NodeType::CDATA);
    return is_text ? OptionalText(text->GetValue()) : std::nullopt;
}

void SetText(XML::Node& node, std::u16string_view text)
{
    // Clears everything, nested elements included, so that the new text is the first child, where
    // GetText looks.
    node.ClearChildren();
    node.AppendText(text);
}

std::u16string GetPath(const XML::Node& node)
{
    std::u16string path(node.GetLocalName());
    // Stops before the topmost node, which has no parent and is left out. For c in b in a below
    // that node the path is a\b\c.
    for (const XML::Node* above = node.GetParent(); above && above->GetParent(); above = above->GetParent())
        path = std::u16string(above->GetLocalName()) + u'\\' + path;
    return path;
}

} // namespace QV::ZUGFeRD
