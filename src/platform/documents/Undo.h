// Edits that can be undone, and the stack on which viewers keep them.
#pragma once

#include "base/LifeMark.h"

#include <unordered_set>

namespace QV::Content {
class IRichContent;
}
namespace QV::PDF {
class IUndoPDFTransaction;
}

namespace QV::Viewer {

using RichContentSet = std::unordered_set<const Content::IRichContent*>;

class IUndoOperation : public IRefObject {
public:
    virtual void Undo() = 0;
    virtual void Redo() = 0;
    /// Refers to one of these contents, which are about to go, and must be dropped.
    virtual bool Touches(const RichContentSet& contents) = 0;
    virtual bool IsEmpty() const = 0;
};

namespace UndoOption {
/// Edits of page objects are recorded.
constexpr std::uint32_t RecordsContent = 2;
/// An edit of a document's objects is open.
constexpr std::uint32_t PDFTransaction = 4;
} // namespace UndoOption

/// Changes that are undone together. The last reference to go ends the transaction.
class IUndoTransaction : public IRefObject {};

/// The object model of a document, which records its own changes while a transaction is open.
class IUndoListener {
public:
    /// Several viewers may have one open: the latest gets the changes, and when it ends, the one before it again.
    virtual void BeginRecording(PDF::IUndoPDFTransaction& transaction) = 0;
    virtual void EndRecording(PDF::IUndoPDFTransaction& transaction) = 0;

protected:
    ~IUndoListener() = default;
};

class IUndoStack {
public:
    /// How many steps are kept, at most 1000; 0 switches undo off.
    virtual std::uint32_t GetDepth() const = 0;
    virtual void SetDepth(std::uint32_t depth) = 0;
    virtual std::uint32_t GetUndoCount() const = 0;
    virtual std::uint32_t GetRedoCount() const = 0;
    virtual bool InTransaction() const = 0;
    /// Null while undo is off, or while the other kind of transaction is open.
    virtual ISmartPtr<IUndoTransaction> BeginTransaction() = 0;
    virtual ISmartPtr<IUndoTransaction> BeginPDFTransaction() = 0;
    /// False when there is nothing to do, and within a transaction.
    virtual bool Undo() = 0;
    virtual bool Redo() = 0;
    virtual void Clear() = 0;
    virtual bool HasOption(std::uint32_t mask) const = 0;
    virtual void SetOption(std::uint32_t mask, bool on) = 0;
    virtual void SetListener(IUndoListener* listener) = 0;
    virtual void Push(const ISmartPtr<IUndoOperation>& operation) = 0;
    /// Drops what refers to these contents.
    virtual void Clean(const RichContentSet& contents) = 0;

    // For transactions, which may outlive the stack.

    virtual CLifeMark& GetLifeMark() = 0;
    /// What was pushed since the transaction began becomes one step.
    virtual void EndTransaction() = 0;
    /// Another one for each transaction; 0 while none is open. Edits of one text in one transaction share a record.
    virtual std::uint64_t GetTransactionNumber() const { return 0; }

protected:
    ~IUndoStack() = default;
};

/// All that a document needs of its viewer.
class IUndoOwner {
public:
    virtual IUndoStack& GetUndoStack() = 0;

protected:
    ~IUndoOwner() = default;
};

} // namespace QV::Viewer
