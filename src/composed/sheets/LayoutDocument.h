// The document of sheets.
#pragma once

#include "composed/sheets/Page.h"
#include "content/RCHolder.h"
#include "platform/documents/BaseEventDocument.h"
#include "platform/documents/DocumentProvider.h"
#include "platform/documents/DocumentTexts.h"
#include "platform/documents/ShownDocuments.h"
#include "platform/text/AutoText.h"

namespace QV::Layout {

/// Where a decoration is just being drawn.
struct SDecoPlace {
    std::uint32_t sheet = NoPage;
    /// `NoPage` for decorations of the whole sheet.
    std::uint32_t placeholder = NoPage;
    std::uint32_t placeholder_count = 0;
    std::uint32_t source_page = NoPage;
};

class CLayoutDocument final : public CBaseEventDocument<IDocument>, public Content::IAutoText, public IShowsDocuments {
public:
    ~CLayoutDocument() override { mark_->EndLife(); }

    std::uint32_t GetKind() const override { return KindLayoutDocument; }

    // IBaseDocument

    ISmartPtr<Viewer::IDocumentProvider> CreateViewable() override;
    ISmartPtr<ISearchProvider> CreateSearchProvider() override;
    ISmartPtr<IPrintProvider> CreatePrintProvider(const SPrintTarget& target) override;
    void Reset() override;

    // IDocument

    ISmartPtr<IBaseDocument> GetSource() const override { return source_; }
    void SetSource(const ISmartPtr<IBaseDocument>& document) override;
    std::uint32_t GetPageCount() const override { return std::uint32_t(sheets_.size()); }
    ISmartPtr<IPageEx> GetPage(std::uint32_t index) const override { return GetSheet(index); }
    ISmartPtr<IPageEx> AddPage(double width, double height) override;
    ISmartPtr<IPageEx> InsertPage(std::uint32_t index, double width, double height) override;
    void MovePage(std::uint32_t from, std::uint32_t to) override { MoveItem(sheets_, from, to); }
    void RemovePage(std::uint32_t index) override;
    std::uint32_t GetPageIndex(const IPageEx* page) const override;
    void CompactPage(std::uint32_t index) override;
    DecoPtr CreateDecoElement() override;
    ISmartPtr<IProvider> CreateProvider(ProviderType type) override;
    void SaveLayout(const StreamPtr& output, const ISmartPtr<IProvider>& provider, bool with_source) override;
    void LoadPages(const StreamPtr& input) override;
    void SaveProvider(const StreamPtr& output, const ISmartPtr<IProvider>& provider) override;
    ISmartPtr<IProvider> LoadProvider(const StreamPtr& input) override;

    // IAutoText

    bool ExpandAutoText(Content::IAutoTextMacro& pattern) override;

    std::vector<ISmartPtr<IBaseDocument>> ListShownDocuments() const override;

    // For sheets, providers and those who draw

    CLifeMark& GetLifeMark() const { return *mark_; }
    /// Null without a source.
    const ISmartPtr<Viewer::IDocumentProvider>& GetSourceViewable() const { return source_viewable_; }
    const ISmartPtr<CPage>& GetSheet(std::uint32_t index) const;
    /// All or none. Code 0x4003 for an index beyond the end.
    void InsertSheets(std::uint32_t index, const std::vector<ISmartPtr<CPage>>& sheets);
    /// Code 0x4007 for a document that shows this one.
    void CheckShown(const ISmartPtr<IBaseDocument>& document);
    /// Gives the texts of a decoration what they say at this place. Whether some of them depend on it.
    bool PrepareDecoration(IDecoElementEx& decoration, const SDecoPlace& place);
    /// What a form shows, as a decoration.
    DecoPtr CreateDecoFromForm(PDF::IXOFormEx& form);

private:
    std::u16string GetMarkText(char16_t mark) const;
    std::u16string GetSourceText(DocumentText text) const;
    std::u16string GetSourceLabel() const;

    ISmartPtr<CLifeMark> mark_ = MakeRef<CLifeMark>();
    /// Outlives the decorations of the sheets.
    CRCHolder holder_;
    ISmartPtr<IBaseDocument> source_;
    ISmartPtr<Viewer::IDocumentProvider> source_viewable_;
    std::vector<ISmartPtr<CPage>> sheets_;
    SDecoPlace place_;
    bool has_marks_ = false;
};

} // namespace QV::Layout
