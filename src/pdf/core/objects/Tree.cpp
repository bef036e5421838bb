#include "pdf/core/objects/Tree.h"

#include "base/Guards.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/Limits.h"
#include "pdf/core/text/TextString.h"

#include <algorithm>
#include <unordered_map>

namespace QV::PDF {

/// Elements of a list in a leaf, and of "Kids", up to which a node stays whole.
static constexpr std::uint32_t FullNode = 64;
/// What becomes of one that isn't any more.
static constexpr std::uint32_t PartsOfFullNode = 8;

std::optional<std::u16string> SNameKeys::Read(IObject* object)
{
    object = ResolveObject(object);
    if (const IString* string = As<IString>(object)) return string->GetText();
    // Some writers have mixed up the two.
    if (const IName* name = As<IName>(object)) return DecodeTextString(name->GetName());
    return std::nullopt;
}

IObject* SNameKeys::Make(CObjectStorage& storage, std::u16string_view key)
{
    return storage.MakeTextString(key);
}

std::optional<std::int32_t> SNumberKeys::Read(IObject* object)
{
    const INumeric* number = As<INumeric>(ResolveObject(object));
    return number ? std::optional(number->GetInteger()) : std::nullopt;
}

IObject* SNumberKeys::Make(CObjectStorage& storage, std::int32_t key)
{
    return storage.MakeNumber(key);
}

/// What a walk through a whole tree finds out. It holds as long as none of the objects that the tree consists of
/// changes.
template<class Keys>
struct STreeState {
    using Entry = typename CTree<Keys>::SEntry;

    std::uint64_t change_number = 0;
    std::uint64_t watched_changes = 0;
    std::vector<const CContainer*> objects;
    /// A search that goes down by the limits finds every key.
    bool is_ordered = true;
    std::uint32_t count = 0;
    /// After an insertion of our own they are read anew when somebody asks for them.
    bool has_entries = false;
    /// In the order of their keys, whatever order the tree has.
    std::vector<Entry> entries;

    void NoteObject(CContainer* object)
    {
        if (!object || (!objects.empty() && objects.back() == object)) return;
        object->Watch();
        objects.push_back(object);
    }
    /// Holds for all that the document has by now.
    void Confirm(const CObjectStorage& storage)
    {
        change_number = storage.GetLifeMark().GetChangeNumber();
        watched_changes = storage.GetWatchedChanges();
    }
};

namespace {

template<class Keys>
class CTreeStates final : public CBaseMemObject {
public:
    std::unordered_map<const IDictionary*, STreeState<Keys>> states;
};

/// The limit of a node above its keys, or below them; nothing where it is missing.
template<class Keys>
std::optional<typename Keys::Key> ReadLimit(const IDictionary& node, std::uint32_t side)
{
    const IArray* limits = node.GetArray("Limits");
    return limits && limits->GetCount() == 2 ? Keys::Read(limits->GetRaw(side)) : std::nullopt;
}

template<class Keys>
class CTreeReader {
public:
    explicit CTreeReader(IDictionary& root)
    {
        Enter(&root);
        while (!path_.empty()) {
            SStep& step = path_.back();
            if (step.kids && step.next < step.kids->GetCount())
                Enter(step.kids->GetDictionary(step.next++));
            else
                Leave();
        }
        state_.count = std::uint32_t(state_.entries.size());
        state_.has_entries = true;
        if (!state_.is_ordered) SortEntries();
    }
    STreeState<Keys> TakeState() { return std::move(state_); }

private:
    struct SStep {
        IDictionary* node;
        IArray* kids;
        std::uint32_t next;
    };

