/*
 * Keeps editable contents that have no page, through providers that hold a content and stand in
 * items_ under their own address. The content points back at its provider, and when the last
 * outside reference goes, CRichContent::Release calls Detach, which saves, leaves the map and lets
 * both die. A content with a form loads from it and is written back into it; without one it has
 * just a box.
 */
#include "content/RCHolder.h"

#include "content/objects/ContentWalk.h"
#include "platform/Log.h"

namespace QV {

using Content::CRCProvider;
using Content::CRichContent;

CRCHolder::CRCHolder() = default;

CRCHolder::~CRCHolder()
{
    // Goes before the count: releasing it runs Detach, which takes its provider out of items_, so
    // a clipboard that nobody else holds is not reported as live.
    clipboard_ = nullptr;
    if (!items_.empty()) Log::WriteLine(2, "RC holder - items are live, ", items_.size());
    // What they release may come back here.
    std::exchange(items_, {}).clear();
}

ISmartPtr<CRichContent> CRCHolder::CreateRichContent(double width, double height, std::uint32_t options)
{
    const auto content = MakeRef<CRichContent>(options, nullptr);
    // From here the content has two references, the caller's and the provider's, which is the
    // count that Release watches for.
    Add(MakeRef<CRCProvider>(*this, content, qv_size(width, height)));
    return content;
}

void CRCHolder::Add(const ISmartPtr<CRCProvider>& provider)
{
    items_.emplace(provider.Get(), provider);
}

ISmartPtr<CRichContent> CRCHolder::CreateItem(const ISmartPtr<PDF::CDoc>& document, PDF::IXOFormEx& form,
                                              std::uint32_t options)
{
    const ISmartPtr<PDF::CDoc> home = document ? document : ISmartPtr<PDF::CDoc>(&GetDocument());
    // Without a document the form is copied into the holder's own, so that the content does not
    // depend on the caller's form.
    const ISmartPtr<PDF::IXOFormEx> source =
        document ? ISmartPtr<PDF::IXOFormEx>(&form) : form.CopyTo(home->GetDOMService());
    // The size 0 by 0 does not count: once SetSource has set form_, GetBounds gives the form's
    // box.
    const ISmartPtr<CRichContent> content = CreateRichContent(0, 0, options);
    static_cast<CRCProvider*>(content->GetProvider())->SetSource(home, source);
    return content;
}

CRichContent& CRCHolder::GetClipboard()
{
    if (!clipboard_) clipboard_ = CreateRichContent(0, 0, 0);
    return *clipboard_;
}

PDF::CDoc& CRCHolder::GetDocument()
{
    if (!document_) document_ = PDF::CDoc::Create();
    return *document_;
}

} // namespace QV

namespace QV::Content {

CRCProvider::CRCProvider(CRCHolder& holder, const ISmartPtr<CRichContent>& content, const qv_size& size)
    : holder_(holder),
      content_(content),
      box_(0, 0, size)
{
    content_->BindProvider(this, content->GetOptions() & ContentOption::XPS ? 96 : 72);
}

CRCProvider::~CRCProvider()
{
    content_->BindProvider(nullptr, content_->GetResolution());
}

void CRCProvider::SetSource(const ISmartPtr<PDF::CDoc>& document, const ISmartPtr<PDF::IXOFormEx>& form)
{
    document_ = document;
    form_ = form;
}

void CRCProvider::SaveContent()
{
    if (!form_ || content_->IsSaved() || !content_->IsModified()) return;
    form_->RCtoCS(*content_);
    // Comes after RCtoCS, so that changes still count as pending when that throws.
    content_->SetSaved(true);
}

bool CRCProvider::Resize(double width, double height, double left, double top)
{
    if (form_) return form_->Resize(width, height, left, top);
    // The corner moves by left and top: a box at 0, 0 that is 100 wide has x -20 after Resize(120,
    // 50, -20, 0), and its right edge stays at 100.
    box_ = {box_.x + left, box_.y + top, width, height};
    return true;
}

void CRCProvider::ConvertContent(IRichContentEx& content)
{
    if (!form_) return;
    PDF::IDictionary* resources = form_->GetStream().GetDictionary("Resources");
    ConvertContentToRichContent(form_->GetContentStream(), resources, content);
}

void CRCProvider::Detach() noexcept
{
    try {
        SaveContent();
    } catch (...) {
        Log::WriteLine(2, "Changes of content are lost");
    }
    const auto found = holder_.items_.find(this);
    if (found == holder_.items_.end()) return Log::WriteLine(2, "RC holder - destroy unknown item");
    // The map may have the last other reference, so this one keeps the provider alive past erase.
    // It dies on return, when holder_ is no longer needed.
    const ISmartPtr<CRCProvider> last = found->second;
    holder_.items_.erase(found);
}

// Refuses a place in another holder, and one whose content is listed among those of this content.
// After that the forms decide, but only if both can answer as providers.
bool CRCProvider::IsCompatible(const IRichContentProvider& other) const
{
    const auto* place = dynamic_cast<const CRCProvider*>(&other);
    if (!place || &place->holder_ != &holder_) return false;
    for (const ISmartPtr<CRichContent>& inner : ListContents(*content_, Unopened::PassOver))
        if (inner == place->content_) return false;
    const auto* own_form = QueryInterface<IRichContentProvider>(form_.Get());
    const auto* other_form = QueryInterface<IRichContentProvider>(place->form_.Get());
    return !own_form || !other_form || own_form->IsCompatible(*other_form);
}

ISmartPtr<IRichContentEx> CRCProvider::GetHolderItem(PDF::IXOFormEx& form, std::uint32_t options)
{
    return holder_.CreateItem(nullptr, form, options);
}

ISmartPtr<IRichContentEx> CRCProvider::CreateContent(double width, double height, std::uint32_t options)
{
    return holder_.CreateRichContent(width, height, options);
}

ISmartPtr<IRichContentEx> CRCProvider::GetClipboard()
{
    return ISmartPtr<IRichContentEx>(&holder_.GetClipboard());
}

PDF::IDOMService* CRCProvider::GetObjectsDocument()
{
    return &(document_ ? *document_ : holder_.GetDocument()).GetDOMService();
}

} // namespace QV::Content
