// Whether reading or drawing pages had to leave something out.
#pragma once

#include "pdf/core/DOMService.h"

namespace QV::PDF {

/// One for each document. Whoever cuts a page off, since all that it shows would take too long, sets it.
class CCutPages final : public CBaseMemObject {
public:
    static void Note(IDOMService& service) { service.GetCache<CCutPages>().has_any_ = true; }
    static bool HasAny(IDOMService& service) { return service.GetCache<CCutPages>().has_any_; }

private:
    bool has_any_ = false;
};

} // namespace QV::PDF
