// Objects that stand together in one compressed stream.
#pragma once

#include "pdf/core/reading/XRefTable.h"

namespace QV::PDF {

class CObjectStreamReader final : private CStreamReader {
public:
    /// Code 0x4005 for a stream that is none of these, or too much for the budget.
    CObjectStreamReader(IStreamObject& stream, SObjectStreamBudget& budget);

    std::uint32_t GetCount() const { return std::uint32_t(objects_.size()); }
    std::uint32_t GetNumber(std::uint32_t index) const { return objects_.at(index).number; }
    /// Made anew at each call. Code 0x4005 beyond the last one.
    IObject* GetObject(std::uint32_t index);
    /// Null, and a line in the log, for one that can't be read: the others may be whole.
    IObject* TryGetObject(std::uint32_t index);

private:
    struct Place {
        std::uint32_t number;
        std::uint64_t offset;
    };
    std::vector<Place> objects_;
};

} // namespace QV::PDF
