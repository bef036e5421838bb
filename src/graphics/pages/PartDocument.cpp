// The pages of one part of a PDF document, as a document.
#include "graphics/printing/PrintProvider.h"
#include "pdf/core/Doc.h"
#include "pdf/navigation/DocParts.h"
#include "platform/documents/MappedPages.h"
#include "platform/documents/TextSearch.h"

namespace QV::PDF {

namespace {

class CPartDocument final : public CBaseEventDocument<IPartDocument>, public IPageMap {
public:
    CPartDocument(IDocumentEx& document, IDocPart& part) : document_(&document), part_(&part) {}

    std::uint32_t GetKind() const override { return KindPartDocument; }

    ISmartPtr<Viewer::IDocumentProvider> CreateViewable() override
    {
        if (!document_) ThrowError(Error::InvalidUse);
        return MakeRef<Viewer::CMappedViewable>(*this);
    }
    ISmartPtr<ISearchProvider> CreateSearchProvider() override { return MakeRef<CSearchProvider>(CreateViewable()); }
    ISmartPtr<IPrintProvider> CreatePrintProvider(const SPrintTarget& target) override
    {
        return MakeRef<Print::CPrintProvider>(CreateViewable(), target);
    }
    void Reset() override { document_ = nullptr; }
    ISmartPtr<IDocumentEx> GetPDFDocument() const override { return document_; }
    ISmartPtr<IDocPart> GetDocPart() const override { return part_; }
    void ReleasePage(std::uint32_t page) override { CreateViewable()->ReleasePage(page); }

    std::uint32_t GetPageCount() override { return std::uint32_t(GetPages().size()); }
    SSourcePage GetSourcePage(std::uint32_t page) override
    {
        if (page >= GetPages().size()) ThrowError(Error::OutOfRange);
        return {document_, pages_[page]};
    }
    std::optional<std::uint32_t> FindPage(const IBaseDocument&, std::uint32_t page, std::uint32_t) override
    {
        const auto found = std::ranges::find(GetPages(), page);
        return found == pages_.end() ? std::nullopt : std::optional(std::uint32_t(found - pages_.begin()));
    }

private:
    const std::vector<std::uint32_t>& GetPages()
    {
        if (!document_) {
            pages_.clear();
            return pages_;
        }
        const CLifeMark& mark = QueryInterface<IDocObject>(part_.Get())->GetObject().GetFactory().GetLifeMark();
        if (stamp_ != mark.GetChangeNumber()) pages_ = ListPages(*part_);
        stamp_ = mark.GetChangeNumber();
        return pages_;
    }

    ISmartPtr<IDocumentEx> document_;
    ISmartPtr<IDocPart> part_;
    /// Indexes in the PDF document, and the change number of that when they were found.
    std::vector<std::uint32_t> pages_;
    std::optional<std::uint64_t> stamp_;
};

} // namespace

ISmartPtr<IPartDocument> CreatePartDocument(IDocumentEx& document, IDocPart& part)
{
    GetDictionaryOf(part, document.GetCollections().GetCatalog());
    return MakeRef<CPartDocument>(document, part);
}

} // namespace QV::PDF
