// A page's content: read when somebody asks, written back once it was changed.
#include "pdf/content/Page.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/objects/StreamData.h"
#include "platform/Log.h"

#include <unordered_set>

namespace QV::PDF {

CPage::ContentState CPage::GetContentState() const
{
    ContentState state;
    const auto note = [&](IObject* object) {
        state.emplace_back(object,
                           object && object->IsContainer() ? static_cast<CContainer*>(object)->GetChangeStamp() : 0);
    };
    IObject* contents = GetObject().Get("Contents");
    note(contents);
    if (IArray* streams = As<IArray>(contents))
        for (std::uint32_t index = 0; index < streams->GetCount(); ++index) note(streams->Get(index));
    return state;
}

ISmartPtr<Content::CContentStream> CPage::GetContentStream()
{
    CommitRichContent();
    // This page is the last one now that lets go of its content.
    GetService().GetDocProps().GetPages()->TouchPage(GetObject());
    // What was changed here and waits to be written is newer than anything in the file.
    if (content_ && content_->IsModified()) return content_;
    ContentState state = GetContentState();
    if (!content_ || state != content_state_) {
        if (!content_ahead_ || state != state_ahead_) BeginReadingAhead(state);
        content_ahead_->ReadMore(0);
        content_ = std::exchange(content_ahead_, nullptr);
        content_state_ = std::move(state);
    }
    return content_;
}

void CPage::BeginReadingAhead(const ContentState& state)
{
    content_ahead_ = MakeRef<Content::CContentStream>();
    content_ahead_->BeginContents(GetObject().Get("Contents"), GetResourceDictionary());
    state_ahead_ = state;
}

bool CPage::ReadContentAhead(std::uint32_t operators)
{
    if (HasPendingObjects() || (content_ && content_->IsModified())) return false;
    const ContentState state = GetContentState();
    if (content_ && state == content_state_) return false;
    if (!content_ahead_ || state != state_ahead_) BeginReadingAhead(state);
    return content_ahead_->ReadMore(operators);
}

void CPage::Flush()
{
    CommitRichContent();
    if (!content_ || !content_->IsModified()) return;
    // An incomplete list would take the place of what could not be read.
    if (!content_->IsValid()) {
        Log::WriteLine(2, "Changes of damaged page content are lost");
        return;
    }
    IStreamObject* stream = WriteStreamData(GetService(), content_->Write());
    RecordResources();
    GetObject().Set("Contents", GetFactory().MakeReference(stream));
    content_->SetModified(false);
    content_state_ = GetContentState();
}

/// Another content has come back than the one that the objects were made of.
void CPage::ReadAgain()
{
    if (HasRichContent() && GetContentState() != content_state_) DropObjects();
}

/// Calls `action` for the wrappers of what resources name, as far as there are any. Loads nothing. Damaged files name
/// pages there, which would lead back here.
template<class Action>
static void ForEachWrapper(IDictionary* resources, Action action)
{
    for (const std::string_view category : {"Font", "XObject", "Pattern"}) {
        IDictionary* entries = resources ? resources->GetDictionary(category) : nullptr;
        if (!entries) continue;
        for (const auto& entry : entries->GetEntries()) {
            IObject* value = entry.value;
            if (value->GetType() == ObjectType::Indirect) value = static_cast<IIndirect*>(value)->GetLoadedTarget();
            IDictionary* object = AsDictionary(value);
            IRefObject* attached = object ? object->GetDocObject() : nullptr;
            if (QueryInterface<IPageEx>(attached) || QueryInterface<IPagesEx>(attached)) continue;
            if (auto* wrapper = QueryInterface<IDocObject>(attached)) action(*wrapper);
        }
    }
}

void CPage::Compact(std::uint32_t flags)
{
    Log::WriteLine(3, "Compact page");
    if (flags & CompactFlag::Content) {
        Flush();
        content_ = content_ahead_ = nullptr;
    }
    CompactResources(flags);
}

/// What other pages in use need as well stays: they would have to make it again at once.
void CPage::CompactResources(std::uint32_t flags)
{
    IDictionary* resources = GetResourceDictionary();
    std::unordered_set<const IDocObject*> needed;
    for (IDictionary* page : GetService().GetDocProps().GetPages()->GetRecentPages()) {
        if (page == &GetObject()) continue;
        IDictionary* others = GetInherited<IDictionary>(page, "Resources");
        if (others == resources) return;
        ForEachWrapper(others, [&](IDocObject& wrapper) { needed.insert(&wrapper); });
    }
    ForEachWrapper(resources, [&](IDocObject& wrapper) {
        if (!needed.contains(&wrapper)) wrapper.Compact(flags);
    });
}

} // namespace QV::PDF
