#include "pdf/content/xoforms/ContentProvider.h"

#include "base/Guards.h"
#include "pdf/content/colors/DeviceSpaces.h"
#include "pdf/content/drawing/PDFGraphics.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Dom.h"
#include "platform/Log.h"

namespace QV::PDF {

using Content::CContentStream;
using Content::CPDFGraphics;
using QV::Content::IRichContentEx;

/// Of the units of pages and forms.
constexpr std::uint32_t UnitsPerInch = 72;

CContentProvider::~CContentProvider()
{
    // Somebody may hold the objects longer.
    if (rich_content_) rich_content_->BindProvider(nullptr, UnitsPerInch);
}

ISmartPtr<IRichContentEx> CContentProvider::TakeRichContent(std::uint32_t options, bool& is_new)
{
    // The caller's reference comes first: a content that only its provider holds is let go.
    ISmartPtr<IRichContentEx> content = rich_content_;
    is_new = !content;
    if (!is_new) return content;
    content = QV::Content::CreateRichContent(options, *GetDocumentService());
    rich_content_ = content;
    content->BindProvider(this, UnitsPerInch);
    return content;
}

bool CContentProvider::WriteObjects()
{
    if (!HasPendingObjects()) return false;
    // It may be let go meanwhile.
    const ISmartPtr<IRichContentEx> objects = rich_content_;
    const CUnrecordedEdits unrecorded(GetContentOwner().GetOwner());
    if (objects->GetObjectCount())
        WriteObjects(*objects);
    else
        TakeContent(nullptr, nullptr);
    objects->SetSaved(true);
    // Later somebody may record again.
    QueryInterface<IDocObject>(GetContentOwner().GetDocObject())->Flush();
    return true;
}

void CContentProvider::WriteObjects(IRichContentEx& objects, QV::Content::AutoTextFate auto_text)
{
    CObjectStorage& storage = GetContentOwner().GetFactory();
    // Has the new resources until all is written.
    IDictionary* scratch = storage.MakeDictionary();
    IDictionary* resources = storage.MakeDictionary();
    scratch->Set("Resources", resources);
    IDictionary* old = CContentResources(GetContentOwner()).GetDictionary();
    KeepDeviceSpaces(old ? old : objects.GetFallbackResources(), *resources);
    const auto graphics = MakeRef<CPDFGraphics>(*scratch);
    QV::Content::WriteRichContent(objects, *graphics, {}, true, auto_text);
    graphics->EndText();
    const ISmartPtr<CContentStream> content(&graphics->GetContent());
    content->SetModified(true);
    TakeContent(content, scratch->Get("Resources"));
}

void CContentProvider::RecordResources()
{
    IDictionary& owner = GetContentOwner();
    IObject* resources = owner.GetRaw("Resources");
    if (IUndoPDFTransaction* recorder = owner.GetOwner().GetUndoRecorder(false))
        recorder->RecordDictChange(owner, "Resources", resources, resources);
}

void CContentProvider::Detach() noexcept
{
    try {
        WriteObjects();
        rich_content_ = nullptr;
    } catch (...) {
        // Memory may have run out, too.
        Log::WriteLine(2, "Changes of content wait to be written");
    }
}

// Edited objects count, not what was there before them.
bool CContentProvider::LeadsTo(IObject& from, const IObject& wanted)
{
    CVisitedSet<const IObject*> visited;
    std::vector<IObject*> pending{&from};
    while (!pending.empty()) {
        IObject* object = ResolveObject(pending.back());
        pending.pop_back();
        if (!object || !object->IsContainer() || !visited.Enter(object)) continue;
        if (object == &wanted) return true;
        if (IArray* array = As<IArray>(object)) {
            pending.insert(pending.end(), array->GetElements().begin(), array->GetElements().end());
            continue;
        }
        IDictionary* dictionary = AsDictionary(object);
        const auto* provider = dynamic_cast<CContentProvider*>(dictionary->GetDocObject());
        if (provider && provider->rich_content_ && provider->rich_content_->IsModified())
            provider->rich_content_->ListShown(pending);
        else
            for (const auto& entry : dictionary->GetEntries()) pending.push_back(entry.value);
    }
    return false;
}

// Shown in what it shows itself, a form would have no end.
bool CContentProvider::IsCompatible(const QV::Content::IRichContentProvider& other) const
{
    const auto* provider = dynamic_cast<const CContentProvider*>(&other);
    return provider && provider->GetDocumentService() == GetDocumentService() &&
           !LeadsTo(GetContentOwner(), provider->GetContentOwner());
}

ISmartPtr<IRichContentEx> CContentProvider::GetHolderItem(IXOFormEx& form, std::uint32_t options)
{
    return form.CopyTo(*GetDocumentService())->CreateRichContent(options);
}

ISmartPtr<IRichContentEx> CContentProvider::CreateContent(double width, double height, std::uint32_t options)
{
    if (!(width > 0) || !(height > 0)) return nullptr;
    const auto content = CreateFormXObject(*GetDocumentService(), {0, 0, width, height})->CreateRichContent(options);
    content->SetSaved(true);
    return content;
}

ISmartPtr<IRichContentEx> CContentProvider::GetClipboard()
{
    return GetDocumentService()->GetDocProps().GetScratchRichContent();
}

} // namespace QV::PDF
