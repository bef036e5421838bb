/*
 * Manages attached files through the catalog's name tree "EmbeddedFiles", where a key is a plain
 * name or, in a portfolio, a folder number and a name. ParseFileKey and MakeFileKey translate
 * between the two forms, and CKeyChange gives a file another key when it moves or when the
 * portfolio mode changes. CEmbeddedFiles asks for the tree anew on each use and remembers in
 * `keys_` where files were, which FindFileKey checks against the tree before it relies on it. For
 * PDF/A, RepairForPDFA either empties the tree or lets CFileForPDFA judge and complete the files
 * one by one.
 */
#include "pdf/navigation/files/EmbeddedFiles.h"

#include "base/Ascii.h"
#include "base/Guards.h"
#include "pdf/core/Doc.h"
#include "pdf/core/document/CatalogToPDFA.h"
#include "pdf/core/document/CatalogTree.h"
#include "pdf/core/document/FileRef.h"
#include "pdf/navigation/KeptObject.h"
#include "platform/Kinds.h"
#include "platform/text/TextHelpers.h"

#include <map>
#include <unordered_map>

namespace QV::PDF {

// "<12>a.pdf" gives 12 and "a.pdf". A text without a closing bracket, or with nothing between the
// brackets as in "<>a", is a name as a whole and has no folder.
SFileKey ParseFileKey(std::u16string_view key)
{
    const std::size_t end = key.starts_with(u'<') ? key.find(u'>') : std::u16string_view::npos;
    if (end == std::u16string_view::npos || end < 2) return {std::nullopt, key};
    std::int64_t number = 0;
    // Reading stops at the first character that isn't a digit: "<1x>a" is folder 1 and "<x>a"
    // folder 0, both with the name "a". Cutting the number at each step keeps it within 32 bits,
    // however many digits follow.
    for (std::size_t index = 1; index < end && Ascii::IsDigit(key[index]); ++index)
        number = std::min<std::int64_t>(number * 10 + (key[index] - u'0'), 0x7FFFFFFF);
    return {std::int32_t(number), key.substr(end + 1)};
}

std::u16string MakeFileKey(std::int32_t folder, std::u16string_view name)
{
    return u'<' + WidenString(std::to_string(folder)) + u'>' + std::u16string(name);
}

namespace {

constexpr std::string_view Tree = "EmbeddedFiles";

/// Gives files other keys. One that is taken gets a number behind its name.
class CKeyChange {
public:
    explicit CKeyChange(IDictionary& catalog) : catalog_(catalog), tree_(GetCatalogTree(catalog, Tree)) {}

    /// Without a folder the key is the name alone.
    std::u16string Run(const std::u16string& old_key, std::optional<std::int32_t> folder)
    {
        // The old key is still in the tree here, so it counts as taken. A file that asks for the
        // key it has would get a number; callers therefore skip files that needn't change.
        const std::u16string key = FindFreeKey(folder, ParseFileKey(old_key).name);
        // The raw value is moved, so a reference stays a reference to the same file.
        IObject* file = tree_.LookupRaw(old_key);
        tree_.Insert(key, file);
        tree_.Remove(old_key);
        // The file that the portfolio shows first.
        IDictionary* collection = catalog_.GetDictionary("Collection");
        const IString* first = collection ? collection->GetString("D") : nullptr;
        if (first && first->EqualsText(old_key)) collection->Set("D", catalog_.GetFactory().MakeTextString(key));
        return key;
    }

private:
    std::u16string FindFreeKey(std::optional<std::int32_t> folder, std::u16string_view name)
    {
        const auto make_key = [&](std::u16string_view one) {
            return folder ? MakeFileKey(*folder, one) : std::u16string(one);
        };
        std::u16string key = make_key(name);
        // The number goes before the last dot: "plan.pdf" becomes "plan (2).pdf". Without a dot it
        // goes to the end, as in "README (2)".
        const std::size_t dot = std::min(name.rfind(u'.'), name.size());
        // Counting starts at 1, so the first number tried is 2. The next file that wants the same
        // key goes on behind the last number instead of trying all of them again.
        std::uint32_t& number = last_numbers_.try_emplace(key, 1).first->second;
        // An empty key is never accepted. A file from "<0>" that loses its folder number is called
        // " (2)".
        while (key.empty() || tree_.LookupRaw(key)) {
            const std::string digits = std::to_string(++number);
            std::u16string other(name.substr(0, dot));
            other.append(u" (").append(digits.begin(), digits.end()).append(u")").append(name.substr(dot));
            key = make_key(other);
        }
        return key;
    }

