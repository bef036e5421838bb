/*
 * Gives hosts the logical structure of a document: what hangs from its root, the maps of roles and
 * classes, the tree from pages to elements, and the sign that it is tagged. `CLogicalStructure`
 * holds just the catalog and looks for the root on each call, so it stays usable after
 * `ResetStructure`. To tag a page, `NewParentTreeKey` makes an empty array under a new number,
 * `GetParentTreeEntry` finds it by this number, and `AddNode` fills it; a mark's number is its
 * position there.
 */
#include "base/Unicode.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/operators/ResourceWalker.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/TextObject.h"
#include "pdf/core/objects/Tree.h"
#include "pdf/navigation/KeptObject.h"
#include "pdf/navigation/structure/LogObject.h"

namespace QV::PDF {

namespace {

/// No room is left behind it.
constexpr std::int32_t LastKey = 0x7FFFFFFF;
constexpr CFlagEntry Marked{"Marked"};
// The number to give out next. When it is missing, -1 makes `NewParentTreeKey` search the
// document.
constexpr CIntegerEntry<std::int32_t> NextKey{"ParentTreeNextKey", -1};

/// A dictionary of the structure's root, looked up each time: the root may be another one by now.
class CRootEntry {
public:
    CRootEntry(IDictionary& catalog, std::string_view key) : catalog_(&catalog), key_(key) {}

    IDictionary* Find() const
    {
        const IDictionary* root = catalog_->GetDictionary("StructTreeRoot");
        return root ? root->GetDictionary(key_) : nullptr;
    }
    // Makes the dictionary when it is missing, but not the root: without a structure there is
    // nothing to hang it on, and `InvalidUse` is raised.
    IDictionary& Ensure() const
    {
        IDictionary* root = catalog_->GetDictionary("StructTreeRoot");
        if (!root) ThrowError(Error::InvalidUse);
        return EnsureDictionary(*root, key_, false);
    }
    std::u16string GetKey(std::uint32_t index) const
    {
        const IDictionary* found = Find();
        // A missing dictionary has no keys, so an index is beyond the last one here too and gets
        // the same code.
        if (!found) ThrowError(Error::InvalidParam);
        return DecodeName(found->GetKey(index));
    }
    void Remove(std::u16string_view name) const
    {
        if (IDictionary* found = Find()) found->Remove(FindKeyOfText(*found, name));
    }

private:
    CObjectHandle<IDictionary> catalog_;
    // Only a view, so the key must outlive this object; the callers here pass literals.
    std::string_view key_;
};

class CLogRoles final : public CRefCounter<ILogRoles> {
public:
    explicit CLogRoles(IDictionary& catalog) : roles_(catalog, "RoleMap") {}

    std::uint32_t GetCount() const override { return roles_.Find() ? roles_.Find()->GetCount() : 0; }
    std::u16string GetKey(std::uint32_t index) const override { return roles_.GetKey(index); }
    std::optional<std::u16string> GetRole(std::u16string_view type) const override
    {
        const IDictionary* roles = roles_.Find();
        const IName* role = roles ? roles->GetName(FindKeyOfText(*roles, type)) : nullptr;
        return role ? std::optional(DecodeName(role->GetName())) : std::nullopt;
    }
    void SetRole(std::u16string_view type, std::u16string_view known_type) override
    {
        if (type.empty() || known_type.empty()) ThrowError(Error::InvalidParam);
        IDictionary& roles = roles_.Ensure();
        // Replaces the role of a type that is there already. For a new type, `FindKeyOfText` has
        // to answer the key to store it under.
        roles.Set(FindKeyOfText(roles, type), roles.GetFactory().MakeName(EncodeName(known_type)));
    }
    void Remove(std::u16string_view type) override { roles_.Remove(type); }

private:
    CRootEntry roles_;
};

class CLogClasses final : public CRefCounter<ILogClasses> {
public:
    explicit CLogClasses(IDictionary& catalog) : classes_(catalog, "ClassMap") {}

