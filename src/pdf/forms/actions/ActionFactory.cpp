// Which class stands for which type of action.
#include "pdf/forms/actions/FormActions.h"
#include "pdf/forms/actions/GoToActions.h"
#include "pdf/forms/actions/MediaActions.h"

#include <bit>

namespace QV::PDF {

using Maker = ISmartPtr<IPDFAction> (*)(IDictionary*);
template<class T>
static ISmartPtr<IPDFAction> Make(IDictionary* action)
{
    return GetWrapper<IPDFAction, T>(action);
}

/// In the order of the bits of `ActionType`.
static constexpr Maker Makers[] = {
    Make<CActionGoto>,       Make<CActionGotoRemote>, Make<CActionGotoEmbedded>, Make<CActionGotoThread>,
    Make<CActionGotoURI>,    Make<CActionLaunch>,     Make<CActionPlaySound>,    Make<CActionPlayMovie>,
    Make<CActionHideAnnot>,  Make<CActionNamed>,      Make<CActionSubmitForm>,   Make<CActionResetForm>,
    Make<CActionImportForm>, Make<CActionJScript>,    Make<CActionLayerState>,   Make<CActionRendition>,
    Make<CActionTransition>, Make<CActionGoto3DView>, Make<CActionRichMedia>,    Make<CActionGoToDocPart>,
};

ISmartPtr<IPDFAction> CreateAction(IDictionary* action, std::uint32_t type)
{
    if (!action) return nullptr;
    if (action->GetDocObject()) return ISmartPtr<IPDFAction>(QueryInterface<IPDFAction>(action->GetDocObject()));
    if (type == 0) type = GetActionType(*action);
    if (type == 0) ThrowError(Error::InvalidFormat);
    if (!std::has_single_bit(type) || std::size_t(std::countr_zero(type)) >= std::size(Makers))
        ThrowError(Error::InvalidParam);
    return Makers[std::countr_zero(type)](action);
}

} // namespace QV::PDF
