// The editable content of one page, form or cell: its objects, and all that these are made of.
#pragma once

#include "content/RichClipboard.h"
#include "pdf/content/xoforms/ContentHolder.h"
#include "pdf/core/objects/ObjectStorage.h"
#include "platform/ClusterHeap.h"

#include <memory>
#include <set>
#include <unordered_map>

namespace QV::Content {

class CPageForms;
class CRichCollection;
struct SOuterState;

/// Bits of the options that a content is made with.
namespace ContentOption {
/// Reading: more objects than can be looked over are put into groups.
constexpr std::uint32_t SplitLarge = 1;
/// Reading: a text object for each operator that shows text.
constexpr std::uint32_t SplitText = 2;
/// Groups get a tag, so that they are groups again when the page is read the next time.
constexpr std::uint32_t TagGroups = 0x10;
/// New text in a PDF document always gets composite fonts.
constexpr std::uint32_t CompositeFonts = 0x20;
/// Text may be in scripts whose letters join or change places.
constexpr std::uint32_t ComplexText = 0x40;
/// Made from an XPS page, which has no marked content.
constexpr std::uint32_t XPS = 0x1000;
} // namespace ContentOption

/// A page, form or document page provides the content and holds it; the content only points back. When nobody but the
/// provider holds it any more, it asks the provider to let it go, which writes changes back first.
///
/// Everything in a content lives in its arena: objects, paths, brushes and styles are plain references, valid as long
/// as the content is held. The arena only grows, so what edits replace again and again belongs into normal memory.
class CRichContent final : public CRefCounter<IRichContentEx, IRichContent>, private PDF::IStorageListener {
public:
    /// `owner` is null outside of PDF documents.
    CRichContent(std::uint32_t options, PDF::IDOMService* owner);
    ~CRichContent();

    std::uint32_t GetKind() const override { return KindRichContent; }
    std::uint32_t Release() override;

    // IRichContentEx, for pages and forms

    std::uint32_t GetObjectCount() override;
    bool IsModified() const override { return is_modified_; }
    bool IsSaved() const override { return is_saved_ || !writes_back_; }
    void SetSaved(bool saved) override { is_saved_ = saved; }
    void DropPendingChanges() override;
    void BindProvider(IRichContentProvider* provider, std::uint32_t resolution) override;
    PDF::IDictionary* GetFallbackResources() const override { return fallback_resources_; }
    void SetFallbackResources(PDF::IDictionary* resources) override { fallback_resources_ = resources; }
    void ListShown(std::vector<PDF::IObject*>& shown) const override;

    // IRichContent, for hosts

    IRichCollection& GetObjects() override;
    bool GetWriteBack() const override { return writes_back_; }
    void SetWriteBack(bool write_back) override;
    std::uint32_t GetResolution() const override { return resolution_; }
    qv_matrix GetViewMatrix() const override;
    qv_rect GetBox() override;
    qv_rect GetObjectsBounds() override;
    bool RefreshAutoText(IAutoText* source, std::uint32_t page) override;
    bool Resize(double width, double height, double left, double top) override;
    void Clear() override;
    IRichClipboard& GetClipboard() override;
    IPath& CreatePath() override;
    IPen& CreatePen(double width) override;
    IBrush& CreateBrush(BrushKind kind) override;
    ISolidBrush& CreateSolidBrush(const CColorValue& color) override;
    IDashStyle& CreateDashStyle() override;
    IColorStops& CreateColorStops() override;
    ITextStyle& CreateDefaultTextStyle() override;
    ISmartPtr<IRichContent> CreateSubContent(double width, double height) override;
    ISmartPtr<IObjectFinder> CreateObjectFinder() override;
    ISmartPtr<ISharedBitmap> CreateSharedBitmap() override;
    void SetUndoStack(Viewer::IUndoStack* stack) override;

    // For the model, its readers and writers

