// A document of a package as viewers, printers and searches see it.
#pragma once

#include "platform/documents/DocumentProvider.h"
#include "xps/Document.h"

namespace QV::XPS {

// Offers a document's pages to viewers, printers and searches by passing calls on to the document.
// It is made for a document with at least one page and holds references to both the document and
// its package, so that pages can be fetched at any time while the view lives. DrawPage and
// DrawPageEx share one path.
class CViewableXPS final : public Viewer::CBaseDocumentProvider {
public:
    /// Code 0x4008 for one without pages.
    explicit CViewableXPS(const ISmartPtr<CDocument>& document);

    // Package markup measures in 1/96 inch.
    std::uint32_t GetUnitsPerInch() override { return 96; }
    std::uint32_t GetPageCount() override { return document_->GetPageCount(); }
    qv_size GetPageSize(std::uint32_t page) override;
    std::u16string GetPageLabel(std::uint32_t page) override;
    qv_matrix GetPageMatrix(std::uint32_t page, double zoom, std::int32_t rotation, double x, double y,
                            double units_per_inch) override;
    bool DrawPage(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                  std::uint32_t flags) override
    {
        // An empty mask selects no notes, so the page is drawn alone.
        return DrawPageEx(page, context, matrix, flags, 0);
    }
    bool DrawPageEx(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                    std::uint32_t flags, std::uint32_t annotation_mask) override;
    std::u16string GetPageText(std::uint32_t page, std::uint32_t flags) override;
    ISmartPtr<CTextRegion> GetTextRegion(std::uint32_t page, std::uint32_t flags) override;
    qv_quad_list GetTextRegions(std::uint32_t page, std::uint32_t first, std::uint32_t last,
                                std::uint32_t flags) override;
    ISmartPtr<Viewer::IHotSpot> GetHotSpots(const qv_point& point, std::uint32_t page,
                                            Viewer::IHotSpot* previous) override;
    ISmartPtr<Content::IRichContentEx> GetPageContent(std::uint32_t page, qv_rect& box, std::uint32_t options) override;
    // Hands out the document itself, not a copy: what is changed there shows here, too.
    ISmartPtr<IBaseDocument> GetSourceDocument() override { return document_; }
    ISmartPtr<ICombiner> CreateCombinerToPDF(IBaseDocument& target, std::uint32_t options) override;
    ISmartPtr<ICombiner> CreateCombinerToXPS(IBaseDocument& target, std::uint32_t options) override;
    void ReleasePage(std::uint32_t page) override;

private:
    /// Without it the document has no pages.
    ISmartPtr<IPackageEx> package_;
    // Declared behind the package, and therefore released before it. Keep this order, since the
    // document needs the package for its pages.
    ISmartPtr<CDocument> document_;
};

} // namespace QV::XPS
