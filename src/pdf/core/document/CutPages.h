// Whether reading or drawing pages had to leave something out.
#pragma once

#include "pdf/core/DOMService.h"

namespace QV::PDF {

/// One for each document. Whoever cuts a page off, since all that it shows would take too long, notes it.
class CCutPages final : public CBaseMemObject {
public:
    static void Note(IDOMService& service) { ++service.GetCache<CCutPages>().count_; }
    static std::uint64_t GetCount(IDOMService& service) { return service.GetCache<CCutPages>().count_; }

private:
    std::uint64_t count_ = 0;
};

/// For work that needs all of what pages show. What was cut off before it began doesn't matter.
class CWholePages {
public:
    explicit CWholePages(IDOMService& service) : service_(service), cuts_(CCutPages::GetCount(service)) {}
    /// Code 0x4005 when something was cut off since.
    void Check() const
    {
        if (CCutPages::GetCount(service_) != cuts_) ThrowError(Error::InvalidFormat);
    }

private:
    IDOMService& service_;
    const std::uint64_t cuts_;
};

} // namespace QV::PDF
