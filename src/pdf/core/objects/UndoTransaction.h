// The recorder that is installed in a document while an edit transaction is open.
#pragma once

#include "pdf/core/objects/UndoRecord.h"

namespace QV::PDF {

/// Made by the undo stack, which collects what is pushed until the transaction ends. Changes of single objects and the
/// operations of higher edits reach the stack in the order in which they happened.
class CUndoPDFTransaction final : public CRefCounter<IUndoPDFTransaction> {
public:
    explicit CUndoPDFTransaction(Viewer::IUndoStack& stack) : stack_(stack), life_mark_(&stack.GetLifeMark()) {}
    ~CUndoPDFTransaction() override;

    void RecordStreamChange(IStreamObject& stream, const StreamPtr& old_data, const StreamPtr& new_data) override;
    void RecordArrayChange(IArray& array, std::uint32_t index, IObject* old_value, IObject* new_value) override;
    void RecordDictChange(IDictionary& dictionary, std::string_view key, IObject* old_value,
                          IObject* new_value) override;
    ISmartPtr<IUndoPDFOperation> BeginOperation() override;

private:
    class COperation;

    /// Null while a higher edit stands for what happens.
    CUndoPDFDom* GetRecord();
    void PushRecord();
    void Push(const ISmartPtr<Viewer::IUndoOperation>& operation)
    {
        if (life_mark_->IsAlive()) stack_.Push(operation);
    }

    Viewer::IUndoStack& stack_;
    ISmartPtr<CLifeMark> life_mark_;
    ISmartPtr<CUndoPDFDom> record_;
    std::uint32_t open_operations_ = 0;
};

} // namespace QV::PDF
