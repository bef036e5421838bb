// Pages of XPS documents on their way into PDF documents.
#include "base/Guards.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/XPSPages.h"
#include "pdf/core/DocumentEx.h"
#include "pdf/core/Dom.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/transform/combining/RCDocToPDFCombiner.h"
#include "platform/Limits.h"
#include "platform/Log.h"
#include "xps/Package.h"
#include "xps/ViewableXPS.h"
#include "xps/convert/ContentToPDF.h"
#include "xps/pages/Links.h"

#include <map>
#include <set>

namespace QV::XPS {

namespace {

/// Pages count through all documents, so that links lead from one to another.
class CPagesForPDF final : public CRefCounter<IConvertedPages> {
public:
    CPagesForPDF(std::vector<ISmartPtr<CDocument>> documents, PDF::IDOMService& target)
        : documents_(std::move(documents)),
          shared_(target)
    {}

    std::uint32_t GetPageCount() const override;
    std::uint32_t GetUnitsPerInch() const override { return 96; }
    void WritePage(std::uint32_t index, PDF::IPageEx& page) override;
    void FinishFonts(const std::vector<ISmartPtr<PDF::IPageEx>>&, bool, bool) override { shared_.EmbedFonts(); }
    const Links& GetPageLinks(std::uint32_t index) const override;
    const std::u16string& GetPageLabelText(std::uint32_t) const override { return no_label_; }
    CRCOutline& GetOutline() override;
    bool DoBookmarksNeedLinks() const override { return false; }
    const Properties& GetProperties() override { return no_properties_; }

private:
    void FillPage(CPage& source, PDF::IPageEx& page);
    void CopyOutline(const COutlineItem& from, CRCOutline& to) const;
    ISmartPtr<CPage> GetPage(std::uint32_t index) const;
    /// Nothing for a page that isn't among these.
    std::optional<std::uint32_t> FindPage(const IDocumentEx* document, std::int32_t page) const;
    /// Where one lies that several pages may show; another document may mean other places by its links.
    using Name = std::pair<const IDocumentEx*, std::string>;
    static Name GetName(const CPage& page) { return {&page.GetDocument(), page.GetPartName()}; }

