#include "pdf/core/objects/Entries.h"

#include "base/Unicode.h"
#include "pdf/core/objects/TextObject.h"
#include "pdf/core/objects/ValueConversions.h"
#include "platform/text/DateText.h"

namespace QV::PDF {

void SetReference(IDictionary& owner, std::string_view key, const IRefObject& object)
{
    IDictionary& target = GetDictionaryOf(object, owner);
    if (owner.Get(key) != &target) owner.Set(key, owner.GetFactory().MakeReference(&target));
}

bool CFlagEntry::Get(const IDictionary* owner) const
{
    const IBoolean* flag = owner ? owner->GetBoolean(key) : nullptr;
    return flag ? flag->GetValue() : otherwise;
}

void CFlagEntry::Write(IDictionary& owner, bool value) const
{
    owner.Set(key, owner.GetFactory().MakeBoolean(value));
}

double CNumberEntry::Get(const IDictionary* owner) const
{
    return owner ? owner->GetNumber(key, otherwise) : otherwise;
}

void CNumberEntry::Write(IDictionary& owner, double value) const
{
    if (!std::isfinite(value)) ThrowError(Error::InvalidParam);
    owner.Set(key, owner.GetFactory().MakeNumber(value));
}

std::optional<std::u16string> CTextEntry::Get(const IDictionary* owner) const
{
    const IString* text = owner ? owner->GetString(key) : nullptr;
    return text ? std::optional(text->GetText()) : std::nullopt;
}

void CTextEntry::Write(IDictionary& owner, std::optional<std::u16string_view> text) const
{
    if (text)
        owner.Set(key, owner.GetFactory().MakeTextString(*text));
    else
        owner.Remove(key);
}

std::optional<std::u16string> CNameEntry::Get(const IDictionary* owner) const
{
    const IName* name = owner ? As<IName>(owner->Get(key)) : nullptr;
    return name ? std::optional(FromUtf8(name->GetName())) : std::nullopt;
}

void CNameEntry::Write(IDictionary& owner, std::u16string_view name) const
{
    if (name.empty()) ThrowError(Error::InvalidParam);
    owner.Set(key, owner.GetFactory().MakeName(ToUtf8(name)));
}

std::optional<qv_datetime> CDateEntry::Get(const IDictionary* owner) const
{
    return ReadDate(owner ? owner->GetString(key) : nullptr);
}

void CDateEntry::Set(IDictionary& owner, const qv_datetime& date) const
{
    const std::string text = FormatDateTime(date, true);
    const std::optional<qv_datetime> old = Get(&owner);
    if (!old || FormatDateTime(*old, true) != text) owner.Set(key, owner.GetFactory().MakeString(text));
}

CColorValue CColorEntry::Get(const IDictionary* owner) const
{
    const IArray* array = owner ? owner->GetArray(key) : nullptr;
    const std::uint32_t count = array ? array->GetCount() : 0;
    const auto get = [&](std::uint32_t index, float otherwise = 0) {
        const INumeric* number = array->GetNumeric(index);
        return number ? float(number->GetValue()) : otherwise;
    };
    if (count == 1) return {ColorKind::Gray, {get(0, 1)}};
    if (count == 3) return {ColorKind::RGB, {get(0), get(1), get(2)}};
    if (count == 4) return {ColorKind::CMYK, {get(0), get(1), get(2), get(3)}};
    return {};
}

void CColorEntry::Set(IDictionary& owner, const CColorValue& color) const
{
    if (color.GetKind() == ColorKind::None) {
        owner.Remove(key);
        return;
    }
    if (!Get(&owner).ToComponents().IsEqual(color.ToComponents()))
        owner.Set(key, ColorToArray(owner.GetFactory(), color));
}

void CColorEntry::Set(IDictionary& owner, std::string_view inner, const CColorValue& color) const
{
    const bool has_colors = owner.GetDictionary(inner);
    if (has_colors || color.GetKind() != ColorKind::None) Set(EnsureOwnDictionary(owner, inner), color);
}

} // namespace QV::PDF
