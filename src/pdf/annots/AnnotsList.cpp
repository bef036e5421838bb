/*
 * Translates between the annotation objects that hosts hold and the dictionaries that `CAnnotsEx`
 * works on. Each operation turns its arguments into dictionaries, passes them on, and wraps a
 * resulting dictionary by `CreateAnnot`. Foreign objects are refused before the list is touched.
 */
#include "pdf/annots/AnnotsList.h"

#include "pdf/annots/marks/Replies.h"
#include "pdf/content/Page.h"
#include "pdf/content/annotations/Annotation.h"

namespace QV::PDF {

// An annotation that doesn't come from a document object has no dictionary, and throws.
static IDictionary& GetDictionary(const IAnnot& annotation)
{
    const auto* object = QueryInterface<const IDocObject>(&annotation);
    if (!object) ThrowError(Error::InvalidParam);
    return object->GetObject();
}

// Null passes through, since it has a meaning of its own: no neighbour for `before`, and no
// starting point for `after`.
static const IDictionary* GetDictionary(const IAnnot* annotation)
{
    return annotation ? &GetDictionary(*annotation) : nullptr;
}

// Throws instead of answering null, so methods that end here give hosts an annotation or an error.
static ISmartPtr<IAnnot> GetObjectOf(IDictionary& annotation)
{
    ISmartPtr<IAnnot> object = QueryInterface<IAnnot>(CreateAnnot(annotation));
    if (!object) ThrowError(Error::InvalidFormat);
    return object;
}

// Makes a new list at each call. Lists hold no state but the page, so several of them show the
// same annotations.
ISmartPtr<IAnnotsEx> CPage::GetAnnots()
{
    return MakeRef<CAnnotsList>(*this);
}

ISmartPtr<IAnnot> CAnnotsList::GetItem(std::uint32_t index)
{
    return GetObjectOf(GetList().GetItem(index));
}

std::int32_t CAnnotsList::IndexOf(const IAnnot& annotation) const
{
    return GetList().IndexOf(GetDictionary(annotation));
}

// Finding nothing is no error here, so null is answered before `GetObjectOf` could be asked.
ISmartPtr<IAnnot> CAnnotsList::HitTest(const qv_point& point, std::uint32_t mask, const IAnnot* after)
{
    IDictionary* hit = GetList().HitTest(point, mask, GetDictionary(after));
    return hit ? GetObjectOf(*hit) : nullptr;
}

ISmartPtr<IReplies> CAnnotsList::GetReplies()
{
    return page_->GetReplies();
}

ISmartPtr<IAnnot> CAnnotsList::CreateItem(std::uint32_t type, const IAnnot* before)
{
    return GetObjectOf(GetList().CreateItem(type, GetDictionary(before)));
}

void CAnnotsList::InsertItem(IAnnot& annotation, const IAnnot* before)
{
    GetList().InsertItem(GetDictionary(annotation), GetDictionary(before));
}

void CAnnotsList::MoveItem(IAnnot& annotation, const IAnnot* before)
{
    GetList().MoveItem(GetDictionary(annotation), GetDictionary(before));
}

void CAnnotsList::RemoveItem(IAnnot& annotation)
{
    GetList().RemoveItem(GetDictionary(annotation));
}

ISmartPtr<IAnnot> CAnnotsList::CopyItem(IAnnot& source, const IAnnot* before)
{
    // `source` may lie on another page, so only its dictionary is passed, while `before` has to be
    // one of this page.
    return GetObjectOf(GetList().CopyItem(GetDictionary(source), GetDictionary(before)));
}

void CAnnotsList::ResetPopup(IAnnot& annotation, bool remove_only)
{
    GetList().ResetPopup(GetDictionary(annotation), remove_only);
}

} // namespace QV::PDF