    IDictionary& catalog_;
    CNameTree tree_;
    /// By the key that was wanted: thousands of files may have one name.
    std::map<std::u16string, std::uint32_t> last_numbers_;
};

class CEmbeddedFiles final : public CRefCounter<IEmbeddedFilesEx> {
public:
    explicit CEmbeddedFiles(IDictionary& catalog) : catalog_(&catalog) {}

    std::uint32_t GetKind() const override { return KindEmbeddedFiles; }

    std::uint32_t GetCount() const override { return GetTree().GetCount(); }
    std::u16string GetFileName(std::uint32_t index) const override { return GetTree().GetKeyAt(index); }
    ISmartPtr<IFileRef> GetFile(std::u16string_view key) const override
    {
        IObject* file = GetTree().LookupRaw(key);
        if (!file) ThrowError(Error::InvalidParam);
        return GetFileRef(As<IDictionary>(ResolveObject(file)));
    }
    ISmartPtr<IFileRef> CreateFile(std::u16string_view name) override;
    void RemoveFile(std::u16string_view key) override { RemoveFromCatalogTree(*catalog_, Tree, key); }

    void SetPortfolioMode(bool is_portfolio) override;
    std::optional<std::u16string> FindFileKey(const IFileRef& file) const override;
    ISmartPtr<IFileRef> NextFile(std::int32_t folder, const IFileRef* previous) const override;
    void MoveFile(std::int32_t folder, const IFileRef& file) override;
    void RemoveFolderFiles(std::int32_t folder) override
    {
        for (const std::u16string& key : ListFolder(folder)) RemoveFile(key);
    }
    void MoveFolderFiles(std::int32_t from, std::int32_t to) override
    {
        if (from == to) return;
        CKeyChange change(*catalog_);
        for (const std::u16string& key : ListFolder(from)) change.Run(key, to);
    }

    void RepairForPDFA(IPDFAContext& context) override;

private:
    CNameTree GetTree() const { return GetCatalogTree(*catalog_, Tree); }
    bool IsPortfolio() const { return catalog_->GetDictionary("Collection"); }
    // Returns copies of the keys, so callers may change the tree while they go through them. Keys
    // without a number count as folder 0.
    std::vector<std::u16string> ListFolder(std::int32_t folder) const
    {
        std::vector<std::u16string> keys;
        for (const CNameTree::SEntry& entry : GetTree().GetEntries()) {
            std::u16string key = *SNameKeys::Read(entry.key);
            if (ParseFileKey(key).folder.value_or(0) == folder) keys.push_back(std::move(key));
        }
        return keys;
    }

