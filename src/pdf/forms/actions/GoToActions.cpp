#include "pdf/forms/actions/GoToActions.h"

#include "base/Guards.h"
#include "pdf/annots/Annots.h"
#include "platform/web/UrlText.h"

namespace QV::PDF {

void StoreRemoteDestName(IDictionary& action, std::u16string_view name)
{
    if (name.empty()) ThrowError(Error::InvalidParam);
    action.Set("D", action.GetFactory().MakeTextString(name));
}

ISmartPtr<IArticlePage> CActionGotoThread::GetBead() const
{
    if (GetObject().Get("B")) ThrowError(Error::NotImplemented);
    return nullptr;
}

/// Only the first bead of a thread has to name it.
static IDictionary* FindThread(IDictionary* bead)
{
    CVisitedSet<IDictionary*> visited;
    while (bead && visited.Enter(bead)) {
        if (IDictionary* thread = bead->GetDictionary("T")) return thread;
        bead = bead->GetDictionary("V");
    }
    return nullptr;
}

void CActionGotoThread::SetBead(const IRefObject& bead)
{
    IObject* reference = ReferTo(bead, GetObject());
    IDictionary* thread = FindThread(AsDictionary(ResolveObject(reference)));
    if (!thread) ThrowError(Error::InvalidParam);
    GetObject().Set("B", reference);
    GetObject().Set("D", GetFactory().MakeReference(thread));
}

/// One letter before the colon is a drive.
static bool HasScheme(std::u16string_view address)
{
    const std::size_t colon = address.find(u':');
    return colon != address.npos && colon > 1 && address.find_first_of(u"/?# ") > colon;
}

void CActionGotoURI::SetURI(std::u16string_view address)
{
    if (address.empty()) ThrowError(Error::InvalidParam);
    if (HasScheme(address))
        Address.Set(GetObject(), OS::UrlEscapeForbidden(address));
    else
        Address.Set(GetObject(), address);
}

void CActionGoto3DView::SetTargetAnnot(const IAnnot& annotation)
{
    GetObject().Set("TA", GetFactory().MakeReference(&GetDictionaryOf(annotation, GetObject())));
}

ISmartPtr<I3DView> CActionGoto3DView::GetView() const
{
    const IObject* view = GetObject().Get("V");
    if (view && view->GetType() != ObjectType::Name) ThrowError(Error::NotImplemented);
    return nullptr;
}

static constexpr SChoiceName<ViewKind> ViewKinds[] = {
    {"F", ViewKind::First}, {"N", ViewKind::Next}, {"P", ViewKind::Previous}, {"L", ViewKind::Last}};
static constexpr CChoiceEntry<ViewKind> View{"V", ViewKinds, ViewKind::None, true};

ViewKind CActionGoto3DView::GetViewKind() const
{
    return View.Get(&GetObject());
}

void CActionGoto3DView::SetViewKind(ViewKind kind)
{
    if (kind == ViewKind::None) ThrowError(Error::InvalidParam);
    if (kind > ViewKind::Last)
        GetObject().Set("V", GetFactory().MakeName("D"));
    else
        View.Write(GetObject(), kind);
}

} // namespace QV::PDF
