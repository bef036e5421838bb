// Places that have names, so that links find them from anywhere.
#pragma once

#include "base/RefObject.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::PDF {

class IDest;

/// Old files keep them in another way than newer ones: both are here, the old ones first, each in the order of names.
/// New ones go to the newer place.
class INamedDestsEx : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// Code 0x4003 for an index that isn't there.
    virtual std::u16string GetName(std::uint32_t index) const = 0;
    /// One after the other; nothing at the end, and before the first `restart`. A new or removed name ends the list.
    virtual std::optional<std::u16string> GetNextName(bool restart) = 0;
    /// Null for a name that isn't there.
    virtual ISmartPtr<IDest> GetDest(std::u16string_view name) const = 0;
    /// Leads nowhere yet. Code 0x4007 for an empty name, and for one that is there.
    virtual ISmartPtr<IDest> CreateDest(std::u16string_view name) = 0;
    virtual void RemoveDest(std::u16string_view name) = 0;
    /// The names of a page or structure element: the next one behind `previous`, or the first. Code 0x4007 for what is
    /// no object of the document, and when `previous` is no name of it.
    virtual std::optional<std::u16string> FindNextName(const IRefObject& target,
                                                       std::optional<std::u16string_view> previous) const = 0;
};

} // namespace QV::PDF
