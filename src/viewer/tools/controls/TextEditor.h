// The one engine behind every text that is edited in place.
//
// It keeps the text, its caret and its selection, brings typed text under the rules of its control, and tells the
// viewer of each edit before it happens. It belongs to its control.
#pragma once

#include "graphics/appearance/controls/ControlLook.h"
#include "graphics/appearance/controls/Controls.h"
#include "pdf/core/text/Font.h"
#include "pdf/forms/pictures/TextPictures.h"
#include "platform/text/TextBox.h"
#include "viewer/ViewerEvents.h"

namespace QV::PDF {
class IDOMService;
}

namespace QV::Controls {

/// What the control makes of its text.
struct TextRules {
    TextAlignment alignment = TextAlignment::Left;
    /// Of a text that is lower than its box.
    XHTML::VerticalPlace vertical_place = XHTML::VerticalPlace::Top;
    /// Line breaks become blanks otherwise.
    bool is_multiline = true;
    bool wraps = true;
    bool is_read_only = false;
    /// Shows the same sign for each character, and can't be copied.
    bool is_password = false;
    char16_t password_sign = u'*';
    /// What doesn't fit into the box can't be typed, unless the letters shrink.
    bool is_limited_to_box = false;
    /// Nobody sees a caret, and the text doesn't scroll.
    bool has_caret = true;
    std::uint32_t largest_length = 0xFFFFFFFF;
    /// Plain text has one font, in points; below 1 it fits the box. See `ITextLayout::SetTextFormat`.
    std::u16string font{};
    double font_size = 0;
    /// Instead of `font`: a face, and the document's own font for it, if it has one.
    std::optional<SFontChoice> face{};
    ISmartPtr<PDF::IFontEx> document_font{};
    std::optional<Text::LineSpacing> spacing{};
    /// See `ITextLayout::SetStyledLines`.
    bool has_styled_lines = false;
    /// See `PDF::SBoxText`; in units of the page.
    double overhang = 0;
    /// Each letter of plain text stands in a cell of its own, for so many cells; 0 for an ordinary text. The gap
    /// between two cells is in units of the page.
    std::uint32_t comb_cells = 0;
    double comb_gap = 0;
    /// Says what may stand where, and shows the places that are still free; null for any text.
    std::shared_ptr<const PDF::IMaskedInput> mask{};
};

/// Where the text stands this time.
struct TextPlacement {
    qv_rect box;
    /// On each side, in units of the page.
    double border = 0;
    /// Pixels for each unit of the page.
    double zoom = 1;
    bool has_focus = false;
    /// From the space of the box to the view.
    qv_matrix matrix;
    const ControlLook& look;
};

class CTextEditor final : public Viewer::IRichTextEditor {
public:
    /// `source`, the field, annotation, note or text object that is edited, is not counted. A text object is edited
    /// directly: it keeps the text, and the layout comes from there.
    CTextEditor(const TextRules& rules, IRefObject* source);
    /// Tells the viewer first that typed text has to go elsewhere.
    ~CTextEditor();
    CTextEditor(const CTextEditor&) = delete;
    CTextEditor& operator=(const CTextEditor&) = delete;

    // IRichTextEditor

    std::u16string GetText() const override { return text_; }
    std::uint32_t GetTextLength() const override { return std::uint32_t(text_.size()); }
    XHTML::IRichText* GetRichText() override;
    bool GetOwnerFlag() const override { return owner_flag_; }
    void SetOwnerFlag(bool flag) override { owner_flag_ = flag; }
    bool IsReadOnly() const override { return rules_.is_read_only; }
    std::uint32_t GetCaretPos() const override { return caret_; }
    void SetCaretPos(std::uint32_t position) override;
    std::uint32_t GetSelectionStart() const override { return std::min(anchor_, end_); }
    std::uint32_t GetSelectionEnd() const override { return std::max(anchor_, end_); }
    void SetSelection(const Viewer::TextRange& range) override;
    void ClearSelection() override;
    ISmartPtr<PDF::IAnnot> GetAnnotation() const override;
    ISmartPtr<Viewer::IDynNote> GetDynNote() const override;
    void SetHost(Viewer::ITextEditorHost* host) override { host_ = host; }
    qv_point GetScrollOffset() const override { return scroll_; }
    qv_rect GetCaretRect() const override { return caret_rect_; }
    double GetCaretAngle() const override { return caret_angle_; }
    void InsertText(std::u16string_view text) override;
    std::optional<Viewer::TextRange> GetSelection(bool as_shown) const override;
    qv_rect GetTextRect() const override { return text_rect_; }
    bool CanCopy() const override { return anchor_ != end_ && !rules_.is_password; }
    bool CanEdit() const override { return !rules_.is_read_only; }
    void DeleteSelection() override;
    std::u16string GetSelectedText() const override;

    // For the control

