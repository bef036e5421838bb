// Smaller entries of the catalog: base address, data of applications, rights, forms in XML.
#include "base/Unicode.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/AssociatedFiles.h"
#include "pdf/core/objects/RawProps.h"
#include "pdf/core/signatures/Signature.h"

namespace QV::PDF {

std::u16string CDocProps::GetBaseURI()
{
    // Either level may be missing. Both lookups are guarded, so the answer is then an empty
    // string.
    const IDictionary* address = GetCatalog().GetDictionary("URI");
    const IString* base = address ? address->GetString("Base") : nullptr;
    return base ? base->GetText() : std::u16string();
}

void CDocProps::SetBaseURI(std::u16string_view address)
{
    // Clearing drops the whole `URI` dictionary, not just its `Base`.
    if (address.empty())
        GetCatalog().Remove("URI");
    else
        EnsureDictionary(GetCatalog(), "URI", false).Set("Base", GetFactory().MakeTextString(address));
}

std::uint32_t CDocProps::GetXFAState()
{
    IDictionary& catalog = GetCatalog();
    const IDictionary* form = catalog.GetDictionary("AcroForm");
    // `Get` is used here, not a typed getter, because only the presence of `XFA` counts: the
    // format allows a stream or an array.
    if (!form || !form->Get("XFA")) return 0;
    const IBoolean* needs_rendering = catalog.GetBoolean("NeedsRendering");
    const IDictionary* pages = catalog.GetDictionary("Pages");
    // A placeholder needs both signs: `NeedsRendering` is true and the page tree counts exactly
    // one page. A form with XFA and `NeedsRendering` but three pages therefore gives 1, and so
    // does a single page without the flag.
    const bool is_placeholder =
        needs_rendering && needs_rendering->GetValue() && pages && pages->GetNumber("Count", 0) == 1;
    return is_placeholder ? 2 : 1;
}

CDocProps::SFormDefaults CDocProps::GetFormDefaults()
{
    const IDictionary* form = GetCatalog().GetDictionary("AcroForm");
    return form ? SFormDefaults{form->GetDictionary("DR"), form->GetString("DA")} : SFormDefaults();
}

ISmartPtr<IAssociatedFiles> CDocProps::GetAssociatedFiles()
{
    return CreateAssociatedFiles(GetCatalog());
}

ISmartPtr<IRawProps> CDocProps::GetPieceInfo(std::u16string_view application, bool create)
{
    return PDF::GetPieceInfo(GetCatalog(), application, create);
}

ISmartPtr<IRawProps> CDocProps::GetLegal(bool create)
{
    // Runs before the lookup below, so that with `create` the lookup finds a dictionary. Without
    // it, the catalog stays unchanged and a missing entry gives null.
    if (create) EnsureDictionary(GetCatalog(), "Legal", false);
    IDictionary* legal = GetCatalog().GetDictionary("Legal");
    return legal ? CreateRawProps(*legal) : nullptr;
}

ISmartPtr<ISignature> CDocProps::GetPermission(std::u16string_view name)
{
    if (name.empty()) ThrowError(Error::InvalidParam);
    const IDictionary* permissions = GetCatalog().GetDictionary("Perms");
    return CSignature::FromObject(permissions ? permissions->GetDictionary(EncodeName(name)) : nullptr);
}

void CDocProps::SetPermission(std::u16string_view name, const ISmartPtr<ISignature>& signature)
{
    if (name.empty()) ThrowError(Error::InvalidParam);
    const auto wrapper = QueryInterface<IDocObject>(signature.Get());
    if (signature) {
        // Checked only inside this branch, because a null signature has no wrapper either and is a
        // valid request to remove the entry.
        if (!wrapper) ThrowError(Error::InvalidParam);
        IIndirect* reference = GetFactory().MakeReference(&wrapper->GetObject());
        // The entry refers to the signature's own dictionary and holds no copy, so later changes
        // to the signature show here too.
        EnsureDictionary(GetCatalog(), "Perms", true).Set(EncodeName(name), reference);
    } else if (IDictionary* permissions = GetCatalog().GetDictionary("Perms")) {
        // Removing never creates `Perms`; without that dictionary there is nothing to do.
        permissions->Remove(EncodeName(name));
    }
}

ISmartPtr<ISignature> CDocProps::CreatePermission(std::u16string_view name)
{
    if (name.empty()) ThrowError(Error::InvalidParam);
    IDictionary& permissions = EnsureDictionary(GetCatalog(), "Perms", true);
    // The old entry has to go first. Otherwise `EnsureDictionary` would find it and the new
    // signature would start with the old one's contents.
    permissions.Remove(EncodeName(name));
    return CSignature::FromObject(&EnsureDictionary(permissions, EncodeName(name), true, "Sig"));
}

} // namespace QV::PDF
