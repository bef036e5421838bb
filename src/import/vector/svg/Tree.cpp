/*
 * Answers what the importer asks about the elements of a drawing: attributes, references by id,
 * styles and lines for text. The constructor walks the drawing once to collect ids and style
 * sheets; the rest is worked out on demand and kept in maps. Those maps are keyed by the address
 * of a node, so the document has to stay unchanged and alive as long as the tree. Styles come
 * together in ReadStyle, where CStyler shows an element and its ancestors to the style sheets and
 * passes their declarations back. An id that the drawing lacks is looked for in the document
 * around it.
 */
#include "import/vector/svg/Tree.h"

#include "base/Ascii.h"
#include "base/Unicode.h"
#include "css/Parser.h"
#include "import/vector/Limits.h"
#include "import/vector/svg/LineWalk.h"
#include "import/vector/svg/Outlines.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::SVG {

bool IsSvgElement(const XML::Node& node)
{
    return node.GetType() == XML::NodeType::Element && node.MatchesName(Namespace, {});
}

// Begins with the node itself, so callers pass the first candidate, not the one before it.
static XML::Node* FindSvgElement(XML::Node* node)
{
    while (node && !IsSvgElement(*node)) node = node->GetNextSibling();
    return node;
}

XML::Node* GetFirstSvgChild(const XML::Node& parent)
{
    return FindSvgElement(parent.GetFirstChild());
}

XML::Node* GetNextSvgSibling(const XML::Node& child)
{
    return FindSvgElement(child.GetNextSibling());
}

/// Whether an attribute belongs to its element: it has no prefix, or the same.
static bool IsSvgAttribute(const XML::Node& element, const XML::Attribute& attribute)
{
    const std::optional<std::u16string_view> prefix = attribute.GetPrefix();
    return !prefix || prefix == element.GetPrefix();
}

// Empty if there is no such attribute, which differs from one with an empty value. `xlink:href`
// isn't found as `href` here, since its prefix isn't the element's; GetHref looks for it.
std::optional<std::string> GetAttribute(const XML::Node& element, std::u16string_view name)
{
    for (const XML::Attribute* attribute = element.GetFirstAttribute(); attribute;
         attribute = attribute->GetNextAttribute())
        if (attribute->GetName().ends_with(name) && attribute->GetLocalName() == name &&
            IsSvgAttribute(element, *attribute))
            return ToUtf8(attribute->GetValue());
    return {};
}

qv_matrix ReadTransformAttribute(const XML::Node& element)
{
    const std::optional<std::string> text = GetAttribute(element, u"transform");
    // A missing transform and one that can't be read both leave things where they are.
    return text ? ParseTransform(*text).value_or(qv_matrix()) : qv_matrix();
}

std::string GetHref(const XML::Node& element)
{
    // The plain attribute wins over the one with a prefix, even if its value is empty.
    if (const std::optional<std::string> plain = GetAttribute(element, u"href")) return *plain;
    for (const XML::Attribute* attribute = element.GetFirstAttribute(); attribute;
         attribute = attribute->GetNextAttribute()) {
        const std::optional<std::u16string_view> prefix = attribute->GetPrefix();
        if (!prefix || attribute->GetLocalName() != u"href") continue;
        const std::u16string_view uri = element.LookupNamespace(*prefix);
        // A prefix that is declied nowhere is accepted if it is the usual `xlink`.
        if (uri == XML::LinkNamespace || (uri.empty() && prefix == u"xlink")) return ToUtf8(attribute->GetValue());
    }
    return {};
}

/// An element as style sheets see it. They know it from the document, whatever it is drawn in.
class CTree::CStyler final : public CSS::INodeStyler {
public:
    /// `style` gets the declarations; null for an element that is only looked at.
    CStyler(CTree& tree, const XML::Node& element, CStyle* style) : tree_(tree), element_(element), style_(style) {}

    std::string GetTagName() override { return ToUtf8(element_.GetLocalName()); }
    INodeStyler* GetParentStyler() override
    {
        // Ends at the root of the drawing, so selectors see no ancestors beyond it.
        const XML::Node* parent = &element_ == &tree_.root_ ? nullptr : element_.GetParent();
        return parent ? &tree_.GetParentStyler(*parent) : nullptr;
    }
    std::string GetAttribute(std::u16string_view name) override { return ToUtf8(element_.GetAttributeValue(name)); }
    bool HasAttribute(std::u16string_view name) override { return element_.FindAttribute(name); }
    void SetProperty(std::string_view name, std::string_view value) override
    {
        // Ancestors have no style here: they are asked about, but take no declarations.
        if (style_) style_->SetProperty(name, value);
    }
    std::uint32_t GetChildIndex(std::uint32_t* count) override
    {
        const auto [index, all] = tree_.GetChildIndex(element_);
        if (count) *count = all;
        return index;
    }

private:
    CTree& tree_;
    const XML::Node& element_;
    CStyle* style_;
};

