#include "pdf/core/reading/ObjectStreamReader.h"

#include "pdf/core/DOMService.h"
#include "platform/Log.h"

namespace QV::PDF {

CObjectStreamReader::CObjectStreamReader(IStreamObject& stream, SObjectStreamBudget& budget)
    : CStreamReader(stream.GetOwner().DecodeStream(stream, false, &budget.bytes), stream.GetFactory())
{
    const INumeric* count = stream.GetNumeric("N");
    const INumeric* first = stream.GetNumeric("First");
    // The cross-references say what it is, whatever its "Type".
    if (!count || !first || count->GetInteger() <= 0 || first->GetInteger() <= 0) ThrowError(Error::InvalidFormat);
    // Each object takes at least four bytes of the header and one of its own.
    if (std::uint64_t(count->GetInteger()) > GetStreamSize() / 4) ThrowError(Error::InvalidFormat);
    budget.objects.Take(std::uint64_t(count->GetInteger()));
    SetObjectBudget(budget.objects);
    objects_.resize(std::size_t(count->GetInteger()));
    for (Place& place : objects_) {
        if (!ReadUnsigned(place.number) || !ReadUnsigned64(place.offset)) ThrowError(Error::InvalidFormat);
        place.offset += std::uint64_t(first->GetInteger());
    }
}

IObject* CObjectStreamReader::GetObject(std::uint32_t index)
{
    if (index >= objects_.size()) ThrowError(Error::InvalidFormat);
    SetPosition(objects_[index].offset);
    IObject* object = ParseObject();
    if (!object) ThrowError(Error::InvalidFormat);
    if (object->GetType() != ObjectType::Indirect) GiveNumber(*object, objects_[index].number);
    return object;
}

IObject* CObjectStreamReader::TryGetObject(std::uint32_t index)
{
    try {
        return GetObject(index);
    } catch (const CException& error) {
        if (!IsDamage(error)) throw;
        Log::WriteLine(2, "Invalid object in object stream, index=", index);
        return nullptr;
    }
}

} // namespace QV::PDF
