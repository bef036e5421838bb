// What the object model tells an open edit transaction, so that it can be undone.
#pragma once

#include "platform/documents/Undo.h"
#include "platform/streams/Stream.h"

#include <string_view>

namespace QV::PDF {

class IArray;
class IDictionary;
class IObject;
class IStreamObject;

/// While a scope lives, edits are not recorded one by one: the operation set here stands for them all.
class IUndoPDFOperation : public IRefObject {
public:
    virtual void SetUndoOperation(const ISmartPtr<Viewer::IUndoOperation>& operation) = 0;
};

/// Each change is reported before it is made. Null stands for "nothing there".
class IUndoPDFTransaction : public Viewer::IUndoTransaction {
public:
    virtual void RecordStreamChange(IStreamObject& stream, const StreamPtr& old_data, const StreamPtr& new_data) = 0;
    virtual void RecordArrayChange(IArray& array, std::uint32_t index, IObject* old_value, IObject* new_value) = 0;
    virtual void RecordDictChange(IDictionary& dictionary, std::string_view key, IObject* old_value,
                                  IObject* new_value) = 0;
    virtual ISmartPtr<IUndoPDFOperation> BeginOperation() = 0;
};

/// Null when no transaction is open on the object's document: the edit is then made without undo.
ISmartPtr<IUndoPDFOperation> BeginUndoOperation(IObject* object);

} // namespace QV::PDF
