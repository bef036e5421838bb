// The elements of a drawing: which of them count, what they refer to, and how they are styled.
#pragma once

#include "css/Manager.h"
#include "import/vector/svg/Style.h"
#include "platform/documents/ConversionBudget.h"
#include "platform/xml/XmlDocument.h"

#include <string>
#include <unordered_map>

namespace QV::SVG {

inline constexpr std::u16string_view Namespace = u"http://www.w3.org/2000/svg";

bool IsSvgElement(const XML::Node& node);
/// The child elements of that namespace, one after the other; null at the end.
XML::Node* GetFirstSvgChild(const XML::Node& parent);
XML::Node* GetNextSvgSibling(const XML::Node& child);

/// The value of an attribute without a prefix, or with that of its element. Nothing when it is absent.
std::optional<std::string> GetAttribute(const XML::Node& element, std::u16string_view name);
/// The identity when it says nothing. Draw nothing with one that can't be inverted: some viewers of PDF ignore it, and
/// show at full size what is scaled to nothing.
qv_matrix ReadTransformAttribute(const XML::Node& element);
/// Plain or of XLink, whose prefix needn't be declared: web pages know it without that.
std::string GetHref(const XML::Node& element);

class CLineWalk;

/// Belongs to one import. Elements and texts are those of the XML document, which must stay as it is.
class CTree {
public:
    /// `inch` in units of the drawing. `budget` is what all drawings of a page together may take to look through
    /// that page.
    CTree(XML::Node& root, double inch, SConversionBudget& budget);
    ~CTree();
    CTree(const CTree&) = delete;
    CTree& operator=(const CTree&) = delete;

    /// The number of elements; long outlines count for more than one.
    std::uint64_t GetSize() const { return size_; }

    /// Of several with one id the first; null when there is none. Web pages keep their icons and gradients in one
    /// drawing for all others, so what a drawing lacks may stand in the page around it.
    XML::Node* FindById(std::string_view id);
    /// What "#id" leads to.
    XML::Node* FindTarget(const XML::Node& element);
    /// What "url(#id)" leads to, with or without quotes. `rest` gets what stands behind it.
    XML::Node* ResolveUrlReference(std::string_view text, std::string_view* rest = nullptr);

    /// With `parent` for what the element inherits from.
    StylePtr MakeElementStyle(const StylePtr& parent, XML::Node& element);
    /// As the element stands in the document. Hidden elements around it don't matter: what is only referred to often
    /// stands in them.
    StylePtr GetStyle(XML::Node& element);
    const StylePtr& GetRootStyle() const { return root_style_; }
    /// The line of a "path" that text runs along, moved as the element says; null for one that isn't drawn. Measured
    /// once for all texts.
    std::shared_ptr<const CLineWalk> GetTextLine(const XML::Node& path);

private:
    class CStyler;

    void CollectIdsAndStyles();
    /// The first element of the page with this id; null when there is none.
    XML::Node* FindAround(std::u16string_view name);
    /// The place of an element among its siblings, from 1 on, and how many they are.
    std::pair<std::uint32_t, std::uint32_t> GetChildIndex(const XML::Node& element);
    CStyler& GetParentStyler(const XML::Node& parent);
    std::shared_ptr<CStyle> ReadStyle(const StylePtr& parent, XML::Node& element);

    XML::Node& root_;
    std::unordered_map<std::u16string_view, XML::Node*> ids_, ids_around_;
    /// How far the page has been looked through.
    XML::Node* next_around_ = nullptr;
    bool looks_around_ = false;
    CStepBudget& steps_around_;
    std::unordered_map<const XML::Node*, StylePtr> styles_;
    CSS::CManager sheets_;
    bool has_sheets_ = false;
    /// For selectors that name what stands around an element.
    std::unordered_map<const XML::Node*, std::unique_ptr<CStyler>> parents_;
    /// The place of each element among its siblings, and how many children parents have: found for all of them at once.
    std::unordered_map<const XML::Node*, std::uint32_t> child_numbers_, child_counts_;
    std::uint64_t size_ = 0;
    StylePtr root_style_;
    std::unordered_map<const XML::Node*, std::shared_ptr<const CLineWalk>> text_lines_;
};

} // namespace QV::SVG
