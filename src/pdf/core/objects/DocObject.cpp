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

void CopyInheritedAttributes(IDictionary& page)
{
    CObjectStorage& storage = page.GetFactory();
    for (const std::string_view key : InheritedKeys) {
        IDictionary* node = page.GetRaw(key) ? nullptr : FindAncestorWith(page, key);
        if (!node) continue;
        IObject* value = node->GetRaw(key);
        // Boxes are small; resources must be there once for all pages.
        if (key != "Resources") {
            value = value->Clone(storage);
        } else if (value->IsContainer()) {
            value = storage.MakeReference(value);
            node->GetEntries().Set(storage, key, value);
        }
        page.GetEntries().Set(storage, key, value);
    }
}

} // namespace QV::PDF