    CObjectHandle<IDictionary> catalog_;
    /// Where files were when somebody asked last.
    mutable std::unordered_map<const IDictionary*, std::u16string> keys_;
};

ISmartPtr<IFileRef> CEmbeddedFiles::CreateFile(std::u16string_view name)
{
    const SFileKey parts = ParseFileKey(name);
    // An empty name gets no folder number, since "<0>" would no longer be an empty key.
    const std::u16string key =
        IsPortfolio() && !parts.folder && !name.empty() ? MakeFileKey(0, name) : std::u16string(name);
    // The file itself shows its name without the folder number: "<3>plan.pdf" is stored with
    // "plan.pdf".
    const std::u16string shown = IsPortfolio() ? CleanDisplayName(parts.name) : std::u16string(parts.name);
    CObjectStorage& storage = catalog_->GetFactory();
    IDictionary* file = storage.MakeDictionary();
    file->Set("Type", storage.MakeName("Filespec"));
    file->Set("F", storage.MakeTextString(shown));
    file->Set("UF", storage.MakeTextString(shown, true));
    if (!InsertIntoCatalogTree(*catalog_, Tree, key, storage.MakeReference(file))) ThrowError(Error::InvalidParam);
    return GetFileRef(file);
}

void CEmbeddedFiles::SetPortfolioMode(bool is_portfolio)
{
    std::vector<std::u16string> keys;
    for (const CNameTree::SEntry& entry : GetTree().GetEntries()) keys.push_back(*SNameKeys::Read(entry.key));
    // One object serves all files, so its counters carry over. When "<1>a.txt" and "<2>a.txt" lose
    // their numbers, one becomes "a.txt" and the other "a (2).txt".
    CKeyChange change(*catalog_);
    for (const std::u16string& key : keys)
        if (ParseFileKey(key).folder.has_value() != is_portfolio)
            change.Run(key, is_portfolio ? std::optional(0) : std::nullopt);
}

std::optional<std::u16string> CEmbeddedFiles::FindFileKey(const IFileRef& file) const
{
    const IDictionary& specification = GetDictionaryOf(file, *catalog_);
    const auto find = [&]() -> std::optional<std::u16string> {
        const auto found = keys_.find(&specification);
        // A remembered key counts only while the tree still has this very dictionary under it.
        const bool is_there = found != keys_.end() && GetTree().Lookup(found->second) == &specification;
        return is_there ? std::optional(found->second) : std::nullopt;
    };
    if (const std::optional<std::u16string> key = find()) return key;
    // The whole tree is read again, then the search is repeated once. A file with several names
    // keeps the first, as emplace doesn't overwrite; one that isn't attached costs a full pass on
    // each call.
    keys_.clear();
    for (const CNameTree::SEntry& entry : GetTree().GetEntries())
        if (const IDictionary* one = As<IDictionary>(ResolveObject(entry.value)))
            keys_.emplace(one, *SNameKeys::Read(entry.key));
    return find();
}

ISmartPtr<IFileRef> CEmbeddedFiles::NextFile(std::int32_t folder, const IFileRef* previous) const
{
    const std::optional<std::u16string> key = previous ? FindFileKey(*previous) : std::nullopt;
    // If the previous file is no longer attached, there is no place to go on from, so the walk
    // ends.
    if (previous && !key) return nullptr;
    const CNameTree tree = GetTree();
    const std::vector<CNameTree::SEntry>& entries = tree.GetEntries();
    // The pointer from FindLast lies within `entries`, as both belong to the same tree object. The
    // difference is its index: after entry 4 the search goes on at 5, and without a previous file
    // at 0.
    for (std::size_t place = key ? std::size_t(tree.FindLast(*key) - entries.data()) + 1 : 0; place < entries.size();
         ++place) {
        std::u16string found = *SNameKeys::Read(entries[place].key);
        if (ParseFileKey(found).folder.value_or(0) != folder) continue;
        IDictionary* specification = As<IDictionary>(ResolveObject(entries[place].value));
        if (const ISmartPtr<IFileRef> file = GetFileRef(specification)) {
            // One file may have several names. Who asks on comes from this one.
            keys_[specification] = std::move(found);
            return file;
        }
    }
    return nullptr;
}

void CEmbeddedFiles::MoveFile(std::int32_t folder, const IFileRef& file)
{
    const std::optional<std::u16string> key = FindFileKey(file);
    if (!key) ThrowError(Error::InvalidUse);
    // A key without a number is in the root already and stays as it is when moved to folder 0.
    if (ParseFileKey(*key).folder.value_or(0) == folder) return;
    keys_[&GetDictionaryOf(file, *catalog_)] = CKeyChange(*catalog_).Run(*key, folder);
}

/// One attached file, such as the later parts of PDF/A want it.
class CFileForPDFA {
public:
    CFileForPDFA(IDictionary& file, IPDFAContext& context) : file_(file), context_(context) {}

