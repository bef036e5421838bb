#include "pdf/core/document/AssociatedFiles.h"

namespace QV::PDF {

std::uint32_t CAssociatedFiles::GetFileCount() const
{
    const IArray* files = GetFiles();
    return files ? files->GetCount() : 0;
}

IDictionary& CAssociatedFiles::GetFile(std::uint32_t index) const
{
    IArray* files = GetFiles();
    IDictionary* file = files ? files->GetDictionary(index) : nullptr;
    if (!file) ThrowError(Error::OutOfRange);
    return *file;
}

void CAssociatedFiles::AddFile(IDictionary& file, std::string_view relationship)
{
    CObjectStorage& storage = owner_->GetFactory();
    IArray* files = GetFiles();
    for (std::uint32_t index = 0; files && index < files->GetCount(); ++index)
        if (files->Get(index) == &file) ThrowError(Error::InvalidUse);
    IObject* reference = storage.MakeReference(&file);
    if (!files) {
        files = storage.MakeArray();
        owner_->Set("AF", files);
    }
    files->Add(reference);
    file.Set("AFRelationship", storage.MakeName(relationship));
}

void CAssociatedFiles::RemoveFile(std::uint32_t index)
{
    IArray* files = GetFiles();
    if (!files) ThrowError(Error::OutOfRange);
    if (IDictionary* file = files->GetDictionary(index)) file->Remove("AFRelationship");
    if (files->GetCount() == 1)
        owner_->Remove("AF");
    else
        files->Remove(index);
}

} // namespace QV::PDF
