// Pages of XPS documents on their way into PDF documents.
#include "pdf/content/PagesEx.h"
#include "pdf/core/DocumentEx.h"
#include "pdf/core/Dom.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/transform/combining/RCDocToPDFCombiner.h"
#include "xps/ViewableXPS.h"
#include "xps/convert/ContentToPDF.h"
#include "xps/pages/Links.h"

namespace QV::XPS {

namespace {

class CPagesForPDF final : public CRefCounter<IConvertedPages> {
public:
    CPagesForPDF(const ISmartPtr<CDocument>& document, PDF::IDOMService& target) : document_(document), shared_(target)
    {}

    std::uint32_t GetPageCount() const override { return document_->GetPageCount(); }
    std::uint32_t GetUnitsPerInch() const override { return 96; }
    void WritePage(std::uint32_t index, PDF::IPageEx& page) override;
    /// All are embedded: their text is written in numbers of glyphs, which mean nothing to another font.
    void FinishFonts(const std::vector<ISmartPtr<PDF::IPageEx>>&, bool, bool) override { shared_.FinishFonts(); }
    const Links& GetPageLinks(std::uint32_t index) const override;
    const std::u16string& GetPageLabelText(std::uint32_t) const override { return no_label_; }
    CRCOutline& GetOutline() override;
    const Properties& GetProperties() override { return no_properties_; }

private:
    void CopyOutline(const COutlineItem& from, CRCOutline& to) const;

    ISmartPtr<CDocument> document_;
    CSharedObjects shared_;
    /// Of the page that was asked for last.
    mutable Links links_;
    ISmartPtr<CRCOutline> outline_;
    std::u16string no_label_;
    Properties no_properties_;
};

void CPagesForPDF::WritePage(std::uint32_t index, PDF::IPageEx& page)
{
    constexpr double points = 72.0 / 96;
    const ISmartPtr<CPage> source = document_->GetOwnPage(index);
    const ISmartPtr<OPC::XmlPart> markup = source->GetXmlPart();
    const qv_rect area = source->GetArea();
    page.SetMediaBox({0, 0, area.width * points, area.height * points});
    const auto graphics = MakeRef<PDF::Content::CPDFGraphics>(page.GetDictionary());
    graphics->AssumeInitialState();
    graphics->Transform({points, 0, 0, -points, 0, area.height * points});
    const SMarkup root{markup->GetXmlDocument()->GetRoot(), source->GetFolder()};
    CContentToPDF(shared_, *graphics, CResourceStack(source->GetResources()), root, false, area).Convert();
    graphics->RestoreState();
    shared_.visuals.clear();
    PDF::IDictionary& dictionary = page.GetDictionary();
    PDF::IStreamObject* data = PDF::WriteStreamData(dictionary.GetOwner(), graphics->GetContentData());
    dictionary.Set("Contents", dictionary.GetFactory().MakeReference(data));
}

const IConvertedPages::Links& CPagesForPDF::GetPageLinks(std::uint32_t index) const
{
    links_.clear();
    const ILinksEx& links = document_->GetOwnPage(index)->GetOwnLinks();
    for (std::uint32_t number = 0; number < links.GetCount(); ++number) {
        const ISmartPtr<ILinkEx> link = links.GetLink(number);
        if (!link->IsInternal()) {
            if (const std::u16string uri = link->GetExternalUri(); !uri.empty())
                links_.push_back(MakeRef<Viewer::CHotSpotExtLink>(uri, link->GetRect()));
            continue;
        }
        qv_point point;
        const std::int32_t page = link->GetDestination(point);
        if (page >= 0 && link->GetTargetDocument().Get() == document_.Get())
            links_.push_back(MakeRef<Viewer::CHotSpotLocalLink>(SBookmark{std::uint32_t(page), point},
                                                                link->GetTargetName(), link->GetRect()));
    }
    return links_;
}

CRCOutline& CPagesForPDF::GetOutline()
{
    if (outline_) return *outline_;
    outline_ = MakeRef<CRCOutline>(u"");
    CDocStructure* structure = document_->GetStructure(false);
    if (structure && structure->GetOutline({})) CopyOutline(*structure->GetOwnOutline(), *outline_);
    outline_->RemoveEmptyItems();
    return *outline_;
}

void CPagesForPDF::CopyOutline(const COutlineItem& from, CRCOutline& to) const
{
    for (const ISmartPtr<COutlineItem>& item : from.GetChildren()) {
        CRCOutline& copy = to.AddChild(item->GetDescription());
        qv_point point;
        if (!item->IsLocalTarget()) {
            if (const std::u16string uri = item->GetExternalTarget(); !uri.empty()) copy.SetExternalLink(uri);
        } else if (const std::int32_t page = item->GetDestination(point);
                   page >= 0 && item->GetTargetDocument().Get() == document_.Get()) {
            copy.SetLocalLink({std::uint32_t(page), point}, item->GetTargetName());
        }
        CopyOutline(*item, copy);
    }
}

} // namespace

ISmartPtr<ICombiner> CViewableXPS::CreateCombinerToPDF(IBaseDocument& target, std::uint32_t options)
{
    auto* document = dynamic_cast<PDF::IDocumentEx*>(&target);
    if (!document) return nullptr;
    const auto pages = MakeRef<CPagesForPDF>(document_, document->GetDOMService());
    return MakeRef<PDF::CRCDocToPDFCombiner>(document_, *pages, *document, options);
}

} // namespace QV::XPS
