// The part of a viewer that remembers edits.
#pragma once

#include "pdf/core/Dom.h"
#include "pdf/core/objects/UndoTransaction.h"

namespace Tools {

/// Keeps one transaction.
class CUndoStack final : public QV::Viewer::IUndoStack {
public:
    explicit CUndoStack(QV::PDF::CDom& dom) : dom_(dom) {}
    std::uint32_t GetDepth() const override { return 1; }
    void SetDepth(std::uint32_t) override {}
    std::uint32_t GetUndoCount() const override { return std::uint32_t(operations.size()); }
    std::uint32_t GetRedoCount() const override { return 0; }
    bool InTransaction() const override { return false; }
    QV::ISmartPtr<QV::Viewer::IUndoTransaction> BeginTransaction() override { return nullptr; }
    QV::ISmartPtr<QV::Viewer::IUndoTransaction> BeginPDFTransaction() override
    {
        operations.clear();
        const auto transaction = QV::MakeRef<QV::PDF::CUndoPDFTransaction>(*this);
        dom_.SetUndoRecorder(transaction.Get());
        return transaction;
    }
    bool Undo() override
    {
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
    void SetListener(QV::Viewer::IUndoListener*) override {}
    void Push(const QV::ISmartPtr<QV::Viewer::IUndoOperation>& operation) override { operations.push_back(operation); }
    void Clean(const QV::Viewer::RichContentSet&) override {}
    QV::CLifeMark& GetLifeMark() override { return *mark; }
    void EndTransaction() override { dom_.SetUndoRecorder(nullptr); }

    std::vector<QV::ISmartPtr<QV::Viewer::IUndoOperation>> operations;
    QV::ISmartPtr<QV::CLifeMark> mark = QV::MakeRef<QV::CLifeMark>();

private:
    QV::PDF::CDom& dom_;
};

} // namespace Tools
