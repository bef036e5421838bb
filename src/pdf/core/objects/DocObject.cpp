#include "pdf/core/objects/DocObject.h"

#include "pdf/core/Limits.h"

namespace QV::PDF {

IDictionary& GetDictionaryOf(const IRefObject& object, const CContainer& place)
{
    const auto* wrapper = QueryInterface<const IDocObject>(&object);
    if (!wrapper) ThrowError(Error::InvalidParam);
    IDictionary& dictionary = wrapper->GetObject();
    if (&dictionary.GetOwner() != &place.GetOwner()) ThrowError(Error::InvalidParam);
    return dictionary;
}

IObject* GetInheritedValue(IDictionary* dictionary, std::string_view key, ObjectType type)
{
    // Damaged files have parents in circles.
    for (std::uint32_t step = 0; dictionary && step < Limits::ParentSteps; ++step) {
        IObject* value = dictionary->Get(key);
        if (value && value->GetType() == type) return value;
        dictionary = dictionary->GetDictionary("Parent");
    }
    return nullptr;
}

static IDictionary* FindAncestorWith(IDictionary& page, std::string_view key)
{
    IDictionary* node = page.GetDictionary("Parent");
    for (std::uint32_t step = 0; node && step < Limits::ParentSteps; ++step) {
        if (node->GetRaw(key)) return node;
        node = node->GetDictionary("Parent");
    }
    return nullptr;
}

/// Gives `target` what `source` has under a key, and keeps it there once for both.
static void ShareEntry(IDictionary& source, IDictionary& target, std::string_view key)
{
    CObjectStorage& storage = target.GetFactory();
    IObject* value = source.GetRaw(key);
    if (value->IsContainer()) {
        value = storage.MakeReference(value);
        source.GetEntries().Set(storage, key, value);
    }
    target.GetEntries().Set(storage, key, value);
}

/// Content finds in the nodes above what the page's own resources lack.
static void AddNamesFromAbove(IDictionary& page)
{
    // Whoever keeps more of them above doesn't mean all for a page that has some itself.
    constexpr std::uint32_t most_names = 100;
    IDictionary* own = page.GetDictionary("Resources");
    IDictionary* node = page.GetDictionary("Parent");
    for (std::uint32_t step = 0; own && node && step < Limits::ParentSteps;
         ++step, node = node->GetDictionary("Parent")) {
        IDictionary* above = node->GetDictionary("Resources");
        if (!above || above == own) continue;
        for (const auto& category : above->GetEntries()) {
            IDictionary* names = above->GetDictionary(category.key);
            IDictionary* own_names = own->GetDictionary(category.key);
            if (!names || names == own_names) continue;
            if (!own_names) {
                ShareEntry(*above, *own, category.key);
            } else if (names->GetCount() <= most_names) {
                for (const auto& name : names->GetEntries())
                    if (!own_names->GetRaw(name.key)) ShareEntry(*names, *own_names, name.key);
            }
        }
    }
}

void CopyInheritedAttributes(IDictionary& page)
{
    CObjectStorage& storage = page.GetFactory();
    for (const std::string_view key : InheritedKeys) {
        IDictionary* node = page.GetRaw(key) ? nullptr : FindAncestorWith(page, key);
        if (!node) continue;
        // Boxes are small; resources must be there once for all pages.
        if (key == "Resources")
            ShareEntry(*node, page, key);
        else
            page.GetEntries().Set(storage, key, node->GetRaw(key)->Clone(storage));
    }
    AddNamesFromAbove(page);
}

} // namespace QV::PDF
