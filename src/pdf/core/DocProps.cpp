/*
 * Gives access to the catalog and the "Info" dictionary under the trailer, making either when it
 * is missing, and brings both up to date before a save. The catalog is looked up once and then
 * kept. A save first writes the collections back, then the producer, identifier and dates, then
 * the metadata that repeats them, and prepares encryption at the end. Signatures that wait for the
 * next save are queued here in the order in which they were added.
 */
#include "pdf/core/DocProps.h"

#include "base/Unicode.h"
#include "pdf/core/security/DocSecurity.h"
#include "platform/Version.h"
#include "platform/text/DateText.h"

namespace QV::PDF {

IDictionary& EnsureDictionary(IDictionary& dictionary, std::string_view key, bool indirect, std::string_view type)
{
    // A dictionary that is already there comes back as it is: `indirect` and `type` count only for
    // a new one.
    if (IDictionary* found = dictionary.GetDictionary(key)) return *found;
    CObjectStorage& storage = dictionary.GetFactory();
    IDictionary* made = storage.MakeDictionary();
    if (!type.empty()) made->Set("Type", storage.MakeName(type));
    // With `indirect` the entry holds a reference, yet the caller gets the dictionary itself
    // either way.
    dictionary.Set(key, indirect ? static_cast<IObject*>(storage.MakeReference(made)) : made);
    return *made;
}

IArray& EnsureArray(IDictionary& dictionary, std::string_view key)
{
    if (!dictionary.GetArray(key)) dictionary.Set(key, dictionary.GetFactory().MakeArray());
    return *dictionary.GetArray(key);
}

// Only looking at a new document must not make it a changed one.
IDictionary& CDocProps::GetCatalog()
{
    if (catalog_) return *catalog_;
    // Comes after the look at `catalog_`, so the lock is tested only until a catalog has been
    // found or made.
    CheckUnlocked();
    catalog_ = GetObject().GetDictionary("Root");
    if (catalog_) {
        // Its claim to be PDF/A is decided when somebody asks.
        if (catalog_->GetStream("Metadata")) options_.pdfa_level = PDFALevelUndecided;
        return *catalog_;
    }
    const CQuietEdits quiet(GetService());
    CObjectStorage& storage = GetFactory();
    catalog_ = &EnsureDictionary(GetObject(), "Root", true, "Catalog");
    catalog_->Set("Version", storage.MakeName(options_.version));
    GetInfo().Set("CreationDate", storage.MakeString(FormatCurrentDateTime()));
    return *catalog_;
}

bool CDocProps::HasPages()
{
    IDictionary* pages = GetCatalog().GetDictionary("Pages");
    const IArray* kids = pages ? pages->GetArray("Kids") : nullptr;
    // Without "Kids" the root may itself be the only page, which its "Type" tells. An empty "Kids"
    // means no pages.
    return kids ? kids->GetCount() != 0 : pages && pages->GetNameValue("Type") == "Page";
}

IDictionary& CDocProps::GetInfo()
{
    return EnsureDictionary(GetObject(), "Info", true);
}

void CDocProps::PrepareSave(SaveKind kind)
{
    if (kind == SaveKind::Full && HasSignaturesInFile())
        Log::WriteLine(2, "The document is signed, and saving it as a whole breaks its signatures");
    WriteBackCollections();
    CObjectStorage& storage = GetFactory();
    IDictionary& info = GetInfo();
    WriteProducer();
    if (options_.update_id) RenewIdentifier(kind);
    if (options_.update_mod_date) info.Set("ModDate", storage.MakeString(FormatCurrentDateTime()));
    // Taken before the level may be set to 0 below: a document that claimed PDF/A and is now
    // encrypted still gets its packet renewed, without the claim.
    const bool is_archivable = GetSaveOptions().pdfa_level != 0;
    // No archive takes encrypted files, and the packet must not say that this is one for it.
    if (kind == SaveKind::Full && GetSecurity().GetSecurityKind() != SecurityKind::None) options_.pdfa_level = 0;
    // The packet repeats what was just written.
    if (is_archivable || options_.update_metadata) UpdateMetadata();
    // Last, because the key may depend on the identifier. An update keeps the protection that the file has.
    if (kind == SaveKind::Full) PrepareEncryption();
}

void CDocProps::WriteProducer()
{
    const std::string name = ToUtf8(std::u16string(LibraryTitle) + u' ' + LibraryVersion);
    const IString* present = GetInfo().GetString("Producer");
    // Sets the entry only when its bytes differ, so a producer that is already right causes no
    // edit.
    if (!present || present->GetBytes() != name) GetInfo().Set("Producer", GetFactory().MakeString(name));
}

void CDocProps::WriteBackCollections()
{
    IDictionary& catalog = GetCatalog();
    layers_.WriteBack(catalog);
    outlines_.WriteBack(catalog);
    form_.WriteBack(catalog);
    const IDictionary* names = catalog.GetDictionary("Names");
    if (names && names->GetCount() == 0) catalog.Remove("Names");
}

void CDocProps::PlaceCollection(const IDictionary& collection)
{
    IDictionary& catalog = GetCatalog();
    // The first holder that accepts the collection ends the search; when all three refuse, the
    // call fails.
    for (CCollectionHolder* holder : {&layers_, &outlines_, &form_})
        if (holder->Place(catalog, collection)) return;
    ThrowError(Error::InvalidUse);
}

void CDocProps::AddPendingSignature(const ISmartPtr<IPendingSignature>& signature, bool separate_revision)
{
    if (!signature) return;
    // The null goes in only while nothing is waiting. Adding A with `separate_revision` and then B
    // gives null, A, B; adding A again moves it to the end: null, B, A. The null stays in front,
    // since `signature` can't be null here.
    if (pending_signatures_.empty() && separate_revision) pending_signatures_.push_back(nullptr);
    std::erase(pending_signatures_, signature);
    pending_signatures_.push_back(signature);
}

} // namespace QV::PDF
