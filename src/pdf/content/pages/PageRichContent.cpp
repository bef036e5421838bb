// Pages as objects that can be edited one by one.
#include "pdf/content/Page.h"
#include "pdf/content/operators/ContentResources.h"
#include "pdf/core/DocProps.h"
#include "platform/Log.h"
#include "platform/documents/DocEvents.h"
#include "platform/documents/Document.h"

namespace QV::PDF {

using Content::CContentStream;
using QV::Content::IRichContentEx;

static void Announce(CPage& page, std::uint32_t code)
{
    page.GetObject().GetOwner().Announce(
        [&](IBaseDocEvents& events) { events.FirePageEvent(code, static_cast<IPageEx*>(&page)); });
}

ISmartPtr<IRichContentEx> CPage::CreateRichContent(std::uint32_t options)
{
    // What can't be read to its end would be lost.
    if (!GetContentStream()->IsValid()) ThrowError(Error::InvalidFormat);
    bool is_new;
    const ISmartPtr<IRichContentEx> objects = TakeRichContent(options, is_new);
    if (!is_new) return objects;
    Log::WriteLine(5, "Create page RC");
    try {
        objects->GetObjectCount();
    } catch (const CException&) {
        // A part of them would take the place of the whole page.
        Detach();
        throw;
    }
    Announce(*this, DocEvent::PageObjectsMade);
    return objects;
}

/// Some pages list a part of what they show, and leave the rest to the nodes above them.
static IDictionary* GetCompleteResources(IDictionary& page)
{
    const std::vector<IDictionary*> sources = CContentResources::ListDictionaries(page);
    if (sources.size() < 2) return sources.empty() ? nullptr : sources.front();
    CObjectStorage& storage = page.GetFactory();
    IDictionary* complete = storage.MakeDictionary();
    for (IDictionary* source : sources)
        for (const auto& category : source->GetEntries()) {
            IDictionary* entries = As<IDictionary>(ResolveObject(category.value));
            if (!entries) continue;
            if (!complete->GetDictionary(category.key)) complete->Set(category.key, storage.MakeDictionary());
            IDictionary* known = complete->GetDictionary(category.key);
            for (const auto& entry : entries->GetEntries())
                if (!known->GetRaw(entry.key)) known->Set(entry.key, entry.value->Clone(storage));
        }
    return complete;
}

void CPage::ConvertContent(IRichContentEx& content)
{
    const ISmartPtr<CContentStream> operators = GetContentStream();
    Log::WriteLine(5, "Page CS to RC");
    QV::Content::ConvertContentToRichContent(operators, GetCompleteResources(GetObject()), content);
}

void CPage::CommitRichContent()
{
    if (!HasPendingObjects()) return;
    Log::WriteLine(4, "Page RC to CS");
    WriteObjects();
    Announce(*this, DocEvent::PageObjectsWritten);
}

void CPage::TakeContent(const ISmartPtr<CContentStream>& content, IObject* resources)
{
    content_ = content;
    if (content) {
        GetObject().Set("Resources", resources);
    } else {
        GetObject().Remove("Contents");
        GetObject().Remove("Resources");
    }
}

qv_rect CPage::GetBounds() const
{
    qv_rect box = GetBoxRect();
    box.Transform(GetViewMatrix());
    return {box.x, box.GetMaxY(), box.width, -box.height};
}

std::int32_t CPage::GetPageIndex() const
{
    return GetObject().GetOwner().GetDocProps().GetPages()->GetPageIndex(*this);
}

bool CPage::UsesBlending() const
{
    return CContentResources(GetObject()).UsesBlending();
}

} // namespace QV::PDF
