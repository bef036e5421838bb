#include "pdf/core/objects/Deputies.h"

namespace QV::PDF {

void CDeputies::Add(CContainer& copy, Placer take_place)
{
    MakeIndirect(&copy);
    // Edits of objects with this flag ask here first.
    copy.AddFlags(ObjectFlag::QuietlyChanged);
    placers_.insert_or_assign(&copy, std::move(take_place));
}

bool CDeputies::TakePlace(CContainer& copy) const
{
    const auto found = placers_.find(&copy);
    if (found == placers_.end()) return false;
    // Hosts hear of the edit, and may have more copies made.
    const Placer take_place = found->second;
    take_place();
    return true;
}

} // namespace QV::PDF
