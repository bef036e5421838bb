#include "xps/convert/RCtoXPS.h"

#include "codecs/packages/OpcRelationships.h"
#include "content/Objects.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/drawing/PDFGraphics.h"
#include "pdf/core/Doc.h"
#include "pdf/core/objects/StreamData.h"
#include "xps/Document.h"
#include "xps/Package.h"
#include "xps/convert/PDFToMarkup.h"
#include "xps/pages/Links.h"

namespace QV::XPS {

/// As content, in which objects of all documents can be written. It is one way for everything that they show.
static ISmartPtr<PDF::IPageEx> WriteAsContent(Content::IRichContentEx& objects, const qv_size& size,
                                              PDF::CDoc& document)
{
    constexpr double points = 72.0 / 96;
    const ISmartPtr<PDF::IPageEx> page = document.GetPages()->InsertPage(0);
    page->SetMediaBox({0, 0, size.width * points, size.height * points});
    const auto graphics = MakeRef<PDF::Content::CPDFGraphics>(page->GetDictionary());
    const qv_matrix place = page->GetDisplayMatrix(1, 0, 0, 0, 96).GetInverse();
    Content::WriteRichContent(objects, *graphics, place, false, Content::AutoTextFate::BecomesText);
    graphics->EndText();
    PDF::IDictionary& dictionary = page->GetDictionary();
    PDF::IStreamObject* data = PDF::WriteStreamData(dictionary.GetOwner(), graphics->GetContentData());
    dictionary.Set("Contents", dictionary.GetFactory().MakeReference(data));
    return page;
}

/// What leads from the page, and to it, lies above all that it shows from now on.
class CKeptLinks {
public:
    explicit CKeptLinks(CPage& page) : links_(page.GetOwnLinks()), places_(links_.GetNamedPlaces())
    {
        for (std::uint32_t index = 0; index < links_.GetCount(); ++index) kept_.push_back(links_.GetLink(index));
        for (const ISmartPtr<ILinkEx>& link : kept_) targets_.emplace_back(link->GetUri(), link->GetRect());
    }
    void Write()
    {
        links_.Reload();
        for (const auto& [uri, area] : targets_) links_.AddLink(uri, area);
        for (const auto& [name, point] : places_) links_.AddNamedArea(name, point);
    }

private:
    CLinks& links_;
    std::map<std::u16string, qv_point> places_;
    std::vector<ISmartPtr<ILinkEx>> kept_;
    std::vector<std::pair<std::u16string, qv_rect>> targets_;
};

/// What lies beside the page stays: it may be moved, or the page get larger.
static qv_rect GetKeptArea(Content::IRichContentEx& objects, const qv_rect& page)
{
    qv_rect area = QueryInterface<Content::IRichContent>(&objects)->GetObjectsBounds();
    // Straight lines have an area, too.
    area.InflateXY(1, 1);
    area.UnionNonEmpty(page);
    return area;
}

void WriteObjects(Content::IRichContentEx& objects, CPage& page)
{
    CKeptLinks links(page);
    const ISmartPtr<PDF::CDoc> document = PDF::CDoc::Create();
    const qv_rect area = GetKeptArea(objects, page.GetArea());
    // New pages get their size when it pleases the host.
    const ISmartPtr<PDF::IPageEx> content =
        WriteAsContent(objects, page.GetArea().IsEmpty() ? area.GetSize() : page.GetSize(), *document);

    const ISmartPtr<OPC::XmlPart> part = page.GetXmlPart();
    const XML::DocumentPtr old = part->GetXmlDocument(), markup = MakeRef<XML::Document>();
    markup->CopyFrom(*old, false);
    markup->GetRoot()->CopyFrom(*old->GetRoot(), false);
    CPartsFromPDF parts(document->GetDOMService(), page.GetResources());
    parts.ContinuePage(page);
    CPDFToMarkup writer(parts, *content,
                        {*markup->GetRoot(), std::string(page.GetFolder()), area, page.GetResources(), page.GetArea()},
                        0);
    writer.Convert();
    parts.FinishFonts();

    page.GetOwnDocument().GetOwner().GetLeftoverParts().Note(page.GetPartName());
    part->ExchangeDocument(markup);
    const ISmartPtr<OPC::RelsPart> relationships = part->GetRelsPart(true);
    const Format format = page.GetOwnDocument().GetOwner().GetFormat();
    // The story tells of elements that are gone.
    for (const Word word : {Word::RequiredResource, Word::StoryFragments})
        for (const std::u16string_view type = GetNamespace(format, word);
             !relationships->GetTargetByType(type).empty();)
            relationships->RemoveByType(type);
    writer.ListResources(page);
    links.Write();
}

} // namespace QV::XPS
