// Pages and forms whose texts name a page or the document.
#include "pdf/content/Page.h"
#include "pdf/content/pages/AutoTextUpdater.h"
#include "pdf/content/pages/OwnCopies.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/DocProps.h"

namespace QV::PDF {

using Content::CAutoTextUpdater;
using Content::CContentStream;

/// Only what is written can be undone.
static bool WriteForms(const CAutoTextUpdater& updater)
{
    for (IStreamObject* form : updater.GetChangedForms())
        QueryInterface<IDocObject>(CXOForm::FromObject(form).Get())->Flush();
    return !updater.GetChangedForms().empty();
}

bool CPage::UpdateAutoText(QV::Content::IAutoText* source)
{
    if (!source) source = &GetService().GetDocProps();
    const ISmartPtr<CContentStream> content = GetContentStream();
    if (content->IsValid()) FlushUnrecorded();
    const auto page = std::uint32_t(GetPageIndex());
    CAutoTextUpdater trial(*source, page, true);
    trial.Update(content, GetObject(), GetResourceDictionary());
    // The same footer says something else on each page.
    TakeOwnCopies(GetObject(), trial.GetChangedForms());
    CAutoTextUpdater updater(*source, page);
    const bool has_changed = updater.Update(content, GetObject(), GetResourceDictionary());
    const bool has_changed_forms = WriteForms(updater);
    if (!has_changed) return has_changed_forms;
    content->SetModified(true);
    Flush();
    DropObjects();
    return true;
}

bool CXOForm::UpdateAutoText(std::uint32_t page, QV::Content::IAutoText* source)
{
    const ISmartPtr<CContentStream> content = GetContentStream();
    CAutoTextUpdater updater(source ? *source : GetService().GetDocProps(), page);
    const bool has_changed = updater.Update(content, GetObject(), GetObject().GetDictionary("Resources"));
    const bool has_changed_forms = WriteForms(updater);
    if (!has_changed) return has_changed_forms;
    content->SetModified(true);
    Flush();
    DropObjects();
    return true;
}

} // namespace QV::PDF
