/*
 * Keeps the folder tree of a portfolio, where each parent points to its first child with "Child",
 * siblings are chained with "Next", and "Parent" leads back up. Wrapping the root repairs these
 * links first, and the other methods walk them relying on that. Link and Unlink change the chains;
 * their callers check beforehand that the folders are where they are said to be. Files aren't
 * stored in the folders: they belong to one through its number, so the methods for files pass that
 * number to the list of embedded files. Numbers for new folders come from TakeNumber, which
 * records the next one in the root.
 */
#include "base/Guards.h"
#include "pdf/core/Limits.h"
#include "pdf/core/document/FileFields.h"
#include "pdf/core/document/FileRef.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/navigation/files/EmbeddedFiles.h"
#include "pdf/navigation/files/Portfolio.h"

namespace QV::PDF {

namespace {

constexpr CTextEntry FolderName{"Name"}, FolderDescription{"Desc"};
constexpr CDateEntry CreationDate{"CreationDate"}, ModDate{"ModDate"};
/// The last number that a folder may have.
constexpr std::int32_t LastNumber = 2147483645;

/// Calls `action` for a folder and all below it. Files that have folders in several places, or in circles, are read as
/// if each stood where it is met first.
template<class Action>
void ForEachFolder(IDictionary& root, Action action)
{
    // Guards against circles: a folder that was entered before is skipped with everything behind
    // it.
    CVisitedSet<const IDictionary*> visited;
    std::vector<IDictionary*> pending{&root};
    while (!pending.empty()) {
        IDictionary* folder = pending.back();
        pending.pop_back();
        if (!visited.Enter(folder)) continue;
        action(*folder);
        // The start folder's own siblings lie outside its tree. Following its "Next" would make
        // RemoveChild treat the files of the neighbours like those of the removed folder.
        if (IDictionary* next = folder == &root ? nullptr : folder->GetDictionary("Next")) pending.push_back(next);
        if (IDictionary* child = folder->GetDictionary("Child")) pending.push_back(child);
    }
}

/// Makes the chains of folders end, and each folder know the one around it.
void RepairFolders(IDictionary& root)
{
    // Only looking at it must not change the document.
    const CQuietEdits quiet(root.GetOwner());
    CVisitedSet<const IDictionary*> visited;
    (void)visited.Enter(&root);
    // A list of work instead of recursion, so deeply nested folders can't exhaust the call stack.
    std::vector<IDictionary*> pending{&root};
    while (!pending.empty()) {
        IDictionary* parent = pending.back();
        pending.pop_back();
        IDictionary* holder = parent;
        std::string_view key = "Child";
        // Walks one whole chain of siblings. `holder` and `key` name the entry that led to
        // `folder`, which is the one to cut if the folder turns out to be a repeat.
        while (IDictionary* folder = holder->GetDictionary(key)) {
            // With A.Next = B and B.Next = A, the second meeting with A removes B's "Next", so the
            // chain ends at B. A folder listed in two places keeps the link over which it was met
            // first.
            if (!visited.Enter(folder)) {
                holder->Remove(key);
                break;
            }
            // Compared first, so that correct entries aren't rewritten.
            if (folder->Get("Parent") != parent) folder->Set("Parent", root.GetFactory().MakeReference(parent));
            pending.push_back(folder);
            holder = folder;
            key = "Next";
        }
    }
}

class CPortfolioFolder final : public CDocObjectT<IPortfolioFolder> {
public:
    // The repair starts at the root only, as it covers the whole tree below. A folder must
    // therefore have its "Parent" before it is wrapped, or it would be taken for a root.
    explicit CPortfolioFolder(IDictionary* folder) : CDocObjectT(folder)
    {
        if (IsRoot()) RepairFolders(*folder);
    }

    std::u16string GetName() const override;
    void SetName(std::u16string_view name) override;
    std::optional<std::u16string> GetDescription() const override { return FolderDescription.Get(&GetObject()); }
    void SetDescription(std::u16string_view text) override
    {
        FolderDescription.Set(GetObject(), text.empty() ? std::nullopt : std::optional(text));
    }
    std::int32_t GetID() const override;
    ISmartPtr<IFileFields> GetCollectionItem() const override
    {
        return CreateFileFields(GetObject().GetDictionary("CI"));
    }
    std::optional<qv_datetime> GetCreationDate() const override { return CreationDate.Get(&GetObject()); }
    std::optional<qv_datetime> GetModDate() const override { return ModDate.Get(&GetObject()); }

