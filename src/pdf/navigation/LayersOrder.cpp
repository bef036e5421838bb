#include "pdf/navigation/LayersOrder.h"

#include "base/Guards.h"
#include "pdf/core/DocProps.h"
#include "pdf/navigation/Layers.h"

namespace QV::PDF {

namespace {

constexpr char16_t PathMark = 0xE000;

std::u16string GetLayerName(const IDictionary& group)
{
    const IString* name = group.GetString("Name");
    return name ? name->GetText() : std::u16string();
}

} // namespace

IArray* CLayersOrder::FindOrder() const
{
    const IDictionary* configuration = layers_.GetObject().GetDictionary("D");
    return configuration ? configuration->GetArray("Order") : nullptr;
}

void CLayersOrder::Read()
{
    const std::uint64_t stamp = layers_.GetObject().GetFactory().GetLifeMark().GetChangeNumber();
    if (stamp_ == stamp) return;
    items_.assign(1, SItem{nullptr});
    numbers_.clear();
    places_.clear();
    if (IArray* order = FindOrder()) Walk(*order);
    stamp_ = stamp;
}

bool CLayersOrder::IsReadWithout(const IDictionary& group) const
{
    return stamp_ == layers_.GetObject().GetFactory().GetLifeMark().GetChangeNumber() && !places_.contains(&group);
}

void CLayersOrder::Keep()
{
    stamp_ = layers_.GetObject().GetFactory().GetLifeMark().GetChangeNumber();
}

void CLayersOrder::Walk(IArray& order)
{
    struct SLevel {
        IArray* array;
        std::uint32_t parent;
        std::uint32_t index = 0;
        /// The layer right before: what follows in an array is below it.
        std::uint32_t last = None;
    };
    CVisitedSet<const IArray*> visited;
    std::vector<SLevel> levels;
    const auto enter = [&](IArray& array, std::uint32_t parent) {
        if (visited.Enter(&array)) levels.push_back({&array, parent});
    };
    enter(order, Top);
    while (!levels.empty()) {
        SLevel& level = levels.back();
        if (level.index == level.array->GetCount()) {
            levels.pop_back();
            continue;
        }
        IObject* element = level.array->Get(level.index++);
        const std::uint32_t last = std::exchange(level.last, None);
        if (auto* array = As<IArray>(element)) {
            places_.try_emplace(array, level.array);
            enter(*array, last == None ? level.parent : last);
        } else if (auto* group = As<IDictionary>(element)) {
            // Of one that stands in several places the first counts: a walk from layer to layer has to end.
            const bool is_new = places_.try_emplace(group, level.array).second;
            if (is_new && layers_.GetState(*group)) level.last = AddItem(group, level.parent);
        }
    }
}

std::uint32_t CLayersOrder::AddItem(IDictionary* group, std::uint32_t parent)
{
    const auto number = std::uint32_t(items_.size());
    items_.push_back({group, parent});
    SItem& holder = items_[parent];
    (holder.last_child == None ? holder.first_child : items_[holder.last_child].next) = number;
    holder.last_child = number;
    numbers_.emplace(group, number);
    return number;
}

std::optional<std::uint32_t> CLayersOrder::FindItem(const IDictionary& group)
{
    Read();
    const auto found = numbers_.find(&group);
    return found == numbers_.end() ? std::nullopt : std::optional(found->second);
}

/// Null stands for the top.
std::uint32_t CLayersOrder::CheckItem(const INamedLayer* layer)
{
    Read();
    if (!layer) return Top;
    const auto item = FindItem(GetDictionaryOf(*layer, layers_.GetObject()));
    if (!item) ThrowError(Error::InvalidParam);
    return *item;
}

ISmartPtr<INamedLayer> CLayersOrder::GetLayer(std::uint32_t item) const
{
    return item == None || item == Top ? nullptr : layers_.GetNamedLayer(items_[item].group);
}

ISmartPtr<INamedLayer> CLayersOrder::GetNextItem(const INamedLayer* previous, const INamedLayer* parent)
{
    const std::uint32_t level = CheckItem(parent);
    if (!previous) return GetLayer(items_[level].first_child);
    const std::uint32_t last = CheckItem(previous);
    if (items_[last].parent != level) ThrowError(Error::InvalidParam);
    return GetLayer(items_[last].next);
}

ISmartPtr<INamedLayer> CLayersOrder::GetParent(const INamedLayer& layer)
{
    const auto item = FindItem(GetDictionaryOf(layer, layers_.GetObject()));
    return item ? GetLayer(items_[*item].parent) : nullptr;
}

bool CLayersOrder::IsBelow(std::uint32_t item, std::uint32_t other) const
{
    while (item != None && item != other) item = items_[item].parent;
    return item == other;
}

/// The elements that stand for a layer, as they are: its group, and the array of those below it.
std::vector<IObject*> CLayersOrder::TakeOut(const IDictionary& group)
{
    const auto place = places_.find(&group);
    if (place == places_.end()) return {};
    IArray& array = *place->second;
    const auto index = std::uint32_t(FindIn(&array, group));
    std::vector<IObject*> elements{array.GetRaw(index)};
    if (index + 1 < array.GetCount() && array.GetArray(index + 1)) elements.push_back(array.GetRaw(index + 1));
    for (std::size_t count = elements.size(); count > 0; --count) array.Remove(index);
    return elements;
}

IArray& CLayersOrder::GetLevelBelow(IDictionary& group)
{
    IArray& array = *places_.at(&group);
    const auto behind = std::uint32_t(FindIn(&array, group) + 1);
    IArray* below = behind < array.GetCount() ? array.GetArray(behind) : nullptr;
    if (!below) array.Insert(below = array.GetFactory().MakeArray(), behind);
    return *below;
}

void CLayersOrder::Place(const INamedLayer& layer, const INamedLayer* before, const INamedLayer* parent)
{
    IDictionary& properties = layers_.GetObject();
    IDictionary& group = GetDictionaryOf(layer, properties);
    const std::uint32_t level = CheckItem(parent), next = CheckItem(before);
    const auto item = FindItem(group);
    const bool is_next_there = !before || items_[next].parent == level;
    if (!layers_.GetState(group) || &layer == before || !is_next_there || (item && IsBelow(level, *item)))
        ThrowError(Error::InvalidParam);

    const IDictionary* next_group = items_[next].group;
    IArray& target = next_group     ? *places_.at(next_group)
                     : level != Top ? GetLevelBelow(*items_[level].group)
                                    : EnsureArray(EnsureDictionary(properties, "D", false), "Order");
    std::vector<IObject*> elements = TakeOut(group);
    const bool is_new = elements.empty();
    if (is_new) elements.push_back(properties.GetFactory().MakeReference(&group));
    std::uint32_t index = next_group ? std::uint32_t(FindIn(&target, *next_group)) : target.GetCount();
    for (IObject* element : elements) target.Insert(element, index++);
    if (!is_new || next_group || level != Top) return;
    places_.emplace(&group, &target);
    AddItem(&group, Top);
    layers_.KeepStates();
    Keep();
}

void CLayersOrder::RemoveFromOrder(const INamedLayer& layer)
{
    const IDictionary& group = GetDictionaryOf(layer, layers_.GetObject());
    Read();
    if (TakeOut(group).empty()) return;
    IArray* array = places_.at(&group);
    while (array->GetCount() == 0 && array != FindOrder()) {
        IArray& holder = *places_.at(array);
        holder.Remove(std::uint32_t(FindIn(&holder, *array)));
        array = &holder;
    }
    if (array->GetCount() == 0) ClearOrder(false);
}

void CLayersOrder::ClearOrder(bool keep_list)
{
    IDictionary* configuration = layers_.GetObject().GetDictionary("D");
    if (!configuration) return;
    if (!keep_list)
        configuration->Remove("Order");
    else if (IArray* order = FindOrder())
        order->Clear();
}

std::u16string CLayersOrder::GetPath(const IDictionary& group)
{
    const auto item = FindItem(group);
    std::vector<const IDictionary*> groups;
    for (std::uint32_t level = item.value_or(Top); level != Top; level = items_[level].parent)
        groups.push_back(items_[level].group);
    std::u16string path;
    for (std::size_t index = groups.size(); index-- > 0;) (path += PathMark) += GetLayerName(*groups[index]);
    return path;
}

ISmartPtr<INamedLayer> CLayersOrder::FindByPath(std::u16string_view path)
{
    struct SFound {
        std::uint32_t item;
        /// Of the path, from the mark of the next name on.
        std::u16string_view rest;
    };
    Read();
    // The last one of a name goes first; where the rest leads nowhere, those before it.
    std::vector<SFound> found{{Top, path}};
    while (!found.empty()) {
        const auto [item, rest] = found.back();
        found.pop_back();
        if (rest.empty()) return GetLayer(item);
        const std::size_t end = std::min(rest.find(PathMark, 1), rest.size());
        const std::u16string_view name = rest.substr(1, end - 1);
        for (std::uint32_t child = items_[item].first_child; child != None; child = items_[child].next)
            if (GetLayerName(*items_[child].group) == name) found.push_back({child, rest.substr(end)});
    }
    return nullptr;
}

std::u16string CLayers::GetPath(const INamedLayer& layer)
{
    const IDictionary& group = GetDictionaryOf(layer, GetObject());
    std::u16string path = order_.GetPath(group);
    return path.empty() && GetState(group) ? layer.GetName() : path;
}

ISmartPtr<INamedLayer> CLayers::FindByPath(std::u16string_view path)
{
    if (path.empty()) ThrowError(Error::InvalidParam);
    if (path[0] == PathMark) return order_.FindByPath(path);
    const std::int32_t index = FindLayer(path);
    return index < 0 ? nullptr : GetLayer(std::uint32_t(index));
}

void CLayers::PlaceByPath(std::u16string_view path, const INamedLayer& layer)
{
    if (path.empty()) ThrowError(Error::InvalidParam);
    if (path[0] != PathMark) return;
    const std::size_t last = path.rfind(PathMark);
    const ISmartPtr<INamedLayer> parent = last == 0 ? nullptr : order_.FindByPath(path.substr(0, last));
    order_.Place(layer, nullptr, parent.Get());
}

} // namespace QV::PDF
