// The PDF document.
#pragma once

#include "pdf/core/DocumentEx.h"
#include "pdf/core/Dom.h"
#include "platform/Kinds.h"
#include "platform/documents/BaseEventDocument.h"
#include "platform/documents/Undo.h"

namespace QV::PDF {

/// Holds little itself: what is in the file lives in its document service, which each load and reset replaces as a
/// whole. Each operation is defined in the folder that does its work.
class CDoc final : public CBaseEventDocument<IDocumentEx> {
public:
    static ISmartPtr<CDoc> Create() { return MakeRef<CDoc>(); }
    CDoc();
    ~CDoc() override;

    std::uint32_t GetKind() const override { return KindPDFDocument; }

    // IBaseDocument

    ISmartPtr<Viewer::IDocumentProvider> CreateViewable() override;
    ISmartPtr<ISearchProvider> CreateSearchProvider() override;
    ISmartPtr<IPrintProvider> CreatePrintProvider(const SPrintTarget& target) override;
    void Reset() override;
    bool IsAbridged() const override;

    // IDocumentEx

    std::u16string GetFileName() const override { return file_name_; }
    IDocProperties& GetProperties() override;
    IDocCollections& GetCollections() override;
    ISmartPtr<IPagesEx> GetPages() override;
    ISmartPtr<IOutlineItem> GetOutlines() override;
    ISmartPtr<INamedDestsEx> GetNamedDests() override;
    ISmartPtr<IFormFieldsEx> GetFormFields() override;
    ISmartPtr<ILayersEx> GetLayers() override;
    ISmartPtr<IEmbeddedFilesEx> GetEmbeddedFiles() override;
    ISmartPtr<IArticles> GetArticles() override;
    IOptimizer& GetOptimizer() override;
    ISmartPtr<IPortfolio> GetPortfolio(bool create) override;
    void RemovePortfolio() override;
    ISmartPtr<IOutlineItem> FindOutlineItemForPage(std::uint32_t page) override;

    void LoadFromStream(const ISmartPtr<ISequentialStream>& stream) override;
    void LoadFromFile(std::u16string_view path, std::uint32_t memory_limit) override;
    void LoadFromFileCopy(std::u16string_view path, std::uint32_t memory_limit) override;
    std::uint64_t LoadLinearized(const ISmartPtr<ISequentialStream>& stream, LinearizedPart part) override;
    void SelectRevision(std::uint32_t revision) override { dom_->SelectRevision(revision); }
    FileDamage GetDamage() override;

    std::uint64_t SaveToStream(const ISmartPtr<ISequentialStream>& stream) override;
    void SaveToFile(std::u16string_view path) override;
    bool CanSaveIncrementally() const override { return dom_->CanSaveIncrementally(); }
    std::uint64_t SaveIncrementalToStream(const ISmartPtr<ISequentialStream>& stream) override;
    void SaveIncrementalToFile(std::u16string_view path) override;

    void BeginAppend(IBaseDocument& source, std::uint32_t options) override;
    void AppendPage(std::uint32_t source_index, std::uint32_t target_index, std::uint32_t annotation_mask) override;
    void AppendPages(std::uint32_t target_index, std::uint32_t annotation_mask, ICombineProgress* progress) override;
    void EndAppend() override;
    void ConvertToPDFA(std::uint32_t level, std::uint32_t options, IPDFAMessages* messages) override;

    CDom& GetDOMService() override { return *dom_; }

    // For the library

    /// While a viewer shows this document, its undo stack records the edits. Held without a reference.
    void AddViewer(Viewer::IUndoOwner& viewer);
    void RemoveViewer(Viewer::IUndoOwner& viewer);

private:
    void OnAudienceChanged() override { dom_->SetEventSink(HasAudience() ? this : nullptr); }
    void LoadDom(const StreamPtr& stream, std::u16string_view path);
    std::unique_ptr<CDom> MakeDom();
    void ReplaceDom(std::unique_ptr<CDom> dom);
    void DisconnectViewers();
    /// For places that can't pass on what the host's sink throws: it goes to the log.
    void FireLastEvent(std::uint32_t code) noexcept;
    template<class Work>
    void SaveWithEvents(Work save);
    void CheckCanSave();
    void CheckCanSaveWhole();
    ISmartPtr<ICombiner> GetPendingCombiner() const;

    /// Renderings keep the one that they draw from, whatever becomes of the document.
    std::shared_ptr<CDom> dom_;
    ISmartPtr<ICombiner> combiner_;
    std::u16string file_name_;
    std::vector<Viewer::IUndoOwner*> viewers_;
};

} // namespace QV::PDF
