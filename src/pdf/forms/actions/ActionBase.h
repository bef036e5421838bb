// What the objects behind actions share.
#pragma once

#include "pdf/core/document/FileRef.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/navigation/actions/ActionKinds.h"

namespace QV::PDF {

/// Code 0x4007 for an object that stands for no dictionary, 0x4008 for one of another document.
IObject* ReferTo(const IRefObject& object, const IDictionary& action);
/// Null for what is no annotation: a field without a widget of its own, for instance.
ISmartPtr<IAnnot> GetAnnotOf(IDictionary* annotation);

/// A file that is given by its name alone has an object, too, which stands nowhere in the document.
struct CFileEntry {
    constexpr CFileEntry(std::string_view name) : key(name) {}
    ISmartPtr<IFileRef> Get(IDictionary& action) const;
    void Set(IDictionary& action, const IFileRef& file) const;

    std::string_view key;
};

template<class I, std::uint32_t Type>
class CAction : public CDocObjectT<I> {
public:
    explicit CAction(IDictionary* action) : CDocObjectT<I>(action) {}
    std::uint32_t GetActionType() const final { return Type; }
};

/// One that names a file under "F".
template<class I, std::uint32_t Type>
class CFileAction : public CAction<I, Type> {
public:
    using CAction<I, Type>::CAction;
    ISmartPtr<IFileRef> GetFile() const final { return File.Get(this->GetObject()); }
    void SetFile(const IFileRef& file) final { File.Set(this->GetObject(), file); }

private:
    static constexpr CFileEntry File{"F"};
};

/// One that opens the file.
template<class I, std::uint32_t Type>
class CWindowAction : public CFileAction<I, Type> {
public:
    using CFileAction<I, Type>::CFileAction;
    bool GetNewWindow() const final { return NewWindow.Get(&this->GetObject()); }
    void SetNewWindow(bool on) final { NewWindow.Set(this->GetObject(), on); }

private:
    static constexpr CFlagEntry NewWindow{"NewWindow"};
};

} // namespace QV::PDF
