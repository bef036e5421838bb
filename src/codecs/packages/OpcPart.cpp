/*
 * Gives out the contents of one part, and for XML parts a document that is loaded on first use.
 * Bytes come from the part's archive entries, joined if there are several; while the document has
 * changes, they are written from a copy of it instead. The document reports changes to OnModified,
 * which enters the part in the package's list, and WriteBack later stores it as one entry. A part
 * without pieces was removed, and the life mark tells whether the package may still be used.
 */
#include "base/Guards.h"
#include "codecs/packages/OpcPackage.h"
#include "codecs/packages/OpcRelationships.h"

namespace QV::OPC {

Part::Part(Package& package, std::string name, std::vector<ZIP::Archive::Entry*> pieces)
    : mark_(&package.GetLifeMark()),
      package_(package),
      name_(std::move(name)),
      pieces_(std::move(pieces))
{}

std::string Part::GetFolder() const
{
    const std::size_t slash = name_.rfind('/');
    return slash == name_.npos ? "/" : name_.substr(0, slash + 1);
}

std::optional<std::string> Part::GetContentType() const
{
    return GetPackage().GetContentType(name_);
}

StreamPtr Part::ReadData() const
{
    // Called for its check alone, before the entries are touched: they belong to the package.
    GetPackage();
    if (pieces_.size() == 1) return pieces_.front()->Extract();
    // Many pieces may point at the same data: a small package fills no disk.
    COutputBudget budget;
    for (const ZIP::Archive::Entry* piece : pieces_) budget.Take(piece->GetSize());
    // For a removed part neither loop does anything, and the stream stays empty.
    const StreamPtr all = ZIP::CreateTempStream();
    for (const ZIP::Archive::Entry* piece : pieces_) {
        const StreamPtr data = piece->Extract();
        CopyStreamRange(*data, *all, data->GetSize());
    }
    all->Rewind();
    return all;
}

std::uint64_t Part::GetSize() const
{
    // The size of a changed document is known only once it is written out, so this costs as much
    // as ReadData.
    if (IsModified()) return ReadData()->GetSize();
    std::uint64_t size = 0;
    for (const ZIP::Archive::Entry* piece : pieces_) size += piece->GetSize();
    return size;
}

StreamPtr Part::OpenStream() const
{
    GetPackage();
    // Several pieces are joined in full first; a single one is unpacked as it is read.
    return pieces_.size() == 1 ? pieces_.front()->OpenStream() : ReadData();
}

void Part::Remove(bool with_relationships)
{
    Package& package = GetPackage();
    // The name may belong to another part by now.
    const bool is_there = !pieces_.empty() && package.FindEntry(pieces_.front()->GetName()) == pieces_.front();
    if (is_there) package.DeletePart(name_, with_relationships);
}

ISmartPtr<RelsPart> Part::GetRelsPart(bool create)
{
    return name_.ends_with(".rels") ? nullptr : GetPackage().GetRelsPart(name_, create);
}

// XML

XmlPart::~XmlPart()
{
    // Others may hold the document longer.
    if (document_) document_->SetNotify(nullptr);
    // The map below belongs to the package and is gone with it.
    if (!mark_->IsAlive()) return;
    const auto found = package_.living_parts_.find(name_);
    // After a removal the name may stand for a newer part, whose entry must stay.
    if (found != package_.living_parts_.end() && found->second == this) package_.living_parts_.erase(found);
}

void XmlPart::OnModified(bool modified)
{
    // Listeners may add relationships while one is being added: that index then belongs to nobody.
    relationships_ = nullptr;
    // Who still edits a part that was removed doesn't bring it back.
    if (modified && mark_->IsAlive() && !pieces_.empty()) package_.MarkPartModified(*this);
}

XML::DocumentPtr XmlPart::GetXmlDocument(bool root_only, std::uint8_t options)
{
    GetPackage();
    if (document_) return document_;
    if (!root_only) TakeText(package_.text_weight_);
    const StreamPtr data = root_only ? Part::OpenStream() : Part::ReadData();
    XML::DocumentPtr document = MakeRef<XML::Document>();
    document->SetLoadOptions(options);
    if (data->GetSize()) {
        document->Load(*data, root_only);
        if (root_only) return document;
        // Set after loading, so that building the document doesn't reach OnModified as an edit.
        document->SetNotify(this);
        document_ = std::move(document);
        return document_;
    }
    XML::Node* declaration = document->GetPrologNode()->AddChild(u"xml", XML::NodeType::Declaration);
    declaration->SetAttribute(u"version", u"1.0");
    declaration->SetAttribute(u"encoding", u"utf-8");
    // Opening an empty part thus marks it as modified, even with `root_only`. Until a root is
    // added, IsBlank keeps WriteBack from storing the bare declaration.
    ExchangeDocument(document);
    return document_;
}

void XmlPart::TakeText(std::uint32_t weight) const
{
    for (const ZIP::Archive::Entry* piece : pieces_) piece->TakeText(weight);
}

XML::DocumentPtr XmlPart::ExchangeDocument(const XML::DocumentPtr& document)
{
    if (!document) ThrowError(Error::InvalidParam);
    GetPackage();
    XML::DocumentPtr old = std::exchange(document_, document);
    // The index points at nodes of the old document.
    relationships_ = nullptr;
    // The caller may go on using the old document; its changes no longer concern this part.
    if (old) old->SetNotify(nullptr);
    document_->SetNotify(this);
    // The new document may come with changes already made, of which this part heard nothing.
    MarkDocumentModified();
    return old;
}

XML::DocumentPtr XmlPart::ResetDocument()
{
    const XML::DocumentPtr old = GetXmlDocument();
    const XML::DocumentPtr document = MakeRef<XML::Document>();
    document->CopyFrom(*old, false);
    if (const XML::Node* root = old->GetRoot()) document->GetRoot()->CopyFrom(*root, false);
    ExchangeDocument(document);
    return document;
}

void XmlPart::SetCompact(bool compact)
{
    // Loads the document if need be, since MarkDocumentModified uses it without a test.
    GetXmlDocument();
    is_compact_ = compact;
    MarkDocumentModified();
}

void XmlPart::MarkDocumentModified()
{
    document_->MarkModified();
    // The document says so only when it wasn't modified before.
    OnModified(true);
}

/// Some programs leave a part behind in which nothing was ever written.
bool XmlPart::IsBlank() const
{
    // Asks for the stored bytes through Part, because XmlPart::ReadData calls this method itself.
    // A part with stored data isn't blank even when its document has lost its root.
    return !document_->GetRoot() && Part::ReadData()->GetSize() == 0;
}

StreamPtr XmlPart::ReadData() const
{
    if (!IsModified() || IsBlank()) return Part::ReadData();
    // As it will be written, but nothing counts as written yet.
    const XML::DocumentPtr copy = MakeRef<XML::Document>();
    copy->CopyFrom(*document_);
    const StreamPtr data = ZIP::CreateTempStream();
    copy->Save(*data, !is_compact_);
    data->Rewind();
    return data;
}

StreamPtr XmlPart::OpenStream() const
{
    return IsModified() ? ReadData() : Part::OpenStream();
}

void XmlPart::WriteBack()
{
    if (!document_ || pieces_.empty()) ThrowError(Error::InvalidUse);
    Package& package = GetPackage();
    if (IsBlank()) return;
    const StreamPtr data = ZIP::CreateTempStream();
    // Written to a stream of its own before any entry is removed: if this throws, the stored part
    // is still whole.
    document_->Save(*data, !is_compact_);
    // A part in pieces becomes whole.
    if (pieces_.size() > 1 || pieces_.front()->GetName() != name_) {
        // "a.xml/[0].piece" and "a.xml/[1].last.piece" give way to one entry "a.xml". A single
        // entry whose name differs from name_, if only in case, is replaced as well.
        for (const ZIP::Archive::Entry* piece : pieces_) package.RemoveEntry(piece->GetName());
        pieces_ = {&package.GetEntry(name_, true)};
    }
    pieces_.front()->SetData(data, true);
}

} // namespace QV::OPC
