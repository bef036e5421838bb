// Files let several pages, fields or elements name the same dictionary or array. Whoever changes it for one of them
// alone gets it from here.
//
//     IArray* attributes = GetOwn<IArray>(element, "A");
//     IDictionary* layout = GetOwn<IDictionary>(*attributes, 0);
//     layout->Set("SpaceAfter", number);    // other elements keep theirs
#pragma once

#include "pdf/core/objects/Containers.h"

#include <functional>
#include <string>

namespace QV::PDF {

/// Where an owner names a part of itself.
struct SPartPlace {
    /// Tells places apart: the container that a host would name, and a key in it.
    CContainer* owner;
    std::string key;
    std::function<IObject*()> get;
    std::function<void(IObject* reference)> set;
};

/// The dictionary or array there, as this owner alone may change it: a copy of one that others may name, too. It takes
/// its place in the document at its first edit, and is undone with it, so that looking changes nothing. Each call gives
/// the same one. Other objects, streams for instance, come as they are; null when there is nothing.
IObject* GetOwnPart(const SPartPlace& place);
/// This new dictionary or array is named by one owner only.
void NoteOwnPart(CContainer& part);
/// Whether one owner has it to itself, although it is an indirect object. Copies of the owner get copies of it.
bool IsOwnPart(const IObject& object);

SPartPlace GetPartPlace(IDictionary& owner, std::string_view key);
/// An array that names the same object twice gets one copy for both.
SPartPlace GetPartPlace(IArray& owner, std::uint32_t index);

/// Null for an object of another type.
template<class T, class Owner, class Key>
T* GetOwn(Owner& owner, Key key)
{
    static_assert(std::is_same_v<T, IDictionary> || std::is_same_v<T, IArray>);
    IObject* value = owner.GetRaw(key);
    const bool is_reference = value && value->GetType() == ObjectType::Indirect;
    return As<T>(is_reference ? GetOwnPart(GetPartPlace(owner, key)) : value);
}
/// `EnsureDictionary` and `EnsureArray` for one owner alone.
IDictionary& EnsureOwnDictionary(IDictionary& owner, std::string_view key);
IArray& EnsureOwnArray(IDictionary& owner, std::string_view key);

} // namespace QV::PDF
