/*
 * Shows a selection of another document's pages as a document of its own. The selection is kept as
 * text and turned into page indexes only when pages are asked for, and again whenever the source's
 * page count differs from the last one seen. Page lookups therefore go through `GetPages` before
 * they touch `pages_`.
 */
#include "composed/FragmentDocument.h"

#include "composed/MappedDocument.h"
#include "platform/App.h"

namespace QV {

namespace {

class CFragmentDocument final : public CMappedDocument<IFragmentDocument> {
public:
    std::uint32_t GetKind() const override { return KindFragmentDocument; }

    ISmartPtr<Viewer::IDocumentProvider> CreateViewable() override
    {
        if (!source_) ThrowError(Error::InvalidUse);
        return CMappedDocument::CreateViewable();
    }
    void Reset() override
    {
        source_ = nullptr;
        viewable_ = nullptr;
        // The text in `range_` may stay: without a viewable the count is 0, which equals the
        // stored one, so it isn't parsed.
        SetPages({}, 0);
    }

    void SetSource(const ISmartPtr<IBaseDocument>& document, std::u16string_view pages) override
    {
        if (!document) return Reset();
        CheckShown(document);
        // This and the check before it can throw, so they come before the other fields change and
        // the old selection survives.
        viewable_ = document->CreateViewable();
        source_ = document;
        range_ = pages;
        // A stored count of 0 makes the next `GetPages` parse the new text, once the source has
        // pages.
        SetPages({}, 0);
    }
    ISmartPtr<IBaseDocument> GetSourceDocument() const override { return source_; }
    std::uint32_t GetSourcePageIndex(std::uint32_t page) override
    {
        // Throws for a page that isn't there, before it could be noted as used.
        const std::uint32_t source_page = GetSourcePage(page).page;
        OnPageUsed(page);
        return source_page;
    }
    std::uint32_t GetFragmentPageIndex(std::uint32_t source_page) override
    {
        const std::optional<std::uint32_t> page = FindPage(*this, source_page, 0);
        if (!page) ThrowError(Error::InvalidParam);
        return *page;
    }
    void ReleasePage(std::uint32_t page) override
    {
        const std::uint32_t source_page = GetSourcePage(page).page;
        // `viewable_` can't be null here, as there are no pages without it and the line above
        // would have thrown.
        viewable_->ReleasePage(source_page);
    }

    std::uint32_t GetPageCount() override { return std::uint32_t(GetPages().size()); }
    SSourcePage GetSourcePage(std::uint32_t page) override
    {
        if (page >= GetPages().size()) ThrowError(Error::OutOfRange);
        return {source_, pages_[page], viewable_};
    }
    std::optional<std::uint32_t> FindPage(const IBaseDocument&, std::uint32_t page, std::uint32_t) override
    {
        // A page may be selected more than once, and the first place counts: in 4, 2, 4 source
        // page 4 is found at 0.
        const auto found = std::ranges::find(GetPages(), page);
        return found == pages_.end() ? std::nullopt : std::optional(std::uint32_t(found - pages_.begin()));
    }
    std::vector<ISmartPtr<IBaseDocument>> ListShownDocuments() const override { return {source_}; }

private:
    void SetPages(std::vector<std::uint32_t> pages, std::uint32_t source_count)
    {
        pages_ = std::move(pages);
        source_count_ = source_count;
        // The same page number may now show another source page, so what was noted about its use
        // no longer holds.
        usage_.Clear();
    }
    const std::vector<std::uint32_t>& GetPages()
    {
        const std::uint32_t count = viewable_ ? viewable_->GetPageCount() : 0;
        if (count != source_count_) SetPages(Print::ParsePageRange(range_, count), count);
        return pages_;
    }

    ISmartPtr<IBaseDocument> source_;
    ISmartPtr<Viewer::IDocumentProvider> viewable_;
    std::u16string range_;
    /// Indexes in the source, and how many pages that had when they were found.
    std::vector<std::uint32_t> pages_;
    std::uint32_t source_count_ = 0;
};

} // namespace

ISmartPtr<IFragmentDocument> CAppFactory::CreateFragmentDocument()
{
    return MakeRef<CFragmentDocument>();
}

} // namespace QV
