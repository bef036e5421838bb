// Documents without pages of their own: parts, selections and sequences show those of others.
#pragma once

#include "platform/documents/DocumentProvider.h"

#include <optional>
#include <unordered_map>

namespace QV {

struct SSourcePage {
    ISmartPtr<IBaseDocument> document;
    std::uint32_t page;
    /// The document's viewable form. Null where each viewer gets one of its own: only then pages can be edited here,
    /// since a viewer undoes the edits of a single document.
    ISmartPtr<Viewer::IDocumentProvider> viewable = nullptr;
};

/// All that such a document has to answer: its page p is page q of that document.
class IPageMap {
public:
    virtual std::uint32_t GetPageCount() = 0;
    /// Code 0x4003 for a page that isn't there.
    virtual SSourcePage GetSourcePage(std::uint32_t page) = 0;
    /// The first page that shows this one, for a link on the page `from`; nothing when none does.
    virtual std::optional<std::uint32_t> FindPage(const IBaseDocument& document, std::uint32_t page,
                                                  std::uint32_t from) = 0;
    /// 0 where all pages have the units of the first one's document.
    virtual std::uint32_t GetUnitsPerInch() { return 0; }
    /// Whether the label is the page's number here, and not what its document says.
    virtual bool IsNumbered(std::uint32_t) { return false; }
    /// Before a page is drawn or read.
    virtual void OnPageUsed(std::uint32_t) {}
    /// One for all its pages, where links lead from one of the documents to another. Null where each document has its
    /// own.
    virtual ISmartPtr<ICombiner> CreateCombinerToPDF(IBaseDocument& /*target*/, std::uint32_t /*options*/)
    {
        return nullptr;
    }

protected:
    ~IPageMap() = default;
};

namespace Viewer {

/// Hands each request on to the document that has the page. Links to pages that aren't shown here are none. Pages that
/// are shown twice are combined twice, with one set of bookmarks.
class CMappedViewable final : public CBaseDocumentProvider {
public:
    /// `Document` is a document and an `IPageMap`.
    template<class Document>
    explicit CMappedViewable(Document& document) : document_(&document),
                                                   map_(document)
    {}

    /// 72 without pages.
    std::uint32_t GetUnitsPerInch() override;
    std::uint32_t GetPageCount() override { return map_.GetPageCount(); }
    qv_size GetPageSize(std::uint32_t page) override;
    std::u16string GetPageLabel(std::uint32_t page) override;
    qv_matrix GetPageMatrix(std::uint32_t page, double zoom, std::int32_t rotation, double x, double y,
                            double units_per_inch) override;
    /// Code 0x4008: it depends on the document whether a page can be drawn without a choice of annotations.
    bool DrawPage(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                  std::uint32_t flags) override;
    bool DrawPageEx(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                    std::uint32_t flags, std::uint32_t annotation_mask) override;
    std::u16string GetPageText(std::uint32_t page, std::uint32_t flags) override;
    ISmartPtr<CTextRegion> GetTextRegion(std::uint32_t page, std::uint32_t flags) override;
    qv_quad_list GetTextRegions(std::uint32_t page, std::uint32_t first, std::uint32_t last,
                                std::uint32_t flags) override;
    ISmartPtr<Content::IRichContentEx> GetPageContent(std::uint32_t page, qv_rect& box, std::uint32_t options) override;
    ISmartPtr<IHotSpot> GetHotSpots(const qv_point& point, std::uint32_t page, IHotSpot* previous) override;
    ISmartPtr<IBaseDocument> GetSourceDocument() override { return document_; }
    ISmartPtr<IBaseDocument> AttachViewer(IUndoOwner* viewer) override;
    /// Code 0x4008 without pages.
    ISmartPtr<ICombiner> CreateCombinerToPDF(IBaseDocument& target, std::uint32_t options) override;
    ISmartPtr<ICombiner> CreateCombinerToXPS(IBaseDocument& target, std::uint32_t options) override;
    bool ReplaceText(std::uint32_t page, std::uint32_t start, std::uint32_t end, std::u16string_view text,
                     std::uint32_t flags, std::uint32_t options) override;
    void ReleasePage(std::uint32_t page) override;

private:
    struct SPlace {
        /// The document may lose the page while it is drawn.
        ISmartPtr<IDocumentProvider> viewable;
        std::uint32_t page;
    };
    using MakeCombiner = ISmartPtr<ICombiner> (IDocumentProvider::*)(IBaseDocument& target, std::uint32_t options);

    ISmartPtr<IDocumentProvider> GetViewable(const SSourcePage& source);
    SPlace Find(std::uint32_t page);
    /// For drawing and reading.
    SPlace Use(std::uint32_t page);
    /// From the units of the page's document to those here.
    double GetScale(IDocumentProvider& viewable);
    ISmartPtr<ICombiner> CreateCombiner(IBaseDocument& target, std::uint32_t options, MakeCombiner make);

    ISmartPtr<IBaseDocument> document_;
    IPageMap& map_;
    /// Made when they are needed; they keep their documents alive. Edits made through them can be undone by the viewer
    /// that is attached here.
    std::unordered_map<const IBaseDocument*, ISmartPtr<IDocumentProvider>> viewables_;
};

} // namespace Viewer
} // namespace QV