    std::uint32_t GetCount() const override { return classes_.Find() ? classes_.Find()->GetCount() : 0; }
    std::u16string GetKey(std::uint32_t index) const override { return classes_.GetKey(index); }
    ISmartPtr<ILogAttributes> GetClass(std::u16string_view name) override
    {
        IDictionary* classes = classes_.Find();
        const std::string key = classes ? FindKeyOfText(*classes, name) : std::string();
        // A class is an entry of the map just as `A` is one of an element, so the same object
        // serves both; here the map is the owner and the name of the class is the key.
        return classes && classes->Get(key) ? CreateLogAttributes(*classes, key) : nullptr;
    }
    ISmartPtr<ILogAttributes> AddClass(std::u16string_view name) override
    {
        if (name.empty()) ThrowError(Error::InvalidParam);
        if (ISmartPtr<ILogAttributes> found = GetClass(name)) return found;
        // The new dictionary is empty but counts as one set, so the caller writes its first entry
        // with index 0. It has to be there before `GetClass`, which answers null for a missing
        // name.
        EnsureDictionary(classes_.Ensure(), EncodeName(name), true);
        return GetClass(name);
    }
    void Remove(std::u16string_view name) override { classes_.Remove(name); }

private:
    CRootEntry classes_;
};

/// Finds the highest number under which pages, annotations and what they show look for their elements. After the old
/// structure is gone they still have these.
class CHighestKey final : public IResourceCallback {
public:
    std::int32_t Find(CDocProps& properties)
    {
        // Forms and images have numbers of their own and may lie within other forms or patterns,
        // so looking at the pages' dictionaries alone would miss some.
        CResourceWalker walker(*this, ResourceKind::Pattern | ResourceKind::XObject);
        for (IDictionary* page : properties.GetPageList()) {
            Note(*page);
            const IArray* annotations = page->GetArray("Annots");
            for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index)
                if (const IDictionary* annotation = annotations->GetDictionary(index)) Note(*annotation);
            walker.WalkPage(*page, true);
        }
        return highest_;
    }

private:
    bool OnXObject(IStreamObject& object) override
    {
        Note(object);
        return true;
    }
    void Note(const IDictionary& object)
    {
        // Both names draw on the same numbers: `StructParents` for content with marks,
        // `StructParent` for an object as a whole. With 4 on a page and 7 on an annotation the
        // result is 7. `LastKey` is left out, because the caller adds one and that would overflow.
        for (const std::string_view name : {"StructParents", "StructParent"})
            if (const std::int32_t key = CIntegerEntry<std::int32_t>(name, -1).Get(&object); key < LastKey)
                highest_ = std::max(highest_, key);
    }

    // Stays so when no object has a number, which makes 0 the first key.
    std::int32_t highest_ = -1;
};

class CLogRelation final : public CRefCounter<ILogRelation> {
public:
    explicit CLogRelation(IArray& elements) : elements_(&elements) {}

    std::uint32_t GetCount() const override { return elements_->GetCount(); }
    std::uint32_t GetUsedCount() const override
    {
        std::uint32_t count = 0;
        for (std::uint32_t mark = 0; mark < GetCount(); ++mark) {
            // `SetNode` leaves a null object in a place that it clears. So [A null B] has a count
            // of 3, of which 2 are used.
            const IObject* element = elements_->Get(mark);
            count += element && element->GetType() != ObjectType::Null;
        }
        return count;
    }
    ISmartPtr<ILogNode> GetNode(std::uint32_t mark) const override
    {
        return GetLogNode(elements_->GetDictionary(mark));
    }
    std::uint32_t AddNode(const ILogNode& node) override
    {
        elements_->Add(ReferTo(node));
        // The position of the new reference is the mark's number: behind two others it is 2.
        return GetCount() - 1;
    }
    void SetNode(std::uint32_t mark, const ILogNode* node) override
    {
        // The place is cleared and not removed; otherwise the marks behind it would lead to the
        // wrong elements.
        elements_->Set(mark, node ? ReferTo(*node) : elements_->GetFactory().MakeNull());
    }
    ISmartPtr<ILogNode> FindNode(std::int32_t mark) const override
    {
        for (std::uint32_t index = GetCount(); index-- > 0;) {
            IDictionary* element = elements_->GetDictionary(index);
            // Looks only at elements whose `K` is the number itself; a mark in a list of kids
            // isn't found. The search runs from the end, so with several matches the last one
            // counts.
            const INumeric* own_mark = element ? element->GetNumeric("K") : nullptr;
            if (own_mark && own_mark->GetInteger() == mark) return GetLogNode(element);
        }
        return nullptr;
    }

private:
    IObject* ReferTo(const ILogNode& node) const
    {
        return elements_->GetFactory().MakeReference(&GetDictionaryOf(node, *elements_));
    }

    CObjectHandle<IArray> elements_;
};

class CLogicalStructure final : public CRefCounter<ILogicalStructure> {
public:
    explicit CLogicalStructure(IDictionary& catalog) : catalog_(&catalog) {}

