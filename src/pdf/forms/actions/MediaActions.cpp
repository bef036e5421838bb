#include "pdf/forms/actions/MediaActions.h"

#include "pdf/annots/Annots.h"
#include "pdf/annots/media/MediaClips.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/navigation/DocParts.h"

namespace QV::PDF {

std::optional<std::u16string> CActionLaunch::GetWinFile() const
{
    const IDictionary* win = GetWin();
    if (win && !win->GetString("F")) ThrowError(Error::InvalidFormat);
    return WinFile.Get(win);
}

void CActionLaunch::SetWinText(const CTextEntry& entry, std::u16string_view text)
{
    if (text.empty()) ThrowError(Error::InvalidParam);
    entry.Set(GetObject(), "Win", text);
}

bool CActionLaunch::GetWinPrint() const
{
    const IDictionary* win = GetWin();
    const IString* operation = win ? win->GetString("O") : nullptr;
    return operation && operation->GetBytes() == "print";
}

void CActionLaunch::SetWinPrint(bool on)
{
    if (on == GetWinPrint()) return;
    if (on)
        EnsureDictionary(GetObject(), "Win", false).Set("O", GetFactory().MakeString("print"));
    else
        GetWin()->Remove("O");
}

void CActionPlaySound::SetVolume(double volume)
{
    volume = std::clamp(volume, -1.0, 1.0);
    if (volume != GetVolume()) Volume.Write(GetObject(), volume);
}

static ISmartPtr<IAnnot> GetAnnotOfType(IDictionary* annotation, std::uint32_t type)
{
    return annotation && GetAnnotTypeBit(*annotation) == type ? GetAnnotOf(annotation) : nullptr;
}

ISmartPtr<IAnnot> CActionPlayMovie::GetAnnotation() const
{
    return GetAnnotOfType(GetObject().GetDictionary("Annotation"), AnnotationType::Movie);
}

void CActionPlayMovie::SetAnnotation(const IAnnot& annotation)
{
    if (annotation.GetType() != AnnotationType::Movie) ThrowError(Error::InvalidParam);
    IObject* reference = ReferTo(annotation, GetObject());
    if (GetObject().Get("Annotation") != ResolveObject(reference)) GetObject().Set("Annotation", reference);
}

static constexpr SChoiceName<MovieOperation> MovieOperations[] = {{"Play", MovieOperation::Play},
                                                                  {"Stop", MovieOperation::Stop},
                                                                  {"Pause", MovieOperation::Pause},
                                                                  {"Resume", MovieOperation::Resume}};
static constexpr CChoiceEntry<MovieOperation> Operation{"Operation", MovieOperations, MovieOperation::Play};

MovieOperation CActionPlayMovie::GetOperation() const
{
    return Operation.Get(&GetObject());
}

void CActionPlayMovie::SetOperation(MovieOperation operation)
{
    Operation.Set(GetObject(), operation > MovieOperation::Resume ? MovieOperation::Play : operation);
}

std::uint32_t CActionHideAnnot::GetTargetCount() const
{
    const IObject* targets = GetObject().Get("T");
    const IArray* list = GetObject().GetArray("T");
    return list ? list->GetCount() : targets != nullptr;
}

IObject* CActionHideAnnot::GetTarget(std::uint32_t index) const
{
    if (index >= GetTargetCount()) ThrowError(Error::InvalidParam);
    const IArray* list = GetObject().GetArray("T");
    return list ? list->Get(index) : GetObject().Get("T");
}

std::optional<std::u16string> CActionHideAnnot::GetTargetNameAt(std::uint32_t index) const
{
    const IString* name = As<IString>(GetTarget(index));
    return name ? std::optional(name->GetText()) : std::nullopt;
}

ISmartPtr<IAnnot> CActionHideAnnot::GetTargetAnnotAt(std::uint32_t index) const
{
    return GetAnnotOf(As<IDictionary>(GetTarget(index)));
}

void CActionHideAnnot::AddTargetAnnot(const IAnnot& annotation)
{
    IObject* reference = ReferTo(annotation, GetObject());
    const IObject* target = ResolveObject(reference);
    for (std::uint32_t index = 0; index < GetTargetCount(); ++index)
        if (GetTarget(index) == target) return;
    AddTarget(reference);
}

void CActionHideAnnot::AddTarget(IObject* target)
{
    IObject* first = GetObject().Get("T");
    if (IArray* list = As<IArray>(first)) return list->Add(target);
    if (first) {
        IArray* list = GetFactory().MakeArray();
        list->Add(As<IDictionary>(first) ? GetFactory().MakeReference(first) : first);
        list->Add(target);
        target = list;
    }
    GetObject().Set("T", target);
}

void CActionHideAnnot::RemoveTarget(std::uint32_t index)
{
    const std::uint32_t count = GetTargetCount();
    if (index >= count) ThrowError(Error::InvalidParam);
    if (count > 1)
        GetObject().GetArray("T")->Remove(index);
    else
        GetObject().Remove("T");
}

ISmartPtr<IDocPart> CActionGoToDocPart::GetDocPart() const
{
    return PDF::GetDocPart(GetObject().GetDictionary("Dp"));
}

/// As files number them, from 0 on.
static constexpr RenditionOperation RenditionOperations[] = {RenditionOperation::Play, RenditionOperation::Stop,
                                                             RenditionOperation::Pause, RenditionOperation::Resume,
                                                             RenditionOperation::PlayOrResume};

RenditionOperation CActionRendition::GetOperation() const
{
    const INumeric* number = GetObject().GetNumeric("OP");
    if (!number) return RenditionOperation::Play;
    const std::int32_t index = number->GetInteger();
    const bool is_known = index >= 0 && index < std::int32_t(std::size(RenditionOperations));
    return is_known ? RenditionOperations[index] : RenditionOperation::Unknown;
}

void CActionRendition::SetOperation(RenditionOperation operation)
{
    if (operation == RenditionOperation::Unknown) ThrowError(Error::InvalidParam);
    // Without the entry most programs play nothing.
    if (operation == GetOperation() && GetObject().Get("OP")) return;
    const auto found = std::ranges::find(RenditionOperations, operation);
    const bool is_known = found != std::end(RenditionOperations);
    GetObject().Set("OP", GetFactory().MakeNumber(is_known ? double(found - RenditionOperations) : 0));
}

ISmartPtr<IMediaRendition> CActionRendition::GetRendition(bool create, bool selector)
{
    IDictionary* rendition = GetObject().GetDictionary("R");
    return rendition || !create ? GetRenditionOf(rendition) : MakeRendition(GetObject(), "R", selector);
}

ISmartPtr<IAnnot> CActionRendition::GetAnnotation() const
{
    return GetAnnotOfType(GetObject().GetDictionary("AN"), AnnotationType::Screen);
}

} // namespace QV::PDF
