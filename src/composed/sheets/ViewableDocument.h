// Sheets as viewers and printers see them.
#pragma once

#include "composed/sheets/LayoutDocument.h"

namespace QV::Layout {

class CViewableDocument final : public Viewer::CBaseDocumentProvider {
public:
    explicit CViewableDocument(CLayoutDocument& document) : document_(&document) {}

    std::uint32_t GetUnitsPerInch() override { return 72; }
    std::uint32_t GetPageCount() override { return document_->GetPageCount(); }
    qv_size GetPageSize(std::uint32_t page) override;
    std::u16string GetPageLabel(std::uint32_t page) override;
    qv_matrix GetPageMatrix(std::uint32_t page, double zoom, std::int32_t rotation, double x, double y,
                            double units_per_inch) override
    {
        return document_->GetSheet(page)->GetPageMatrix(zoom, rotation, x, y, units_per_inch);
    }
    /// Code 0x4008: it depends on the source whether a page can be drawn without a choice of annotations.
    bool DrawPage(std::uint32_t, Graphics::IDrawingContextEx&, const qv_matrix&, std::uint32_t) override
    {
        ThrowError(Error::InvalidUse);
    }
    bool DrawPageEx(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                    std::uint32_t flags, std::uint32_t annotation_mask) override
    {
        return document_->GetSheet(page)->Draw(context, &matrix, flags, annotation_mask);
    }
    ISmartPtr<IBaseDocument> GetSourceDocument() override { return document_; }
    /// Code 0x4006 from `AddPage` when a sheet shows a document that can't become PDF.
    ISmartPtr<ICombiner> CreateCombinerToPDF(IBaseDocument& target, std::uint32_t options) override;
    void ReleasePage(std::uint32_t page) override { document_->CompactPage(page); }

private:
    ISmartPtr<CLayoutDocument> document_;
};

} // namespace QV::Layout
