// The service behind one open PDF or FDF file: it loads objects when they are asked for, decodes their data, and saves
// them.
#pragma once

#include "pdf/core/DOMService.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Limits.h"
#include "pdf/core/reading/ObjectSearch.h"
#include "pdf/core/reading/ObjectStreamReader.h"
#include "pdf/core/reading/SourceStream.h"
#include "pdf/core/security/DocSecurity.h"
#include "pdf/core/writing/SaveOptions.h"
#include "pdf/core/writing/XRefWriter.h"
#include "platform/documents/Undo.h"

namespace QV::PDF {

enum class LinearizedPart : std::uint32_t;

/// How far a document has come, and what it may still do. A full save is possible once all of it is there; an
/// update as long as the document has a file to go on with and nothing in it must vanish for good, see
/// `CanSaveIncrementally`.
enum class DomState : std::uint8_t {
    /// Made by the program.
    New,
    /// While the file is opened, a row that is wrong has it scanned as a whole. Afterwards only the object is looked
    /// for.
    Opening,
    /// The beginning of a file that is still arriving: other objects are missing, not lost.
    FirstPage,
    /// As the file has it. Only now another revision can be shown.
    Loaded,
    /// All objects come from a scan of a damaged file, and are in memory.
    Scanned,
    /// Saved as an update since then: the objects keep their numbers.
    Updated,
    /// Saved as a whole: the objects have other numbers than in the loaded file, from which reading goes on. What is
    /// read now isn't in the new file yet.
    Rewritten
};

/// Owned by its document, which replaces it whole when it loads another file.
class CDom final : public IRelay, public IDOMService, public Viewer::IUndoListener {
public:
    /// An empty document. The sink may be null and must outlive the service.
    explicit CDom(IBaseDocEvents* events = nullptr);
    ~CDom();

    // Loading. Failures are exceptions; the service can only be destroyed then.

    void Load(const StreamPtr& stream);
    /// Form data, which often have no cross-references at all.
    void LoadFDF(const StreamPtr& stream);
    /// The first page of a file that is still arriving. See `IDocumentEx::LoadLinearized`.
    std::uint64_t LoadLinearizedPart(const StreamPtr& stream, LinearizedPart part);
    /// See `IDocumentEx::SelectRevision`.
    void SelectRevision(std::uint32_t revision);

    // Saving. A failure leaves document and output's owner as they were; what the output holds then is of no use.

    /// Writes the whole document from the stream's start on. With `keep_source` the document goes on reading from the
    /// output, and can be saved as an update there.
    void Save(const StreamPtr& output, bool keep_source);
    void SaveToFile(std::u16string_view path, bool keep_source);
    /// Code 0x4008 for what was not loaded or made as form data.
    void SaveFDF(const StreamPtr& output);
    /// The file as it is while nothing has changed, else with the changes behind it, or else the whole document. The
    /// document stays as it is, and signatures that wait go on waiting.
    void WriteCopy(const StreamPtr& output);
    /// The source with the changes behind it; several updates when several signatures wait.
    void SaveIncremental(const StreamPtr& output);
    /// `is_own_file`: what the path has is replaced by what the document is now. Elsewhere the same is only a copy.
    void SaveIncrementalToFile(std::u16string_view path, bool is_own_file);

    IDictionary* GetTrailer() const { return trailer_; }
    /// The trailer's "Root"; null for a new document.
    IDictionary* GetCatalog() const { return trailer_ ? trailer_->GetDictionary("Root") : nullptr; }
    DomState GetState() const { return state_; }
    /// Whether the header is lost, or any of the objects that were read so far had to be looked for, since the file
    /// doesn't lead to them.
    bool IsRepaired() const { return is_repaired_; }
    /// Of the objects that were read so far although an update has freed their number, or given it to another.
    const std::set<std::uint32_t>& GetOutdatedNumbers() const { return xref_->GetOutdatedNumbers(); }
    bool CanSaveIncrementally() const { return tail_.file && !options_.needs_full_save; }
    CCommonDocProps& GetSaveOptions() { return options_; }
    void SetEventSink(IBaseDocEvents* events) { events_ = events; }
    /// The document goes on without this service, or not at all.
    void EndDocument();
    /// Those who show the document and keep what can be undone. The list stays with the caller; null ends it.
    void SetViewers(const std::vector<Viewer::IUndoOwner*>* viewers) { viewers_ = viewers; }
    /// Behind changes that can't be undone: older steps know the objects as they aren't any more.
    void ClearUndoStacks();

