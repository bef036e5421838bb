// Presentations as pages of the right size: what is on the slides isn't drawn.
#include "codecs/packages/OpcRelationships.h"
#include "content/objects/RichGroup.h"
#include "content/paint/Path.h"
#include "ooxml/BaseDocument.h"
#include "ooxml/Limits.h"
#include "ooxml/Markup.h"
#include "ooxml/package/PackageParts.h"

namespace QV::OOXML {

using namespace Content;

static qv_size ReadSlideSize(const XML::Node* root)
{
    constexpr double units_per_point = 12700;
    constexpr qv_size usual{720, 540};
    const XML::Node* element = FindChild(root, u"sldSz");
    const auto read = [&](std::u16string_view name) {
        return std::min(GetDoubleAttribute(element, name).value_or(0) / units_per_point, Limits::PageSide);
    };
    const qv_size size{read(u"cx"), read(u"cy")};
    return size.width > 0 && size.height > 0 ? size : usual;
}

static void AddSlide(CRCDocProvider& pages, const qv_size& size)
{
    const ISmartPtr<CRichContent> page = pages.AddPage(size.width, size.height, false);
    CPath& clip = CPath::Create(*page);
    clip.AddRectangle({0, 0, size}, false, true);
    clip.SetNonZero(true);
    page->GetCollection().Append<CRichGroup>().SetClip(&clip);
}

ISmartPtr<CBaseDocument> CPPointPresentation::CreateDocument(ICombineProgress* progress)
{
    const ISmartPtr<OPC::XmlPart> main = GetMainPart();
    if (!main) ThrowError(Error::InvalidFormat);
    ISmartPtr<CBaseDocument> document = MakeRef<CBaseDocument>();
    CRCDocProvider& pages = document->GetProvider();
    const XML::Node* root = main->GetXmlDocument()->GetRoot();
    const ISmartPtr<OPC::RelsPart> relationships = GetPackage().GetRelsPart(GetMainPartName(), false);
    if (!root || !relationships) return document;
    const qv_size size = ReadSlideSize(root);
    for (const XML::Node& slide : CElements(FindChild(root, u"sldIdLst"))) {
        if (slide.GetLocalName() != u"sldId") continue;
        const XML::Attribute* id = XML::FindAttribute(&slide, u"id", RelationshipsNamespace);
        const std::string part = id ? relationships->GetPartById(id->GetValue()) : "";
        if (part.empty() || !GetPackage().PartExists(part)) continue;
        if (progress && !progress->OnPage(pages.GetPageCount(), 0)) break;
        AddSlide(pages, size);
    }
    return document;
}

} // namespace QV::OOXML
