/*
 * Builds the outline of a book from its NCX file, else from its navigation document, else from its
 * guide. The first two are trees, walked with a stack of levels in place of recursion; each level
 * knows the outline item that its entries go below. Add makes the items and refuses targets that
 * weren't imported, so reading has to wait until the chapters are in the document. What stands
 * below a refused entry isn't lost, but moves up to the parent of that entry.
 */
#include "ebooks/EPUBOutline.h"

#include "content/documents/DocLinks.h"
#include "ebooks/BookImport.h"
#include "html/Limits.h"
#include "html/source/Attributes.h"
#include "html/source/BodyTextExtractor.h"
#include "html/source/HtmlDocument.h"
#include "platform/Log.h"
#include "platform/text/TextHelpers.h"
#include "platform/xml/XmlFunctions.h"

namespace QV::OCF {

namespace {

constexpr std::u16string_view NcxNamespace = u"http://www.daisy.org/z3986/2005/ncx/";

/// The elements of one list that are still to come, and the item that they belong to.
struct Level {
    const XML::Node* next;
    CRCOutline* parent;
    // Counts the outline items on the way down, not the elements: a list without an item of its
    // own adds nothing.
    std::uint32_t depth;
    /// Of a navigation document: its item has its link.
    bool has_link = false;
};

/// Of the innermost level that has one left; those that have none go. Null at the end.
const XML::Node* TakeNextElement(std::vector<Level>& levels)
{
    while (!levels.empty()) {
        const XML::Node* node = levels.back().next;
        if (!node) {
            levels.pop_back();
            continue;
        }
        // Moves on before the node is given out, so that the caller can put the children of the
        // node on top and this level later goes on behind it.
        levels.back().next = node->GetNextSibling();
        if (node->GetType() == XML::NodeType::Element) return node;
    }
    return nullptr;
}

/// What lies deeper joins the level above.
CRCOutline* GetParentBelow(const Level& level, CRCOutline* item)
{
    // Were OutlineDepth 2, items at depths 0 and 1 would take children, and what lies below an
    // item at depth 2 would become its sibling.
    return item && level.depth < XHTML::Limits::OutlineDepth ? item : level.parent;
}

// The first in document order; epub:type may hold several words.
const XML::Node* FindToc(const XML::Node* root)
{
    for (const XML::Node* node = root; node; node = XML::GetNextNode(*node, root))
        if (node->GetType() == XML::NodeType::Element && HasWord(node->GetAttributeValue(u"epub:type"), u"toc"))
            return node;
    return nullptr;
}

} // namespace

CRCOutline* COutlineReader::Add(CRCOutline& parent, std::u16string_view label, const CUri& address)
{
    // Long ones are broken and indented in their file.
    const std::u16string joined = XHTML::JoinBlanks(label);
    const std::u16string_view title = TrimLeft(TrimRight(joined));
    // Null tells the callers to hang what lies below on the parent instead.
    if (title.empty() || !is_imported_(GetKey(address))) return nullptr;
    CRCOutline& item = parent.AddChild(title);
    // The link gets the form that keys have, without query and escapes.
    CUri plain = address;
    plain.SetQuery({});
    plain.Unescape();
    item.SetExternalLink(plain.ToString());
    return &item;
}

void COutlineReader::Read()
{
    // Either reader returns false only if it has added nothing, so items of two sources never mix.
    if (!ReadNcx() && !ReadNavigation()) ReadGuide();
}

bool COutlineReader::ReadNcx()
{
    if (contents_.ncx.IsEmpty()) return false;
    Log::WriteLine(5, "OPF NCX: ", GetKey(contents_.ncx));
    const XML::DocumentPtr ncx = container_.OpenXml(contents_.ncx);
    const XML::Node* top = ncx ? ncx->GetRoot() : nullptr;
    if (!top || top->GetLocalName() != u"ncx" || !top->LookupPrefix(NcxNamespace, true)) return false;
    const XML::Node* map = FindLocal(top, u"navMap");
    if (!map) return false;

    const CUri folder = contents_.ncx.GetParent();
    bool has_items = false;
    std::vector<Level> levels{{map->GetFirstChild(), &root_, 0}};
    while (const XML::Node* node = TakeNextElement(levels)) {
        // Valid until the push at the end of the round, which may move the levels in memory; don't
        // use it after that.
        Level& level = levels.back();
        const bool is_point = node->GetLocalName() == u"navPoint";
        // Labels and contents are fetched from their point below, and so are skipped here.
        if (!is_point && node->GetLocalName() != u"navMap") continue;
        CRCOutline* item = nullptr;
        if (const XML::Node* content = is_point ? FindLocal(node, u"content") : nullptr)
            if (const std::u16string_view path = content->GetAttributeValue(u"src"); !path.empty())
                item = Add(*level.parent, XML::GetInnerText(FindLocal(FindLocal(node, u"navLabel"), u"text")),
                           CUri(XHTML::ReadAddress(path), &folder));
        has_items |= item != nullptr;
        // A point without an item passes its parent and depth on unchanged, so its children take
        // its place.
        levels.push_back({node->GetFirstChild(), GetParentBelow(level, item), level.depth + (item != nullptr)});
    }
    return has_items;
}

bool COutlineReader::ReadNavigation()
{
    if (contents_.navigation.IsEmpty()) return false;
    const StreamPtr stream = container_.OpenText(contents_.navigation);
    if (!stream) return false;
    XHTML::CHTMLDocument page;
    try {
        page.ParseStream(*stream, Books::PageEncoding);
    } catch (const CException&) {
        // Not an error of the book: the guide is still to come.
        return false;
    }
    const XML::Node* toc = FindToc(page.GetRoot());
    if (!toc) return false;

    // Each item is a link, and behind it the list of what it consists of.
    const CUri folder = contents_.navigation.GetParent();
    bool has_items = false;
    std::vector<Level> levels{{toc->GetFirstChild(), &root_, 0}};
    while (const XML::Node* node = TakeNextElement(levels)) {
        Level& level = levels.back();
        const std::u16string_view name = node->GetLocalName();
        // The first link of a level becomes the parent for the rest of that level. In an li with
        // the link "One" and an ol behind it, the ol is pushed with "One" as its parent. Further
        // links of the same level are passed over.
        if (name == u"a" && !level.has_link) {
            level.has_link = true;
            const std::u16string_view path = node->GetAttributeValue(u"href");
            CRCOutline* item =
                path.empty() ? nullptr
                             : Add(*level.parent, XML::GetInnerText(node), CUri(XHTML::ReadAddress(path), &folder));
            // Has to use the depth of before, which the next line raises.
            level.parent = GetParentBelow(level, item);
            level.depth += item != nullptr;
            has_items |= item != nullptr;
        } else if (name == u"ol" || name == u"li") {
            // Other elements aren't entered, so headings and links inside of them give no items.
            levels.push_back({node->GetFirstChild(), level.parent, level.depth});
        }
    }
    return has_items;
}

void COutlineReader::ReadGuide()
{
    // A flat list; entries that Add refuses are simply missing.
    for (const SContents::SReference& reference : contents_.guide) Add(root_, reference.title, reference.address);
}

} // namespace QV::OCF