    // IRelay

    IObject* ResolveReference(IIndirect& reference) override;
    IObject* FindLoadedObject(const IIndirect& reference) override;
    IObject* LoadObject(XRefEntry* entry, std::uint32_t number);

    // IDOMService

    IRelay& GetRelay() override { return *this; }
    CObjectStorage& GetObjectStorage() override { return *storage_; }
    StreamPtr GetSourceStream() override;
    std::uint32_t GetSaveNumber() override { return save_number_; }
    bool HasAudience() override { return events_; }
    void Announce(const std::function<void(IBaseDocEvents& events)>& raise) override;
    void SetModified() override;
    IUndoPDFTransaction* GetUndoRecorder(bool mark_modified) override;
    StreamPtr DecodeStream(IStreamObject& stream, bool copy, COutputBudget* budget = nullptr) override;
    StreamPtr GetStreamData(IStreamObject& stream) override;
    CDocProps& GetDocProps() override;
    CDocSecurity& GetSecurity() override { return security_; }

    // IUndoListener

    void BeginRecording(IUndoPDFTransaction& transaction) override { undo_recorders_.push_back(&transaction); }
    void EndRecording(IUndoPDFTransaction& transaction) override { std::erase(undo_recorders_, &transaction); }

private:
    friend class CSave;
    friend class CUnrecordedEdits;

    void SetTrailer(IDictionary* trailer);
    void OpenReader(const StreamPtr& stream);
    void CheckHeader();
    void DoWithoutHeader();
    void ReadRevisions();
    bool IsLinearized();
    bool HasPages() const;
    void Repair();
    bool LacksProtection() const;
    void ReadSecurity();
    void ShowFirstPage();
    IObject* ReadObject(const XRefEntry& entry, std::uint32_t number);
    IObject* ReadObjectAt(std::uint64_t place, std::uint32_t number, std::uint32_t generation);
    bool MayLookForObjects() const { return state_ != DomState::Opening && state_ != DomState::FirstPage; }
    IObject* FindMisplaced(std::uint32_t number, std::uint32_t generation);
    CObjectStreamReader* GetObjectStream(std::uint32_t number);
    bool OpenSealedStreams();

    std::unique_ptr<CObjectStorage> storage_;
    /// Reading goes on from the file that was loaded, whatever is saved meanwhile.
    std::unique_ptr<CXRefTable> xref_;
    std::unique_ptr<CStreamReader> reader_;
    ISmartPtr<CSourceStream> source_;
    /// Made when the first row of the loaded file turns out to be wrong.
    std::unique_ptr<CObjectSearch> search_;
    /// Null for a stream that could not be opened.
    std::map<std::uint32_t, std::unique_ptr<CObjectStreamReader>> object_streams_;
    /// Position behind the header line.
    std::uint64_t body_offset_ = 0;
    DomState state_ = DomState::New;
    /// Of a file that is still arriving, until it is opened with its password.
    std::uint32_t first_page_ = 0;
    bool is_fdf_ = false;
    bool is_repaired_ = false;
    SFileTail tail_;
    std::uint32_t save_number_ = 0;
    IDictionary* trailer_ = nullptr;
    IBaseDocEvents* events_;
    bool has_document_ended_ = false;
    const std::vector<Viewer::IUndoOwner*>* viewers_ = nullptr;
    CCommonDocProps options_;
    CDocSecurity security_{*this};
    std::vector<IUndoPDFTransaction*> undo_recorders_;
    /// How many of `CUnrecordedEdits` there are.
    int unrecorded_edits_ = 0;
    /// In place of the others while a save completes trailer and catalog.
    IUndoPDFTransaction* save_recorder_ = nullptr;
};

/// While one lives, a viewer doesn't record what happens to the document: what has records of its own, as edits of page
/// objects do, must not go when other edits are taken back. Saves that fail still undo it.
class CUnrecordedEdits {
public:
    explicit CUnrecordedEdits(IDOMService& service) : dom_(static_cast<CDom&>(service)) { ++dom_.unrecorded_edits_; }
    ~CUnrecordedEdits() { --dom_.unrecorded_edits_; }
    CUnrecordedEdits(const CUnrecordedEdits&) = delete;
    CUnrecordedEdits& operator=(const CUnrecordedEdits&) = delete;

private:
    CDom& dom_;
};

} // namespace QV::PDF
