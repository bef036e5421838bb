// Forms as objects that can be edited one by one.
#include "pdf/content/xoforms/XOForm.h"
#include "platform/Log.h"
#include "platform/documents/DocEvents.h"
#include "platform/documents/Document.h"

namespace QV::PDF {

using Content::CContentStream;
using QV::Content::IRichContentEx;

static void Announce(IDOMService& service, std::uint32_t code)
{
    service.Announce([&](IBaseDocEvents& events) { events.FireDocEvent(code); });
}

ISmartPtr<IRichContentEx> CXOForm::CreateRichContent(std::uint32_t options)
{
    // What can't be read to its end would be lost.
    if (!GetContentStream()->IsValid()) ThrowError(Error::InvalidFormat);
    bool is_new;
    const ISmartPtr<IRichContentEx> objects = TakeRichContent(options, is_new);
    if (!is_new) return objects;
    Log::WriteLine(5, "Create form RC");
    Announce(GetService(), DocEvent::FormObjectsMade);
    return objects;
}

ISmartPtr<IRichContentEx> CXOForm::CreateRichContentWith(IDictionary* resources)
{
    bool is_new;
    const ISmartPtr<IRichContentEx> objects = TakeRichContent(0, is_new);
    if (is_new) objects->SetFallbackResources(resources);
    return objects;
}

void CXOForm::ConvertContent(IRichContentEx& content)
{
    const ISmartPtr<CContentStream> operators = GetContentStream();
    Log::WriteLine(5, "Form CS to RC");
    IDictionary* own = GetObject().GetDictionary("Resources");
    QV::Content::ConvertContentToRichContent(operators, own ? own : content.GetFallbackResources(), content);
}

void CXOForm::CommitRichContent()
{
    if (!HasPendingObjects()) return;
    Log::WriteLine(4, "Form RC to CS");
    WriteObjects();
    Announce(GetService(), DocEvent::FormObjectsWritten);
}

void CXOForm::RCtoCS(IRichContentEx& objects, QV::Content::AutoTextFate auto_text)
{
    Log::WriteLine(4, "CXOForm::RCtoCS");
    WriteObjects(objects, auto_text);
    DropObjects();
    Flush();
}

void CXOForm::TakeContent(const ISmartPtr<CContentStream>& content, IObject* resources)
{
    content_ = content ? content : MakeRef<CContentStream>();
    content_->SetModified(true);
    GetObject().Set("Resources", resources ? resources : GetFactory().MakeDictionary());
}

} // namespace QV::PDF