// Defined here because `parents_` owns stylers, and CStyler is complete only in this place.
CTree::~CTree() = default;

CTree::CStyler& CTree::GetParentStyler(const XML::Node& parent)
{
    // Siblings share the styler of their parent. The map holds pointers, so a returned reference
    // stays valid when more are added.
    std::unique_ptr<CStyler>& styler = parents_[&parent];
    if (!styler) styler = std::make_unique<CStyler>(*this, parent, nullptr);
    return *styler;
}

std::pair<std::uint32_t, std::uint32_t> CTree::GetChildIndex(const XML::Node& element)
{
    const XML::Node* parent = element.GetParent();
    if (!parent) return {1, 1};
    // The first question about a parent numbers all its element children in one go, and later ones
    // just look up. Text between elements doesn't count: the third of five elements gives {3, 5}.
    const auto [known, is_new] = child_counts_.try_emplace(parent);
    std::uint32_t& count = known->second;
    for (const XML::Node* child = is_new ? parent->GetFirstChild() : nullptr; child; child = child->GetNextSibling())
        if (child->GetType() == XML::NodeType::Element) child_numbers_[child] = ++count;
    return {child_numbers_[&element], count};
}

CTree::CTree(XML::Node& root, double inch, SConversionBudget& budget)
    : root_(root),
      steps_around_(budget.steps_around),
      root_style_(std::make_shared<CStyle>(inch))
{
    // Set before the first sheet is added below.
    sheets_.ShareSteps(budget.styles);
    CollectIdsAndStyles();
}

void CTree::CollectIdsAndStyles()
{
    for (XML::Node* node = &root_; node; node = XML::GetNextNode(*node, &root_)) {
        if (!IsSvgElement(*node)) continue;
        ++size_;
        for (const XML::Attribute* attribute = node->GetFirstAttribute(); attribute;
             attribute = attribute->GetNextAttribute()) {
            // Long values, such as those of big paths, count like further elements. The division
            // rounds down, so short ones add nothing.
            size_ += attribute->GetValue().size() / Limits::PointsOfElement;
            // Of several elements with the same id, the first in the document keeps it.
            if (attribute->GetLocalName() == u"id" && IsSvgAttribute(*node, *attribute))
                ids_.try_emplace(attribute->GetValue(), node);
        }
        if (node->GetLocalName() != u"style") continue;
        const std::string type = GetAttribute(*node, u"type").value_or("");
        // A sheet without a type counts as CSS.
        if (!type.empty() && type != "text/css") continue;
        if (!CSS::IsForPages(GetAttribute(*node, u"media").value_or(""))) continue;
        // Stays false if every sheet was passed over; ReadStyle then needs no styler.
        has_sheets_ = true;
        sheets_.AddStylesheetText(ToUtf8(XML::GetInnerText(node)));
    }
}

XML::Node* CTree::FindById(std::string_view id)
{
    const std::u16string name = FromUtf8(id);
    if (const auto found = ids_.find(name); found != ids_.end()) return found->second;
    // Ids of the drawing come first, so one of the same name elsewhere in the document can't take
    // their place.
    XML::Node* around = FindAround(name);
    return around && IsSvgElement(*around) ? around : nullptr;
}

XML::Node* CTree::FindAround(std::u16string_view name)
{
    if (const auto found = ids_around_.find(name); found != ids_around_.end()) return found->second;
    // Set up once, and only for a drawing that stands inside another document; otherwise there is
    // nothing to walk through.
    if (!std::exchange(looks_around_, true) && root_.GetParent()) next_around_ = root_.GetDocument().GetRoot();
    // No further than needed: long pages have thousands of icons, and what these refer to stands at their beginning.
    while (next_around_ && steps_around_.TryTake()) {
        // The walk goes on where the last search stopped, and each id it passes is kept. If a
        // search ends at the 40th node, an id on the 10th comes from the map next time, and an
        // unknown one is looked for from the 41st. A name that exists nowhere thus costs one full
        // walk at most, and the budget may end it sooner.
        XML::Node* node = std::exchange(next_around_, XML::GetNextNode(*next_around_));
        const XML::Attribute* id = node->FindAttribute(u"id");
        if (id && ids_around_.try_emplace(id->GetValue(), node).second && id->GetValue() == name) return node;
    }
    return nullptr;
}

XML::Node* CTree::FindTarget(const XML::Node& element)
{
    const std::string href = GetHref(element);
    const std::string_view target = TrimBlanks(href);
    // Only references within the document are followed; addresses of other files give null.
    return target.starts_with('#') ? FindById(target.substr(1)) : nullptr;
}