    /// Lives on while an edit is announced, which may end it: editors of tools are held by nobody else.
    void SetControl(IRefObject& control) { control_ = &control; }
    /// Its viewer may go from now on.
    void Disconnect() { events_ = nullptr; }
    const TextRules& GetRules() const { return rules_; }
    void SetRules(const TextRules& rules);
    enum class CaretStart {
        Begin,
        End,
        /** And all is selected. */ SelectAll,
        /** Before what stood behind it, as the selection. */ Same
    };
    /// Tells nobody.
    void SetText(std::u16string_view text, CaretStart start);
    /// As if it had been typed over all that is there, and selected.
    void ReplaceAll(std::u16string_view text);
    /// The formatted text that is edited along with the plain one; null for none.
    void SetModel(const ISmartPtr<XHTML::IRichText>& model) { model_ = model; }
    ITextLayout* GetLayout() const { return layout_.Get(); }
    /// Set by every edit, also of the formatting.
    bool IsModified() const { return is_modified_; }
    void ClearModified() { is_modified_ = false; }
    /// XHTML drops paragraphs without any text.
    void PadEmptyLines();

    InputResult OnKey(std::uint32_t key, std::uint32_t flags);
    InputResult OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags);
    void SetFocus(bool focused, Viewer::IViewerEvents* events);
    /// Answers where the text stands in its box.
    qv_rect Layout(const TextPlacement& placement);
    bool IsPointInText(const qv_point& point) const;
    /// While it is held, the caret doesn't scroll the text.
    void HoldScroll(bool hold) { holds_scroll_ = hold; }
    void SetScrollY(double offset) { scroll_.y = offset; }

private:
    friend class CEditedRichText;

    static constexpr std::uint32_t Keep = 0xFFFFFFFF;

    // Editing

    ISmartPtr<IRefObject> HoldControl() const { return ISmartPtr<IRefObject>(control_); }
    /// False when the host refuses. It may have changed everything meanwhile.
    bool Announce(std::uint32_t operation, std::u16string text = {});
    void AnnounceChange();
    void MarkModified();
    void MoveTo(std::uint32_t caret, std::uint32_t anchor, std::uint32_t end);
    void MoveTo(std::uint32_t position) { MoveTo(position, position, position); }
    void LimitPositions();
    bool TypeText(std::u16string_view text, bool keeps_breaks);
    std::u16string FitLength(const std::u16string& text, std::uint32_t replaced) const;
    bool DeleteSelected();
    bool DeleteCharacter(bool backward);
    void Insert(std::uint32_t position, std::u16string_view text, const XHTML::RichTextStylePtr& style);
    void Remove(std::uint32_t position, std::uint32_t count);
    struct Piece {
        std::u16string text;
        XHTML::RichTextStylePtr style;
    };
    std::vector<Piece> GetPieces(const Viewer::TextRange& range) const;
    /// True when the text has outgrown its box.
    bool RefreshLayout();
    /// Undo and others change text objects, too.
    void ReadObject();

    // Positions

    std::uint32_t ToShown(std::uint32_t position) const;
    std::uint32_t FromShown(std::uint32_t position) const;
    CaretPosition GetShownCaret() const { return {ToShown(caret_), follows_letter_}; }
    std::u16string GetShownText() const;
    Viewer::TextRange FindCharacter(std::uint32_t position) const;
    /// Nothing at the end and between empty lines.
    std::optional<Viewer::TextRange> FindWord(std::uint32_t position) const;
    /// That of the nearest caret, or of the character under the point.
    std::optional<CaretPosition> FindPosition(const qv_point& point, bool for_caret) const;

    // Moving and showing

    InputResult MoveCaret(CaretMove move, std::uint32_t flags);
    CaretPosition GetMovedCaret(CaretMove move, bool by_word) const;
    InputResult SelectAll();
    InputResult OnPress(const qv_point& point);
    InputResult OnDrag(const qv_point& point);
    void PlaceText(const TextPlacement& placement);
    void FormatText(double size);
    /// True when that has scrolled the text.
    bool UpdateCaret(bool shows, bool by_input);
    qv_point GetNeededScroll(const qv_rect& caret, double line_top) const;
    void PlaceCaretRect(qv_rect caret, double width);
    void Activate(bool active);

    TextRules rules_;
    IRefObject* const source_;
    /// It may be loaded anew while somebody types.
    std::weak_ptr<PDF::IDOMService> document_;
    IRefObject* control_ = nullptr;
    const bool is_direct_;
    Viewer::ITextEditorHost* host_ = nullptr;
    Viewer::IViewerEvents* events_ = nullptr;
    TextLayoutPtr layout_;
    ISmartPtr<Text::FaceSource> faces_;
    ISmartPtr<XHTML::IRichText> model_;
    ISmartPtr<XHTML::IRichText> face_;

    std::u16string text_;
    std::uint32_t caret_ = 0;
    /// See `CaretPosition`. Every move ends it.
    bool follows_letter_ = false;
    /// Where the selection began, and where it goes on.
    std::uint32_t anchor_ = 0;
    std::uint32_t end_ = 0;
    bool owner_flag_ = false;
    bool is_modified_ = false;
    bool is_focused_ = false;
    /// The viewer has to hear of the editor, but there is no layout yet.
    bool is_activation_pending_ = false;
    bool is_selecting_ = false;
    bool holds_scroll_ = false;

    qv_rect text_rect_;
    qv_matrix matrix_;
    double zoom_ = 1;
    qv_point scroll_;
    qv_rect caret_rect_;
    double caret_angle_ = 0;
};

/// Puts another text in place of the whole one.
void ReplaceText(XHTML::IRichText& model, std::u16string_view text);

} // namespace QV::Controls
