/*
 * Gathers an edit's changes into undo records and pushes them to the undo stack in order. Single
 * changes collect in one shared record. Opening a higher operation pushes that record first, and
 * while one is open single changes are dropped, since the operation undoes them as a whole.
 */
#include "pdf/core/objects/UndoTransaction.h"

namespace QV::PDF {

class CUndoPDFTransaction::COperation final : public CRefCounter<IUndoPDFOperation> {
public:
    explicit COperation(CUndoPDFTransaction& transaction) : transaction_(&transaction)
    {
        // Must come before the count goes up, so that earlier changes lie below this operation on
        // the stack.
        transaction.PushRecord();
        ++transaction.open_operations_;
    }
    ~COperation() override
    {
        --transaction_->open_operations_;
        // Without an undo operation set, nothing is pushed, and what happened meanwhile stays
        // unrecorded.
        if (operation_) transaction_->Push(operation_);
    }
    void SetUndoOperation(const ISmartPtr<Viewer::IUndoOperation>& operation) override { operation_ = operation; }

private:
    ISmartPtr<CUndoPDFTransaction> transaction_;
    ISmartPtr<Viewer::IUndoOperation> operation_;
};

CUndoPDFTransaction::~CUndoPDFTransaction()
{
    PushRecord();
    // The transaction may outlive the stack, which is held by plain reference only.
    if (life_mark_->IsAlive()) stack_.EndTransaction();
}

CUndoPDFDom* CUndoPDFTransaction::GetRecord()
{
    // A count, not a flag: operations may nest.
    if (open_operations_) return nullptr;
    if (!record_) record_ = MakeRef<CUndoPDFDom>();
    return record_.Get();
}

void CUndoPDFTransaction::PushRecord()
{
    if (record_) Push(std::exchange(record_, nullptr));
}

void CUndoPDFTransaction::RecordStreamChange(IStreamObject& stream, const StreamPtr& old_data,
                                             const StreamPtr& new_data)
{
    if (CUndoPDFDom* record = GetRecord()) record->RecordStreamChange(stream, old_data, new_data);
}

void CUndoPDFTransaction::RecordArrayChange(IArray& array, std::uint32_t index, IObject* old_value, IObject* new_value)
{
    if (CUndoPDFDom* record = GetRecord()) record->RecordArrayChange(array, index, old_value, new_value);
}

void CUndoPDFTransaction::RecordDictChange(IDictionary& dictionary, std::string_view key, IObject* old_value,
                                           IObject* new_value)
{
    if (CUndoPDFDom* record = GetRecord()) record->RecordDictChange(dictionary, key, old_value, new_value);
}

ISmartPtr<IUndoPDFOperation> CUndoPDFTransaction::BeginOperation()
{
    return MakeRef<COperation>(*this);
}

} // namespace QV::PDF
