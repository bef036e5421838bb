// The notes that pages have.
#pragma once

#include "xps/NotesEx.h"
#include "xps/notes/NoteMarkup.h"

namespace QV::XPS {

// Declares the note classes in layers: a common base with owner, page, markup and region, a
// template that adds an interface and reference counting, another for notes with a popup window,
// and the final classes. The owner is a plain pointer that Detach clears. From then on access to
// region, page and document throws, while values that come straight from the markup can still be
// read.
class CAnnots;
class CPage;

/// What all notes have in common.
class CNoteBase {
public:
    CNoteBase(CAnnots& owner, const ISmartPtr<CPage>& page, const CNoteMarkup& markup);
    virtual ~CNoteBase();

    const CNoteMarkup& GetMarkup() const { return markup_; }
    CNoteMarkup& GetMarkup() { return markup_; }
    const ISmartPtr<CPage>& GetOwnPage() const { return page_; }
    // May build the region first, so it can select text on the page, and it throws once the note
    // is detached.
    bool HasPoint(const qv_point& point) { return GetOwnRegion()->Contains(point.x, point.y); }
    const Graphics::RegionPtr& GetOwnRegion();
    /// Removed, or its package is gone: code 0x4008 from now on.
    void Detach() { owner_ = nullptr; }

protected:
    // Called before the owner or page is used; owner_ is null after Detach.
    void CheckOwner() const
    {
        if (!owner_) ThrowError(Error::InvalidUse);
    }
    void SetOwnRegion(const Graphics::RegionPtr& region);

private:
    // Not owned and not counted: Detach has to be called before the owner goes away.
    CAnnots* owner_;
    // A counted reference, which keeps the page alive as long as the note.
    ISmartPtr<CPage> page_;
    // The note's own copy, but it refers to the same XML element as the one it was copied from.
    CNoteMarkup markup_;
    /// Null until somebody asks for it.
    Graphics::RegionPtr region_;
};

// Joins the counted interface with CNoteBase, so that interface calls end in the shared code.
template<class Interface, std::uint32_t Type>
class CAnnot : public CRefCounter<Interface>, public CNoteBase {
public:
    using CNoteBase::CNoteBase;

    // Comes from the template argument, not from the markup. Whoever creates a note has to choose
    // the class that fits CNoteMarkup::GetKind.
    std::uint32_t GetType() const override { return Type; }
    IDocumentEx& GetDocument() const override;
    IPageEx& GetPage() const override;
    std::u16string GetId() const override { return GetMarkup().GetText(u"Id"); }
    void SetId(std::u16string_view id) override;
    bool GetCreationTime(qv_datetime& time) const override;
    bool GetModificationTime(qv_datetime& time) const override;
    void SetModificationTime(const qv_datetime& time) override;
    Graphics::RegionPtr GetAnchorRegion() override { return GetOwnRegion(); }
    void SetAnchorRegion(const Graphics::RegionPtr& region) override { SetOwnRegion(region); }
};

class CTextMarkup final : public CAnnot<ITextMarkup, NoteKind::Highlight> {
public:
    using CAnnot::CAnnot;

    CColorValue GetColor() const override;
    void SetColor(const CColorValue& color) override;
};

// Window place, size and state share one MetaData element, so setting one of them leaves the
// others alone.
template<class Interface, std::uint32_t Type>
class CPopup : public CAnnot<Interface, Type> {
public:
    using CAnnot<Interface, Type>::CAnnot;

    bool GetPopupRect(qv_rect& rect) const override;
    void SetPopupRect(const qv_rect& rect) override;
    bool IsExpanded() const override;
    void SetExpanded(bool expanded) override;

protected:
    /// From Base64; nothing when there is none.
    std::optional<std::string> GetBytes(std::u16string_view name, std::u16string_view content) const;
    /// An empty text removes it.
    void SetBytes(std::u16string_view name, std::u16string_view content, std::string_view bytes);
};

class CTextStickyNote final : public CPopup<IStickyNote, NoteKind::Text> {
public:
    using CPopup::CPopup;

    std::u16string GetText() const override;
    void SetText(std::u16string_view text) override;
};

// Holds the ink twice once it is loaded: as Base64 in the markup and as an image that can be drawn
// on. CommitInk brings the first up to date with the second.
class CInkStickyNote final : public CPopup<IInkNote, NoteKind::Ink> {
public:
    using CPopup::CPopup;

    StreamPtr GetInkData() override;
    void SetInkData(const StreamPtr& data) override;
    ISmartPtr<Graphics::IInkImageEx> GetInk() override;
    void CommitInk(bool discard) override;

private:
    /// Null until somebody asks for it.
    ISmartPtr<Graphics::IInkImageEx> ink_;
};

} // namespace QV::XPS
