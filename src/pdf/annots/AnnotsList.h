// The annotations of a page as hosts hold them.
#pragma once

#include "pdf/annots/Annots.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/annotations/AnnotsEx.h"

namespace QV::PDF {

/// `CAnnotsEx` does the work.
class CAnnotsList final : public CRefCounter<IAnnotsEx> {
public:
    // Takes the page as a reference, as a list without a page can't exist.
    explicit CAnnotsList(IPageEx& page) : page_(&page) {}

    std::uint32_t GetCount() const override { return GetList().GetCount(); }
    ISmartPtr<IAnnot> GetItem(std::uint32_t index) override;
    std::int32_t IndexOf(const IAnnot& annotation) const override;
    bool HasName(std::u16string_view name) const override { return GetList().HasName(name); }
    ISmartPtr<IAnnot> HitTest(const qv_point& point, std::uint32_t mask, const IAnnot* after) override;
    ISmartPtr<IReplies> GetReplies() override;

    // The default for `before` stands in `IAnnotsEx` only. A call through `CAnnotsList` itself has
    // to pass it, if only as null.
    ISmartPtr<IAnnot> CreateItem(std::uint32_t type, const IAnnot* before) override;
    void InsertItem(IAnnot& annotation, const IAnnot* before) override;
    void MoveItem(IAnnot& annotation, const IAnnot* before) override;
    void RemoveItem(IAnnot& annotation) override;
    void RemoveItems(std::uint32_t mask) override { GetList().RemoveItems(mask); }
    ISmartPtr<IAnnot> CopyItem(IAnnot& source, const IAnnot* before) override;
    void ResetPopup(IAnnot& annotation, bool remove_only) override;
    ISmartPtr<IWidget> CreateWidget(IFormField& field, const IAnnot* before) override;
    ISmartPtr<IWidget> CopyWidget(IWidget& source, IFormField& field, const IAnnot* before) override;

private:
    // Built anew from the page's dictionary for each call, so nothing is remembered that an edit
    // elsewhere could make stale. It is const although callers edit through it, because the list
    // object itself doesn't change.
    CAnnotsEx GetList() const { return CAnnotsEx(page_->GetDictionary()); }

    // A counted reference: the page object lives on while a host holds the list.
    ISmartPtr<IPageEx> page_;
};

} // namespace QV::PDF
