/*
 * Copies pages into the target document together with the parts they use. AddPage copies the
 * markup, points its references at copies of fonts, pictures and dictionaries, and lists the names
 * that links may lead to. Links keep their old addresses until FixLinks, because only then is it
 * known which pages came along; call it after the last AddPage. The maps of copied parts and names
 * last from page to page, so that one copy of a part serves all pages that use it.
 */
#include "xps/pages/PageCloner.h"

#include "base/Unicode.h"
#include "platform/Log.h"
#include "platform/xml/XmlFunctions.h"
#include "xps/Document.h"
#include "xps/Package.h"
#include "xps/Values.h"

namespace QV::XPS {

namespace {

/// Whether names of elements count there. Those in dictionaries and brushes lead nowhere.
bool IsOnPage(const XML::Node& element)
{
    return element.GetLocalName() == u"Path" || element.GetLocalName() == u"Glyphs";
}

} // namespace

// There are two stages, each with its own way back. Until InsertReference the copy is a mere part,
// and DeletePart undoes it; from then on the document knows the page, and RemovePage has to.
// Resources copied by then stay, and parts_ still finds them for the next page.
ISmartPtr<CPage> CPageCloner::AddPage(CPage& source, std::uint32_t index)
{
    if (index > target_.GetPageCount()) ThrowError(Error::OutOfRange);
    const ISmartPtr<CPage> held(&source);
    // Edits of the page's objects get into the markup here, before its data is read. The pointer
    // keeps the part while other pages are used.
    const ISmartPtr<OPC::XmlPart> markup = source.GetXmlPart();
    CPackage& package = target_.GetOwner();
    OPC::Package& parts = package.GetOPCPackage();
    const std::string name = target_.MakePageName();
    parts.CreatePart(name, markup->ReadData(), true);
    parts.SetPartType(name, ContentType::Page);
    try {
        const ISmartPtr<OPC::XmlPart> copy = parts.GetXmlPart(name);
        // References are relative to the folder of the page, so they are resolved from the old
        // folder and written for the new one.
        RewriteTree(*copy, {source.GetResources(), source.GetFolder(), GetFolder(name)});
        CopyRelationships(*markup, *copy, source.GetResources());
    } catch (...) {
        parts.DeletePart(name);
        throw;
    }
    const ISmartPtr<CPage> page = target_.InsertReference(name, index);
    try {
        if (source.GetDocument().GetPackage().GetFormat() != package.GetFormat())
            page->ConvertFlavour(package.GetFormat());
        if (options_ & (CombineFlag::Outline | CombineFlag::Links)) AddNames(source, *page);
    } catch (...) {
        // Looked up again, since the page may have left the document by the time of the failure.
        if (const std::int32_t place = target_.GetPageIndex(*page); place >= 0)
            target_.RemovePage(std::uint32_t(place));
        // Names that went with the page must leave the map too, or later copies would use names
        // that the target doesn't list. This also drops an empty entry left by AddNames when
        // listing failed.
        std::erase_if(names_, [&](const auto& name) { return !target_.GetNames().HasTarget(name.second); });
        throw;
    }
    // Comes last, so that MapUri and FixLinks see finished copies alone. Holding the source keeps
    // its address valid for the comparison in MapUri.
    copies_.push_back({page, held});
    return page;
}

/// Producers give names to all elements. Only some of them are places for links.
void CPageCloner::AddNames(CPage& source, CPage& copy)
{
    const CDocument& document = source.GetOwnDocument();
    const ISmartPtr<OPC::XmlPart> markup = copy.GetXmlPart();
    XML::Node* root = markup->GetXmlDocument()->GetRoot();
    for (XML::Node* element = root; element; element = XML::GetNextNode(*element, root)) {
        const std::u16string name(element->GetAttributeValue(u"Name"));
        if (name.empty() || !IsOnPage(*element) || !source.GetOwnDocument().GetNames().HasTarget(name)) continue;
        // The document is part of the key, as two sources may use the same name. When a page is
        // added twice, the name is listed for the first copy, and the second one just takes it
        // over.
        std::u16string& mapped = names_[{&document, name}];
        if (mapped.empty())
            mapped = target_.GetNames().AddUniqueTarget(name, std::uint32_t(target_.GetPageIndex(copy)));
        // If the target has "Intro" already, it lists "Intro1", and the element must be renamed to
        // match.
        if (mapped != name) element->SetAttribute(u"Name", mapped);
    }
}

// What pages refer to

void CPageCloner::RewriteTree(OPC::XmlPart& copy, const SPlace& place)
{
    XML::Node* root = copy.GetXmlDocument()->GetRoot();
    for (XML::Node* element = root; element; element = XML::GetNextNode(*element, root))
        for (const SReference& reference : ListReferences(*element)) RewriteName(*element, reference, place);
}

void CPageCloner::RewriteName(XML::Node& element, const SReference& reference, const SPlace& place)
{
    const auto& [attribute, name] = reference;
    // The number of a font in its collection.
    const std::u16string face = name.substr(std::min(name.find(u'#'), name.size()));
    const std::string copy = CopyPart(place.source, place.source.ResolvePartName(place.source_folder, name));
    // Read anew for each reference: an attribute can hold both a picture and its profile, and the
    // first may have been rewritten already.
    std::u16string value(element.GetAttributeValue(attribute));
    const std::size_t start = value.find(name);
    if (start == value.npos) return;
    if (copy.empty()) {
        Log::WriteLine(1, "XPS page refers to a part that isn't there: ", name);
        // Without their profile, pictures still show, and colours are known roughly.
        const auto converted = ParseColorConvertedBitmap(value);
        // Leaves the bare picture in place of the pair. Values with a context colour stay
        // untouched, and other attributes go, since they would point at nothing.
        if (converted && converted->profile == name)
            element.SetAttribute(attribute, std::u16string(converted->image));
        else if (!value.starts_with(ContextColor))
            element.RemoveAttribute(attribute);
        return;
    }
    const std::u16string path = MakeRelativePath(copy, place.folder).append(face);
    if (path == name) return;
    // Replaces the name alone and keeps what stands around it in the value.
    value.replace(start, name.size(), path);
    element.SetAttribute(attribute, value);
}

std::string CPageCloner::ChooseName(const std::string& name, std::string_view type)
{
    OPC::Package& parts = target_.GetOwner().GetOPCPackage();
    // Folders are dropped: "Documents/1/Resources/a.png" becomes "Resources/a.png", or follows the
    // pattern "Resources/a_#.png" when that is taken.
    const std::string file = name.substr(name.rfind('/') + 1), wanted = "Resources/" + file;
    // The name of such a font is its key, and that of no other.
    if (type == ContentType::ObfuscatedFont || !parts.PartExists(wanted)) return wanted;
    // Without a dot this is the end of the name, so "_#" goes behind it.
    const std::size_t dot = std::min(file.rfind('.'), file.size());
    return parts.MakeUniquePartName("Resources/" + file.substr(0, dot) + "_#" + file.substr(dot)).value();
}

std::string CPageCloner::CopyPart(CResources& source, const std::string& name)
{
    OPC::Package& parts = target_.GetOwner().GetOPCPackage();
    const ISmartPtr<OPC::Part> part = source.GetPackage().GetPart(name);
    if (!part) return {};
    // Within one package the page can share the part.
    if (&source.GetPackage() == &parts) return name;
    // Names are unique within one source only, so each source has its own map.
    ByName& known = parts_[&source];
    // The copy may have been deleted since, and is then made again.
    if (const auto found = known.find(name); found != known.end() && parts.PartExists(found->second))
        return found->second;
    const std::string type = part->GetContentType().value_or(std::string());
    // Dictionaries may name each other.
    const std::string copy = known[name] = ChooseName(name, type);
    if (parts.PartExists(copy)) return copy;
    parts.CreatePart(copy, part->ReadData(), !GetImageKind(type));
    if (!type.empty()) parts.SetPartType(copy, type);
    const ISmartPtr<OPC::XmlPart> markup = parts.GetXmlPart(copy);
    if (!markup || type != ContentType::Dictionary) return copy;
    RewriteTree(*markup, {source, GetFolder(name), GetFolder(copy)});
    return copy;
}

void CPageCloner::CopyRelationships(const OPC::XmlPart& source, OPC::XmlPart& copy, CResources& resources)
{
    OPC::Package& package = resources.GetPackage();
    const ISmartPtr<OPC::RelsPart> from = package.GetRelsPart(source.GetName(), false);
    if (!from) return;
    const ISmartPtr<OPC::RelsPart> to = copy.GetRelsPart(true);
    const XML::DocumentPtr list = from->GetXmlDocument();
    for (const XML::Node* child = list->GetRoot()->GetFirstChild(); child; child = child->GetNextSibling()) {
        const std::string part = from->GetPartById(child->GetAttributeValue(u"Id"));
        if (part.empty()) continue;
        // Parts that the markup named were copied by RewriteTree already, so the relationship
        // leads to the same copy.
        const std::string copied = CopyPart(resources, part);
        if (!copied.empty())
            to->AddRelationship(MakeRelativePath(copied, GetFolder(copy.GetName())), child->GetAttributeValue(u"Type"));
    }
}

// Links

std::u16string CPageCloner::MapUri(std::u16string_view uri, CDocument& source, std::string_view source_folder,
                                   std::string_view folder) const
{
    // An address with a scheme leads out of the package and stays as it is.
    if (uri.find(u':') != uri.npos) return std::u16string(uri);
    const SLinkTarget target = source.GetOwner().ResolveLinkUri(uri, source_folder, &source);
    if (!target) return {};
    const ISmartPtr<IPageEx> led_to = target.document->GetPage(std::uint32_t(target.page));
    // Finds the earliest copy, so links to a page that was added twice lead to the first of them.
    const auto copy = std::find_if(copies_.begin(), copies_.end(),
                                   [&](const SCopy& candidate) { return candidate.source.Get() == led_to.Get(); });
    if (copy == copies_.end()) return {};
    const std::int32_t page = target_.GetPageIndex(*copy->page);
    if (page < 0) return {};
    CPackage& package = target_.GetOwner();
    // A name that wasn't taken over, or none at all, makes the link lead to the page as a whole.
    const auto name = names_.find({target.document.Get(), target.name});
    if (name != names_.end()) return package.MakeLinkUri(name->second, target_, folder);
    return package.MakePageUri(package.GetPackagePageIndex(target_, std::uint32_t(page)), folder);
}

void CPageCloner::FixLinks()
{
    constexpr std::u16string_view attribute = u"FixedPage.NavigateUri";
    // The count outlives the call, so a second call handles new copies alone. Links to pages that
    // weren't copied by the first call are gone by then.
    for (; fixed_copies_ < copies_.size(); ++fixed_copies_) {
        const SCopy copy = copies_[fixed_copies_];
        if (target_.GetPageIndex(*copy.page) < 0) continue;
        const ISmartPtr<OPC::XmlPart> markup = copy.page->GetXmlPart();
        XML::Node* root = markup->GetXmlDocument()->GetRoot();
        for (XML::Node* element = root; element; element = XML::GetNextNode(*element, root)) {
            const std::u16string uri(element->GetAttributeValue(attribute));
            if (uri.empty() || !IsOnPage(*element)) continue;
            // Without the Links option every address comes out empty and is removed below, those
            // that lead outside included. With it, the source page must still belong to its
            // document, or GetOwnDocument throws.
            const std::u16string mapped =
                options_ & CombineFlag::Links
                    ? MapUri(uri, copy.source->GetOwnDocument(), copy.source->GetFolder(), copy.page->GetFolder())
                    : std::u16string();
            if (mapped.empty())
                element->RemoveAttribute(attribute);
            else if (mapped != uri)
                element->SetAttribute(attribute, mapped);
        }
    }
}

} // namespace QV::XPS
