// The form in which every document shows its pages to viewers, printers and converters.
#pragma once

#include "base/Matrix.h"
#include "platform/documents/Combiner.h"
#include "platform/documents/Document.h"
#include "platform/documents/HotSpot.h"
#include "platform/documents/Undo.h"
#include "platform/text/TextRegion.h"

namespace QV::Content {
class IRichContentEx;
}
namespace QV::Graphics {
class IDrawingContextEx;
}

namespace QV::Viewer {

namespace ReplaceOption {
/// Where the text's font lacks a character, another font may stand in.
constexpr std::uint32_t AllowOtherFont = 0x01;
} // namespace ReplaceOption

/// Keeps its document alive. Page indexes that aren't there throw 0x4003.
class IDocumentProvider : public IRefObject {
public:
    /// 72 for PDF, 96 for XPS, the resolution for images.
    virtual std::uint32_t GetUnitsPerInch() = 0;
    virtual std::uint32_t GetPageCount() = 0;
    /// As shown: turned pages have their width and height exchanged.
    virtual qv_size GetPageSize(std::uint32_t page) = 0;
    virtual std::u16string GetPageLabel(std::uint32_t page) = 0;
    /// From page space to the place where the page is shown.
    virtual qv_matrix GetPageMatrix(std::uint32_t page, double zoom, std::int32_t rotation, double x, double y,
                                    double units_per_inch) = 0;

    virtual bool DrawPage(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                          std::uint32_t flags) = 0;
    /// With the kinds of annotations that the mask names.
    virtual bool DrawPageEx(std::uint32_t page, Graphics::IDrawingContextEx& context, const qv_matrix& matrix,
                            std::uint32_t flags, std::uint32_t annotation_mask) = 0;

    virtual std::u16string GetPageText(std::uint32_t page, std::uint32_t flags) = 0;
    /// The text with the place of each character; null when the page has none.
    virtual ISmartPtr<CTextRegion> GetTextRegion(std::uint32_t page, std::uint32_t flags) = 0;
    /// The places of the characters from `first` up to `last`.
    virtual qv_quad_list GetTextRegions(std::uint32_t page, std::uint32_t first, std::uint32_t last,
                                        std::uint32_t flags) = 0;
    /// The page as objects that can be edited, with its visible box; null where pages have none. For the options see
    /// `pdf/content/xoforms/ContentHolder.h`.
    virtual ISmartPtr<Content::IRichContentEx> GetPageContent(std::uint32_t page, qv_rect& box,
                                                              std::uint32_t options) = 0;
    /// The link at a point of the page, or null. `previous` is what was found last, as a hint.
    virtual ISmartPtr<IHotSpot> GetHotSpots(const qv_point& point, std::uint32_t page, IHotSpot* previous) = 0;

    virtual ISmartPtr<IBaseDocument> GetSourceDocument() = 0;
    /// One viewer at a time, else code 0x4007; null detaches it. The viewer is held without a reference and detaches
    /// itself when it goes.
    virtual ISmartPtr<IBaseDocument> AttachViewer(IUndoOwner* viewer) = 0;

    /// Null when pages can't be copied there. For the options see `pdf/transform/combining/ConvertFlags.h`.
    virtual ISmartPtr<ICombiner> CreateCombinerToPDF(IBaseDocument& target, std::uint32_t options) = 0;
    virtual ISmartPtr<ICombiner> CreateCombinerToXPS(IBaseDocument& target, std::uint32_t options) = 0;

    virtual std::uint32_t SetMarkedPage(bool mark, std::uint32_t page) = 0;
    virtual bool IsMarkedPage(std::uint32_t page) const = 0;
    /// Replaces the characters from `start` up to `end`; false when the document can't. For the options see
    /// `ReplaceOption`.
    virtual bool ReplaceText(std::uint32_t page, std::uint32_t start, std::uint32_t end, std::u16string_view text,
                             std::uint32_t flags, std::uint32_t options) = 0;
    /// Lets go of what the page keeps only to be faster.
    virtual void ReleasePage(std::uint32_t page) = 0;
};

/// What most viewable forms answer: no text, links or objects, no combiner, nothing to release.
class CBaseDocumentProvider : public CRefCounter<IDocumentProvider> {
public:
    static constexpr std::uint32_t NoPage = 0xFFFFFFFF;

    std::u16string GetPageText(std::uint32_t, std::uint32_t) override { return {}; }
    ISmartPtr<CTextRegion> GetTextRegion(std::uint32_t, std::uint32_t) override { return nullptr; }
    qv_quad_list GetTextRegions(std::uint32_t, std::uint32_t, std::uint32_t, std::uint32_t) override { return {}; }
    ISmartPtr<Content::IRichContentEx> GetPageContent(std::uint32_t, qv_rect&, std::uint32_t) override;
    ISmartPtr<IHotSpot> GetHotSpots(const qv_point&, std::uint32_t, IHotSpot*) override { return nullptr; }
    ISmartPtr<IBaseDocument> AttachViewer(IUndoOwner* viewer) override
    {
        if (viewer && viewer_) ThrowError(Error::InvalidParam);
        viewer_ = viewer;
        return viewer ? GetSourceDocument() : nullptr;
    }
    ISmartPtr<ICombiner> CreateCombinerToPDF(IBaseDocument&, std::uint32_t) override { return nullptr; }
    ISmartPtr<ICombiner> CreateCombinerToXPS(IBaseDocument&, std::uint32_t) override { return nullptr; }

    /// Unmarking another page than the marked one changes nothing; `NoPage` clears any mark.
    std::uint32_t SetMarkedPage(bool mark, std::uint32_t page) override
    {
        if (mark)
            marked_page_ = page;
        else if (page == marked_page_ || page == NoPage)
            marked_page_ = NoPage;
        return page;
    }
    bool IsMarkedPage(std::uint32_t page) const override { return page == marked_page_; }
    bool ReplaceText(std::uint32_t, std::uint32_t, std::uint32_t, std::u16string_view, std::uint32_t,
                     std::uint32_t) override
    {
        return false;
    }
    void ReleasePage(std::uint32_t) override {}

protected:
    /// Null while none is attached.
    IUndoOwner* GetViewer() const { return viewer_; }

private:
    IUndoOwner* viewer_ = nullptr;
    std::uint32_t marked_page_ = NoPage;
};

} // namespace QV::Viewer
