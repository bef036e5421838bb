// What a document says of itself.
#include "base/Unicode.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/objects/TextObject.h"
#include "pdf/core/text/TextString.h"

namespace QV::PDF {

IDictionary* CDocProps::FindInfo()
{
    // The readers below all come through here, so each of them throws while the document is
    // locked. A missing dictionary is not created; the callers have to handle null.
    CheckUnlocked();
    return GetObject().GetDictionary("Info");
}

std::uint32_t CDocProps::GetInfoCount()
{
    const IDictionary* info = FindInfo();
    return info ? info->GetCount() : 0;
}

std::u16string CDocProps::GetInfoKey(std::uint32_t index)
{
    const IDictionary* info = FindInfo();
    // Without the dictionary no index is valid, so even 0 throws.
    if (!info) ThrowError(Error::InvalidParam);
    return DecodeName(info->GetKey(index));
}

std::optional<std::u16string> CDocProps::GetInfoText(std::u16string_view key)
{
    const IDictionary* info = FindInfo();
    const IString* value = info ? info->GetString(EncodeName(key)) : nullptr;
    return value ? std::optional(value->GetText()) : std::nullopt;
}

void CDocProps::SetInfoText(std::u16string_view key, std::optional<std::u16string_view> value)
{
    // The key is checked before the lock, so a wrong key gives its own error even in a locked
    // document.
    if (key.empty()) ThrowError(Error::InvalidParam);
    if (key == u"Producer") ThrowError(Error::InvalidUse);
    CheckUnlocked();
    IDictionary& info = GetInfo();
    if (value) {
        info.Set(EncodeName(key), GetFactory().MakeString(EncodeTextString(*value)));
    } else {
        info.Remove(EncodeName(key));
        // Remembered separately, because the dictionary can't tell a removed entry from one that
        // was never there.
        removed_info_.emplace(key);
    }
}

qv_datetime CDocProps::GetInfoDate(std::string_view key)
{
    const IDictionary* info = FindInfo();
    // A missing dictionary, a missing entry and a date that can't be read all end as the default
    // date.
    return ReadDate(info ? info->GetString(key) : nullptr).value_or(qv_datetime());
}

} // namespace QV::PDF
