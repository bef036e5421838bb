// What pages and forms do alike with their editable content.
#pragma once

#include "pdf/content/operators/ContentStream.h"
#include "pdf/content/xoforms/ContentHolder.h"
#include "pdf/core/objects/Containers.h"

namespace QV::PDF {

class CContentProvider : public QV::Content::IRichContentProvider {
public:
    CContentProvider(const CContentProvider&) = delete;
    CContentProvider& operator=(const CContentProvider&) = delete;

    std::uint32_t GetProviderKind() const final { return QV::Content::ProviderKind::PDFContent; }
    void Detach() noexcept final;
    bool IsCompatible(const QV::Content::IRichContentProvider& other) const override;
    ISmartPtr<QV::Content::IRichContentEx> GetHolderItem(IXOFormEx& form, std::uint32_t options) final;
    ISmartPtr<QV::Content::IRichContentEx> CreateContent(double width, double height, std::uint32_t options) final;
    ISmartPtr<QV::Content::IRichContentEx> GetClipboard() final;
    IDOMService* GetDocumentService() const final { return &GetContentOwner().GetOwner(); }
    /// The page or form dictionary.
    virtual IDictionary& GetContentOwner() const = 0;

protected:
    CContentProvider() = default;
    ~CContentProvider();

    /// Takes what the objects were written as. Null: there are none left.
    virtual void TakeContent(const ISmartPtr<Content::CContentStream>& content, IObject* resources) = 0;

    bool HasRichContent() const { return rich_content_ != nullptr; }
    bool HasPendingObjects() const { return rich_content_ && rich_content_->IsModified() && !rich_content_->IsSaved(); }
    /// The one that is there, or a new one. `is_new` says which.
    ISmartPtr<QV::Content::IRichContentEx> TakeRichContent(std::uint32_t options, bool& is_new);
    /// Edits of objects become content. Whoever reads, copies or rewrites content or resources calls it first. False
    /// when nothing was waiting. If it fails, everything is as it was.
    bool WriteObjects();
    void WriteObjects(QV::Content::IRichContentEx& objects,
                      QV::Content::AutoTextFate auto_text = QV::Content::AutoTextFate::StaysField);
    /// Before the content changes. Objects that are edited later bring names of their own, which no step records: with
    /// the old content its names have to come back.
    void RecordResources();
    /// The content was rewritten without the objects.
    void DropObjects()
    {
        if (rich_content_) rich_content_->DropPendingChanges();
    }

private:
    static bool LeadsTo(IObject& from, const IObject& wanted);

    ISmartPtr<QV::Content::IRichContentEx> rich_content_;
};

} // namespace QV::PDF
