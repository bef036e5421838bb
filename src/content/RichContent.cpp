/*
 * Holds the objects of one content and loads them from its provider at first use. GetCollection is
 * the way in: it calls Load unless the flags say that the objects are already there, and edits
 * reach MarkModified, which tells the page forms and the document. Write-back, page forms and the
 * undo stack are handed down to inner contents as they are opened. The provider can go before the
 * content does, so code here either checks provider_ or lets GetNeededProvider throw.
 */
#include "content/RichContent.h"

#include "content/Drawings.h"
#include "content/objects/ContentWalk.h"
#include "content/objects/PageForms.h"
#include "content/objects/RichCollection.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/DocProps.h"

namespace QV::Content {

// The empty collection is there from the start, so objects_ can be used before Load. Without an
// owner there is no storage to listen to.
CRichContent::CRichContent(std::uint32_t options, PDF::IDOMService* owner) : options_(options), owner_(owner)
{
    if (owner_) {
        storage_ = &owner_->GetObjectStorage();
        storage_->AddListener(*this);
    }
    objects_ = heap_.New<CRichCollection>(*this, nullptr);
}

CRichContent::~CRichContent()
{
    // Inner contents get the same page forms from Open; is_page_ marks the content that made them,
    // and only that one disconnects them.
    if (page_forms_ && is_page_) page_forms_->Disconnect();
    if (storage_) storage_->RemoveListener(*this);
}

// Afterwards objects that are loaded can still be read, but what needs the provider throws. With
// storage_ null, the destructor does not remove the listener a second time.
void CRichContent::OnStorageEnds(PDF::CObjectStorage&)
{
    storage_->RemoveListener(*this);
    storage_ = nullptr;
    owner_ = nullptr;
    provider_ = nullptr;
    fallback_resources_ = nullptr;
}

// Lets the provider go just before the last reference beside its own does. With a CRCProvider the
// count is 2, Detach destroys the provider and so takes it to 1, and the call at the end takes it
// to 0. The caller's reference is still counted during Detach, so the members can be used after
// it.
std::uint32_t CRichContent::Release()
{
    // Soon only the provider will hold the content. While it loads or lets go, others take and return references.
    if (GetRefCount() == 2 && provider_ && !is_loading_ && !is_detaching_) {
        is_detaching_ = true;
        provider_->Detach();
        is_detaching_ = false;
    }
    return CRefCounter::Release();
}

void CRichContent::BindProvider(IRichContentProvider* provider, std::uint32_t resolution)
{
    provider_ = provider;
    resolution_ = resolution;
}

IRichContentProvider& CRichContent::GetNeededProvider() const
{
    if (!provider_) ThrowError(Error::InvalidUse);
    return *provider_;
}

// Gives null without an object, and also when there is no document to import it into.
PDF::IObject* CRichContent::TakeObject(PDF::IObject* object) const
{
    PDF::IDOMService* document = object ? GetObjectsDocument() : nullptr;
    return document ? document->Import(object) : nullptr;
}

PDF::IObject* CRichContent::TakeDrawing(PDF::IObject* drawing, const CRichContent& source) const
{
    PDF::IObject* taken = TakeObject(drawing);
    PDF::IDictionary* owner = PDF::AsDictionary(taken);
    // A drawing without Resources relied on those of the content it came from, so these are
    // imported too and given to CompleteDrawing.
    if (!owner || owner->GetDictionary("Resources")) return taken;
    return &CompleteDrawing(*owner, PDF::AsDictionary(TakeObject(source.GetFallbackResources())));
}

bool CRichContent::IsYUp() const
{
    return provider_ && provider_->GetProviderKind() & ProviderKind::PDFContent;
}

/// The content is being made: whatever happens, it is not half-made afterwards.
class CRichContent::CLoading {
public:
    explicit CLoading(CRichContent& content) : content_(content) { content_.is_loading_ = true; }
    CLoading(const CLoading&) = delete;
    CLoading& operator=(const CLoading&) = delete;
    // Adding objects while loading is no edit, so is_modified_ is cleared. After a failure
    // is_saved_ is false as well and the collection is empty again, so the next GetCollection
    // starts a new Load.
    ~CLoading()
    {
        content_.is_loading_ = false;
        content_.is_modified_ = false;
        content_.is_saved_ = is_complete_;
        if (!is_complete_) content_.objects_ = content_.heap_.New<CRichCollection>(content_, nullptr);
    }
    void Finish() { is_complete_ = true; }

private:
    CRichContent& content_;
    bool is_complete_ = false;
};

void CRichContent::Load()
{
    CLoading loading(*this);
    GetNeededProvider().ConvertContent(*this);
    loading.Finish();
}

CRichCollection& CRichContent::GetCollection()
{
    // Either flag means that objects_ is up to date: edited, or equal to what the provider has.
    // The check of is_loading_ keeps ConvertContent from starting another Load when it asks for
    // the collection.
    if (!is_modified_ && !is_saved_ && !is_loading_) Load();
    return *objects_;
}

IRichCollection& CRichContent::GetObjects()
{
    return GetCollection();
}

std::uint32_t CRichContent::GetObjectCount()
{
    return GetCollection().GetCount();
}

void CRichContent::DropPendingChanges()
{
    // Perhaps nobody but steps that go now, and the provider, holds it.
    const ISmartPtr<CRichContent> self(this);
    // Hosts may still point to the old objects, which stay in the arena.
    for (CBaseObject* object : objects_->GetList()) object->SetRemoved(true);
    if (Viewer::IUndoStack* stack = GetUndoStack()) stack->Clean({this});
    objects_ = heap_.New<CRichCollection>(*this, nullptr);
    // With both flags false, the next GetCollection loads from the provider again.
    is_modified_ = is_saved_ = false;
}

// Makes the page forms once, when there is a provider with a page index, an owner and write-back.
// Until then the result is null and later calls try again.
std::shared_ptr<CPageForms> CRichContent::GetPageForms()
{
    if (page_forms_ || !provider_ || !owner_ || !writes_back_) return page_forms_;
    const std::int32_t index = provider_->GetPageIndex();
    if (index < 0) return nullptr;
    is_page_ = true;
    page_forms_ = std::make_shared<CPageForms>(*owner_->GetDocProps().GetPageList().at(std::size_t(index)), *this);
    return page_forms_;
}

PDF::IStreamObject& CRichContent::TakeForm(PDF::IStreamObject& form)
{
    const std::shared_ptr<CPageForms> forms = GetPageForms();
    return forms ? forms->TakeForm(form) : form;
}

// Only looks at page forms that exist, while TakeForm may make them.
PDF::IObject* CRichContent::FindShownForm(PDF::IObject* form) const
{
    return page_forms_ ? page_forms_->FindShown(form) : form;
}

// The page forms are set before GetCollection, so that they are there while the inner content
// loads. A content first opened here takes over write-back, on or off; one that was loaded before
// can only have it switched on. So a clipboard that opens what a page already shows does not stop
// the page's edits from being written.
void CRichContent::Open(CRichContent& inner)
{
    const bool is_new = !inner.GetLoadedCollection();
    inner.SetPageForms(GetPageForms());
    inner.GetCollection();
    if (is_new) inner.SetWriteBack(writes_back_);
    ShareEdits(inner);
}

/// Others may show the same content: a clipboard, which neither writes nor records, must not keep them from it.
void CRichContent::ShareEdits(CRichContent& inner) const
{
    if (writes_back_) inner.SetWriteBack(true);
    if (Viewer::IUndoStack* stack = GetUndoStack()) inner.SetUndoStack(stack);
}

void CRichContent::MarkModified()
{
    if (is_loading_) return;
    ++changes_;
    // Read before the flags change. For edit, edit, save, edit it is true, false, true: NoteEdit
    // is called once for each run of edits between saves.
    const bool is_first = !is_modified_ || is_saved_;
    is_modified_ = true;
    is_saved_ = false;
    PDF::IXOFormEx* form = page_forms_ && provider_ && writes_back_ ? provider_->GetForm() : nullptr;
    if (form) page_forms_->ShowCopy(form->GetStream());
    if (form && is_first) page_forms_->NoteEdit(*this);
    // Hosts ask the document whether anything would be lost, and objects are written into it much later.
    PDF::IDOMService* document = provider_ && writes_back_ ? provider_->GetDocumentService() : nullptr;
    if (document) document->SetModified();
}

Viewer::IUndoStack* CRichContent::GetUndoStack() const
{
    // The stack can end before the content does. The life mark is held by reference and can still
    // be asked then, so undo_stack_ is not used once its stack is gone.
    return undo_life_ && undo_life_->IsAlive() ? undo_stack_ : nullptr;
}

Viewer::IUndoStack* CRichContent::GetRecordingStack() const
{
    Viewer::IUndoStack* stack = is_loading_ ? nullptr : GetUndoStack();
    return stack && stack->HasOption(Viewer::UndoOption::RecordsContent) ? stack : nullptr;
}

void CRichContent::SetUndoStack(Viewer::IUndoStack* stack)
{
    // These references also keep the contents alive while Clean drops steps that may hold them.
    // Contents not opened yet are passed over and get the stack from Open.
    const std::vector<ISmartPtr<CRichContent>> contents = ListContents(*this, Unopened::PassOver);
    if (Viewer::IUndoStack* old = GetUndoStack(); old && !stack) {
        Viewer::RichContentSet leaving;
        for (const ISmartPtr<CRichContent>& content : contents) leaving.insert(content.Get());
        old->Clean(leaving);
    }
    for (const ISmartPtr<CRichContent>& content : contents) {
        content->undo_stack_ = stack;
        content->undo_life_ = stack ? ISmartPtr<CLifeMark>(&stack->GetLifeMark()) : nullptr;
    }
}

const std::u16string* CRichContent::InternString(std::u16string_view text)
{
    const auto found = strings_.find(text);
    // Equal texts get the same pointer, into strings_.
    return &(found == strings_.end() ? *strings_.emplace(text).first : *found);
}

void CRichContent::SetWriteBack(bool write_back)
{
    for (const ISmartPtr<CRichContent>& content : ListContents(*this, Unopened::PassOver))
        content->writes_back_ = write_back;
}

qv_matrix CRichContent::GetViewMatrix() const
{
    return GetNeededProvider().GetViewMatrix();
}

qv_rect CRichContent::GetObjectsBounds()
{
    return GetCollection().GetBounds();
}

qv_rect CRichContent::GetBox()
{
    qv_rect box = GetNeededProvider().GetBounds();
    box.Normalize();
    // A provider's box under 1 in either direction counts as no size: 0 by 200 gives the bounds of
    // the objects, which may load the content.
    return box.width >= 1 && box.height >= 1 ? box : GetObjectsBounds();
}

/// The size of a content, and where its corner is.
class CUndoTransformBox final : public CRCUndoOperation {
public:
    // Reads the old size from the content, so it must be made before the provider resizes.
    CUndoTransformBox(CRichContent& content, const qv_size& size, const qv_point& shift)
        : CRCUndoOperation(content),
          old_size_(content.GetBox().GetSize()),
          new_size_(size),
          shift_(shift)
    {}
    // Takes the shift back as well: if Redo moves the corner by -20, this moves it by 20.
    void Undo() override { Resize(old_size_, qv_point() - shift_); }
    void Redo() override { Resize(new_size_, shift_); }

private:
    void Resize(const qv_size& size, const qv_point& shift)
    {
        if (IRichContentProvider* provider = GetContent().GetProvider())
            provider->Resize(size.width, size.height, shift.x, shift.y);
    }

