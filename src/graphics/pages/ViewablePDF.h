// A PDF document as viewers, printers and converters see it.
#pragma once

#include "pdf/content/PagesEx.h"
#include "pdf/core/Doc.h"
#include "platform/documents/DocumentProvider.h"

namespace QV::PDF {

class CViewablePDF final : public Viewer::CBaseDocumentProvider {
public:
    explicit CViewablePDF(CDoc& document) : document_(&document) {}
    ~CViewablePDF() override;

    std::uint32_t GetUnitsPerInch() override { return 72; }
    std::uint32_t GetPageCount() override;
    qv_size GetPageSize(std::uint32_t page) override;
    std::u16string GetPageLabel(std::uint32_t page) override;
    qv_matrix GetPageMatrix(std::uint32_t page, double zoom, std::int32_t rotation, double x, double y,
                            double units_per_inch) override;

    /// Code 0x4008: a PDF page is always drawn with a choice of annotations.
    bool DrawPage(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                  std::uint32_t flags) override;
    bool DrawPageEx(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                    std::uint32_t flags, std::uint32_t annotation_mask) override;

    std::u16string GetPageText(std::uint32_t page, std::uint32_t flags) override;
    ISmartPtr<CTextRegion> GetTextRegion(std::uint32_t page, std::uint32_t flags) override;
    qv_quad_list GetTextRegions(std::uint32_t page, std::uint32_t first, std::uint32_t last,
                                std::uint32_t flags) override;
    ISmartPtr<QV::Content::IRichContentEx> GetPageContent(std::uint32_t page, qv_rect& box,
                                                          std::uint32_t options) override;
    ISmartPtr<Viewer::IHotSpot> GetHotSpots(const qv_point& point, std::uint32_t page,
                                            Viewer::IHotSpot* previous) override;

    bool ReplaceText(std::uint32_t page, std::uint32_t start, std::uint32_t end, std::u16string_view text,
                     std::uint32_t flags, std::uint32_t options) override;

    ISmartPtr<IBaseDocument> GetSourceDocument() override { return document_; }
    ISmartPtr<IBaseDocument> AttachViewer(Viewer::IUndoOwner* viewer) override;

    /// Code 0x4008 for a portfolio, whose pages are a cover sheet only.
    ISmartPtr<ICombiner> CreateCombinerToPDF(IBaseDocument& target, std::uint32_t options) override;
    ISmartPtr<ICombiner> CreateCombinerToXPS(IBaseDocument& target, std::uint32_t options) override;
    void ReleasePage(std::uint32_t page) override;

private:
    ISmartPtr<IPageEx> GetPage(std::uint32_t page);

    ISmartPtr<CDoc> document_;
};

} // namespace QV::PDF