// For "url(#a) red", the target is the element with the id "a" and `rest` becomes "red". Null may
// mean a different form, another file or an unknown id.
XML::Node* CTree::ResolveUrlReference(std::string_view text, std::string_view* rest)
{
    const std::size_t end = text.find(')');
    if (!text.starts_with("url") || end == text.npos) return nullptr;
    std::string_view target = SkipSeparators(text.substr(3, end - 3));
    if (!target.starts_with('(')) return nullptr;
    target = TrimBlanks(target.substr(1));
    // In quotes, the target ends at the second quote: for "#a" with its quotes that one is at 3,
    // which leaves 2 characters. Without a second quote the count is huge and everything up to the
    // bracket is taken.
    if (target.starts_with('"') || target.starts_with('\''))
        target = TrimBlanks(target.substr(1, target.find(target.front(), 1) - 1));
    else
        target = target.substr(0, target.find_first_of(" \t\r\n"));
    // Set before the target is looked up, so a caller gets the fallback even if the reference
    // leads nowhere. For text that isn't in the form of a reference, `rest` stays untouched.
    if (rest) *rest = TrimBlanks(text.substr(end + 1));
    if (!target.starts_with('#')) return nullptr;
    return FindById(target.substr(1));
}

// Builds on the parent's style in order of rank: attributes first, then style sheets, then the
// inline style, each able to replace what came before.
std::shared_ptr<CStyle> CTree::ReadStyle(const StylePtr& parent, XML::Node& element)
{
    auto style = std::make_shared<CStyle>(parent);
    std::string inline_style;
    for (const XML::Attribute* attribute = element.GetFirstAttribute(); attribute;
         attribute = attribute->GetNextAttribute())
        if (IsSvgAttribute(element, *attribute)) {
            // Held back until all attributes are read, because it outranks them wherever it stands
            // in the element.
            if (attribute->GetLocalName() == u"style") inline_style = ToUtf8(attribute->GetValue());
            // Attributes have no short forms of several properties.
            else if (attribute->GetLocalName() != u"font")
                style->SetProperty(ToUtf8(attribute->GetLocalName()), ToUtf8(attribute->GetValue()));
        }
    if (has_sheets_) {
        CStyler styler(*this, element, style.get());
        // With sheets, the inline style goes along with them instead of being set separately.
        sheets_.ApplyStyles(styler, inline_style);
    } else if (!inline_style.empty()) {
        for (const CSS::SDeclaration& declaration : CSS::ParseDeclarations(inline_style))
            style->SetProperty(declaration.name, declaration.value);
    }
    return style;
}

StylePtr CTree::MakeElementStyle(const StylePtr& parent, XML::Node& element)
{
    const std::shared_ptr<CStyle> style = ReadStyle(parent, element);
    // Display isn't inherited, yet nothing inside a hidden element may show. Set last, so it also
    // overrules a child that asks to be displayed.
    if (!parent->IsDisplayed()) style->SetProperty("display", "none");
    return style;
}

// The style that an element has by its place in the document, wherever it is used from. DrawText,
// in contrast, goes through MakeElementStyle with the style of its context.
StylePtr CTree::GetStyle(XML::Node& element)
{
    std::vector<XML::Node*> missing;
    StylePtr style = root_style_;
    // Climbs to the nearest ancestor whose style is known, or to the top. For an element in a
    // group in the root, `missing` ends up as element, group, root.
    for (XML::Node* node = &element; node; node = node == &root_ ? nullptr : node->GetParent()) {
        if (const auto known = styles_.find(node); known != styles_.end()) {
            style = known->second;
            break;
        }
        missing.push_back(node);
    }
    // From the back, so the outermost comes first and each style can build on the one before. All
    // are kept, so a sibling asked for later needs one step.
    for (; !missing.empty(); missing.pop_back()) {
        const std::shared_ptr<CStyle> next = ReadStyle(style, *missing.back());
        // What is referred to may be used even if it or an element around it is hidden.
        next->SetProperty("display", "inline");
        style = styles_[missing.back()] = next;
    }
    return style;
}

std::shared_ptr<const CLineWalk> CTree::GetTextLine(const XML::Node& path)
{
    // Null is entered before the path is built, so one that gives no line isn't tried again.
    const auto [known, is_new] = text_lines_.try_emplace(&path);
    if (!is_new) return known->second;
    // Paths have no percentages, so their lengths are the same in each place.
    if (const Drawing::GeometryPtr line = BuildPath(path, {}))
        known->second = std::make_shared<const CLineWalk>(*line->Transformed(ReadTransformAttribute(path)));
    return known->second;
}

} // namespace QV::SVG