    bool IsMarked() const override { return Marked.Get(catalog_->GetDictionary("MarkInfo")); }
    // Clearing takes out this one key and keeps the rest of `MarkInfo`. `IsMarked` has to be asked
    // first: when it holds, the dictionary is there to be changed.
    void SetMarked(bool is_marked) override
    {
        if (is_marked)
            Marked.Set(*catalog_, "MarkInfo", true);
        else if (IsMarked())
            catalog_->GetDictionary("MarkInfo")->Remove(Marked.key);
    }
    ISmartPtr<ILogObject> GetRootKids() const override { return FindRoot() ? GetLogKids(*FindRoot()) : nullptr; }
    ISmartPtr<ILogRoles> GetRoleMap() const override { return FindRoot() ? MakeRef<CLogRoles>(*catalog_) : nullptr; }
    ISmartPtr<ILogClasses> GetClassMap() const override
    {
        return FindRoot() ? MakeRef<CLogClasses>(*catalog_) : nullptr;
    }
    ISmartPtr<ILogRelation> GetParentTreeEntry(std::int32_t key) const override
    {
        // The entry of a page is an array with a place for each mark. An annotation's entry names
        // one element directly, is no array, and so gives null.
        IArray* elements = As<IArray>(CNumberTree(CRootEntry(*catalog_, "ParentTree").Find()).Lookup(key));
        return elements ? MakeRef<CLogRelation>(*elements) : nullptr;
    }
    std::int32_t NewParentTreeKey() override;
    void ResetStructure(std::optional<std::u16string_view> root_type, bool remove_only) override;
    ISmartPtr<IObjectFinder> CreateObjectFinder() const override { return CreateLogFinder(*catalog_); }

private:
    IDictionary* FindRoot() const { return catalog_->GetDictionary("StructTreeRoot"); }

    CObjectHandle<IDictionary> catalog_;
};

std::int32_t CLogicalStructure::NewParentTreeKey()
{
    IDictionary* root = FindRoot();
    if (!root) ThrowError(Error::InvalidUse);
    // What changes with each tagged page stands alone: the tree stays known while thousands of pages are tagged.
    CNumberTree tree(&EnsureDictionary(*root, "ParentTree", true));
    std::int32_t key = NextKey.Get(root);
    // The walk through all pages is slow, but the number stored below spares later calls from it.
    // It is needed after `ResetStructure`, as the new root has no next key while pages keep their
    // old numbers.
    if (key < 0) key = CHighestKey().Find(catalog_->GetOwner().GetDocProps()) + 1;
    // A stored number may be used up or already taken. The search then starts at the count of the
    // tree and goes up to the first free key: with 0, 1 and 3 in the tree the count is 3, which is
    // taken, so the key becomes 4.
    if (key == LastKey || tree.LookupRaw(key)) key = std::int32_t(tree.GetCount());
    while (tree.LookupRaw(key)) ++key;
    // Can't overflow, since `LastKey` was ruled out above. At most `LastKey` itself is stored, and
    // the next call then falls back to the count.
    NextKey.Set(*root, key + 1);
    CObjectStorage& storage = catalog_->GetFactory();
    // The array is empty until `ILogRelation::AddNode` fills it, and it gets a reference so that
    // it stands as an object of its own.
    tree.Insert(key, storage.MakeReference(storage.MakeArray()));
    return key;
}

void CLogicalStructure::ResetStructure(std::optional<std::u16string_view> root_type, bool remove_only)
{
    // Both go in any case, so nothing of the old maps, tree or next key reaches the new root. The
    // numbers on pages and annotations stay.
    catalog_->Remove("MarkInfo");
    catalog_->Remove("StructTreeRoot");
    if (remove_only) return;
    CObjectStorage& storage = catalog_->GetFactory();
    IDictionary& root = EnsureDictionary(*catalog_, "StructTreeRoot", true, "StructTreeRoot");
    // The element gets the root as its parent and hangs from its `K`. Without a type an empty
    // array stands there, so that `GetRootKids` answers a list to fill and not null.
    if (root_type)
        root.Set("K", storage.MakeReference(MakeLogElement(root, *root_type)));
    else
        root.Set("K", storage.MakeArray());
    SetMarked(true);
}

} // namespace

ISmartPtr<ILogicalStructure> CDocProps::GetLogicalStructure()
{
    return GetKeptObject<CLogicalStructure>(*this);
}

} // namespace QV::PDF
