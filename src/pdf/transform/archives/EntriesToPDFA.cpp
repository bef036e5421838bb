#include "pdf/transform/archives/EntriesToPDFA.h"

#include "pdf/core/document/ActionChain.h"
#include "pdf/core/objects/ObjectStorage.h"
#include "pdf/transform/archives/ContentToPDFA.h"

#include <cmath>

namespace QV::PDF {

void RoundGreatNumbers(IObject& container, CObjectStorage& storage)
{
    constexpr double greatest_fraction = 32767;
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
        std::vector<std::pair<std::string, IObject*>> changed;
        for (const auto& entry : dictionary->GetEntries())
            if (IObject* whole = round(entry.value)) changed.emplace_back(entry.key, whole);
        for (const auto& [key, whole] : changed) dictionary->Set(key, whole);
    }
}

static bool LeadsNowhere(const IArray* place)
{
    const IObject* page = place && place->GetCount() ? place->Get(0) : nullptr;
    return place && (!page || page->GetType() == ObjectType::Null);
}

void RemoveLostPlaces(IDictionary& dictionary)
{
    if (LeadsNowhere(dictionary.GetArray("Dest"))) dictionary.Remove("Dest");
    const IDictionary* action = dictionary.GetDictionary("A");
    if (action && action->GetNameValue("S") == "GoTo")
        FilterActions(dictionary, "A", [](const IDictionary& one) {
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
        std::vector<std::string> names;
        for (const auto& entry : meanings->GetEntries()) names.emplace_back(entry.key);
        for (const std::string& name : names) {
            shorten(*meanings, name);
            if (name.size() <= LongestArchiveName) continue;
            IObject* meaning = meanings->GetRaw(name);
            meanings->Set(ShortenTag(name),
                          meaning->IsContainer() ? meanings->GetFactory().MakeReference(meaning) : meaning);
            meanings->Remove(name);
            has_changed = true;
        }
    }
    return has_changed;
}

bool MendLanguage(IDictionary& dictionary)
{
    const IString* entry = dictionary.GetString("Lang");
    std::string language(entry ? entry->GetBytes() : std::string_view());
    if (language.find('_') == language.npos) return false;
    std::ranges::replace(language, '_', '-');
    // Behind a point or "@" the locale goes on.
    dictionary.Set("Lang", dictionary.GetFactory().MakeString(language.substr(0, language.find_first_of(".@"))));
    return true;
}

} // namespace QV::PDF