    /// As `GetObjects`.
    CRichCollection& GetCollection();
    /// Some objects have the colours with which the content begins: those before them must not leave theirs.
    bool InheritsColors() const { return inherits_colors_; }
    void SetInheritsColors(bool inherits) { inherits_colors_ = inherits; }
    /// What a form begins with where a page shows it; null for what every page begins with. Counts when the objects are
    /// made.
    const std::shared_ptr<const SOuterState>& GetOuterState() const { return outer_state_; }
    void SetOuterState(std::shared_ptr<const SOuterState> state) { outer_state_ = std::move(state); }
    /// Of the page that shows this content, or is it; null for others.
    std::shared_ptr<CPageForms> GetPageForms();
    void SetPageForms(const std::shared_ptr<CPageForms>& forms) { page_forms_ = forms; }
    /// Of a form, a pattern's cell or a mask that this content shows: the one to be edited, which is a copy where other
    /// pages show it as well.
    PDF::IStreamObject& TakeForm(PDF::IStreamObject& form);
    /// What the page has in its place by now, or itself.
    PDF::IObject* FindShownForm(PDF::IObject* form) const;
    /// For content that this one shows, before anybody looks at it: its edits are written and recorded like those here.
    void Open(CRichContent& inner);
    void ShareEdits(CRichContent& inner) const;
    /// Null while the objects have not been made, so that nothing has to be read for them.
    CRichCollection* GetLoadedCollection() const { return is_modified_ || is_saved_ ? objects_ : nullptr; }
    OS::CClusterHeap& GetHeap() { return heap_; }
    std::uint32_t GetOptions() const { return options_; }
    /// Null outside of PDF documents, and once the document is gone.
    PDF::IDOMService* GetDocument() const { return owner_; }
    /// An object of any document as one that this content may keep: itself or an import. Null when there is no document
    /// for it.
    PDF::IObject* TakeObject(PDF::IObject* object) const;
    /// The same for a pattern, a form or a font whose glyphs are drawings: those without resources of their own get the
    /// ones that they have used where `source` shows them.
    PDF::IObject* TakeDrawing(PDF::IObject* drawing, const CRichContent& source) const;
    /// Where PDF objects for this content are made; null when it has lost its place.
    PDF::IDOMService* GetObjectsDocument() const { return provider_ ? provider_->GetObjectsDocument() : nullptr; }
    /// False once the PDF objects that the content points to are gone.
    bool HasObjectsDocument() const { return provider_ != nullptr; }
    IRichContentProvider* GetProvider() const { return provider_; }
    /// Code 0x4008 when there is none any more.
    IRichContentProvider& GetNeededProvider() const;
    /// The y axis of the content points up, as that of PDF pages and forms.
    bool IsYUp() const;
    /// From the content to what shows it: the matrix of a form.
    qv_matrix GetBaseMatrix() const { return GetNeededProvider().GetMatrix(); }

    void MarkModified();
    /// Another one after each change.
    std::uint64_t GetChangeNumber() const { return changes_; }
    /// A path or a pen that objects share has changed, so that bounds have to be measured anew.
    void NoteOutlineEdit() { ++outline_stamp_; }
    std::uint32_t GetOutlineStamp() const { return outline_stamp_; }
    /// The objects are just being made from what the provider has: no records, no lock tests, no notices.
    bool IsLoading() const { return is_loading_; }
    /// Null when nobody records edits, and while loading.
    Viewer::IUndoStack* GetRecordingStack() const;
    /// Whether or not it records at the moment.
    Viewer::IUndoStack* GetUndoStack() const;

    /// The same text always has the same address, which is valid as long as the content.
    const std::u16string* InternString(std::u16string_view text);

    /// While something is copied into this content, what its parts became: several objects may share a brush.
    template<class T>
    T* FindCopy(const T* source) const
    {
        const auto found = copies_.find(source);
        return found == copies_.end() ? nullptr : static_cast<T*>(found->second);
    }
    template<class T>
    void NoteCopy(const T* source, T* copy)
    {
        copies_[source] = const_cast<void*>(static_cast<const void*>(copy));
    }
    /// From the space of the content that things are copied from to that of this one.
    const qv_matrix& GetCopyTurn() const { return copy_turn_; }

private:
    class CLoading;
    friend class CCopyScope;

    void Load();
    void OnStorageEnds(PDF::CObjectStorage& storage) override;

    const std::uint32_t options_;
    std::uint32_t resolution_ = 72;
    PDF::IDOMService* owner_;
    PDF::CObjectStorage* storage_ = nullptr;
    IRichContentProvider* provider_ = nullptr;
    PDF::IDictionary* fallback_resources_ = nullptr;
    std::shared_ptr<const SOuterState> outer_state_;
    std::shared_ptr<CPageForms> page_forms_;
    std::uint32_t outline_stamp_ = 1;
    std::uint64_t changes_ = 0;
    bool is_modified_ = false;
    bool is_saved_ = false;
    bool is_loading_ = false;
    bool inherits_colors_ = false;
    bool is_detaching_ = false;
    bool writes_back_ = true;
    bool is_page_ = false;
    Viewer::IUndoStack* undo_stack_ = nullptr;
    ISmartPtr<CLifeMark> undo_life_;
    std::set<std::u16string, std::less<>> strings_;
    std::unordered_map<const void*, void*> copies_;
    qv_matrix copy_turn_;
    OS::CClusterHeap heap_{2};
    CRichCollection* objects_;
    CRichClipboard clipboard_{*this};
};

/// While one lives, objects and their parts are copied into a content. `turn` leads from the space of their content to
/// that of the target. What was noted of copies ends with it, also when copying fails half-way: the sources may go
/// then.
class CCopyScope {
public:
    CCopyScope(CRichContent& target, const qv_matrix& turn) : target_(target) { target_.copy_turn_ = turn; }
    CCopyScope(const CCopyScope&) = delete;
    CCopyScope& operator=(const CCopyScope&) = delete;
    ~CCopyScope()
    {
        target_.copies_.clear();
        target_.copy_turn_ = {};
    }

private:
    CRichContent& target_;
};

} // namespace QV::Content
