/*
 * Keeps the earlier web address of a link as an action under "PA", and sets the areas that can be
 * clicked. Reading and writing the address both go through `GetPreviousAction`, so they agree on
 * what counts as one.
 */
#include "pdf/annots/marks/LinkAnnot.h"

#include "pdf/navigation/actions/ActionKinds.h"
#include "pdf/navigation/actions/OwnActions.h"

namespace QV::PDF {

/// Null unless that leads to an address.
static ISmartPtr<IActionGoToURI> GetPreviousAction(IDictionary& link)
{
    IDictionary* action = GetOwnAction(link, "PA");
    return action && GetActionType(*action) == ActionType::URI ? QueryInterface<IActionGoToURI>(CreateAction(action))
                                                               : nullptr;
}

std::optional<std::u16string> CLink::GetPreviousURI() const
{
    const ISmartPtr<IActionGoToURI> action = GetPreviousAction(GetObject());
    return action ? action->GetURI() : std::nullopt;
}

void CLink::SetPreviousURI(std::u16string_view address)
{
    if (address.empty()) ThrowError(Error::InvalidParam);
    if (const ISmartPtr<IActionGoToURI> action = GetPreviousAction(GetObject())) return action->SetURI(address);
    // The new action gets its address before it is attached, so a `SetURI` that throws leaves the
    // link without half an action. A "PA" of another kind is replaced here.
    IDictionary* action = GetFactory().MakeDictionary();
    action->Set("S", GetFactory().MakeName("URI"));
    QueryInterface<IActionGoToURI>(CreateAction(action))->SetURI(address);
    GetObject().Set("PA", action);
}

void CLink::SetQuadPoints(const std::optional<qv_quad_list>& areas)
{
    // Where nothing changed, the appearance stays too.
    const bool is_changed = areas ? PDF::SetQuadPoints(GetObject(), *areas) : GetObject().Remove("QuadPoints");
    // What it may have shown was made for another place.
    if (is_changed) GetObject().Set("AP", GetFactory().MakeDictionary());
}

} // namespace QV::PDF
