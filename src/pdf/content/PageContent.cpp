// A page's content: read when somebody asks, written back once it was changed.
#include "pdf/content/Page.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/StreamData.h"
#include "platform/Log.h"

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
        content_ = MakeRef<Content::CContentStream>();
        content_->LoadContents(GetObject().Get("Contents"), GetResourceDictionary());
        content_state_ = std::move(state);
    }
    return content_;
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
    GetObject().Set("Contents", GetFactory().MakeReference(stream));
    content_->SetModified(false);
    content_state_ = GetContentState();
}

void CPage::Compact(std::uint32_t flags)
{
    if (!(flags & CompactFlag::Content)) return;
    Log::WriteLine(3, "Compact page");
    Flush();
    content_ = nullptr;
}

} // namespace QV::PDF
