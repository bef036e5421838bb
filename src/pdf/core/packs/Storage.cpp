/*
 * Keeps a tree of folders and entries in the catalog of a PDF document: folders are dictionaries,
 * entries are streams. Each path is split into the folder that holds the item and the item's own
 * name; reading, writing and listing then work on that pair. Changes stay in the DOM until the
 * storage is saved, which also sets the protection and adds an empty page tree if there is none.
 */
#include "pdf/core/packs/Storage.h"

#include "base/Unicode.h"
#include "platform/text/DateText.h"

namespace QV::PDF {

/// The names on the way; what several "/" enclose is none.
static std::vector<std::string> SplitPath(std::u16string_view path)
{
    std::vector<std::string> names;
    for (std::size_t start = 0; start < path.size();) {
        // At the last name nothing is found, and the minimum turns that into the path's end.
        // "a//b/" gives "a" and "b".
        const std::size_t end = std::min(path.find(u'/', start), path.size());
        if (end > start) names.push_back(EncodeName(path.substr(start, end - start)));
        start = end + 1;
    }
    return names;
}

CStorage::CStorage(std::u16string_view password) : password_(password) {}

ISmartPtr<CStorage> CStorage::Open(const StreamPtr& stream, std::u16string_view password)
{
    const ISmartPtr<CStorage> storage = MakeRef<CStorage>(password);
    if (stream) storage->Load(stream);
    return storage;
}

void CStorage::Load(const StreamPtr& stream)
{
    dom_.Load(stream);
    const SecurityKind kind = dom_.GetSecurity().GetLoadedSecurityKind();
    if (kind == SecurityKind::None) return;
    if (kind != SecurityKind::Password) ThrowError(Error::InvalidUse);
    auto& security = dynamic_cast<IPasswordSecurity&>(dom_.GetSecurity().GetStandardSecurity());
    // Saving sets the same password for owner and user, so asking for the owner's is enough here.
    if (!security.SetOwnerPassword(password_)) ThrowError(Error::DocSecurity);
}

IDictionary& CStorage::GetRoot()
{
    // Makes the root folder where the document has none, so that an ordinary PDF file reads as an
    // empty storage.
    return EnsureDictionary(dom_.GetDocProps().GetCatalog(), "Storage", true);
}

// Goes down one step. An entry in the place of a folder is an error even with `create`, so writing
// below it can't replace it.
IDictionary& CStorage::EnterFolder(IDictionary& folder, std::string_view name, bool create)
{
    IObject* found = folder.Get(name);
    if (!found && create) return EnsureDictionary(folder, name, true);
    if (!found) ThrowError(Error::PathNotFound);
    if (found->GetType() != ObjectType::Dictionary) ThrowError(Error::Library);
    return *static_cast<IDictionary*>(found);
}

// Only the folders on the way must exist, or are made with `create`; whether the last name exists
// is left to the caller. "a/b/c" enters "a" and "b" and returns the name "c". An empty path gives
// the root with an empty name.
CStorage::Place CStorage::Find(std::u16string_view path, bool create)
{
    std::vector<std::string> names = SplitPath(path);
    Place place{&GetRoot(), {}};
    if (names.empty()) return place;
    place.name = std::move(names.back());
    names.pop_back();
    for (const std::string& name : names) place.folder = &EnterFolder(*place.folder, name, create);
    return place;
}

// Gives the item its name and the current time, then hangs it into its folder by reference. An
// item of the same name is replaced.
void CStorage::Store(const Place& place, IDictionary& item)
{
    CObjectStorage& objects = dom_.GetObjectStorage();
    item.Set("N", objects.MakeName(place.name));
    item.Set("D", objects.MakeString(FormatCurrentDateTime()));
    place.folder->Set(place.name, objects.MakeReference(&item));
}

// Null when the last name is missing or is no stream, whereas a missing folder on the way throws
// PathNotFound. Callers have to expect both.
StreamPtr CStorage::OpenEntry(std::u16string_view path, bool is_own)
{
    const Place place = Find(path, false);
    IStreamObject* entry = place.folder->GetStream(place.name);
    return entry ? entry->GetDecodedData(is_own) : nullptr;
}

void CStorage::WriteEntry(std::u16string_view path, const StreamPtr& data, Compression compression)
{
    const Place place = Find(path, true);
    IStreamObject* entry = WriteStreamData(dom_, data, nullptr, compression);
    // The size before compression.
    entry->Set("L", dom_.GetObjectStorage().MakeNumber(double(data->GetSize())));
    Store(place, *entry);
}

void CStorage::CreateFolder(std::u16string_view path)
{
    Store(Find(path, true), *dom_.GetObjectStorage().MakeDictionary());
}

void CStorage::RemoveEntry(std::u16string_view path)
{
    const Place place = Find(path, true);
    place.folder->Remove(place.name);
}

std::vector<std::u16string> CStorage::ListFolder(std::u16string_view path)
{
    const Place place = Find(path, false);
    // The root has no name to enter; any other path must lead to an existing folder.
    IDictionary& folder = place.name.empty() ? *place.folder : EnterFolder(*place.folder, place.name, false);
    std::vector<std::u16string> names;
    // What a folder says of itself stands between its items, but is neither folder nor entry.
    for (const auto& entry : folder.GetEntries())
        if (AsDictionary(ResolveObject(entry.value))) names.push_back(DecodeName(entry.key));
    return names;
}

StorageItem CStorage::GetEntryType(std::u16string_view path)
{
    const Place place = Find(path, false);
    const IObject* item = place.folder->Get(place.name);
    if (!item) ThrowError(Error::PathNotFound);
    // The cast works only as long as StorageItem has the same numbers as ObjectType for folders
    // and entries.
    return StorageItem(item->GetType());
}

void CStorage::SaveStorage(const StreamPtr& output)
{
    CDocSecurity& security = dom_.GetSecurity();
    if (password_.empty()) {
        security.SetSecurity(SecurityKind::None);
    } else {
        // The kind comes first, because the settings below belong to the handler that it selects.
        security.SetSecurity(SecurityKind::Password);
        auto& settings = dynamic_cast<IPasswordSecurity&>(security.GetStandardSecurity());
        settings.SetAlgorithm(CryptoAlgorithm::RC4);
        settings.SetKeyLength(128);
        settings.SetOwnerPassword(password_);
        settings.SetUserPassword(password_);
    }
    AddPageTree();
    dom_.Save(output, false);
}

// Other programs doubt a document without one.
void CStorage::AddPageTree()
{
    CObjectStorage& objects = dom_.GetObjectStorage();
    IDictionary& pages = EnsureDictionary(dom_.GetDocProps().GetCatalog(), "Pages", true, "Pages");
    // A document that came with pages keeps them.
    if (pages.GetArray("Kids")) return;
    pages.Set("Kids", objects.MakeArray());
    pages.Set("Count", objects.MakeNumber(0));
}

} // namespace QV::PDF
