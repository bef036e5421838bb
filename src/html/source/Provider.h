// The content of a page, one thing after the other, each with its style.
#pragma once

#include "css/Manager.h"
#include "html/source/Entity.h"
#include "html/source/FontFinder.h"
#include "platform/documents/DocLoader.h"
#include "platform/web/Uri.h"

#include <map>
#include <optional>
#include <set>
#include <vector>

namespace QV::XHTML {

class CTable;

/// Walks the tree of a page. What has content comes twice, open and closed; everything else once. Scripts, comments and
/// what isn't displayed never come, nor does anything inside of them.
///
/// All this belongs to one layout: the tree, the default rules and the font finder have to outlive the walk.
class CXHTMLProvider {
public:
    /// Null for a source without content. `root_style`: what the outermost element inherits. Without a finder only
    /// installed fonts are used.
    CXHTMLProvider(XML::Node* root, const StylePtr& root_style, CSS::CManager& default_rules, ICssFontFinder* fonts);
    virtual ~CXHTMLProvider() = default;
    CXHTMLProvider(const CXHTMLProvider&) = delete;
    CXHTMLProvider& operator=(const CXHTMLProvider&) = delete;

    /// See `CSS::CManager`.
    void ShareSteps(CStepBudget& steps) { rules_.ShareSteps(steps); }

    struct SStart {
        /// Where the content begins; null for a page without any.
        EntityPtr first;
        EntityPtr body;
        std::u16string title;
    };
    /// Reads the head, with the style sheets that it names, up to the first thing in the body.
    SStart Start(ILoadProvider* loader);
    /// Once the head is read: an element anywhere below `root` may stand on earlier pages than its text does.
    bool MayHavePositions(const XML::Node& root) const;
    /// Null at the end.
    EntityPtr NextEntity();
    /// The page as a table. Its content, from `first` on or from the start of the body, comes out of the walk only when
    /// the layout takes it: long pages never have all of their elements in memory. `places`: see `CCellGrid`.
    ISmartPtr<CTable> BuildBody(const EntityPtr& body, EntityPtr first, CStepBudget& places);

    // For the elements, while they get their style

    virtual SElementType FindElement(std::u16string_view name) const { return FindHtmlElement(name); }
    IStyle& GetRootStyle() const { return *root_style_; }
    void ApplyDefaultStyles(CEntity& element) { default_rules_.ApplyStyles(element, {}); }
    /// The page's own sheets, and the element's "style" attribute.
    void ApplyAuthorStyles(CEntity& element);
    /// For all elements that come from now on; weaker than what the page's sheets say.
    void AddDefaultStyleText(std::string_view text) { default_rules_.AddStylesheetText(text); }

protected:
    /// The walk has come into some element.
    bool IsInside() const { return open_.size() > 1; }

private:
    struct Level {
        /// Null around the root.
        EntityPtr element;
        XML::Node* next;
    };
    struct Font {
        std::u16string family;
        Content::TextFontPtr font;
    };

    EntityPtr AdvanceWalk();
    void ReadHead(ILoadProvider* loader, std::u16string& title);
    // Without a loader nothing but what stands in the page itself is read.

    void AddStyleElement(CEntity& element, ILoadProvider* loader);
    /// With what it imports; `folder` is where its references count from. Null is ignored.
    void AddSheet(const ISmartPtr<CSS::CStylesheet>& sheet, const CUri& folder, ILoadProvider* loader);
    void LoadStyleSheet(std::u16string_view reference, const CUri& folder, ILoadProvider* loader);

    void ResolveFont(IStyle& style);
    Font FindFont(std::u16string_view families, StyleWord style);
    std::optional<Font> FindFamily(const std::u16string& family, StyleWord style);

    StylePtr root_style_;
    CSS::CManager& default_rules_;
    ICssFontFinder* fonts_;
    CSS::CManager rules_;
    std::vector<Level> open_;
    EntityPtr queued_;
    /// Addresses of the sheets that were read: some import each other.
    std::set<std::u16string> sheets_;
    std::map<SFontChoice, Font> font_cache_;
};

} // namespace QV::XHTML
