#include "pdf/core/Dom.h"

#include "platform/Log.h"
#include "platform/documents/Document.h"

namespace QV::PDF {

CDom::CDom(IBaseDocEvents* events)
    : storage_(std::make_unique<CObjectStorage>(*this)),
      xref_(std::make_unique<CXRefTable>()),
      events_(events)
{}

CDom::~CDom()
{
    ClearCaches();
    // Wrappers may ask this service while they go.
    storage_->EndLife();
}

void CDom::ClearUndoStacks()
{
    if (!viewers_) return;
    // Hosts hear of it, and may close viewers or load the document anew.
    const std::shared_ptr<IDOMService> kept = Keep();
    for (Viewer::IUndoOwner* viewer : std::vector(*viewers_))
        if (viewers_ && std::ranges::find(*viewers_, viewer) != viewers_->end()) viewer->GetUndoStack().Clear();
}

void CDom::SetModified()
{
    if (options_.is_modified) return;
    options_.is_modified = true;
    Announce([](IBaseDocEvents& events) { events.FireDocEvent(DocEvent::Modified); });
}

void CDom::EndDocument()
{
    events_ = nullptr;
    viewers_ = nullptr;
    has_document_ended_ = true;
}

namespace {

/// Holds the objects of a document that went while it was being edited: guards still put things right in them on the
/// way out.
class CDocumentHasEnded final : public CException {
public:
    CDocumentHasEnded(std::uint32_t code, std::shared_ptr<IDOMService> service) noexcept
        : CException(code),
          service_(std::move(service))
    {}

private:
    std::shared_ptr<IDOMService> service_;
};

} // namespace

void CDom::Announce(const std::function<void(IBaseDocEvents& events)>& raise)
{
    if (!events_) return;
    const std::shared_ptr<IDOMService> kept = Keep();
    try {
        raise(*events_);
    } catch (...) {
        if (has_document_ended_) throw CDocumentHasEnded(GetCurrentErrorCode(), kept);
        throw;
    }
    if (!has_document_ended_) return;
    Log::WriteLine(2, "The document went while it was being edited.");
    throw CDocumentHasEnded(Error::InvalidUse, kept);
}

StreamPtr CDom::GetSourceStream()
{
    const bool is_saved = state_ == DomState::Updated || state_ == DomState::Rewritten;
    return is_saved || !source_ ? tail_.file : source_->GetTarget();
}

CDocProps& CDom::GetDocProps()
{
    const IStandardSecurityHandler* handler = first_page_ ? security_.GetLoadedHandler() : nullptr;
    if (handler && handler->IsKeyed()) ShowFirstPage();
    if (!trailer_) SetTrailer(storage_->MakeDictionary(true));
    if (auto* properties = QueryInterface<CDocProps>(trailer_->GetDocObject())) return *properties;
    // The trailer takes over the first reference.
    return *new CDocProps(trailer_, options_);
}

/// What is put into the trailer counts as an edit, though no reference leads to it.
void CDom::SetTrailer(IDictionary* trailer)
{
    if (!trailer) ThrowError(Error::InvalidFormat);
    trailer->AddFlags(ObjectFlag::Indirect);
    trailer->SetParent(nullptr);
    trailer_ = trailer;
}

IUndoPDFTransaction* CDom::GetUndoRecorder(bool mark_modified)
{
    if (save_recorder_) return save_recorder_;
    if (mark_modified) SetModified();
    return unrecorded_edits_ || undo_recorders_.empty() ? nullptr : undo_recorders_.back();
}

IObject* CDom::ResolveReference(IIndirect& reference)
{
    const std::uint32_t number = reference.GetReferencedNumber(), generation = reference.GetReferencedGeneration();
    if (xref_->GetRevisionCount() == 0) return xref_->FindScanned(number, generation);
    XRefEntry* entry = xref_->FindEntry(number, generation);
    if (!entry && xref_->HasSealedStreams() && OpenSealedStreams()) entry = xref_->FindEntry(number, generation);
    try {
        return LoadObject(entry, number);
    } catch (const std::bad_alloc&) {
        // Anything may be the first to ask for an object, and hosts catch nothing but our own exception.
        ThrowError(Error::OutOfMemory);
    }
}

/// False before the protection is known.
bool CDom::OpenSealedStreams()
{
    const IStandardSecurityHandler* handler = security_.GetLoadedHandler();
    if (!handler) return false;
    if (!handler->IsKeyed()) ThrowError(Error::DocSecurity);
    std::map<std::uint32_t, XRefEntry> rows;
    for (const std::uint32_t stream : xref_->TakeSealedStreams()) {
        const CObjectStreamReader* objects = GetObjectStream(stream);
        for (std::uint32_t index = 0; objects && index < objects->GetCount(); ++index) {
            XRefEntry& row = rows[objects->GetNumber(index)];
            row.kind = XRefKind::Compressed;
            row.place = stream;
            row.index = index;
        }
    }
    std::erase_if(rows, [&](const auto& row) { return xref_->FindEntry(row.first, 0); });
    xref_->AddRows(rows);
    return true;
}

IObject* CDom::FindLoadedObject(const IIndirect& reference)
{
    const std::uint32_t number = reference.GetReferencedNumber(), generation = reference.GetReferencedGeneration();
    if (xref_->GetRevisionCount() == 0) return xref_->FindScanned(number, generation);
    const XRefEntry* entry = xref_->FindEntry(number, generation);
    return entry ? entry->object : nullptr;
}

namespace {

/// An object may ask for itself while it is read, as the "Length" of its own stream for instance.
class CLoadingMark {
public:
    explicit CLoadingMark(XRefEntry& entry) : entry_(entry) { entry_.is_loading = true; }
    ~CLoadingMark() { entry_.is_loading = false; }
    CLoadingMark(const CLoadingMark&) = delete;
    CLoadingMark& operator=(const CLoadingMark&) = delete;

private:
    XRefEntry& entry_;
};

} // namespace

IObject* CDom::LoadObject(XRefEntry* entry, std::uint32_t number)
{
    if (!entry || entry->object) return entry ? entry->object : nullptr;
    if (entry->is_loading || entry->is_missing || entry->kind == XRefKind::Free) return nullptr;
    if (!reader_) {
        Log::WriteLine(2, "CStreamReader not available.");
        return nullptr;
    }
    const CLoadingMark mark(*entry);
    IObject* object = nullptr;
    if (entry->kind == XRefKind::InUse) {
        object = ReadObject(*entry, number);
        entry->is_missing = !object && MayLookForObjects();
    } else if (CObjectStreamReader* objects = GetObjectStream(std::uint32_t(entry->place))) {
        object = objects->TryGetObject(entry->index);
    }
    // An object may consist of nothing but a reference to another one.
    if (object && object->GetType() == ObjectType::Indirect) object = static_cast<IIndirect*>(object)->Resolve();
    if (object && state_ == DomState::Rewritten) {
        object->AddFlags(ObjectFlag::New);
        object->SetObjectNumber(0);
    }
    return entry->object = object;
}

IObject* CDom::ReadObject(const XRefEntry& entry, std::uint32_t number)
{
    IObject* object = ReadObjectAt(entry.place, number, entry.generation);
    return object ? object : FindMisplaced(number, entry.generation);
}

IObject* CDom::ReadObjectAt(std::uint64_t place, std::uint32_t number, std::uint32_t generation)
{
    if (!reader_->ReadsInVain()) return reader_->ReadObjectAt(place, number, generation);
    const std::uint64_t next = xref_->FindNextPlace(place);
    const CNearerEnd end(*reader_, next == CStreamReader::NoEnd ? next : reader_->GetBaseOffset() + next);
    return reader_->ReadObjectAt(place, number, generation);
}

/// Bytes were lost or added in front of it. While a file is being opened a wrong row has it scanned as a whole.
IObject* CDom::FindMisplaced(std::uint32_t number, std::uint32_t generation)
{
    if (!MayLookForObjects()) return nullptr;
    if (!search_) search_ = std::make_unique<CObjectSearch>(source_);
    const CObjectSearch::SHeader* place = search_->Find(number, generation);
    if (!place || place->position < reader_->GetBaseOffset()) return nullptr;
    const CForgivingReader forgiving(*reader_, reader_->GetStreamSize());
    IObject* object = ReadObjectAt(place->position - reader_->GetBaseOffset(), number, place->generation);
    if (!object) return nullptr;
    is_repaired_ = true;
    // The next update gives it a row that is right.
    object->AddFlags(ObjectFlag::Modified);
    return object;
}

CObjectStreamReader* CDom::GetObjectStream(std::uint32_t number)
{
    const auto known = object_streams_.find(number);
    if (known != object_streams_.end()) return known->second.get();
    // Stays empty while the stream is being opened, and for good when that fails.
    std::unique_ptr<CObjectStreamReader>& objects = object_streams_[number];
    try {
        XRefEntry* entry = xref_->FindEntry(number, 0);
        IStreamObject* stream =
            entry && entry->kind == XRefKind::InUse ? As<IStreamObject>(LoadObject(entry, number)) : nullptr;
        if (!stream) ThrowError(Error::InvalidFormat);
        objects = std::make_unique<CObjectStreamReader>(*stream, xref_->GetObjectStreamBudget());
    } catch (const CException& error) {
        if (!IsDamage(error)) {
            object_streams_.erase(number);
            throw;
        }
        Log::WriteLine(1, "Object stream (num=", number, ") not found or invalid");
    }
    return objects.get();
}

} // namespace QV::PDF