    /// Nodes may refer to each other in circles.
    void Enter(IDictionary* node)
    {
        const bool is_root = path_.empty();
        if (!node || !visited_.Enter(node)) {
            state_.is_ordered = false;
            return;
        }
        IArray *list = node->GetArray(Keys::List), *kids = node->GetArray("Kids");
        state_.NoteObject(node->GetHolder());
        for (IArray* array : {list, kids})
            if (array) state_.NoteObject(array->GetHolder());
        const bool has_kids = kids && kids->GetCount(), has_list = list && list->GetCount();
        const bool is_usable = path_.size() < Limits::TreeDepth && !(list && kids) && (!kids || has_kids) &&
                               (is_root || has_list || has_kids) && (!list || list->GetCount() % 2 == 0);
        if (!is_usable) state_.is_ordered = false;
        for (std::uint32_t index = 0; list && index + 1 < list->GetCount(); index += 2)
            AddEntry(list->GetRaw(index), list->GetRaw(index + 1));
        path_.push_back({node, kids, 0});
    }

    void AddEntry(IObject* key_object, IObject* value)
    {
        std::optional<typename Keys::Key> key = Keys::Read(key_object);
        if (!key) {
            state_.is_ordered = false;
            return;
        }
        state_.entries.push_back({key_object, value});
        if (last_ && (*key < *last_ || (is_beyond_keys_ && *key == *last_))) state_.is_ordered = false;
        last_ = std::move(key);
        is_beyond_keys_ = false;
    }

    /// What comes behind a node must lie above its limit.
    void Leave()
    {
        const IDictionary& node = *path_.back().node;
        path_.pop_back();
        if (path_.empty()) return;
        std::optional<typename Keys::Key> limit = ReadLimit<Keys>(node, 1);
        if (!limit || !last_ || *limit < *last_) {
            state_.is_ordered = false;
        } else if (*last_ < *limit) {
            last_ = std::move(limit);
            is_beyond_keys_ = true;
        }
    }

    void SortEntries()
    {
        using Entry = typename CTree<Keys>::SEntry;
        std::vector<std::pair<typename Keys::Key, Entry>> sorted;
        for (const Entry& entry : state_.entries) sorted.emplace_back(*Keys::Read(entry.key), entry);
        std::ranges::stable_sort(
            sorted, {}, [](const auto& one) -> const auto& { return one.first; });
        std::ranges::transform(sorted, state_.entries.begin(), [](const auto& one) { return one.second; });
    }

