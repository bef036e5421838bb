// Trees of names and of numbers: how files keep long lists in which something is looked up by its key.
#pragma once

#include "pdf/core/objects/ObjectStorage.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

namespace QV::PDF {

/// Keys of a name tree: texts, in the order of their UTF-16 units.
struct SNameKeys {
    using Key = std::u16string;
    using View = std::u16string_view;
    static constexpr std::string_view List = "Names";
    /// Nothing for what can't be a key.
    static std::optional<Key> Read(IObject* object);
    static IObject* Make(CObjectStorage& storage, View key);
    static bool IsUsable(View key) { return !key.empty(); }
};

struct SNumberKeys {
    using Key = std::int32_t;
    using View = std::int32_t;
    static constexpr std::string_view List = "Nums";
    static std::optional<Key> Read(IObject* object);
    static IObject* Make(CObjectStorage& storage, View key);
    static bool IsUsable(View) { return true; }
};

template<class Keys>
struct STreeState;

/// Works on the objects of the document, so that every change can be undone, and is made anew wherever it is needed:
/// what it finds out about a tree is kept with the document.
///
/// Trees that other programs have sorted in another way, or damaged, are read as well. Their first change puts them in
/// order.
template<class Keys>
class CTree {
public:
    using Key = typename Keys::Key;
    using View = typename Keys::View;
    /// As the tree holds them: either may be a reference.
    struct SEntry {
        IObject* key;
        IObject* value;
    };

    /// Null stands for an empty tree, which stays so.
    explicit CTree(IDictionary* root) : root_(root) {}

    std::uint32_t GetCount() const;
    /// In the order of their keys, and valid until the next change of the tree.
    const std::vector<SEntry>& GetEntries() const;
    /// Code 0x4003 for an index that isn't there.
    Key GetKeyAt(std::uint32_t index) const;

    /// With references followed; null for a key that isn't there.
    IObject* Lookup(View key) const { return ResolveObject(LookupRaw(key)); }
    IObject* LookupRaw(View key) const
    {
        const std::optional<SEntry> entry = Find(key);
        return entry ? entry->value : nullptr;
    }
    std::optional<SEntry> Find(View key) const;
    /// The entry with the greatest key up to this one.
    const SEntry* FindLast(View key) const;

    /// False for a key that is there already, and for an empty one. A container that stands in no other place yet is
    /// stored in the tree itself: give a reference to what is to stand alone.
    bool Insert(View key, IObject* value) { return root_ && Insert(Keys::Make(root_->GetFactory(), key), value); }
    /// With a key as a file has it.
    bool Insert(IObject* key, IObject* value);
    /// False for a key that isn't there.
    bool Remove(View key);
    /// Puts these in place of all that the tree has. They are in the order of their keys.
    void BuildFromSorted(std::span<const SEntry> entries);

private:
    struct SPlace;

    STreeState<Keys>& GetState() const;
    std::optional<SPlace> Search(View key) const;
    void PutInOrder();
    void EmptyLeaves();
    void Split(const SPlace& place);
    void UpdateLimits(IDictionary& node);
    void NoteOwnChange(std::int32_t added);

    IDictionary* root_;
};

using CNameTree = CTree<SNameKeys>;
using CNumberTree = CTree<SNumberKeys>;
extern template class CTree<SNameKeys>;
extern template class CTree<SNumberKeys>;

} // namespace QV::PDF
