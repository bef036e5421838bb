#include "pdf/forms/actions/GoToActions.h"

#include "pdf/annots/media/Scenes3D.h"
#include "pdf/navigation/Articles.h"
#include "platform/web/UrlText.h"

namespace QV::PDF {

void StoreRemoteDestName(IDictionary& action, std::u16string_view name)
{
    if (name.empty()) ThrowError(Error::InvalidParam);
    action.Set("D", action.GetFactory().MakeTextString(name));
}

/// Given by itself, by its number, or by its title: of several the last one.
static ISmartPtr<IArticle> FindArticle(IArticles& articles, IObject* target)
{
    if (auto* thread = As<IDictionary>(target)) return GetArticle(thread);
    if (const auto* number = As<INumeric>(target)) {
        const std::int64_t index = number->GetInteger64();
        return index >= 0 && index < articles.GetCount() ? articles.GetThread(std::uint32_t(index)) : nullptr;
    }
    const auto* title = As<IString>(target);
    for (std::uint32_t index = title ? articles.GetCount() : 0; index-- > 0;) {
        const ISmartPtr<IArticle> article = articles.GetThread(index);
        if (article && article->GetProperties().GetText(u"Title") == title->GetText()) return article;
    }
    return nullptr;
}

ISmartPtr<IArticlePage> CActionGotoThread::GetBead() const
{
    const INumeric* number = GetObject().GetNumeric("B");
    if (!number) return PDF::GetBead(GetObject().GetDictionary("B"));
    const ISmartPtr<IArticle> article = FindArticle(*GetService().GetDocProps().GetArticles(), GetObject().Get("D"));
    const std::int64_t position = number->GetInteger64();
    const bool is_there = article && position >= 0 && position < article->GetBeadCount();
    return is_there ? article->GetBead(std::uint32_t(position)) : nullptr;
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
    IObject* view = GetObject().Get("V");
    if (IDictionary* dictionary = AsDictionary(view)) return Get3DViewOf(dictionary);
    const IDictionary* annotation = GetObject().GetDictionary("TA");
    const ISmartPtr<I3DScene> scene = annotation && view ? Find3DScene(*annotation) : nullptr;
    return scene ? Find3DView(*scene, *view) : nullptr;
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
