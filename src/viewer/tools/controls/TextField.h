// A text field that is filled in, and the line of a combo box in which text is typed.
#pragma once

#include "viewer/tools/controls/TextEditor.h"
#include "viewer/tools/controls/WidgetControl.h"

namespace QV::Controls {

class CTextField final : public CWidgetControl<IControlTextBox> {
public:
    enum class Role { Field, /** The combo box keeps value and place. */ ComboLine };
    CTextField(const ISmartPtr<PDF::IWidget>& widget, Role role);

    ControlKind GetControlKind() const override { return ControlKind::TextBox; }
    /// The field's value is read again: what was typed without `Commit` is lost.
    void SetFocus(bool focused, Viewer::IViewerEvents* events) override;
    InputResult OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags) override
    {
        return editor_.OnMouse(x, y, flags);
    }
    InputResult OnKey(std::uint32_t key, std::uint32_t flags) override { return editor_.OnKey(key, flags); }
    /// Nothing is written unless the user has changed something. What the field refuses is replaced by its old value.
    void Commit(bool force) override;

    ITextLayout* GetEditorLayout() const override { return editor_.GetLayout(); }
    CTextEditor& GetTextEditor() override { return editor_; }
    qv_rect GetPartRect(TextBoxPart part) const override;

    /// For a combo box, whose placement holds for its line, too. The area lies before `turn`.
    void SetEditArea(const qv_rect& area, const qv_matrix& turn, double zoom, const ControlLook& look, bool has_focus);

private:
    static TextRules MakeRules(const CWidgetDesign& design, PDF::IFieldText* field);
    void OnPlacementChanged() override;
    qv_rect GetHitRect() const override
    {
        qv_rect box = box_;
        box.Transform(turn_);
        return box;
    }
    /// For this value, which a mask must not cut.
    void ChooseMask();
    /// With "\r" for each line end; under a mask what is typed into it.
    std::u16string GetStoredText() const;
    void Load();
    void LayoutText(double zoom, const ControlLook& look);
    void PlaceScrollBar(double zoom);
    /// Numbers arrive as such, whatever language they were typed in.
    void SetFieldValue(const std::u16string& text);
    void StoreValue(const std::u16string& text);

    const ISmartPtr<PDF::IFieldText> field_;
    /// Null for plain text.
    ISmartPtr<XHTML::IRichTextEx> model_;
    CTextEditor editor_;
    bool is_loaded_ = false;
    qv_rect box_, inside_, text_rect_, track_, thumb_;
};

} // namespace QV::Controls
