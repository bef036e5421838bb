// What PDF objects and everything built on them ask of their document.
#pragma once

#include "base/Guards.h"
#include "pdf/core/ObjectStorage.h"
#include "pdf/core/Undo.h"

namespace QV {
class IBaseDocEvents;
}

namespace QV::PDF {

class CQuietEdits;

class IDOMService {
public:
    virtual IRelay& GetRelay() = 0;
    virtual CObjectStorage& GetObjectStorage() = 0;
    /// The stream that the document was loaded from or last saved to; null for a new one.
    virtual StreamPtr GetSourceStream() = 0;
    virtual IBaseDocEvents* GetEventSink() = 0;

    /// Marks the document as changed; the first time its listeners hear of it.
    virtual void SetModified() = 0;
    /// The open recorder or null. With `mark_modified` the document counts as changed first.
    virtual IUndoPDFTransaction* GetUndoRecorder(bool mark_modified) = 0;
    virtual void SetUndoRecorder(IUndoPDFTransaction* recorder) = 0;

    /// All filters undone, within the document's ceiling for one stream or the budget given. With `copy` a stream of
    /// its own even when there is no filter.
    virtual StreamPtr DecodeStream(IStreamObject& stream, bool copy, COutputBudget* budget = nullptr) = 0;
    /// The bytes as stored, deciphered.
    virtual StreamPtr GetStreamData(IStreamObject& stream) = 0;

    /// Quiet edits keep the document as it counts, modified or not. See `CQuietEdits`.
    bool IsEditingQuietly() const { return quiet_depth_ != 0; }
    void NoteQuietEdit(CContainer& changed);
    /// What was changed quietly is saved like any other change from now on.
    void CommitQuietEdits();
    bool HasQuietEdits() const { return !quietly_changed_.empty(); }

protected:
    ~IDOMService() = default;

private:
    friend class CQuietEdits;

    std::uint32_t quiet_depth_ = 0;
    std::vector<CContainer*> quietly_changed_;
};

/// While one lives, edits are made but not announced, recorded or marked: for what the program completes on its own
/// while it only shows a document. The first real edit of one of the objects touched makes all of them count.
class CQuietEdits {
public:
    explicit CQuietEdits(IDOMService& service) : service_(service) { ++service_.quiet_depth_; }
    ~CQuietEdits() { --service_.quiet_depth_; }
    CQuietEdits(const CQuietEdits&) = delete;
    CQuietEdits& operator=(const CQuietEdits&) = delete;

private:
    IDOMService& service_;
};

} // namespace QV::PDF