    ISmartPtr<IPortfolioFolder> GetParent() const override { return Get("Parent"); }
    ISmartPtr<IPortfolioFolder> GetFirstChild() const override { return Get("Child"); }
    ISmartPtr<IPortfolioFolder> GetNextChild(const IPortfolioFolder* previous) const override
    {
        if (!previous) return GetFirstChild();
        const IDictionary& folder = GetDictionaryOf(*previous, GetObject());
        // Only the parent is compared here. CheckChild would walk the chain from its start for
        // each call, and listing 1,000 children would then take about 500,000 steps instead of
        // 1,000.
        if (folder.GetDictionary("Parent") != &GetObject()) ThrowError(Error::InvalidParam);
        // Whoever lists thousands of folders asks for each.
        return GetPortfolioFolder(folder.GetDictionary("Next"));
    }
    ISmartPtr<IPortfolioFolder> CreateChild(std::u16string_view name, const IPortfolioFolder* before) override;
    void RemoveChild(const IPortfolioFolder& child, bool delete_files) override;
    void MoveTo(IPortfolioFolder& parent, const IPortfolioFolder* before) override;

    ISmartPtr<IFileRef> GetFirstFile() const override { return GetNextFile(nullptr); }
    // The files are found by the folder's number, so a folder other than the root that lacks one
    // raises the error of GetID here.
    ISmartPtr<IFileRef> GetNextFile(const IFileRef* previous) const override
    {
        return GetFiles()->NextFile(GetID(), previous);
    }
    void AddFile(const IFileRef& file) override { GetFiles()->MoveFile(GetID(), file); }

private:
    // The root is recognised by its missing "Parent" alone. A removed folder keeps that entry and
    // so doesn't turn into a root.
    bool IsRoot() const { return !GetObject().GetDictionary("Parent"); }
    ISmartPtr<IPortfolioFolder> Get(std::string_view key) const
    {
        return GetPortfolioFolder(GetObject().GetDictionary(key));
    }
    ISmartPtr<IEmbeddedFilesEx> GetFiles() const { return GetService().GetDocProps().GetEmbeddedFiles(); }
    /// Folders that were removed still name their old parent.
    static bool IsLinked(const IDictionary& parent, const IDictionary& folder);
    /// Code 0x4007 for what is no child, or not any more.
    IDictionary& CheckChild(const IPortfolioFolder& child) const;
    static IDictionary* FindByName(const IDictionary& parent, std::u16string_view name);
    static void Link(IDictionary& parent, IDictionary& folder, IDictionary* before);
    static void Unlink(IDictionary& parent, const IDictionary& folder);
    std::int32_t TakeNumber();
};

std::u16string CPortfolioFolder::GetName() const
{
    if (IsRoot()) ThrowError(Error::InvalidUse);
    const std::optional<std::u16string> name = FolderName.Get(&GetObject());
    if (!name) ThrowError(Error::InvalidFormat);
    return *name;
}

void CPortfolioFolder::SetName(std::u16string_view name)
{
    if (IsRoot()) ThrowError(Error::InvalidUse);
    if (name.empty()) ThrowError(Error::InvalidParam);
    const std::u16string clean = CleanDisplayName(name);
    // The cleaned name is compared, since that is what gets stored: two different inputs may
    // become the same name. Finding the folder itself is fine, so setting its present name again
    // works. "Parent" exists here because the root was refused above.
    const IDictionary* found = FindByName(*GetObject().GetDictionary("Parent"), clean);
    if (found && found != &GetObject()) ThrowError(Error::InvalidParam);
    FolderName.Set(GetObject(), clean);
}

std::int32_t CPortfolioFolder::GetID() const
{
    const INumeric* number = GetObject().GetNumeric("ID");
    // The root may lack a number and then counts as 0. For another folder, 0 would mix its files
    // with those of the root, so it is an error.
    if (!number && !IsRoot()) ThrowError(Error::InvalidFormat);
    return number ? number->GetInteger() : 0;
}

bool CPortfolioFolder::IsLinked(const IDictionary& parent, const IDictionary& folder)
{
    // The parent's chain has to be walked too, because a matching "Parent" entry alone doesn't
    // prove that the folder is still in the tree.
    if (folder.GetDictionary("Parent") != &parent) return false;
    const IDictionary* child = parent.GetDictionary("Child");
    while (child && child != &folder) child = child->GetDictionary("Next");
    return child;
}

IDictionary& CPortfolioFolder::CheckChild(const IPortfolioFolder& child) const
{
    IDictionary& folder = GetDictionaryOf(child, GetObject());
    if (!IsLinked(GetObject(), folder)) ThrowError(Error::InvalidParam);
    return folder;
}

// Gives the first child with exactly this name, or null. A folder without a name matches nothing,
// not even an empty name, because an empty optional differs from every text.
IDictionary* CPortfolioFolder::FindByName(const IDictionary& parent, std::u16string_view name)
{
    IDictionary* folder = parent.GetDictionary("Child");
    while (folder && FolderName.Get(folder) != name) folder = folder->GetDictionary("Next");
    return folder;
}

// Puts `folder` in front of `before`, or at the end for null. With the chain A, B and `before` =
// B, the walk stops at A; then X.Next = B and A.Next = X. `before` must be in this chain, or the
// walk runs to the end and ties a foreign chain on. `folder` must not be in it yet, or the chain
// could become a circle.
void CPortfolioFolder::Link(IDictionary& parent, IDictionary& folder, IDictionary* before)
{
    CObjectStorage& storage = parent.GetFactory();
    IDictionary* holder = &parent;
    std::string_view key = "Child";
    while (IDictionary* next = holder->GetDictionary(key)) {
        if (next == before) break;
        holder = next;
        key = "Next";
    }
    // A folder that was unlinked still has its old "Next", so it has to be replaced or removed
    // here.
    if (before)
        folder.Set("Next", storage.MakeReference(before));
    else
        folder.Remove("Next");
    holder->Set(key, storage.MakeReference(&folder));
}

// In the chain A, B, C, taking out B gives A the "Next" of B; taking out A gives the parent's
// "Child" the "Next" of A. The folder must be in the chain, otherwise the last link would be
// overwritten. Its own "Parent" and "Next" stay, and MoveTo needs the first of them to bring a
// removed folder back.
void CPortfolioFolder::Unlink(IDictionary& parent, const IDictionary& folder)
{
    IDictionary* holder = &parent;
    std::string_view key = "Child";
    while (IDictionary* next = holder->GetDictionary(key)) {
        if (next == &folder) break;
        holder = next;
        key = "Next";
    }
    if (IObject* next = folder.GetRaw("Next"))
        holder->Set(key, next);
    else
        holder->Remove(key);
}

/// The root keeps the next one, which damaged files have wrong.
std::int32_t CPortfolioFolder::TakeNumber()
{
    IDictionary* root = &GetObject();
    // The number of steps is limited in case the parents form a circle.
    for (std::uint32_t step = 0; root->GetDictionary("Parent") && step < Limits::ParentSteps; ++step)
        root = root->GetDictionary("Parent");
    std::int32_t highest = 0;
    ForEachFolder(*root, [&](const IDictionary& folder) {
        const INumeric* number = folder.GetNumeric("ID");
        // The 64-bit value is tested before the narrower one is read. Numbers above the limit are
        // ignored, which keeps `highest + 1` from overflowing.
        if (number && number->GetInteger64() <= LastNumber) highest = std::max(highest, number->GetInteger());
    });
    const IArray* old = root->GetArray("Free");
    const INumeric* next = old && old->GetCount() ? old->GetNumeric(0) : nullptr;
    // The stored number counts only if it lies above those in use. With 7 as the highest, a stored
    // 5 gives 8, while a stored 12 gives 12. Numbers of removed folders thus aren't handed out
    // again while the entry is intact.
    const std::int32_t number = next && next->GetInteger() > highest ? next->GetInteger() : highest + 1;
    if (number > LastNumber) ThrowError(Error::OutOfRange);
    IArray* free = GetFactory().MakeArray();
    // Writes the range that is left: after 8 this is 9 to 2147483646. After the last number both
    // ends are 2147483646, and the next call fails with `OutOfRange`.
    for (const std::int32_t limit : {number + 1, LastNumber + 1}) free->Add(GetFactory().MakeNumber(limit));
    root->Set("Free", free);
    return number;
}

ISmartPtr<IPortfolioFolder> CPortfolioFolder::CreateChild(std::u16string_view name, const IPortfolioFolder* before)
{
    // The place and the name are checked before TakeNumber, which already writes to the root, so a
    // refused call changes nothing.
    IDictionary* next = before ? &CheckChild(*before) : nullptr;
    const std::u16string clean = CleanDisplayName(name);
    if (FindByName(GetObject(), clean)) ThrowError(Error::InvalidParam);
    IDictionary* folder = GetFactory().MakeDictionary();
    folder->Set("ID", GetFactory().MakeNumber(TakeNumber()));
    folder->Set("Name", GetFactory().MakeTextString(clean));
    folder->Set("Parent", GetFactory().MakeReference(&GetObject()));
    Link(GetObject(), *folder, next);
    return GetPortfolioFolder(folder);
}

// Takes the folder out of the chain but leaves its dictionary and everything below it intact. The
// files are dealt with first, folder by folder, through the numbers found in the tree.
void CPortfolioFolder::RemoveChild(const IPortfolioFolder& child, bool delete_files)
{
    IDictionary& removed = CheckChild(child);
    const ISmartPtr<IEmbeddedFilesEx> files = GetFiles();
    ForEachFolder(removed, [&](const IDictionary& folder) {
        const INumeric* number = folder.GetNumeric("ID");
        // No files can belong to a folder without a number.
        if (!number) return;
        if (delete_files)
            files->RemoveFolderFiles(number->GetInteger());
        else
            files->MoveFolderFiles(number->GetInteger(), GetID());
    });
    Unlink(GetObject(), removed);
}

// All checks come before the first change, so a refused move leaves the tree as it was. The
// subfolders and files come along by themselves: the first hang on this folder's "Child", the
// second on its number, and neither changes.
void CPortfolioFolder::MoveTo(IPortfolioFolder& parent, const IPortfolioFolder* before)
{
    if (IsRoot()) ThrowError(Error::InvalidUse);
    IDictionary &target = GetDictionaryOf(parent, GetObject()), &old_parent = *GetObject().GetDictionary("Parent");
    IDictionary* next = before ? &GetDictionaryOf(*before, GetObject()) : nullptr;
    if (next && !IsLinked(target, *next)) ThrowError(Error::InvalidParam);
    // One that was removed comes back.
    const bool is_linked = IsLinked(old_parent, GetObject());
    // In the chain A, B, C, putting B in front of B or of C changes nothing. Nor does putting C at
    // the end, where both `next` and C's "Next" are null.
    const bool is_there =
        is_linked && &target == &old_parent && (next == &GetObject() || next == GetObject().GetDictionary("Next"));
    if (is_there) ThrowError(Error::InvalidParam);
    const IDictionary* top = &target;
    // Climbs from the target to the top. Meeting this folder on the way means that the target is
    // the folder itself or lies below it, and the move would cut both off from the root.
    for (const IDictionary* above = &target; above; above = above->GetDictionary("Parent")) {
        // Below one that was removed, or whose creation was undone, nobody would find the folder any more.
        const IDictionary* outer = above->GetDictionary("Parent");
        if (above == &GetObject() || (outer && !IsLinked(*outer, *above))) ThrowError(Error::InvalidUse);
        top = above;
    }
    const IDictionary* collection = GetService().GetDocProps().GetCatalog().GetDictionary("Collection");
    // The top must be the root that the catalog names now, which isn't so for a folder tree whose
    // portfolio was removed.
    if (!collection || collection->GetDictionary("Folders") != top) ThrowError(Error::InvalidUse);
    const std::optional<std::u16string> name = FolderName.Get(&GetObject());
    const IDictionary* namesake = name ? FindByName(target, *name) : nullptr;
    // Within the same parent the search may find this folder itself, which is no clash.
    if (namesake && namesake != &GetObject()) ThrowError(Error::InvalidParam);
    // Has to come before Link. When C moves to the front of A, B, C, a "Next" left in B would
    // still lead to C, and C to A, in a circle.
    if (is_linked) Unlink(old_parent, GetObject());
    if (&target != &old_parent) GetObject().Set("Parent", GetFactory().MakeReference(&target));
    Link(target, GetObject(), next);
}

} // namespace

ISmartPtr<IPortfolioFolder> GetPortfolioFolder(IDictionary* folder)
{
    return GetWrapper<IPortfolioFolder, CPortfolioFolder>(folder);
}

} // namespace QV::PDF
