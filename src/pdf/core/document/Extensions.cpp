/*
 * Reads and writes a developer's entry in a dictionary of dictionaries that the owner holds under
 * a given key. The getters share one lookup, which refuses an empty prefix and gives null when
 * either level is missing; they then answer an empty string or 0. Only setting a base version
 * creates the levels. Nothing is cached, so each call sees the owner's present state.
 */
#include "pdf/core/document/Extensions.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "pdf/core/DocProps.h"

namespace QV::PDF {

const IDictionary* CExtensions::Find(std::u16string_view prefix) const
{
    if (prefix.empty()) ThrowError(Error::InvalidParam);
    const IDictionary* extensions = owner_.GetDictionary(key_);
    return extensions ? extensions->GetDictionary(EncodeName(prefix)) : nullptr;
}

std::u16string CExtensions::GetBaseVersion(std::u16string_view prefix) const
{
    const IDictionary* extension = Find(prefix);
    return extension ? DecodeName(extension->GetNameValue("BaseVersion")) : std::u16string();
}

std::int32_t CExtensions::GetLevel(std::u16string_view prefix) const
{
    const IDictionary* extension = Find(prefix);
    // Numbers beyond 32 bits are limited to the nearest end of the range.
    return extension ? ClampTo<std::int32_t>(extension->GetNumber("ExtensionLevel", 0)) : 0;
}

void CExtensions::Set(std::u16string_view prefix, std::u16string_view base_version, std::int32_t level)
{
    if (base_version.empty()) {
        // `Find` also checks the prefix here, and proves that the outer dictionary exists before
        // it is used.
        if (Find(prefix)) owner_.GetDictionary(key_)->Remove(EncodeName(prefix));
        return;
    }
    if (prefix.empty()) ThrowError(Error::InvalidParam);
    IDictionary& extensions = EnsureDictionary(owner_, key_, false);
    IDictionary& extension = EnsureDictionary(extensions, EncodeName(prefix), false, "DeveloperExtensions");
    extension.Set("BaseVersion", owner_.GetFactory().MakeName(EncodeName(base_version)));
    extension.Set("ExtensionLevel", owner_.GetFactory().MakeNumber(level));
}

} // namespace QV::PDF
