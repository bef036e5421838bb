/*
 * Mends single entries of dictionaries and arrays for PDF/A and checks their bounds. Each function
 * looks at one object and doesn't go down into what it contains, so the caller has to bring every
 * object. Those that mend do so in place, and ShortenTags and MendLanguage tell whether they
 * changed something. Both rely on the functions for content, since a tag or language must come out
 * the same in either place.
 */
#include "pdf/transform/archives/EntriesToPDFA.h"

#include "pdf/content/links/DestView.h"
#include "pdf/core/document/ActionChain.h"
#include "pdf/core/objects/ObjectStorage.h"
#include "pdf/transform/archives/ContentToPDFA.h"

#include <cmath>

namespace QV::PDF {

void RoundGreatNumbers(IObject& container, CObjectStorage& storage)
{
    constexpr double greatest_fraction = 32767;
    // Null means that nothing has to change: no number, a small one, or one that is whole already.
    // The limit applies to the rounded value, so 32766.7 becomes 32767, while 32766.4 stays. What
    // is no number counts as 0 and leaves before `number` is used.
    const auto round = [&](IObject* value) -> IObject* {
        const INumeric* number = As<INumeric>(value);
        const double whole = number ? std::nearbyint(number->GetValue()) : 0;
        if (!(std::fabs(whole) >= greatest_fraction) || whole == number->GetValue()) return nullptr;
        return storage.MakeNumber(whole);
    };
    if (IArray* array = As<IArray>(&container))
        for (std::uint32_t index = 0; index < array->GetCount(); ++index)
            if (IObject* whole = round(array->GetRaw(index))) array->Set(index, whole);
    if (IDictionary* dictionary = AsDictionary(&container)) {
        // Collected first, so that the entries don't change while they are being gone through.
        std::vector<std::pair<std::string, IObject*>> changed;
        for (const auto& entry : dictionary->GetEntries())
            if (IObject* whole = round(entry.value)) changed.emplace_back(entry.key, whole);
        for (const auto& [key, whole] : changed) dictionary->Set(key, whole);
    }
}

bool IsWithinArchiveBounds(IObject& object, std::uint32_t part)
{
    const std::size_t longest_string = part == 1 ? 65535 : 32767;
    constexpr double greatest = 2147483647;
    constexpr std::uint32_t most_elements = 8191, most_entries = 4095;
    if (const IName* name = As<IName>(&object)) return name->GetName().size() <= LongestArchiveName;
    if (const IString* string = As<IString>(&object)) return string->GetBytes().size() <= longest_string;
    if (const INumeric* number = As<INumeric>(&object)) return std::fabs(number->GetValue()) <= greatest;
    // The limits on how much arrays and dictionaries hold exist only for part 1; those on names,
    // texts and numbers hold for all parts.
    if (const IArray* array = As<IArray>(&object)) return part != 1 || array->GetCount() <= most_elements;
    // A stream counts by its dictionary. The keys are names, so they have the same limit.
    IDictionary* dictionary = AsDictionary(&object);
    if (!dictionary) return true;
    const auto is_short = [](const auto& entry) { return entry.key.size() <= LongestArchiveName; };
    return (part != 1 || dictionary->GetCount() <= most_entries) &&
           std::ranges::all_of(dictionary->GetEntries(), is_short);
}

void MovePlace(IArray& place, const qv_matrix& matrix)
{
    const SDestView view = ReadDestView(place);
    if (view.fit == DestFit::Unknown) return;
    const SDestLayout& layout = GetDestLayout(view.fit);
    CObjectStorage& storage = place.GetFactory();
    const auto move = [&](std::uint32_t index, const std::optional<double>& old, bool is_across) {
        // A value that the destination leaves open stays open.
        if (!old) return;
        // Under a matrix that scales and shifts, x depends on x alone and y on y alone, so the
        // other half of the point doesn't matter. With a scale of 2 and a shift of 10, a left of
        // 50 becomes 110.
        const qv_point moved = qv_point(*old, *old).Transformed(matrix);
        place.Set(index, storage.MakeNumber(is_across ? moved.x : moved.y));
    };
    move(layout.left, view.left, true);
    move(layout.right, view.right, true);
    move(layout.top, view.top, false);
    move(layout.bottom, view.bottom, false);
}

static bool LeadsNowhere(const IArray* place)
{
    // An array without elements leads nowhere, too. No array at all, as with a destination given
    // by name, isn't judged here and stays.
    const IObject* page = place && place->GetCount() ? place->Get(0) : nullptr;
    return place && (!page || page->GetType() == ObjectType::Null);
}

void RemoveLostPlaces(IDictionary& dictionary)
{
    if (LeadsNowhere(dictionary.GetArray("Dest"))) dictionary.Remove("Dest");
    const IDictionary* action = dictionary.GetDictionary("A");
    if (action && action->GetNameValue("S") == "GoTo")
        FilterActions(dictionary, "A", [](const IDictionary& one) {
            // True keeps an action, so only jumps within the document to a lost page go.
            return one.GetNameValue("S") != "GoTo" || !LeadsNowhere(one.GetArray("D"));
        });
}

bool ShortenTags(IDictionary& dictionary)
{
    bool has_changed = false;
    const auto shorten = [&](IDictionary& owner, std::string_view key) {
        const IName* name = owner.GetName(key);
        if (!name || name->GetName().size() <= LongestArchiveName) return;
        owner.Set(key, owner.GetFactory().MakeName(ShortenTag(name->GetName())));
        has_changed = true;
    };
    for (const std::string_view key : {"S", "C"}) shorten(dictionary, key);
    for (const std::string_view list : {"RoleMap", "ClassMap"}) {
        IDictionary* meanings = dictionary.GetDictionary(list);
        if (!meanings) continue;
        // The names are copied, because the loop below adds and removes entries.
        std::vector<std::string> names;
        for (const auto& entry : meanings->GetEntries()) names.emplace_back(entry.key);
        for (const std::string& name : names) {
            // The value comes first, so that it is already short when it moves to a new key.
            shorten(*meanings, name);
            if (name.size() <= LongestArchiveName) continue;
            IObject* meaning = meanings->GetRaw(name);
            // The new key is made as ShortenTag makes it for tags in content, so the two still
            // find each other. A class may have a dictionary or array as its meaning, which goes
            // in by reference.
            meanings->Set(ShortenTag(name),
                          meaning->IsContainer() ? meanings->GetFactory().MakeReference(meaning) : meaning);
            meanings->Remove(name);
            has_changed = true;
        }
    }
    return has_changed;
}

bool MendLanguage(IDictionary& dictionary, std::uint32_t part)
{
    const IString* entry = dictionary.GetString("Lang");
    const std::optional<std::string> language = entry ? MendLanguage(entry->GetBytes(), part) : std::nullopt;
    if (language) dictionary.Set("Lang", dictionary.GetFactory().MakeString(*language));
    return language.has_value();
}

} // namespace QV::PDF
