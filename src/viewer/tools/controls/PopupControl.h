// The window with the text of a note.
#pragma once

#include "pdf/annots/Annots.h"
#include "viewer/tools/controls/ControlBase.h"
#include "viewer/tools/controls/TextEditor.h"

namespace QV::Controls {

/// The note whose text a window shows: one of the document, or one of the viewer.
class IPopupNote {
public:
    struct Labels {
        /// Of kind None for the usual one.
        CColorValue color;
        std::u16string subject, title;
    };

    virtual ~IPopupNote() = default;
    virtual ISmartPtr<IRefObject> GetNote() const = 0;
    /// As events name it.
    virtual ISmartPtr<IRefObject> GetPopup() const = 0;
    /// As editors name it.
    virtual IRefObject* GetEdited() const = 0;
    virtual bool KeepsAppearance() const { return true; }
    virtual Labels GetLabels() const = 0;
    virtual std::u16string GetText() const = 0;
    /// Null for plain text.
    virtual ISmartPtr<XHTML::IRichTextEx> CreateModel() const { return nullptr; }
    virtual void Write(std::u16string_view text, XHTML::IRichTextEx* model) = 0;
    virtual void OnCommitted() {}
    /// Of the window, on the page.
    virtual qv_rect GetRect() const = 0;
    virtual void SetRect(const qv_rect& rect) = 0;
    virtual bool IsOpen() const = 0;
    virtual void SetOpen(bool open) = 0;
    /// Where the note itself lies, in the view.
    virtual qv_rect GetAnchorRect(const qv_matrix& view, std::uint32_t resolution) const = 0;
};

class CPopupControl final : public CControlBase<IControlPopup> {
public:
    explicit CPopupControl(const ISmartPtr<PDF::IPopup>& popup);
    /// For a note whose file has no window for it.
    explicit CPopupControl(const ISmartPtr<PDF::IMarkupAnnot>& note);
    explicit CPopupControl(std::unique_ptr<IPopupNote> note);

    ControlKind GetControlKind() const override { return ControlKind::Popup; }
    /// The note whose text it shows.
    ISmartPtr<IRefObject> GetSource() const override { return note_->GetNote(); }
    bool KeepsAppearance() const override { return note_->KeepsAppearance(); }
    void SetVisible(bool visible) override;
    void SetFocus(bool focused, Viewer::IViewerEvents* events) override;
    /// `Finished` when the window is to be closed.
    InputResult OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags) override;
    InputResult OnKey(std::uint32_t key, std::uint32_t flags) override;
    void Commit(bool force) override;
    /// What was typed and not committed stays.
    void Reload() override;

    void Attach(const ControlLook& look, bool editable) override;
    const CColorValue& GetTitleColor() const override { return color_; }
    const std::u16string& GetSubject() const override { return subject_; }
    const std::u16string& GetTitle() const override { return title_; }
    double GetScrollOffset() const override { return editor_.GetScrollOffset().y; }
    ITextLayout* GetTextLayout() const override { return editor_.GetLayout(); }
    CTextEditor* GetTextEditor() override { return &editor_; }
    qv_rect GetPartRect(PopupPart part) const override { return parts_[std::size_t(part)]; }
    std::optional<qv_rect> GetAnchorRect() const override;
    void SetClosed() override { is_open_ = false; }

private:
    static constexpr std::size_t PartCount = std::size_t(PopupPart::Frame) + 1;

    void OnPlacementChanged() override;
    qv_rect GetHitRect() const override { return GetPartRect(PopupPart::Window); }
    qv_rect& Part(PopupPart part) { return parts_[std::size_t(part)]; }
    void LoadText();
    void Announce(Viewer::PopupActivity activity);

    // Layout

    qv_rect GetWindowRect() const;
    qv_rect KeepInView(qv_rect window) const;
    void PlaceParts(const qv_rect& window);
    /// What the pointer can take hold of.
    void PlaceZones(const qv_rect& window, double title_end);
    void PlaceText();
    /// Of texts that need it.
    void PlaceThumb();

    // Pointer

    /// Nothing outside of the window.
    std::optional<PopupPart> FindZone(const qv_point& point) const;
    InputResult OnRelease(std::optional<PopupPart> zone);
    InputResult OnDrag(const qv_point& point);
    qv_rect GetDraggedWindow(const qv_point& point) const;
    InputResult ScrollTo(double offset);
    void StoreRect();

    const std::unique_ptr<IPopupNote> note_;
    ISmartPtr<XHTML::IRichTextEx> model_;
    CColorValue color_{ColorKind::RGB, {1, 1, 1}};
    std::u16string subject_, title_;
    /// On the page: where it stands, and what the note said of it last. The latter stays where no place is kept.
    qv_rect rect_, stored_rect_;
    std::array<qv_rect, PartCount> parts_{};

    CTextEditor editor_;
    Viewer::IViewerEvents* events_ = nullptr;
    bool is_editable_ = false;
    bool is_placed_ = false;
    /// What the user wants, once he has opened or closed it.
    std::optional<bool> is_open_;

    std::optional<PopupPart> pressed_;
    bool editor_has_pointer_ = false;
    qv_point press_;
    qv_rect window_at_press_;
    double scroll_at_press_ = 0;
    double largest_scroll_ = 0;
};

} // namespace QV::Controls
