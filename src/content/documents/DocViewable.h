// A converted document as viewers, printers and converters see it.
#pragma once

#include "content/documents/DocProvider.h"
#include "platform/documents/DocumentProvider.h"

namespace QV {

/// Shows the pages that the document has at the moment, also after it was laid out anew.
class CRCDocViewable final : public Viewer::CBaseDocumentProvider {
public:
    // `owner_` is a plain reference and keeps nothing alive. The counted pointer to the document
    // does that, which for a `CLaidOutDocument` is the same object as the owner.
    explicit CRCDocViewable(IRCDocExtension& owner) : owner_(owner), document_(&owner.GetDocument()) {}

    // `GetPageMatrix` divides by this, so it has to agree with the units in which the layout
    // measures its pages.
    std::uint32_t GetUnitsPerInch() override { return 72; }
    std::uint32_t GetPageCount() override { return GetPages().GetPageCount(); }
    // Measured after the view matrix, so a view that turns the page by 90 degrees swaps width and
    // height.
    qv_size GetPageSize(std::uint32_t page) override { return GetShownBox(page).GetSize(); }
    std::u16string GetPageLabel(std::uint32_t page) override { return GetPages().GetPageLabel(page); }
    qv_matrix GetPageMatrix(std::uint32_t page, double zoom, std::int32_t rotation, double x, double y,
                            double units_per_inch) override;
    bool DrawPage(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                  std::uint32_t flags) override;
    // The last argument is ignored: the result is that of `DrawPage`.
    bool DrawPageEx(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                    std::uint32_t flags, std::uint32_t) override
    {
        return DrawPage(page, context, matrix, flags);
    }
    std::u16string GetPageText(std::uint32_t page, std::uint32_t flags) override;
    ISmartPtr<CTextRegion> GetTextRegion(std::uint32_t page, std::uint32_t flags) override;
    ISmartPtr<Content::IRichContentEx> GetPageContent(std::uint32_t page, qv_rect& box, std::uint32_t) override;
    ISmartPtr<Viewer::IHotSpot> GetHotSpots(const qv_point& point, std::uint32_t page, Viewer::IHotSpot*) override;
    ISmartPtr<IBaseDocument> GetSourceDocument() override { return document_; }
    /// For the options see `pdf/transform/combining/RCDocToPDFCombiner.h`.
    ISmartPtr<ICombiner> CreateCombinerToPDF(IBaseDocument& target, std::uint32_t options) override;

private:
    // Asked for at each call and not to be stored: resetting a `CLaidOutDocument` replaces its
    // provider, and a stored reference would then lead to the old pages.
    CRCDocProvider& GetPages() const { return owner_.GetProvider(); }
    qv_rect GetShownBox(std::uint32_t page) const;

    IRCDocExtension& owner_;
    ISmartPtr<IBaseDocument> document_;
};

} // namespace QV
