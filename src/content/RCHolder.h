// Editable contents that belong to no PDF page: pages of converted documents, clipboards, cells.
#pragma once

#include "content/RichContent.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Doc.h"

#include <unordered_map>

namespace QV::Content {
class CRCProvider;
} // namespace QV::Content

namespace QV {

/// Stands in whatever makes such contents, and outlives the use of them: contents that somebody holds longer show what
/// they have, but nobody can ask for their place any more. A content that only the holder has is gone at once.
class CRCHolder {
public:
    CRCHolder();
    ~CRCHolder();
    CRCHolder(const CRCHolder&) = delete;
    CRCHolder& operator=(const CRCHolder&) = delete;

    ISmartPtr<Content::CRichContent> CreateRichContent(double width, double height, std::uint32_t options);
    /// For contents that come from elsewhere, such as markup. Whoever makes one holds it all the while: a content that
    /// only its provider has goes at once.
    void Add(const ISmartPtr<Content::CRCProvider>& provider);
    /// What a form shows. Without `document`, which is kept as long as the content is, of a copy of the form.
    ISmartPtr<Content::CRichContent> CreateItem(const ISmartPtr<PDF::CDoc>& document, PDF::IXOFormEx& form,
                                                std::uint32_t options);
    /// One for all contents of this holder.
    Content::CRichContent& GetClipboard();
    /// Has the PDF objects that these contents use. It is never saved.
    PDF::CDoc& GetDocument();
    std::size_t GetCount() const { return items_.size(); }

private:
    friend class Content::CRCProvider;

    ISmartPtr<PDF::CDoc> document_;
    std::unordered_map<Content::CRCProvider*, ISmartPtr<Content::CRCProvider>> items_;
    ISmartPtr<Content::CRichContent> clipboard_;
};

} // namespace QV

namespace QV::Content {

/// Knows the size of one such content, or the form that it was made from: then it is that form's content, with the y
/// axis pointing up.
class CRCProvider : public CRefCounter<IRefObject>, public IRichContentProvider {
public:
    CRCProvider(CRCHolder& holder, const ISmartPtr<CRichContent>& content, const qv_size& size);
    ~CRCProvider() override;

    void SetSource(const ISmartPtr<PDF::CDoc>& document, const ISmartPtr<PDF::IXOFormEx>& form);
    /// Changes go back into the form, or to where the content came from.
    virtual void SaveContent();
    CRCHolder& GetHolder() const { return holder_; }
    CRichContent& GetContent() const { return *content_; }

    // IRichContentProvider

    std::uint32_t GetProviderKind() const override
    {
        return ProviderKind::RichPage | (form_ ? ProviderKind::PDFContent : 0);
    }
    qv_rect GetBounds() const override { return form_ ? form_->GetBBox() : box_; }
    qv_matrix GetViewMatrix() const override { return form_ ? form_->GetDisplayMatrix(1, 0, 0, 0, 72) : qv_matrix(); }
    qv_matrix GetMatrix() const override { return form_ ? form_->GetMatrix() : qv_matrix(); }
    bool Resize(double width, double height, double left, double top) override;
    void ConvertContent(IRichContentEx& content) override;
    void Detach() noexcept override;
    bool IsCompatible(const IRichContentProvider& other) const override;
    ISmartPtr<IRichContentEx> GetHolderItem(PDF::IXOFormEx& form, std::uint32_t options) override;
    ISmartPtr<IRichContentEx> CreateContent(double width, double height, std::uint32_t options) override;
    ISmartPtr<IRichContentEx> GetClipboard() override;
    PDF::IDOMService* GetDocumentService() const override { return nullptr; }
    PDF::IDOMService* GetObjectsDocument() override;
    PDF::IXOFormEx* GetForm() override { return form_.Get(); }

private:
    CRCHolder& holder_;
    ISmartPtr<CRichContent> content_;
    qv_rect box_;
    ISmartPtr<PDF::CDoc> document_;
    ISmartPtr<PDF::IXOFormEx> form_;
};

} // namespace QV::Content
