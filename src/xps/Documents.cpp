/*
 * Keeps the list of documents and the markup of the sequence part in step. Each entry pairs a
 * document with the XML node that names it, so adding, moving and removing change both. The
 * constructor fills the list from the markup. Addresses are resolved against the folder of the
 * sequence part when read, and written relative to it.
 */
#include "xps/Documents.h"

#include "base/Unicode.h"
#include "platform/Log.h"
#include "xps/Document.h"
#include "xps/Package.h"
#include "xps/notes/Annots.h"
#include "xps/package/Elements.h"

namespace QV::XPS {

CDocuments::CDocuments(CPackage& package, const ISmartPtr<OPC::XmlPart>& part) : package_(package), part_(part)
{
    const XML::DocumentPtr markup = part->GetXmlDocument();
    if (!markup->GetRoot()) {
        // A part without markup gets an empty root. The package marks itself as opening meanwhile,
        // so GetFormat answers at once instead of opening the sequence again.
        markup->GetRoot(u"FixedDocumentSequence")
            ->SetAttribute(u"xmlns", GetNamespace(package.GetFormat(), Word::Markup));
        return;
    }
    bool is_damaged = false;
    for (XML::Node* child = GetRoot().GetFirstChild(); child; child = child->GetNextSibling()) {
        if (child->GetType() != XML::NodeType::Element) continue;
        const std::string name = GetSource(*child);
        // The same one again would share its pages with the first.
        if (FindDocument(name)) continue;
        const ISmartPtr<OPC::XmlPart> list = package.GetOPCPackage().OpenXmlPart(name);
        if (!list) {
            Log::WriteLine(1, "XPS document is missing: ", name);
            is_damaged = true;
            continue;
        }
        documents_.push_back({MakeRef<CDocument>(package, list), child});
    }
    // A missing document is tolerated as long as another one opens. A sequence that lists nothing
    // is accepted too, since `is_damaged` stays false.
    if (is_damaged && documents_.empty()) ThrowError(Error::InvalidFormat);
}

std::string CDocuments::GetSource(const XML::Node& reference) const
{
    return package_.GetOwnResources().ResolvePartName(GetFolder(part_->GetName()),
                                                      reference.GetAttributeValue(u"Source"));
}

CDocuments::~CDocuments()
{
    // Hosts may hold references that outlive this list, so the documents are detached before it
    // goes.
    for (const SEntry& entry : documents_) entry.document->Detach();
}

IPackageEx& CDocuments::GetPackage() const
{
    return package_;
}

const ISmartPtr<CDocument>& CDocuments::GetOwnDocument(std::uint32_t index) const
{
    if (index >= documents_.size()) ThrowError(Error::InvalidParam);
    return documents_[index].document;
}

ISmartPtr<IDocumentEx> CDocuments::GetDocument(std::uint32_t index) const
{
    return GetOwnDocument(index);
}

ISmartPtr<IDocumentEx> CDocuments::AddDocument()
{
    OPC::Package& parts = package_.GetOPCPackage();
    const std::string name = parts.MakeUniquePartName("Documents/#/FixedDoc.fdoc").value();
    const ISmartPtr<OPC::XmlPart> list = parts.CreateXmlPart(name);
    parts.SetPartType(name, ContentType::Document);
    const ISmartPtr<CDocument> document = MakeRef<CDocument>(package_, list);
    XML::Node* reference = GetRoot().AddChild(GetNameIn(GetRoot(), u"DocumentReference"));
    reference->SetAttribute(u"Source", MakeRelativePath(name, GetFolder(part_->GetName())));
    documents_.push_back({document, reference});
    // Fired last, so that listeners find the document in the list and in the markup.
    package_.FireDocEvent(PackageEvent::DocumentAdded);
    return document;
}

void CDocuments::MoveDocument(std::uint32_t from, std::uint32_t to)
{
    if (from >= documents_.size() || to >= documents_.size() || from == to) ThrowError(Error::InvalidParam);
    // Comes before the order changes, because pages are counted through the documents in their
    // order.
    package_.KeepPageNumbers();
    const SEntry entry = documents_[from];
    documents_.erase(documents_.begin() + from);
    // `to` is the place after the removal: for A, B, C, moving 0 to 2 leaves B, C and then gives
    // B, C, A. The node of A goes behind documents_[1], which is C.
    documents_.insert(documents_.begin() + to, entry);
    GetRoot().MoveAfter(to ? documents_[to - 1].reference : nullptr, *entry.reference);
}

void CDocuments::RemoveDocument(std::uint32_t index)
{
    // This reference keeps the document alive once its entry is erased. A bad index throws here,
    // before anything has changed.
    const ISmartPtr<CDocument> document = GetOwnDocument(index);
    document->Reset();
    // It may be listed twice.
    for (XML::Node *child = GetRoot().GetFirstChild(), *next; child; child = next) {
        // Fetched first, because the child may be gone after the next step.
        next = child->GetNextSibling();
        if (IsSamePart(GetSource(*child), document->GetPartName())) GetRoot().RemoveChild(*child);
    }
    package_.GetOPCPackage().DeletePart(document->GetPartName());
    documents_.erase(documents_.begin() + index);
    document->Detach();
    package_.FireDocEvent(PackageEvent::DocumentRemoved);
}

ISmartPtr<IDocumentEx> CDocuments::FindDocument(std::string_view part_name) const
{
    for (const SEntry& entry : documents_)
        if (IsSamePart(entry.document->GetPartName(), DropSlash(part_name))) return entry.document;
    return nullptr;
}

bool CDocuments::HasPagePart(std::string_view part_name) const
{
    return std::any_of(documents_.begin(), documents_.end(),
                       [&](const SEntry& entry) { return entry.document->HasPagePart(part_name); });
}

void CDocuments::ConvertFormat(Format format)
{
    ConvertRoot(GetRoot(), format);
    // Passing false means that a sequence without relationships doesn't get a part for them here.
    if (const ISmartPtr<OPC::RelsPart> relationships = part_->GetRelsPart(false))
        relationships->ReplaceType(GetOtherNamespace(format, Word::PrintTicket),
                                   GetNamespace(format, Word::PrintTicket));
    for (const SEntry& entry : documents_) {
        RelativizeAttribute(*entry.reference, u"Source", GetFolder(part_->GetName()));
        entry.document->ConvertFormat(format);
    }
}

} // namespace QV::XPS
