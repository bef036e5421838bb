/*
 * Passes clipboard calls on to the collection of a separate content, which is asked of the
 * provider anew at every call, so that contents with the same owner share their entries. For a
 * document, that content is made at first use and cached with its objects.
 */
#include "content/objects/RichCollection.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/DocProps.h"

namespace QV::Content {

CRichCollection& CRichClipboard::GetEntries() const
{
    // The pointer from GetClipboard goes at the end of this line, so the collection lives only as
    // long as its owner keeps the content.
    return QueryInterface<CRichContent>(content_.GetNeededProvider().GetClipboard())->GetCollection();
}

std::uint32_t CRichClipboard::GetCount()
{
    return GetEntries().GetCount();
}

IRichObject& CRichClipboard::GetItem(std::uint32_t index)
{
    return GetEntries().GetItem(index);
}

IRichObject& CRichClipboard::Add(std::uint32_t index, IRichObject& object)
{
    return GetEntries().InsertCopy(index, object);
}

void CRichClipboard::Remove(std::uint32_t index)
{
    GetEntries().Remove(index);
}

void CRichClipboard::Clear()
{
    GetEntries().RemoveAll();
}

IRichClipboard& CRichContent::GetClipboard()
{
    return clipboard_;
}

} // namespace QV::Content

namespace QV::PDF {

/// Holds the entries as long as the document's objects live.
class CClipboardCache final : public CBaseMemObject {
public:
    ISmartPtr<QV::Content::IRichContentEx> content;
};

ISmartPtr<QV::Content::IRichContentEx> CDocProps::GetScratchRichContent()
{
    constexpr qv_rect any_box(0, 0, 10, 10);
    auto& content = GetService().GetCache<CClipboardCache>().content;
    if (!content) {
        // Copying changes nothing in the document.
        const CQuietEdits quiet(GetService());
        content = CreateFormXObject(GetService(), any_box)->CreateRichContent(0);
        // Without write-back, MarkModified leaves the form and the document alone when entries
        // change.
        QueryInterface<QV::Content::CRichContent>(content)->SetWriteBack(false);
        // A content that counts as saved is not loaded from its form by GetCollection.
        content->SetSaved(true);
    }
    return content;
}

} // namespace QV::PDF
