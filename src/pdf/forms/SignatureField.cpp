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

void CFieldSignature::RemoveSignature()
{
    if (const ISmartPtr<ISignature> signature = GetSignature(false))
        GetService().GetDocProps().RemovePendingSignature(*signature);
    Field().Remove("V");
}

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
