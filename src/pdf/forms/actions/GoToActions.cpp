#include "pdf/forms/actions/GoToActions.h"

#include "base/Guards.h"
#include "base/Unicode.h"
#include "pdf/annots/Annots.h"
#include "pdf/core/document/CatalogTree.h"
#include "pdf/core/objects/TextObject.h"
#include "platform/web/UrlText.h"

namespace QV::PDF {

std::optional<std::u16string> ReadDestName(const IDictionary& action)
{
    if (const IName* name = action.GetName("D")) return DecodeName(name->GetName());
    const IString* text = action.GetString("D");
    return text ? std::optional(text->GetText()) : std::nullopt;
}

void StoreDestName(IDictionary& action, std::u16string_view name)
{
    if (name.empty()) ThrowError(Error::InvalidParam);
    action.Set("D", action.GetFactory().MakeTextString(name));
}

ISmartPtr<IDest> ReadDest(const IDictionary& action, bool remote)
{
    IArray* place = action.GetArray("D");
    return place ? CreateDest(*place, remote) : nullptr;
}

ISmartPtr<IDest> StoreNewDest(IDictionary& action, bool remote)
{
    CObjectStorage& storage = action.GetFactory();
    IArray* place = storage.MakeArray();
    place->Add(remote ? static_cast<IObject*>(storage.MakeNumber(0)) : storage.MakeNull());
    place->Add(storage.MakeName("Fit"));
    action.Set("D", place);
    return CreateDest(*place, remote);
}

// A name of the older list stays a name, since old programs look for it there only.
void CActionGoto::SetDestName(std::u16string_view name)
{
    IDictionary& catalog = GetService().GetDocProps().GetCatalog();
    if (!name.empty() && GetCatalogTree(catalog, "Dests").Lookup(name)) return StoreDestName(GetObject(), name);
    const IDictionary* old = catalog.GetDictionary("Dests");
    const std::string key = old ? FindKeyOfText(*old, name) : std::string();
    if (name.empty() || !old || !old->Get(key)) ThrowError(Error::InvalidParam);
    GetObject().Set("D", GetFactory().MakeName(key));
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
