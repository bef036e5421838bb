// Copies that take the place of what several objects share, once somebody edits them.
#pragma once

#include "pdf/core/DOMService.h"

#include <functional>
#include <unordered_map>

namespace QV::PDF {

/// Who is shown a shared object through such a copy may change it for one user alone. Until then the document stays as
/// it is, since reading must not prepare changes: in signed documents they would come along with the next allowed one.
class CDeputies final : public CBaseMemObject {
public:
    /// Called before each edit of the copy, an indirect object. It sees to it that the document leads there, also when
    /// that was undone meanwhile.
    using Placer = std::function<void()>;

    void Add(CContainer& copy, Placer take_place);
    /// False for what is no such copy.
    bool TakePlace(CContainer& copy) const;

private:
    std::unordered_map<const CContainer*, Placer> placers_;
};

} // namespace QV::PDF
