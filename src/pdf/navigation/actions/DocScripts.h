// Scripts that belong to a document as a whole, by name.
#pragma once

#include "base/RefObject.h"

#include <string>
#include <string_view>

namespace QV::PDF {

class IPDFAction;

class IDocScripts : public IRefObject {
public:
    virtual std::uint32_t GetCount() const = 0;
    /// Code 0x4003 for an index that isn't there.
    virtual std::u16string GetScriptName(std::uint32_t index) const = 0;
    /// Null for what is no action. Code 0x4007 for a name that isn't there.
    virtual ISmartPtr<IPDFAction> GetScript(std::u16string_view name) const = 0;
    /// Without a text yet. Code 0x4007 for an empty name, and for one that is there.
    virtual ISmartPtr<IPDFAction> AddScript(std::u16string_view name) = 0;
    virtual void RemoveScript(std::u16string_view name) = 0;
};

} // namespace QV::PDF
