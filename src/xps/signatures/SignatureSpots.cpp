/*
 * Keeps the signature definitions of a document, one object for each element in their XML part.
 * The objects hold no values of their own: getters and setters work on the element directly. The
 * list and the children of the root must therefore change together, as AddSpot and RemoveSpot do
 * it. The part is made with the first spot and deleted with the last. Spots handed out may outlive
 * the list, so they are detached when they or the list go, and throw from then on.
 */
#include "xps/signatures/SignatureSpots.h"

#include "base/Unicode.h"
#include "platform/xml/XmlFunctions.h"
#include "xps/Document.h"
#include "xps/Package.h"
#include "xps/Values.h"
#include "xps/package/Dates.h"
#include "xps/package/Elements.h"

namespace QV::XPS {

// One spot

CDocument& CSignatureSpot::GetDocument() const
{
    if (!document_) ThrowError(Error::InvalidUse);
    return *document_;
}

XML::Node* CSignatureSpot::Find(std::u16string_view name) const
{
    // Only for its exception: the getters and setters that look for a child get their check for a
    // detached spot from here.
    GetDocument();
    return FindElement(element_, name);
}

XML::Node& CSignatureSpot::FindOrAdd(std::u16string_view name)
{
    XML::Node* child = Find(name);
    // Adds the child when it is missing, so setters work on a spot that has just its id.
    return child ? *child : *element_.AddChild(name);
}

std::u16string CSignatureSpot::GetText(std::u16string_view name) const
{
    return XML::GetInnerText(Find(name));
}

void CSignatureSpot::SetText(std::u16string_view name, std::u16string_view text)
{
    XML::Node& child = FindOrAdd(name);
    // The old content has to go first, or the new text would be added to it.
    child.ClearChildren();
    child.AppendText(text);
}

std::u16string CSignatureSpot::GetSpotId() const
{
    GetDocument();
    return std::u16string(element_.GetAttributeValue(u"SpotID"));
}

bool CSignatureSpot::GetSignBy(qv_datetime& time) const
{
    return ParseW3CDTF(GetText(u"SignBy"), time);
}

void CSignatureSpot::SetSignBy(const qv_datetime& time)
{
    SetText(u"SignBy", FormatW3CDTF(time));
}

// Gives the index of the page, counted from 0, or -1 if there is no location or no page of this
// document has that name. The point is filled before the page is looked up, so it may have changed
// even when the result is -1.
std::int32_t CSignatureSpot::GetSpotLocation(qv_point& point) const
{
    const XML::Node* location = Find(u"SpotLocation");
    if (!location) return -1;
    point.x = ParseNumberText(location->GetAttributeValue(u"StartX"), point.x);
    point.y = ParseNumberText(location->GetAttributeValue(u"StartY"), point.y);
    CDocument& document = GetDocument();
    // The address may be relative to the part with the definitions, not to the document, so that
    // part's folder is the base.
    const std::string page =
        document.GetResources().ResolvePartName(GetFolder(part_->GetName()), location->GetAttributeValue(u"PageURI"));
    for (std::uint32_t index = 0; index < document.GetPageCount(); ++index)
        if (document.GetOwnPage(index)->GetPartName() == page) return std::int32_t(index);
    return -1;
}

void CSignatureSpot::SetSpotLocation(std::uint32_t page, const qv_point& point)
{
    CDocument& document = GetDocument();
    // Checked before the element is added, so a wrong page leaves the markup as it was.
    if (page >= document.GetPageCount()) ThrowError(Error::InvalidParam);
    XML::Node& location = FindOrAdd(u"SpotLocation");
    location.SetAttributeDouble(u"StartX", point.x);
    location.SetAttributeDouble(u"StartY", point.y);
    location.SetAttribute(u"PageURI", AddSlash(document.GetOwnPage(page)->GetPartName()));
}

void CSignatureSpot::RemoveSpotLocation()
{
    if (XML::Node* location = Find(u"SpotLocation")) element_.RemoveChild(*location);
}

// All of a document

CSignatureSpots::CSignatureSpots(CDocument& document) : document_(document)
{
    // Without such a part the list starts empty, and CreatePart makes one when it is needed.
    part_ = FindReadablePart(document.GetOwner().GetOPCPackage(), document.GetPartName(),
                             GetNamespace(document.GetOwner().GetFormat(), Word::SignatureDefinitions));
    XML::Node* root = part_ ? part_->GetXmlDocument()->GetRoot() : nullptr;
    for (XML::Node* child = root ? root->GetFirstChild() : nullptr; child; child = child->GetNextSibling())
        if (child->GetType() == XML::NodeType::Element)
            spots_.push_back(MakeRef<CSignatureSpot>(document, part_, *child));
}

CSignatureSpots::~CSignatureSpots()
{
    // Callers may still hold spots, whose pointer to the document would otherwise be left behind.
    for (const ISmartPtr<CSignatureSpot>& spot : spots_) spot->Detach();
}

ISmartPtr<ISignatureSpot> CSignatureSpots::GetFirstSpot()
{
    return spots_.empty() ? nullptr : ISmartPtr<ISignatureSpot>(spots_.front());
}

ISmartPtr<ISignatureSpot> CSignatureSpots::GetNextSpot(const ISignatureSpot& spot)
{
    // Compares objects, not ids. The last spot and one that isn't in the list both give null.
    const auto found = std::find_if(spots_.begin(), spots_.end(),
                                    [&](const ISmartPtr<CSignatureSpot>& own) { return own.Get() == &spot; });
    return found == spots_.end() || found + 1 == spots_.end() ? nullptr : ISmartPtr<ISignatureSpot>(*(found + 1));
}

CSignatureSpots::List::iterator CSignatureSpots::Find(std::u16string_view id)
{
    // An empty id finds nothing, so a spot whose SpotID is empty can't be reached by it.
    return id.empty() ? spots_.end() : std::find_if(spots_.begin(), spots_.end(), [&](const auto& spot) {
        return spot->GetElement().GetAttributeValue(u"SpotID") == id;
    });
}

ISmartPtr<ISignatureSpot> CSignatureSpots::FindSpot(std::u16string_view id)
{
    const auto found = Find(id);
    return found == spots_.end() ? nullptr : ISmartPtr<ISignatureSpot>(*found);
}

// A part takes four steps: the name, the root with its namespace, the content type, and the
// relationship from the document. The relationship has the same type by which the constructor
// looks for the part.
void CSignatureSpots::CreatePart()
{
    CPackage& package = document_.GetOwner();
    OPC::Package& parts = package.GetOPCPackage();
    const std::u16string_view type = GetNamespace(package.GetFormat(), Word::SignatureDefinitions);
    const std::string folder(GetFolder(document_.GetPartName()));
    std::string name = folder + "SignatureDefinitions.xml";
    // The plain name is preferred; a numbered one is made only if another part already has it.
    if (parts.PartExists(name)) name = parts.MakeUniquePartName(folder + "SignatureDefinitions#.xml").value();
    part_ = parts.CreateXmlPart(name);
    part_->GetXmlDocument()->GetRoot(u"SignatureDefinitions")->SetAttribute(u"xmlns", type);
    parts.SetPartType(name, ToUtf8(GetNamespace(package.GetFormat(), Word::SignatureDefinitionsType)));
    parts.GetRelsPart(document_.GetPartName(), true)->SetRelationship(type, AddSlash(name));
}

ISmartPtr<ISignatureSpot> CSignatureSpots::AddSpot(std::u16string_view id)
{
    if (id.empty()) return nullptr;
    // Ids must be unique, since FindSpot and RemoveSpot go by them. Both checks stand before
    // CreatePart, so a refused id leaves no empty part behind.
    if (Find(id) != spots_.end()) ThrowError(Error::InvalidParam);
    if (!part_) CreatePart();
    XML::Node& element = *part_->GetXmlDocument()->GetRoot()->AddChild(u"SignatureDefinition");
    element.SetAttribute(u"SpotID", id);
    spots_.push_back(MakeRef<CSignatureSpot>(document_, part_, element));
    return spots_.back();
}

void CSignatureSpots::RemoveSpot(std::u16string_view id)
{
    const auto found = Find(id);
    if (found == spots_.end()) return;
    // The element goes first, while the spot can still name it; detaching then makes the spot
    // throw for callers who still hold it.
    part_->GetXmlDocument()->GetRoot()->RemoveChild((*found)->GetElement());
    (*found)->Detach();
    spots_.erase(found);
    if (!spots_.empty()) return;
    OPC::Package& parts = document_.GetOwner().GetOPCPackage();
    // The relationship is removed along with the part, or the document would point to nothing.
    // Both calls need the part's name, so part_ is cleared last.
    parts.GetRelsPart(document_.GetPartName(), true)->RemoveByPart(part_->GetName());
    parts.DeletePart(part_->GetName());
    part_ = nullptr;
}

void CSignatureSpots::ConvertFormat(Format format)
{
    // Nothing to convert without a part: one made later takes the package's format in CreatePart.
    if (!part_) return;
    part_->GetXmlDocument()->GetRoot()->SetAttribute(u"xmlns", GetNamespace(format, Word::SignatureDefinitions));
    document_.GetOwner().GetOPCPackage().SetPartType(part_->GetName(),
                                                     ToUtf8(GetNamespace(format, Word::SignatureDefinitionsType)));
}

} // namespace QV::XPS
