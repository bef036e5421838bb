// From the elements of a page to blocks and lines.
#pragma once

#include "html/Limits.h"
#include "html/RichTextDocument.h"
#include "html/flow/TextStyles.h"
#include "html/layout/LayoutSource.h"
#include "html/source/Entity.h"
#include "html/source/HtmlDocument.h"
#include "html/tables/Table.h"

#include <vector>

#include <functional>

namespace QV::XHTML {

/// Fills the cells of a table with their content, and those of all tables inside. The body of a page is a table, too.
class CContentWalk {
public:
    struct SSettings {
        /// See `ImportFlag` and `LayoutFlag`.
        std::uint32_t import_flags = 0;
        std::uint32_t layout_flags = 0;
        /// Of a column; pictures are made to fit.
        qv_size size;
        /// The attribute of anchors and pictures that says where they lead.
        std::u16string link_attribute = u"href";
        /// Of parts of books whose links are places in the source; null for all others.
        const CHTMLDocument* source = nullptr;
        /// Makes pages of what the body has so far: the first ones of a long book are there long before the last. What
        /// comes then begins a new page if `ends_page`, or else goes on below. False when no more are wanted. May be
        /// empty.
        std::function<bool(bool ends_page)> fill_pages{};
        /// Nothing that comes later stands on these pages, so they needn't wait for one that a style sheet ends.
        bool fills_early = false;
    };

    /// `body` gets what stands anywhere on the page.
    CContentWalk(CLayoutSource& source, Content::CRichContent& scratch, CTable& body, SSettings settings)
        : source_(source),
          text_styles_(scratch),
          body_(body),
          settings_(std::move(settings)),
          fill_height_(2 * settings_.size.height)
    {}

    void LayoutTable(CTable& table, double width);

private:
    bool HasImportFlag(std::uint32_t flag) const { return settings_.import_flags & flag; }
    bool HasLayoutFlag(std::uint32_t flag) const { return settings_.layout_flags & flag; }
    AnchorPtr GetAnchor() const { return anchors_.empty() ? nullptr : anchors_.back(); }
    bool BreaksLines() const { return HasImportFlag(ImportFlag::Wrap); }
    void FlushLine(CXHTMLPlaceContext& context) { context.FlushLine(BreaksLines()); }

    void LayoutCell(CTCell& cell, double width);
    /// The style sheets want a new page for what comes next in the body.
    bool BeginsPage(const CBaseHTMLObject& item) const;
    void BeginPage(CTCell& cell, double width);
    /// There is enough for some pages, and more from `item` on.
    bool MayFillPages(const CBaseHTMLObject& item) const;
    void FillPages(CTCell& cell, double width, bool ends_page, bool keeps_margin);
    /// What links name in front of a cell: itself, its row, its table.
    void MarkCell(const CTCell& cell, CXHTMLPlaceContext& context);
    void AddTable(const TablePtr& table, CXHTMLPlaceContext& context);
    void OpenBox(const EntityPtr& element, CXHTMLPlaceContext& outer, double width);
    void CloseBox();
    void AddPositioned(const PlaceContextPtr& box);
    /// What positioned boxes have room for.
    double GetContainerWidth() const;

    void DispatchEntity(const EntityPtr& element, CXHTMLPlaceContext& context);
    void AddLeaf(const EntityPtr& element, CXHTMLPlaceContext& context);
    /// False when nothing more of it is to be shown.
    bool PassBlock(const EntityPtr& element, CXHTMLPlaceContext& context);
    void AddGeneratedBlock(const EntityPtr& element, CXHTMLPlaceContext& context);
    void PassEdge(CEntity& element, CXHTMLPlaceContext& context);
    void PassLink(CEntity& element, bool is_block);
    /// Lists count their items, however they are displayed, and go on where they were behind a list inside.
    void CountList(CEntity& element);
    /// Links may lead to it.
    void MarkTarget(CEntity& element, CXHTMLPlaceContext& context);
    /// For boxes that aren't placed as such: their text runs on in that around them, but no word in another.
    void PassLooseBox(CEntity& element, CXHTMLPlaceContext& context);
    void NotePosition(CEntity& element);
    std::u16string GetTargetName(CEntity& element) const;

    void AddText(CEntity& element, CXHTMLPlaceContext& context);
    void BreakLine(const IStyle& style, CXHTMLPlaceContext& context);
    void AddMarker(CEntity& element, CXHTMLPlaceContext& context);
    ImagePtr LoadPicture(CEntity& element, double limit);
    void AddPicture(CEntity& element, CXHTMLPlaceContext& context);
    /// As wide as it wants to be, in points.
    double MeasurePicture(CEntity& element);
    void AddDrawing(CEntity& element, CXHTMLPlaceContext& context);
    void PlacePicture(const ImagePtr& picture, CEntity& element, CXHTMLPlaceContext& context);

    CLayoutSource& source_;
    CTextStyles text_styles_;
    CTable& body_;
    const SSettings settings_;
    /// Of the links around; null inside of a block that is one itself.
    std::vector<AnchorPtr> anchors_;
    std::vector<std::int32_t> counters_{1};
    /// Regions with a flow of their own that are being filled, one in the other.
    std::vector<PlaceContextPtr> boxes_;
    /// So many of them, from the outermost on, have something in them that isn't hidden.
    std::size_t visible_boxes_ = 0;
    std::uint32_t depth_ = 0;
    /// A block of the body has ended its page.
    bool is_page_over_ = false;
    /// So much of the body, in points, becomes pages at once.
    double fill_height_;
    bool is_stopped_ = false;
};

} // namespace QV::XHTML