    bool IsAllowed() const
    {
        // The value above the low four bits selects the rule: for 2, just files that are PDF/A
        // themselves may stay.
        if (context_.GetLevel() >> 4 != 2) return true;
        const std::u16string name = GetName();
        constexpr std::u16string_view ending = u".pdf";
        // Without this check the comparison below would start before the beginning of a short
        // name.
        if (name.size() < ending.size()) return false;
        const bool has_ending = std::equal(ending.begin(), ending.end(), name.end() - std::ptrdiff_t(ending.size()),
                                           [](char16_t a, char16_t b) { return a == b || (a != u'.' && a - 32 == b); });
        IStreamObject* stream = FindFileStream(file_);
        return has_ending && stream && ClaimsPDFA(stream->GetDecodedData());
    }

    void Repair(IDictionary& catalog, CVisitedSet<const IObject*>& associated)
    {
        CObjectStorage& storage = file_.GetFactory();
        const std::u16string name = GetName();
        bool has_changed = false;
        for (const std::string_view key : {"UF", "Desc"}) {
            if (file_.GetString(key)) continue;
            file_.Set(key, storage.MakeTextString(name, true));
            has_changed = true;
        }
        if (has_changed) context_.ReportError(PDFAMessage::Warning | PDFASubject::FileEntries);

        constexpr std::string_view known[] = {"Source", "Data", "Alternative", "Supplement", "Unspecified"};
        has_changed = std::ranges::find(known, file_.GetNameValue("AFRelationship")) == std::end(known);
        if (has_changed) file_.Set("AFRelationship", storage.MakeName("Unspecified"));
        // True just for a file that hasn't been entered yet. Those listed under "AF" were entered
        // beforehand, and a file with several names is added once.
        if (associated.Enter(&file_)) {
            if (!catalog.GetArray("AF")) catalog.Set("AF", storage.MakeArray());
            catalog.GetArray("AF")->Add(storage.MakeReference(&file_));
            has_changed = true;
        }
        if (has_changed) context_.ReportError(PDFAMessage::Warning | PDFASubject::FileRelationship);
    }

private:
    std::u16string GetName() const
    {
        const IString* name = file_.GetString("UF");
        if (!name) name = file_.GetString("F");
        return name ? name->GetText() : std::u16string();
    }

    IDictionary& file_;
    IPDFAContext& context_;
};

void CEmbeddedFiles::RepairForPDFA(IPDFAContext& context)
{
    if (GetCount() == 0) return;
    // Here no attached file may stay, so the tree is emptied and then taken out of the catalog.
    if (context.GetLevel() >> 4 == 1) {
        GetTree().BuildFromSorted({});
        RemoveEmptyCatalogTree(*catalog_, Tree);
        context.ReportError(PDFAMessage::Warning | PDFASubject::AttachedFiles);
        return;
    }
    CVisitedSet<const IObject*> associated;
    const IArray* list = catalog_->GetArray("AF");
    for (std::uint32_t index = 0; list && index < list->GetCount(); ++index) (void)associated.Enter(list->Get(index));
    const std::vector<CNameTree::SEntry> entries = GetTree().GetEntries();
    std::vector<CNameTree::SEntry> kept;
    for (const CNameTree::SEntry& entry : entries) {
        IDictionary* file = As<IDictionary>(ResolveObject(entry.value));
        // An entry that leads to no dictionary is dropped like a forbidden file.
        if (!file || !CFileForPDFA(*file, context).IsAllowed()) continue;
        CFileForPDFA(*file, context).Repair(*catalog_, associated);
        kept.push_back(entry);
    }
    // Nothing was dropped, so the tree needn't be built again. Otherwise `kept` still has the
    // order of the tree, which BuildFromSorted relies on.
    if (kept.size() == entries.size()) return;
    GetTree().BuildFromSorted(kept);
    RemoveEmptyCatalogTree(*catalog_, Tree);
    context.ReportError(PDFAMessage::Warning | PDFASubject::ForbiddenFile);
}

} // namespace

ISmartPtr<IEmbeddedFilesEx> CDocProps::GetEmbeddedFiles()
{
    return GetKeptObject<CEmbeddedFiles>(*this);
}

ISmartPtr<IEmbeddedFilesEx> CDoc::GetEmbeddedFiles()
{
    return dom_->GetDocProps().GetEmbeddedFiles();
}

} // namespace QV::PDF
