// Which function handles a record.
#pragma once

#include "import/metafile/RecordData.h"

#include <algorithm>

namespace QV::Metafile {

/// A row of a table in the order of types.
template<class Owner>
struct SHandler {
    std::uint32_t type;
    /// Records that are shorter are code 0x4005.
    std::uint32_t least_size;
    void (*handle)(Owner& owner, const CRecordData& record);
};

template<class Owner>
const SHandler<Owner>* FindHandler(std::span<const SHandler<Owner>> table, std::uint32_t type)
{
    const auto found = std::ranges::lower_bound(table, type, {}, &SHandler<Owner>::type);
    return found != table.end() && found->type == type ? &*found : nullptr;
}

/// False for records that the table lacks.
template<class Owner>
bool HandleRecord(std::span<const SHandler<Owner>> table, Owner& owner, std::uint32_t type, const CRecordData& record)
{
    const SHandler<Owner>* handler = FindHandler(table, type);
    if (!handler) return false;
    if (record.GetSize() < handler->least_size) ThrowError(Error::InvalidFormat);
    handler->handle(owner, record);
    return true;
}

} // namespace QV::Metafile
