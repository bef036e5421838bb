// Web pages, books, pictures and drawings on pages.
#pragma once

#include "css/Manager.h"
#include "html/flow/Layouter.h"
#include "html/layout/LayoutSource.h"
#include "html/layout/TextLayouter.h"
#include "html/source/Provider.h"

#include <functional>

namespace QV::XHTML {

class CHTMLDocument;
class CTable;

/// One for each import. Errors leave the pages that are there already.
class CXHTMLLayouter final : public CTextLayouter, private ILayouter {
public:
    /// See `LayoutFlag`.
    CXHTMLLayouter(const CColorValue& background, CRCDocProvider& document, std::uint32_t layout_flags);

    /// `code_page` is a hint, 0 for none. Code 0x4005 for a page that grows beyond all measure.
    void LayoutHtml(const StreamPtr& stream, const CImportProps& props, ILoadProvider* loader, std::uint32_t code_page);
    void LayoutFB2(const StreamPtr& stream, const CImportProps& props, ILoadProvider* loader);
    /// One page, with whatever fits on it. Null when there is nothing to show.
    ISmartPtr<Content::CRichContent> LayoutFragment(XML::Node& body, const CImportProps& props);
    void LayoutPlainText(std::u16string_view text, const CImportProps& props, ILoadProvider* loader);
    /// A page for each frame.
    void LayoutImage(const StreamPtr& stream, const CImportProps& props, ILoadProvider* loader);
    /// Code 0x4005 for what is no drawing, or none that can be read.
    void LayoutSvg(const StreamPtr& stream, const CImportProps& props, ILoadProvider* loader);
    void LayoutMathML(const StreamPtr& stream, const CImportProps& props, ILoadProvider* loader);

private:
    using TablePtr = ISmartPtr<CTable>;

    /// Those of one source.
    struct SPages {
        SPages(const CImportProps& import_props, std::uint32_t first)
            : props(import_props),
              next(import_props),
              first_page(first)
        {}

        const CImportProps props;
        /// Knows the column that comes next.
        CImportProps next;
        const std::uint32_t first_page;
        bool are_enough = false;
        /// See `CContentWalk::SSettings::fills_early`.
        bool fills_early = true;
        /// What comes next stands below the content of the last column, not in a new one.
        bool goes_on = false;
        /// The last column, and how far above it the source would begin if all of it were one page.
        qv_rect column{};
        double taken = 0;
    };

    // ILayouter

    void AddLink(const qv_rect& area, std::u16string_view link) override;
    void AddAnchor(const qv_point& place, std::u16string_view name) override;
    bool PageHasContent() const override { return page_has_content_; }
    void SetPageHasContent() override { page_has_content_ = true; }
    void CountRuns(std::size_t count) override
    {
        // The page is finished all the same: it is the next one that can't come.
        static_cast<void>(document_.GetBudget().text_parts.TryTake(count));
    }
    ISmartPtr<Content::ISharedBitmap> GetPicture(std::u16string_view address) override;

    void SetLoader(ILoadProvider* loader);
    /// Null for a page without content.
    TablePtr LayoutMarkup(IStream& stream, SPages& pages, std::uint32_t code_page);
    /// The body of the page as a table with its content; null without any.
    TablePtr StartDocument(CXHTMLProvider& provider, const CImportProps& props);
    /// Links lead to the page that comes next. Nothing for a source without an id.
    void RegisterDocument(std::u16string_view title, const CImportProps& props);
    /// With `pages` these are filled as soon as one has to end; the last ones are left to the caller.
    void LayoutContent(CTable& body, const CImportProps& props, const CHTMLDocument* source, SPages* pages);
    /// `ends_page`: the next time it begins a new page, or column. False when the host wants no more.
    bool FillPages(CTable& body, SPages& pages, bool ends_page);
    /// Runs `layout`, then fills the last pages with what it answers. What is there is clipped even if all that fails.
    void MakePages(SPages& pages, const std::function<TablePtr()>& layout);

    void PlaceDrawing(const ISmartPtr<PDF::IXOForm>& form, const CImportProps& props, double resolution = 72);
    /// On a page of its size or in the next column, by the import flags. False when no more pages are wanted.
    bool PlacePicture(const CXHTMLImage& picture, CImportProps& props);

    const std::uint32_t layout_flags_;
    CLayoutSource source_;
    CSS::CManager default_rules_;
    std::u16string link_attribute_ = u"href";
    bool page_has_content_ = false;
};

} // namespace QV::XHTML
