// An undo stack for tests of what is recorded.
#pragma once

#include "pdf/core/Dom.h"
#include "pdf/core/UndoTransaction.h"

namespace Tools {

using namespace QV;
using namespace QV::PDF;

/// Keeps one transaction.
class CStack final : public QV::Viewer::IUndoStack {
public:
    explicit CStack(CDom& dom) : dom_(dom) {}
    std::uint32_t GetDepth() const override { return 1; }
    void SetDepth(std::uint32_t) override {}
    // Counts single operations, not transactions, and does not fall after an Undo because the list
    // is kept for Redo.
    std::uint32_t GetUndoCount() const override { return std::uint32_t(operations.size()); }
    std::uint32_t GetRedoCount() const override { return 0; }
    bool InTransaction() const override { return false; }
    ISmartPtr<Viewer::IUndoTransaction> BeginTransaction() override { return nullptr; }
    // What the transaction before it recorded is dropped first, so the list holds the edits of the
    // latest one alone. The DOM gets a plain pointer to the new transaction and keeps reporting to
    // it until EndTransaction hands over null.
    ISmartPtr<Viewer::IUndoTransaction> BeginPDFTransaction() override
    {
        operations.clear();
        const auto transaction = MakeRef<CUndoPDFTransaction>(*this);
        dom_.OnPDFTransaction(transaction.Get());
        return transaction;
    }
    bool Undo() override
    {
        // Runs backwards, since a later operation may build on the state an earlier one left. The
        // index is tested before it is lowered, so an empty list ends at once and the unsigned
        // index is not used after wrapping.
        for (std::size_t index = operations.size(); index-- > 0;) operations[index]->Undo();
        return true;
    }
    bool Redo() override
    {
        for (const auto& operation : operations) operation->Redo();
        return true;
    }
    void Clear() override { operations.clear(); }
    bool HasOption(std::uint32_t) const override { return false; }
    void SetOption(std::uint32_t, bool) override {}
    void SetListener(Viewer::IUndoListener*) override {}
    void Push(const ISmartPtr<Viewer::IUndoOperation>& operation) override { operations.push_back(operation); }
    void Clean(const Viewer::RichContentSet&) override {}
    CLifeMark& GetLifeMark() override { return *mark; }
    void EndTransaction() override { dom_.OnPDFTransaction(nullptr); }

    // Open to tests, which can look at what was recorded.
    std::vector<ISmartPtr<Viewer::IUndoOperation>> operations;
    ISmartPtr<CLifeMark> mark = MakeRef<CLifeMark>();

private:
    CDom& dom_;
};

} // namespace Tools
