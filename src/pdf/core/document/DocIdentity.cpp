// Which version of the format a document uses, and what tells its file from all others.
#include "base/Unicode.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/Extensions.h"
#include "platform/text/TextBuilder.h"
#include "system/Random.h"

namespace QV::PDF {

std::u16string CDocProps::GetVersion()
{
    // The catalog's entry wins whenever it is there; `options_.version` counts only without one.
    // `SetVersion` writes both, so they agree after it.
    const std::string_view stated = GetCatalog().GetNameValue("Version");
    return FromUtf8(stated.empty() ? options_.version : stated);
}

void CDocProps::SetVersion(std::u16string_view version)
{
    const std::string text = ToUtf8(version);
    // Accepts exactly three characters, so "1.10" fails on its size and "1.8" on its last digit.
    // The fixed length also makes the string comparison with "1.4" below a correct comparison of
    // versions.
    const bool is_first_part = text.size() == 3 && text.starts_with("1.") && text[2] >= '0' && text[2] <= '7';
    if (!is_first_part && text != "2.0") ThrowError(Error::InvalidParam);
    IDictionary& catalog = GetCatalog();
    // PDF/A-1 is made of 1.4, and none of them of 2.0.
    const std::uint32_t level = GetSaveOptions().pdfa_level;
    // The upper hexadecimal digit of the level is the part of PDF/A: 0x1B >> 4 is 1, 0x2B >> 4 is
    // 2. Version "1.7" thus clears level 0x1B but keeps 0x2B, while "2.0" clears both.
    if (text == "2.0" || (text > "1.4" && level >> 4 == 1)) options_.pdfa_level = 0;
    catalog.Set("Version", GetFactory().MakeName(text));
    options_.version = text;
}

std::u16string CDocProps::GetID(std::uint32_t index)
{
    // The identifiers hang from `GetObject()`, not from the catalog, so they can be read while a
    // protected document is locked.
    const IArray* identifiers = GetObject().GetArray("ID");
    const IString* id = identifiers && index < identifiers->GetCount() ? identifiers->GetString(index) : nullptr;
    return id ? ToHexWString(id->GetBytes()) : std::u16string();
}

void CDocProps::SetID(std::uint32_t index, std::u16string_view digits)
{
    const std::string bytes = HexToBytes(digits);
    // An odd number of digits can't pass: three digits never equal twice a number of bytes.
    // Nothing has been changed yet when this throws.
    if (bytes.size() * 2 != digits.size()) ThrowError(Error::InvalidParam);
    IString* id = GetFactory().MakeString(bytes);
    IArray* identifiers = GetObject().GetArray("ID");
    if (!identifiers) GetObject().Set("ID", identifiers = GetFactory().MakeArray());
    // A second one alone is the first as well.
    while (identifiers->GetCount() <= index) identifiers->Add(id);
    // Matters when the array already reached `index`, and leaves the other identifier alone. After
    // the loop has filled the array, it only writes the same string again.
    identifiers->Set(index, id);
}

void CDocProps::RenewIdentifier(SaveKind kind)
{
    // The key of a protected file may depend on the identifier, also on having none.
    if (kind == SaveKind::Update && GetObject().GetRaw("Encrypt") && !GetObject().GetRaw("ID")) return;
    CObjectStorage& storage = GetFactory();
    IString* identifier = storage.MakeString(OS::UniqueBytes(16));
    identifier->AddFlags(ObjectFlag::Hexadecimal);
    IArray* identifiers = GetObject().GetArray("ID");
    if (!identifiers) GetObject().Set("ID", identifiers = storage.MakeArray());
    while (identifiers->GetCount() > 2) identifiers->Remove(2);
    // A full save replaces the first identifier, an update keeps it, and an array without one gets
    // it either way.
    if (identifiers->GetCount() == 0)
        identifiers->Add(identifier);
    else if (kind == SaveKind::Full)
        identifiers->Set(0, identifier);
    // The second one is new after each save that gets here. A missing array ends as two equal
    // identifiers, because the step above has just added the first; an update of [A, B] gives [A,
    // new].
    if (identifiers->GetCount() == 1)
        identifiers->Add(identifier);
    else
        identifiers->Set(1, identifier);
}

std::u16string CDocProps::GetExtensionBaseVersion(std::u16string_view prefix)
{
    return CExtensions(GetCatalog(), "Extensions").GetBaseVersion(prefix);
}

std::int32_t CDocProps::GetExtensionLevel(std::u16string_view prefix)
{
    return CExtensions(GetCatalog(), "Extensions").GetLevel(prefix);
}

void CDocProps::SetExtension(std::u16string_view prefix, std::u16string_view base_version, std::int32_t level)
{
    CExtensions(GetCatalog(), "Extensions").Set(prefix, base_version, level);
}

} // namespace QV::PDF
