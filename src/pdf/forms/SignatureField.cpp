/*
 * Reads, makes and removes the signature that a field holds as its value V. Removing one also
 * clears what the catalog says of it, and a reset spares those that are signed.
 */
#include "pdf/core/DocProps.h"
#include "pdf/core/signatures/Signature.h"
#include "pdf/core/signatures/SignatureFields.h"
#include "pdf/forms/FieldKinds.h"

namespace QV::PDF {

ISmartPtr<ISignature> CFieldSignature::GetSignature(bool create)
{
    IDictionary* value = create ? &EnsureSignatureValue(Field()) : Field().GetDictionary("V");
    return CSignature::FromObject(value, &Field());
}

/// What the document still says of a signature that is gone: others would go on guarding the file.
static void ForgetSignature(CDocProps& document, const IDictionary& signature)
{
    IDictionary& catalog = document.GetCatalog();
    IDictionary* permissions = catalog.GetDictionary("Perms");
    // Runs backwards, so that removing an entry doesn't shift those still to come. The key is
    // copied because it is used again for the removal.
    for (std::uint32_t index = permissions ? permissions->GetCount() : 0; index-- > 0;) {
        const std::string key(permissions->GetKey(index));
        if (permissions->GetDictionary(key) == &signature) permissions->Remove(key);
    }
    if (permissions && !permissions->GetCount()) catalog.Remove("Perms");
    IDictionary* form = catalog.GetDictionary("AcroForm");
    // The flags stay while any signature is left. V must be gone from the field by now, or this
    // one would still be found.
    if (!form || !ListSignatures(document).empty()) return;
    for (const std::string_view key : {"SigFlags", "scSigFlags"}) form->Remove(key);
}

// The pending signature is looked up through V, so that comes first. The pointer to the value is
// kept to find the permissions that refer to it.
void CFieldSignature::RemoveSignature()
{
    CDocProps& document = GetService().GetDocProps();
    if (const ISmartPtr<ISignature> signature = GetSignature(false)) document.RemovePendingSignature(*signature);
    const IDictionary* value = Field().GetDictionary("V");
    Field().Remove("V");
    if (value) ForgetSignature(document, *value);
}

// A value without ByteRange has not been signed yet; only such a one is removed.
void CFieldSignature::ResetValue()
{
    const IDictionary* value = Field().GetDictionary("V");
    if (value && !value->Get("ByteRange")) RemoveSignature();
}

/// Who signs says how it looks.
void CFieldSignature::StoreAppearance(bool clear)
{
    if (clear && !Field().GetDictionary("V")) GetObject().Remove("AP");
}

} // namespace QV::PDF
