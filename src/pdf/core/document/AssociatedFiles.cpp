/*
 * Shows the "AF" array of one dictionary as a list of files. The array is looked up again at each
 * call, so edits made elsewhere show at once, and a missing array counts as no files. Adding
 * creates the array when it is needed, and removing the last file takes the key away with it.
 */
#include "pdf/core/document/AssociatedFiles.h"

#include "base/Unicode.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/objects/OwnParts.h"

namespace QV::PDF {

namespace {

class CAssociatedFiles final : public CRefCounter<IAssociatedFiles> {
public:
    explicit CAssociatedFiles(IDictionary& owner) : owner_(&owner) {}

    std::uint32_t GetFileCount() const override
    {
        const IArray* files = GetFiles();
        return files ? files->GetCount() : 0;
    }
    ISmartPtr<IFileRef> GetFile(std::uint32_t index) const override
    {
        const IArray* files = GetFiles();
        // Without the array the count is 0, so no index can be right.
        if (!files) ThrowError(Error::OutOfRange);
        return GetFileRef(files->GetDictionary(index));
    }
    void AddFile(const IFileRef& file, std::u16string_view relationship) override;
    void RemoveFile(std::uint32_t index) override;

private:
    IArray* GetFiles() const { return owner_->GetArray("AF"); }

    CObjectHandle<IDictionary> owner_;
};

void CAssociatedFiles::AddFile(const IFileRef& file, std::u16string_view relationship)
{
    IDictionary& specification = GetDictionaryOf(file, *owner_);
    CObjectStorage& storage = owner_->GetFactory();
    // Looked up before anything changes: a file that is there already leaves object and file as
    // they were.
    if (FindIn(GetFiles(), specification) >= 0) ThrowError(Error::InvalidUse);
    IObject* reference = storage.MakeReference(&specification);
    EnsureOwnArray(*owner_, "AF").Add(reference);
    specification.Set("AFRelationship", storage.MakeName(EncodeName(relationship)));
}

void CAssociatedFiles::RemoveFile(std::uint32_t index)
{
    IArray* files = GetFiles();
    if (!files) ThrowError(Error::OutOfRange);
    // Has to come first, while the index still leads to this file.
    if (IDictionary* file = files->GetDictionary(index)) file->Remove("AFRelationship");
    if (files->GetCount() == 1)
        owner_->Remove("AF");
    else
        GetOwn<IArray>(*owner_, "AF")->Remove(index);
}

} // namespace

ISmartPtr<IAssociatedFiles> CreateAssociatedFiles(IDictionary& owner)
{
    return MakeRef<CAssociatedFiles>(owner);
}

} // namespace QV::PDF
