#include "pdf/core/objects/Object.h"

#include "base/Numbers.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/text/TextString.h"

namespace QV::PDF {

std::int32_t INumeric::GetInteger() const
{
    return ClampTo<std::int32_t>(value_);
}

std::int64_t INumeric::GetInteger64() const
{
    return ClampTo<std::int64_t>(value_);
}

std::u16string IString::GetText() const
{
    return DecodeTextString(bytes_);
}

IObject* IIndirect::Resolve()
{
    if (!IsLoaded()) {
        // A nested request for an object that is being loaded finds nothing; that must not stay.
        IObject* found = static_cast<IRelay*>(target_)->ResolveReference(*this);
        if (!found) return nullptr;
        target_ = found;
    }
    return target_;
}

void IIndirect::SetTarget(IObject* target)
{
    target_ = target;
    if (IsLoaded() && target_) MakeIndirect(target_);
}

void MakeIndirect(IObject* object)
{
    if (object->IsIndirect()) return;
    object->AddFlags(ObjectFlag::Indirect | ObjectFlag::New);
    object->SetObjectNumber(0);
    if (object->IsContainer()) static_cast<CContainer*>(object)->LeaveParent();
}

} // namespace QV::PDF
