// Where printed pages go: a printer's queue or a stream.
#pragma once

#include "base/Geometry.h"
#include "platform/documents/Document.h"

namespace QV::Print {

class IPrintOutput {
public:
    virtual ~IPrintOutput() = default;
    /// A stream for pages of this size, in units of 1/96 inch. What the last one got must be complete.
    virtual StreamPtr BeginFile(const qv_size& page) = 0;
    /// Whether pages of another size may follow in the same file.
    virtual bool CanHoldBoth(const qv_size& size, const qv_size& other) const = 0;
    /// Hands over what was printed; without this call nothing is. Throws what stands in the way.
    virtual void Finish() = 0;
};

/// Into the target's stream when it has one, and then nowhere else; into the queue of its printer otherwise. Null for a
/// printer that isn't there.
std::unique_ptr<IPrintOutput> OpenPrintJob(const SPrintTarget& target);

} // namespace QV::Print
