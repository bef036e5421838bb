// A sheet and the places on it.
#pragma once

#include "base/LifeMark.h"
#include "composed/sheets/Layout.h"

#include <vector>

namespace QV::Layout {

class CLayoutDocument;

/// Points to the layout that something was made by.
class CLayoutLink {
public:
    explicit CLayoutLink(CLayoutDocument& document);
    /// Code 0x4008 once it is gone.
    CLayoutDocument& Get() const
    {
        // This has to come before the reference is used, since it may point to a layout that no
        // longer exists.
        mark_->Check();
        return document_;
    }

private:
    // Doesn't keep the layout alive, so it should be reached only through Get.
    CLayoutDocument& document_;
    // Counted separately from the layout, so it can still be asked after the layout is gone.
    ISmartPtr<CLifeMark> mark_;
};

// A rectangle on a sheet with a page to show in it and decorations behind and over it. Without a
// viewable of its own, its page number refers to the layout's source.
class CPlaceholder final : public CRefCounter<IPlaceholderEx> {
public:
    // Starts without a page, so it shows none until an index is set.
    explicit CPlaceholder(const CLayoutLink& layout) : layout_(layout) {}
    /// Without a viewable it shows nothing of the document.
    CPlaceholder(const CLayoutLink& layout, const ISmartPtr<IBaseDocument>& document,
                 const ISmartPtr<Viewer::IDocumentProvider>& viewable, std::uint32_t page);

    std::uint32_t GetPageIndex() const override;
    void SetPageIndex(std::uint32_t index) override;
    qv_rect GetRect() const override { return rect_; }
    void SetRect(const qv_rect& rect) override;
    qv_matrix GetMatrix() const override { return matrix_; }
    void SetMatrix(const qv_matrix& matrix) override { matrix_ = matrix; }
    DecoPtr GetDecoBack() const override { return back_; }
    void SetDecoBack(const DecoPtr& decoration) override { back_ = decoration; }
    DecoPtr GetDecoOver() const override { return over_; }
    void SetDecoOver(const DecoPtr& decoration) override { over_ = decoration; }
    ISmartPtr<IBaseDocument> GetDocument() const override { return document_; }
    ISmartPtr<Viewer::IDocumentProvider> GetViewable() const override { return viewable_; }

    /// As it was set, whether or not the source has it.
    std::uint32_t GetStoredPage() const { return page_; }
    // Takes any number without a check and leaves the place's own document alone, unlike
    // SetPageIndex. Loading needs this, because the source may come later.
    void SetStoredPage(std::uint32_t page) { page_ = page; }
    /// Of its own document, or of the layout's source. Null without either.
    ISmartPtr<Viewer::IDocumentProvider> GetShownViewable() const;

private:
    CLayoutLink layout_;
    // Counts within viewable_ where that is set, otherwise within the source. It may be past the
    // end, so GetPageIndex is the one to ask before drawing.
    std::uint32_t page_ = NoPage;
    // The smallest size that SetRect accepts, so a new place is valid from the start.
    qv_rect rect_{0, 0, 1, 1};
    qv_matrix matrix_;
    // May be shared: an office layout gives the same decoration to many places, and a change to
    // its content then shows on each of them.
    DecoPtr back_, over_;
    ISmartPtr<IBaseDocument> document_;
    // SetPageIndex clears this together with document_, as a leftover viewable would still be
    // shown in place of the source.
    ISmartPtr<Viewer::IDocumentProvider> viewable_;
};

// Counted by reference, so it can outlive its place in the layout, or even the layout. What goes
// through the link then throws.
class CPage final : public CRefCounter<IPageEx> {
public:
    CPage(CLayoutDocument& document, const qv_size& size) : layout_(document), size_(size) {}

    double GetWidth() const override { return size_.width; }
    void SetWidth(double width) override { size_.width = width; }
    double GetHeight() const override { return size_.height; }
    void SetHeight(double height) override { size_.height = height; }
    std::uint32_t GetPlaceholderCount() const override { return std::uint32_t(placeholders_.size()); }
    ISmartPtr<IPlaceholderEx> GetPlaceholder(std::uint32_t index) const override { return GetPlace(index); }
    ISmartPtr<IPlaceholderEx> AddPlaceholder() override;
    ISmartPtr<IPlaceholderEx> AddPlaceholderRef(const ISmartPtr<IBaseDocument>& document,
                                                const ISmartPtr<Viewer::IDocumentProvider>& viewable,
                                                std::uint32_t page) override;
    void MovePlaceholder(std::uint32_t from, std::uint32_t to) override;
    void RemovePlaceholder(std::uint32_t index) override;
    DecoPtr GetDecoBack() const override { return back_; }
    void SetDecoBack(const DecoPtr& decoration) override { back_ = decoration; }
    DecoPtr GetDecoOver() const override { return over_; }
    void SetDecoOver(const DecoPtr& decoration) override { over_ = decoration; }
    qv_matrix GetPageMatrix(double zoom, std::int32_t rotation, double x, double y,
                            double units_per_inch) const override;
    // True means that blocks are left, and the caller goes on with the context's
    // ContinueRendering, as RenderToBitmap does.
    bool Draw(Graphics::IDrawingContextEx& context, const qv_matrix* matrix, std::uint32_t flags,
              std::uint32_t annotation_mask) override;
    bool DrawForPrint(Graphics::IDrawingContextEx& context, const qv_matrix* matrix, std::uint32_t flags,
                      std::uint32_t annotation_mask) override;
    ISmartPtr<Graphics::IBitmapData> RenderToBitmap(const CColorValue& background, const qv_matrix* matrix,
                                                    std::uint32_t flags, std::uint32_t annotation_mask) override;

    // The reference points into the vector, so copy the pointer before adding, moving or removing
    // places.
    const ISmartPtr<CPlaceholder>& GetPlace(std::uint32_t index) const;
    // For callers inside the layout, which need the class itself: SetStoredPage isn't part of the
    // interface that AddPlaceholder returns.
    const ISmartPtr<CPlaceholder>& AddPlace();
    CLayoutDocument& GetLayout() const { return layout_.Get(); }

private:
    // Each new place gets a copy, so it can tell by itself whether the layout still exists.
    CLayoutLink layout_;
    qv_size size_;
    // Files keep this order, so moving a place also changes what is saved.
    std::vector<ISmartPtr<CPlaceholder>> placeholders_;
    DecoPtr back_, over_;
};

/// Code 0x4003 for places that aren't there.
template<class Item>
void MoveItem(std::vector<Item>& items, std::uint32_t from, std::uint32_t to)
{
    // Both indices name existing items, so moving to the end takes size - 1. Equal indices pass
    // and change nothing.
    if (from >= items.size() || to >= items.size()) ThrowError(Error::OutOfRange);
    const auto first = items.begin();
    // The item ends up at index to, and those between shift by one. In A B C D, moving 0 to 2
    // gives B C A D, and moving 3 to 1 gives A D B C.
    if (from < to)
        std::rotate(first + from, first + from + 1, first + to + 1);
    else
        std::rotate(first + to, first + from, first + from + 1);
}

} // namespace QV::Layout