    std::vector<ISmartPtr<CDocument>> documents_;
    std::set<std::uint32_t> damaged_pages_;
    struct SWritten {
        ISmartPtr<CPage> source;
        ISmartPtr<PDF::IPageEx> page;
    };
    std::map<Name, SWritten> written_;
    CStepBudget repeated_pages_{QV::Limits::LaidOutPages};
    PDF::CPageResourceCache shared_;
    /// Of the page that was asked for last.
    mutable Links links_;
    ISmartPtr<CRCOutline> outline_;
    std::u16string no_label_;
    Properties no_properties_;
};

std::uint32_t CPagesForPDF::GetPageCount() const
{
    std::uint32_t count = 0;
    for (const ISmartPtr<CDocument>& document : documents_) count += document->GetPageCount();
    return count;
}

ISmartPtr<CPage> CPagesForPDF::GetPage(std::uint32_t index) const
{
    for (const ISmartPtr<CDocument>& document : documents_) {
        if (index < document->GetPageCount()) return document->GetOwnPage(index);
        index -= document->GetPageCount();
    }
    ThrowError(Error::OutOfRange);
}

std::optional<std::uint32_t> CPagesForPDF::FindPage(const IDocumentEx* document, std::int32_t page) const
{
    std::uint32_t before = 0;
    for (const ISmartPtr<CDocument>& candidate : documents_) {
        if (candidate.Get() == document) return page < 0 ? std::nullopt : std::optional(before + std::uint32_t(page));
        before += candidate->GetPageCount();
    }
    return std::nullopt;
}

void CPagesForPDF::FillPage(CPage& source, PDF::IPageEx& page)
{
    const auto known = written_.find(GetName(source));
    if (known == written_.end()) {
        PDF::FillPageFromXPS(page, source, &shared_);
        // They are needed once all pages are there, and this one's markup need not be read again then.
        source.GetOwnLinks();
        written_[GetName(source)] = {ISmartPtr<CPage>(&source), ISmartPtr<PDF::IPageEx>(&page)};
        return;
    }
    // Each page gets links of its own.
    repeated_pages_.Take(1 + known->second.source->GetOwnLinks().GetCount());
    PDF::IDictionary &first = known->second.page->GetDictionary(), &repeated = page.GetDictionary();
    page.SetMediaBox(known->second.page->GetMediaBox());
    for (const std::string_view key : {"Contents", "Resources"})
        if (PDF::IObject* value = first.Get(key)) {
            PDF::MakeIndirect(value);
            repeated.Set(key, repeated.GetFactory().MakeReference(value));
        }
}

void CPagesForPDF::WritePage(std::uint32_t index, PDF::IPageEx& page)
{
    const ISmartPtr<CPage> source = GetPage(index);
    try {
        FillPage(*source, page);
    } catch (const CException& error) {
        // One damaged page doesn't take the others along: a blank one has its place, so that links lead where they did.
        if (error.GetCode() != Error::InvalidFormat || !damaged_pages_.insert(index).second ||
            damaged_pages_.size() == GetPageCount())
            throw;
        Log::WriteLine(1, "XPS page can't be read: ", index + 1);
        if (page.GetMediaBox().IsEmpty()) page.SetMediaBox({0, 0, 612, 792});
    }
}

const IConvertedPages::Links& CPagesForPDF::GetPageLinks(std::uint32_t index) const
{
    links_.clear();
    if (damaged_pages_.contains(index)) return links_;
    const ISmartPtr<CPage> page = GetPage(index);
    const auto written = written_.find(GetName(*page));
    const ILinksEx& links = (written == written_.end() ? *page : *written->second.source).GetOwnLinks();
    for (std::uint32_t number = 0; number < links.GetCount(); ++number) {
        const ISmartPtr<ILinkEx> link = links.GetLink(number);
        if (!link->IsInternal()) {
            if (const std::u16string uri = link->GetExternalUri(); !uri.empty())
                links_.push_back(MakeRef<Viewer::CHotSpotExtLink>(uri, link->GetRect()));
            continue;
        }
        qv_point point;
        const std::int32_t target = link->GetDestination(point);
        if (const auto found = FindPage(link->GetTargetDocument().Get(), target))
            links_.push_back(
                MakeRef<Viewer::CHotSpotLocalLink>(SBookmark{*found, point}, link->GetTargetName(), link->GetRect()));
    }
    return links_;
}

CRCOutline& CPagesForPDF::GetOutline()
{
    if (outline_) return *outline_;
    outline_ = MakeRef<CRCOutline>(u"");
    for (const ISmartPtr<CDocument>& document : documents_) {
        // Addresses among its bookmarks would come without any page.
        const auto first = written_.lower_bound({document.Get(), {}});
        if (first == written_.end() || first->first.first != document.Get()) continue;
        CDocStructure* structure = document->FindStructure();
        if (structure && structure->GetOutline({})) CopyOutline(*structure->GetOwnOutline(), *outline_);
    }
    outline_->RemoveEmptyItems();
    return *outline_;
}

void CPagesForPDF::CopyOutline(const COutlineItem& from, CRCOutline& to) const
{
    for (const ISmartPtr<COutlineItem>& item : from.GetChildren()) {
        const std::u16string title = item->GetDescription();
        if (title.empty()) {
            // Nobody could see it; what lies below takes its place.
            CopyOutline(*item, to);
            continue;
        }
        CRCOutline& copy = to.AddChild(title);
        qv_point point;
        if (!item->IsLocalTarget()) {
            if (const std::u16string uri = item->GetExternalTarget(); !uri.empty()) copy.SetExternalLink(uri);
        } else if (const std::int32_t target = item->GetDestination(point);
                   const auto page = FindPage(item->GetTargetDocument().Get(), target)) {
            copy.SetLocalLink({*page, point}, item->GetTargetName());
        }
        CopyOutline(*item, copy);
    }
}

ISmartPtr<ICombiner> CreateCombiner(IPackageEx& package, std::vector<ISmartPtr<CDocument>> documents,
                                    IBaseDocument& target, std::uint32_t options)
{
    auto* document = dynamic_cast<PDF::IDocumentEx*>(&target);
    if (!document) return nullptr;
    const auto pages = MakeRef<CPagesForPDF>(std::move(documents), document->GetDOMService());
    return MakeRef<PDF::CRCDocToPDFCombiner>(ISmartPtr<IBaseDocument>(&package), *pages, *document, options);
}

} // namespace

ISmartPtr<ICombiner> CViewableXPS::CreateCombinerToPDF(IBaseDocument& target, std::uint32_t options)
{
    return CreateCombiner(*package_, {document_}, target, options);
}

ISmartPtr<ICombiner> CPackage::CreateCombinerToPDF(IBaseDocument& target, std::uint32_t options)
{
    std::vector<ISmartPtr<CDocument>> documents;
    for (std::uint32_t index = 0; index < GetDocuments().GetDocumentCount(); ++index)
        documents.push_back(GetDocuments().GetOwnDocument(index));
    return CreateCombiner(*this, std::move(documents), target, options);
}

} // namespace QV::XPS
