/*
 * Opens the markup of a page on demand and keeps size and language apart from it, so that they can
 * be asked for while the page is unloaded. GetXmlPart is the way to the markup for reading and for
 * changes: it saves pending object edits, loads the part and tells the document that the page is
 * in use. NeedHeader reads the root alone and keeps no part. After Detach, whatever goes through
 * GetOwnDocument throws.
 */
#include "xps/pages/Page.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "xps/Document.h"
#include "xps/Limits.h"
#include "xps/Values.h"
#include "xps/pages/Links.h"

namespace QV::XPS {

CPage::CPage(CDocument& document, std::string part_name) : document_(&document), part_name_(std::move(part_name)) {}

CPage::~CPage() = default;

IDocumentEx& CPage::GetDocument() const
{
    return GetOwnDocument();
}

CResources& CPage::GetResources() const
{
    return GetOwnDocument().GetResources();
}

void CPage::Detach()
{
    // Links and objects let go first, while GetOwnDocument still answers; it throws once document_
    // is null.
    if (links_) links_->Clear();
    LeaveObjects();
    document_ = nullptr;
    part_ = nullptr;
}

// Markup

ISmartPtr<OPC::XmlPart> CPage::OpenPart() const
{
    const ISmartPtr<OPC::XmlPart> part = GetResources().GetPackage().OpenXmlPart(part_name_);
    // InvalidFormat marks a damaged page, which callers such as CNamedDests::GetTarget put up
    // with.
    if (!part) ThrowError(Error::InvalidFormat);
    return part;
}

ISmartPtr<OPC::XmlPart> CPage::GetXmlPart()
{
    // Throws for a detached page before anything is saved or loaded.
    CDocument& document = GetOwnDocument();
    SaveObjects();
    if (!part_) {
        const ISmartPtr<OPC::XmlPart> part = OpenPart();
        XML::Node* root = part->GetXmlDocument()->GetRoot();
        if (!root) ThrowError(Error::InvalidFormat);
        // Read just once: SetSize and SetLanguage keep the fields in step with the markup, so
        // loading the page again needn't.
        if (!has_header_) ReadHeader(*root);
        part_ = part;
    }
    // Held here as well, so that the answer stays valid even if part_ is set to null during
    // TouchPage.
    const ISmartPtr<OPC::XmlPart> part = part_;
    document.TouchPage(*this);
    return part;
}

void CPage::Unload()
{
    if (!part_) return;
    OPC::Package& parts = GetResources().GetPackage();
    // Asked before the page is flushed, while the part still knows of its changes.
    const ISmartPtr<OPC::RelsPart> relationships = part_->IsModified() ? part_->GetRelsPart(false) : nullptr;
    parts.FlushPart(*part_, false);
    // They would stay in memory until the package is saved.
    if (const auto part = relationships ? parts.GetXmlPart(relationships->GetName()) : nullptr)
        parts.FlushPart(*part, false);
    part_ = nullptr;
}

/// Whole units. Without the attribute the page has no size yet.
static double ReadSide(const XML::Node& root, std::u16string_view name)
{
    if (!root.FindAttribute(name)) return 0;
    // 816.7 gives 816, and 0.4 gives 1, since a side that is stated is never less than one unit.
    return std::clamp(std::trunc(ParseNumberText(root.GetAttributeValue(name))), 1.0, Limits::PageSide);
}

void CPage::ReadHeader(const XML::Node& root)
{
    size_ = {ReadSide(root, u"Width"), ReadSide(root, u"Height")};
    language_ = root.GetAttributeValue(u"xml:lang");
    has_header_ = true;
}

void CPage::NeedHeader()
{
    GetOwnDocument();
    if (has_header_) return;
    // Neither sets part_ nor calls TouchPage, so asking for the sizes of many pages doesn't keep
    // them loaded. The pointer holds the tree while its root is read.
    const XML::DocumentPtr document = OpenPart()->GetXmlDocument(true);
    XML::Node* root = document->GetRoot();
    if (!root) ThrowError(Error::InvalidFormat);
    ReadHeader(*root);
}

CLinks& CPage::GetOwnLinks()
{
    GetOwnDocument();
    // The constructor of CLinks reads the page. If that throws, links_ stays null and the next
    // call tries again.
    if (!links_) links_ = std::make_unique<CLinks>(*this);
    return *links_;
}

ILinksEx& CPage::GetLinks()
{
    return GetOwnLinks();
}

// What the root says

const qv_size& CPage::GetSize()
{
    NeedHeader();
    return size_;
}

void CPage::SetSize(const qv_size& size)
{
    // A new page gets its width before it has a height.
    const auto is_good = [](double side) { return side == 0 || (side >= 1 && side <= Limits::PageSide); };
    // Checked before the markup is opened, so a bad size changes nothing.
    if (!is_good(size.width) || !is_good(size.height)) ThrowError(Error::InvalidParam);
    const ISmartPtr<OPC::XmlPart> part = GetXmlPart();
    XML::Node& root = *part->GetXmlDocument()->GetRoot();
    // Cut to whole units as ReadSide does, so that the field and the attributes agree: 816.7 is
    // kept and written as 816.
    size_ = {std::trunc(size.width), std::trunc(size.height)};
    root.SetAttributeInt(u"Width", std::int32_t(size_.width));
    root.SetAttributeInt(u"Height", std::int32_t(size_.height));
    // The boxes were measured for the old size. Without its attribute, GetContentBox answers the
    // whole page.
    root.RemoveAttribute(u"ContentBox");
    root.RemoveAttribute(u"BleedBox");
    GetOwnDocument().GetEvents().FirePageEvent(DocEvent::PageChanged, this);
}

qv_rect CPage::GetContentBox()
{
    const ISmartPtr<OPC::XmlPart> part = GetXmlPart();
    const XML::Node& root = *part->GetXmlDocument()->GetRoot();
    return ParseRect(root.GetAttributeValue(u"ContentBox")).value_or(GetArea());
}

std::u16string CPage::GetLanguage()
{
    NeedHeader();
    return language_;
}

void CPage::SetLanguage(std::u16string_view language)
{
    const ISmartPtr<OPC::XmlPart> part = GetXmlPart();
    part->GetXmlDocument()->GetRoot()->SetAttribute(u"xml:lang", language);
    language_ = language;
}

/// Story fragments and dictionaries, which speak the page's language.
static void ConvertPart(OPC::XmlPart& part, std::string_view type, Format format)
{
    // Story fragments get a new default namespace on their root and nothing else; dictionaries go
    // the same way as the page's own markup.
    if (type != ContentType::StoryFragments && type != ContentType::Dictionary) return;
    XML::Node* root = part.GetXmlDocument()->GetRoot();
    if (!root) return;
    if (type == ContentType::StoryFragments)
        root->SetAttribute(u"xmlns", GetNamespace(format, Word::DocumentStructure));
    if (type == ContentType::Dictionary) ConvertMarkup(*root, GetFolder(part.GetName()), format);
}

void CPage::ConvertFlavour(Format format)
{
    const ISmartPtr<OPC::XmlPart> part = GetXmlPart();
    OPC::Package& parts = GetResources().GetPackage();
    ConvertMarkup(*part->GetXmlDocument()->GetRoot(), GetFolder(), format);
    const ISmartPtr<OPC::RelsPart> relationships = part->GetRelsPart(false);
    if (!relationships) return;
    // The relationships name the family in their types, so they have to change with the markup.
    for (const Word word : {Word::RequiredResource, Word::PrintTicket, Word::StoryFragments})
        relationships->ReplaceType(GetOtherNamespace(format, word), GetNamespace(format, word));
    for (const std::string& name : relationships->ListParts()) {
        const ISmartPtr<OPC::XmlPart> resource = parts.GetXmlPart(name);
        // Pictures and fonts aren't XML and have nothing to convert.
        if (!resource) continue;
        try {
            ConvertPart(*resource, parts.GetContentType(name).value_or(std::string()), format);
        } catch (const CException& error) {
            // What nobody can read stays as it is.
            if (error.GetCode() != Error::InvalidFormat) throw;
        }
    }
}

qv_matrix CPage::GetDisplayMatrix(double zoom, std::int32_t rotation, double x, double y, double dots_per_inch)
{
    constexpr double units_per_inch = 96;
    // Page units are 1/96 inch: 192 dots per inch at zoom 0.5 give a scale of 1.
    const double scale = dots_per_inch / units_per_inch * zoom;
    const qv_matrix turned = qv_matrix::Scaling(scale, scale) * qv_matrix::Rotation(rotation);
    qv_rect shown = GetArea();
    shown.Transform(turned);
    // Turning goes around the origin and may carry the page off it. If a page 1056 high comes to
    // lie from -1056 to 0 across, shown.x is -1056, and moving by x + 1056 puts its left edge at
    // x.
    return turned * qv_matrix::Translation(x - shown.x, y - shown.y);
}

} // namespace QV::XPS