    STreeState<Keys> state_;
    std::vector<SStep> path_;
    CVisitedSet<const IDictionary*> visited_;
    /// The greatest key or limit so far.
    std::optional<typename Keys::Key> last_;
    bool is_beyond_keys_ = false;
};

template<class Keys>
typename Keys::Key ReadKey(const typename CTree<Keys>::SEntry& entry)
{
    return *Keys::Read(entry.key);
}

/// The first or last key below a node of a tree that is in order.
template<class Keys>
IObject* FindEdge(IDictionary& node, bool last)
{
    const IDictionary* place = &node;
    while (const IArray* kids = place->GetArray("Kids")) place = kids->GetDictionary(last ? kids->GetCount() - 1 : 0);
    const IArray* list = place->GetArray(Keys::List);
    return list->Get(last ? (list->GetCount() / 2 - 1) * 2 : 0);
}

/// Limits must stand directly in their array, and old keys keep their bytes.
IObject* CopyKey(CObjectStorage& storage, IObject* key)
{
    return key->IsIndirect() ? key->Clone(storage) : key;
}

} // namespace

/// Where a key is, or where it belongs.
template<class Keys>
struct CTree<Keys>::SPlace {
    struct SStep {
        IDictionary* node;
        /// In the "Kids" of the node above.
        std::uint32_t index;
    };
    /// From the root to the leaf.
    std::vector<SStep> path;
    IArray* list = nullptr;
    std::uint32_t index = 0;
    bool is_found = false;
};

template<class Keys>
STreeState<Keys>& CTree<Keys>::GetState() const
{
    CObjectStorage& storage = root_->GetFactory();
    auto& states = root_->GetOwner().GetCache<CTreeStates<Keys>>().states;
    const auto found = states.find(root_);
    // Nobody hears of changes in what has no place in the document yet.
    if (found != states.end() && root_->GetHolder()) {
        STreeState<Keys>& state = found->second;
        const auto is_old = [&](const CContainer* object) { return object->GetChangeStamp() <= state.change_number; };
        if (state.watched_changes == storage.GetWatchedChanges() || std::ranges::all_of(state.objects, is_old)) {
            state.Confirm(storage);
            return state;
        }
    }
    STreeState<Keys>& state = states[root_];
    state = CTreeReader<Keys>(*root_).TakeState();
    state.Confirm(storage);
    return state;
}

template<class Keys>
std::uint32_t CTree<Keys>::GetCount() const
{
    return root_ ? GetState().count : 0;
}

template<class Keys>
auto CTree<Keys>::GetEntries() const -> const std::vector<SEntry>&
{
    static const std::vector<SEntry> none;
    if (!root_) return none;
    STreeState<Keys>& state = GetState();
    if (!state.has_entries) {
        state = CTreeReader<Keys>(*root_).TakeState();
        state.Confirm(root_->GetFactory());
    }
    return state.entries;
}

template<class Keys>
auto CTree<Keys>::GetKeyAt(std::uint32_t index) const -> Key
{
    const std::vector<SEntry>& entries = GetEntries();
    if (index >= entries.size()) ThrowError(Error::OutOfRange);
    return ReadKey<Keys>(entries[index]);
}

/// Goes down by the limits. Nothing where these are missing or make no sense.
template<class Keys>
auto CTree<Keys>::Search(View key) const -> std::optional<SPlace>
{
    SPlace place;
    place.path.push_back({root_, 0});
    while (const IArray* kids = place.path.back().node->GetArray("Kids")) {
        if (kids->GetCount() == 0 || place.path.size() > Limits::TreeDepth) return std::nullopt;
        // The first kid that doesn't end in front of the key, else the last one.
        std::uint32_t first = 0, last = kids->GetCount() - 1;
        while (first < last) {
            const std::uint32_t middle = first + (last - first) / 2;
            const IDictionary* kid = kids->GetDictionary(middle);
            const std::optional<Key> limit = kid ? ReadLimit<Keys>(*kid, 1) : std::nullopt;
            if (!limit) return std::nullopt;
            if (View(*limit) < key)
                first = middle + 1;
            else
                last = middle;
        }
        IDictionary* kid = kids->GetDictionary(first);
        if (!kid) return std::nullopt;
        place.path.push_back({kid, first});
    }
    place.list = place.path.back().node->GetArray(Keys::List);
    const std::uint32_t count = place.list ? place.list->GetCount() / 2 : 0;
    std::uint32_t first = 0, last = count;
    while (first < last) {
        const std::uint32_t middle = first + (last - first) / 2;
        const std::optional<Key> present = Keys::Read(place.list->GetRaw(middle * 2));
        if (!present) return std::nullopt;
        if (View(*present) < key)
            first = middle + 1;
        else
            last = middle;
    }
    place.index = first * 2;
    place.is_found = first < count && Keys::Read(place.list->GetRaw(place.index)) == key;
    return place;
}

template<class Keys>
auto CTree<Keys>::Find(View key) const -> std::optional<SEntry>
{
    if (!root_ || !Keys::IsUsable(key)) return std::nullopt;
    // Without reading the whole tree, which may be large.
    const std::optional<SPlace> place = Search(key);
    if (place && place->is_found)
        return SEntry{place->list->GetRaw(place->index), place->list->GetRaw(place->index + 1)};
    if (GetState().is_ordered) return std::nullopt;
    const SEntry* entry = FindLast(key);
    return entry && ReadKey<Keys>(*entry) == key ? std::optional(*entry) : std::nullopt;
}

template<class Keys>
auto CTree<Keys>::FindLast(View key) const -> const SEntry*
{
    const std::vector<SEntry>& entries = GetEntries();
    const auto behind =
        std::ranges::upper_bound(entries, key, {}, [](const SEntry& one) { return ReadKey<Keys>(one); });
    return behind == entries.begin() ? nullptr : &*std::prev(behind);
}

/// Before a change. Old keys keep their bytes.
template<class Keys>
void CTree<Keys>::PutInOrder()
{
    const STreeState<Keys>& state = GetState();
    if (state.is_ordered) return;
    BuildFromSorted(std::vector(state.entries));
    GetState();
}

template<class Keys>
void CTree<Keys>::NoteOwnChange(std::int32_t added)
{
    auto& states = root_->GetOwner().GetCache<CTreeStates<Keys>>().states;
    STreeState<Keys>& state = states[root_];
    state.count += std::uint32_t(added);
    if (added > 0) {
        state.has_entries = false;
        state.entries.clear();
    }
    state.Confirm(root_->GetFactory());
}

template<class Keys>
bool CTree<Keys>::Insert(IObject* key, IObject* value)
{
    const std::optional<Key> text = Keys::Read(key);
    if (!value || !text) ThrowError(Error::InvalidParam);
    if (!root_ || !Keys::IsUsable(*text)) return false;
    PutInOrder();
    SPlace place = *Search(*text);
    if (place.is_found) return false;
    CObjectStorage& storage = root_->GetFactory();
    if (!place.list) root_->Set(Keys::List, place.list = storage.MakeArray());
    place.list->Insert(value, place.index);
    place.list->Insert(key, place.index);
    Split(place);
    for (std::size_t level = place.path.size(); level-- > 1;) UpdateLimits(*place.path[level].node);
    root_->Remove("Limits");
    NoteOwnChange(1);
    return true;
}

template<class Keys>
bool CTree<Keys>::Remove(View key)
{
    if (!LookupRaw(key)) return false;
    PutInOrder();
    // Whoever removes one after the other asks for the next each time.
    if (STreeState<Keys>& state = GetState(); state.has_entries)
        state.entries.erase(state.entries.begin() + (FindLast(key) - state.entries.data()));
    const SPlace place = *Search(key);
    place.list->Remove(place.index + 1);
    place.list->Remove(place.index);
    std::size_t level = place.path.size() - 1;
    if (place.list->GetCount() < 2) {
        // With the nodes above that have nothing else.
        while (level > 0 && place.path[level - 1].node->GetArray("Kids")->GetCount() == 1) --level;
        if (level > 0)
            place.path[level - 1].node->GetArray("Kids")->Remove(place.path[level].index);
        else
            for (const std::string_view entry : {Keys::List, std::string_view("Kids")}) root_->Remove(entry);
        if (level > 0) --level;
    }
    for (; level > 0; --level) UpdateLimits(*place.path[level].node);
    root_->Remove("Limits");
    NoteOwnChange(-1);
    return true;
}

/// Cuts the leaf into parts when it is full, and the nodes above that get too many kids by it. The parts stay side by
/// side, so that the tree grows at its root alone. Elements move as they are: a reference stays one.
template<class Keys>
void CTree<Keys>::Split(const SPlace& place)
{
    CObjectStorage& storage = root_->GetFactory();
    STreeState<Keys>& state = root_->GetOwner().GetCache<CTreeStates<Keys>>().states[root_];
    for (std::size_t level = place.path.size(); level-- > 0;) {
        IDictionary& node = *place.path[level].node;
        const bool is_leaf = level + 1 == place.path.size();
        const std::string_view key = is_leaf ? Keys::List : "Kids";
        const std::uint32_t size_of_one = is_leaf ? 2 : 1;
        const IArray& all = *node.GetArray(key);
        if (all.GetCount() <= FullNode) return;
        const std::uint32_t share =
            (all.GetCount() / size_of_one + PartsOfFullNode - 1) / PartsOfFullNode * size_of_one;
        IArray* kids = level ? place.path[level - 1].node->GetArray("Kids") : storage.MakeArray();
        std::uint32_t place_in_kids = level ? place.path[level].index + 1 : 0;
        IArray* own_part = nullptr;
        for (std::uint32_t start = 0; start < all.GetCount(); start += share) {
            IArray* part = storage.MakeArray();
            for (std::uint32_t index = start; index < std::min(start + share, all.GetCount()); ++index)
                part->Add(all.GetRaw(index));
            if (level && start == 0) {
                own_part = part;
                continue;
            }
            IDictionary* made = storage.MakeDictionary();
            made->Set(key, part);
            UpdateLimits(*made);
            kids->Insert(storage.MakeReference(made), place_in_kids++);
            state.NoteObject(made);
        }
        if (own_part) {
            node.Set(key, own_part);
            UpdateLimits(node);
        } else {
            node.Remove(key);
            node.Set("Kids", kids);
        }
    }
}

/// Writes them only where they are wrong.
template<class Keys>
void CTree<Keys>::UpdateLimits(IDictionary& node)
{
    CObjectStorage& storage = root_->GetFactory();
    IArray* limits = node.GetArray("Limits");
    if (!limits || limits->GetCount() != 2) {
        limits = storage.MakeArray();
        for (const bool last : {false, true}) limits->Add(CopyKey(storage, FindEdge<Keys>(node, last)));
        node.Set("Limits", limits);
        return;
    }
    for (const bool last : {false, true}) {
        IObject* key = FindEdge<Keys>(node, last);
        if (Keys::Read(limits->GetRaw(last)) != Keys::Read(key)) limits->Set(last, CopyKey(storage, key));
    }
}

/// Before the entries go elsewhere. What stands directly in a leaf learns where it stands with its list: so it comes
/// back when all is undone.
template<class Keys>
void CTree<Keys>::EmptyLeaves()
{
    CVisitedSet<const IDictionary*> visited;
    std::vector<IDictionary*> pending = {root_};
    while (!pending.empty()) {
        IDictionary* node = pending.back();
        pending.pop_back();
        if (!node || !visited.Enter(node)) continue;
        const IArray* kids = node->GetArray("Kids");
        for (std::uint32_t index = 0; kids && index < kids->GetCount(); ++index)
            pending.push_back(kids->GetDictionary(index));
        if (node != root_) node->Remove(Keys::List);
    }
}

template<class Keys>
void CTree<Keys>::BuildFromSorted(std::span<const SEntry> entries)
{
    if (!root_) return;
    EmptyLeaves();
    CObjectStorage& storage = root_->GetFactory();
    const auto make_array = [&](std::span<IObject* const> elements) {
        IArray* list = storage.MakeArray();
        for (IObject* element : elements) list->Add(element);
        return list;
    };
    std::vector<IObject*> elements;
    for (const SEntry& entry : entries) elements.insert(elements.end(), {entry.key, entry.value});
    std::string_view key = Keys::List;
    std::size_t size_of_node = FullNode * 2;
    while (elements.size() > size_of_node) {
        std::vector<IObject*> nodes;
        for (std::size_t start = 0; start < elements.size(); start += size_of_node) {
            IDictionary* node = storage.MakeDictionary();
            const std::size_t count = std::min(size_of_node, elements.size() - start);
            node->Set(key, make_array(std::span(elements).subspan(start, count)));
            UpdateLimits(*node);
            nodes.push_back(storage.MakeReference(node));
        }
        elements = std::move(nodes);
        key = "Kids";
        size_of_node = FullNode;
    }
    for (const std::string_view old : {Keys::List, std::string_view("Kids"), std::string_view("Limits")})
        if (old != key || elements.empty()) root_->Remove(old);
    if (!elements.empty()) root_->Set(key, make_array(elements));
    root_->GetOwner().GetCache<CTreeStates<Keys>>().states.erase(root_);
}

template class CTree<SNameKeys>;
template class CTree<SNumberKeys>;

} // namespace QV::PDF