    qv_size old_size_, new_size_;
    qv_point shift_;
};

bool CRichContent::Resize(double width, double height, double left, double top)
{
    // Written as a negated test so that NaN is refused along with sizes under 1.
    if (!provider_ || !(width >= 1 && height >= 1)) return false;
    Viewer::IUndoStack* stack = GetRecordingStack();
    const auto record =
        stack ? MakeRef<CUndoTransformBox>(*this, qv_size(width, height), qv_point(left, top)) : nullptr;
    if (!provider_->Resize(width, height, left, top)) return false;
    // Pushed only after the provider has agreed, so a refused resize leaves no step.
    if (stack) stack->Push(record);
    return true;
}

void CRichContent::Clear()
{
    GetCollection().RemoveAll();
}

bool CRichContent::RefreshAutoText(IAutoText* source, std::uint32_t page)
{
    // Without a source, the document's properties and the provider's page index are used, and the
    // page passed in is ignored.
    if (!source) {
        PDF::IDOMService* document = provider_ ? provider_->GetDocumentService() : nullptr;
        if (!document) return false;
        source = &document->GetDocProps();
        page = std::uint32_t(provider_->GetPageIndex());
    }
    bool has_changed = false;
    for (const ISmartPtr<CRichContent>& content : ListContents(*this, Unopened::Open))
        VisitObjects(content->GetCollection(), [&](CBaseObject& object) {
            // With |= the update runs for every text, even after one has changed.
            if (object.GetObjectType() == ObjectType::Text)
                has_changed |= static_cast<IRichText&>(object.GetInterface()).UpdateAutoText(*source, page);
        });
    return has_changed;
}

ISmartPtr<IRichContent> CRichContent::CreateSubContent(double width, double height)
{
    const ISmartPtr<IRichContentEx> made = GetNeededProvider().CreateContent(width, height, options_);
    if (!made) ThrowError(Error::InvalidParam);
    const auto content = QueryInterface<CRichContent>(made);
    // The provider knows nothing of these two settings, so the new content takes them from this
    // one.
    content->SetWriteBack(writes_back_);
    content->SetUndoStack(GetUndoStack());
    return content;
}

void CRichContent::ListShown(std::vector<PDF::IObject*>& shown) const
{
    // A content that is not loaded lists nothing, as this method must not load it.
    if (!GetLoadedCollection()) return;
    InnerContents inner;
    VisitObjects(*objects_, [&](CBaseObject& object) { object.AddInner(inner, false); });
    for (const SInnerContent& one : inner) {
        // One inner content can add two entries, its source and the stream of its provider's form.
        if (one.source) shown.push_back(one.source);
        if (IRichContentProvider* provider = one.content ? one.content->GetProvider() : nullptr)
            if (PDF::IXOFormEx* form = provider->GetForm()) shown.push_back(&form->GetStream());
    }
}

ISmartPtr<IRichContentEx> CreateRichContent(std::uint32_t options, PDF::IDOMService& owner)
{
    // No provider is bound yet, and Load throws until BindProvider has been called.
    return MakeRef<CRichContent>(options, &owner);
}

} // namespace QV::Content
