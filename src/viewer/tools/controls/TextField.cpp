#include "viewer/tools/controls/TextField.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "pdf/annots/building/RichValue.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/forms/FieldEvents.h"
#include "pdf/forms/Limits.h"
#include "pdf/forms/Widget.h"
#include "platform/text/TextHelpers.h"

namespace QV::Controls {

static ISmartPtr<PDF::IFieldText> GetTextField(const ISmartPtr<PDF::IWidget>& widget)
{
    return widget ? QueryInterface<PDF::IFieldText>(widget->GetField()) : nullptr;
}

TextRules CTextField::MakeRules(const CWidgetDesign& design, PDF::IFieldText* field)
{
    TextRules rules;
    rules.face = design.face;
    rules.document_font = design.font;
    rules.font_size = design.font_size;
    rules.alignment = design.alignment;
    const bool is_comb = field && field->IsComb() && field->GetMaxLen() > 0;
    rules.is_multiline = rules.wraps = field && field->IsMultiline() && !is_comb;
    rules.has_styled_lines = true;
    // The spacing of finished fields.
    constexpr double several_lines = 1.5;
    if (design.line.height > 0)
        rules.spacing = {rules.is_multiline ? several_lines : design.line.height, design.line.baseline};
    if (!field) return rules;
    rules.is_read_only = field->IsReadOnly();
    rules.is_password = field->IsPassword();
    const auto* password =
        QueryInterface<PDFXFA::IFieldPassword>(QueryInterface<PDF::IFormFieldEx>(field)->GetXFAField());
    if (password) rules.password_sign = password->GetPasswordChar();
    rules.is_limited_to_box = field->IsDoNotScroll();
    if (const std::int32_t length = field->GetMaxLen(); length > 0) rules.largest_length = std::uint32_t(length);
    if (is_comb) {
        rules.alignment = TextAlignment::Left;
        rules.comb_cells = std::min(rules.largest_length, std::uint32_t(PDF::Limits::CombCells));
        rules.comb_gap = design.border_width;
    }
    return rules;
}

CTextField::CTextField(const ISmartPtr<PDF::IWidget>& widget, Role role)
    : CWidgetControl(widget),
      field_(role == Role::Field ? GetTextField(widget) : nullptr),
      editor_(MakeRules(design_, field_.Get()), widget.Get())
{}

void CTextField::ChooseMask()
{
    const auto* field = QueryInterface<PDF::IFormFieldEx>(field_.Get());
    std::shared_ptr<const PDF::IMaskedInput> mask = field->CreateMask();
    if (!mask && !editor_.GetRules().mask) return;
    const std::optional<std::u16string> value = mask ? field->GetXFAField()->GetValue() : std::nullopt;
    const std::u16string typed = value ? mask->FromStored(*value) : std::u16string();
    const bool fits = value ? mask->AcceptInsert({}, typed, 0) == typed.size() : !field_->GetValue();
    TextRules rules = editor_.GetRules();
    rules.mask = fits ? std::move(mask) : nullptr;
    editor_.SetRules(rules);
}

std::u16string CTextField::GetStoredText() const
{
    const PDF::IMaskedInput* mask = editor_.GetRules().mask.get();
    const auto* field = mask ? QueryInterface<PDF::IFormFieldEx>(field_.Get())->GetXFAField() : nullptr;
    const std::u16string value = (field ? field->GetValue() : field_->GetValue()).value_or(std::u16string());
    return ReplaceLineEnds(field ? mask->FromStored(value) : value, u"\r");
}

void CTextField::Load()
{
    if (std::exchange(is_loaded_, true) || !field_) return;
    ChooseMask();
    const std::u16string value = GetStoredText();
    editor_.SetText(value, CTextEditor::CaretStart::End);
    // Cells have one look.
    model_ = field_->IsRichText() && !editor_.GetRules().comb_cells ? field_->GetRichText()->CreateRichText() : nullptr;
    if (model_ && !EqualsIgnoringNbsp(model_->GetText(), value)) ReplaceText(*model_, value);
    editor_.SetModel(model_);
    editor_.ClearModified();
}

void CTextField::SetFocus(bool focused, Viewer::IViewerEvents* events)
{
    const bool gains = focused && !has_focus_;
    has_focus_ = focused;
    if (gains && field_) {
        is_loaded_ = false;
        // The next letter may come before the next drawing.
        OnPlacementChanged();
    }
    editor_.SetFocus(focused, events);
}

void CTextField::OnPlacementChanged()
{
    if (!field_) return;
    CWidgetControl::OnPlacementChanged();
    box_ = GetUprightBox(0);
    inside_ = GetUprightBox(design_.inner_border_width);
    // Undo and scripts change fields that are open.
    if (is_loaded_ && !editor_.IsModified() && GetStoredText() != editor_.GetText()) is_loaded_ = false;
    Load();
    LayoutText(GetZoom(), GetLook());
}

void CTextField::SetEditArea(const qv_rect& area, const qv_matrix& turn, double zoom, const ControlLook& look,
                             bool has_focus)
{
    box_ = inside_ = area;
    turn_ = turn;
    has_focus_ = has_focus;
    LayoutText(zoom, look);
}

void CTextField::LayoutText(double zoom, const ControlLook& look)
{
    const double border = field_ ? design_.border_width : 0;
    text_rect_ = editor_.Layout({inside_, border, zoom, has_focus_, turn_, look});
    PlaceScrollBar(zoom);
}

void CTextField::PlaceScrollBar(double zoom)
{
    track_ = thumb_ = {};
    const TextRules& rules = editor_.GetRules();
    const double height = editor_.GetLayout()->GetSize().height, hidden = height - text_rect_.height;
    if (!rules.is_multiline || rules.is_limited_to_box || hidden <= 0) return;
    constexpr double width = 10;
    track_ = {inside_.GetMaxX(), inside_.y, width * zoom, inside_.height};
    thumb_ = track_;
    thumb_.y += inside_.height * std::min(editor_.GetScrollOffset().y, hidden) / height;
    thumb_.height = inside_.height * text_rect_.height / height;
}

qv_rect CTextField::GetPartRect(TextBoxPart part) const
{
    switch (part) {
    case TextBoxPart::Text: return text_rect_;
    case TextBoxPart::Box: return box_;
    case TextBoxPart::Inside: return inside_;
    case TextBoxPart::ScrollThumb: return thumb_;
    case TextBoxPart::ScrollTrack: return track_;
    }
    return {};
}

void CTextField::SetFieldValue(const std::u16string& text)
{
    const PDF::IMaskedInput* mask = editor_.GetRules().mask.get();
    if (!mask || text.empty() || !field_->GetNumericValue()) return field_->SetValue(text);
    const std::optional<std::u16string> stored = mask->ToStored(text);
    const std::optional<double> number = stored ? ParseNumber<double>(ToUtf8(*stored)) : std::nullopt;
    if (!number) ThrowError(Error::InvalidParam);
    field_->SetNumericValue(*number);
}

void CTextField::StoreValue(const std::u16string& text)
{
    if (const std::u16string before = GetStoredText(); before != text) {
        SetFieldValue(text);
        // The host has refused it.
        if (GetStoredText() == before) return;
    }
    if (model_) field_->GetRichText()->SaveRichText(model_.Get());
    RebuildWidgets(*field_);
}

void CTextField::Commit(bool)
{
    if (!is_loaded_ || !field_ || field_->IsReadOnly() || !editor_.IsModified()) return;
    editor_.PadEmptyLines();
    std::u16string text = editor_.GetText();
    if (!editor_.GetRules().is_multiline) std::ranges::replace(text, u'\r', u' ');
    try {
        StoreValue(text);
    } catch (const CException& error) {
        // The error is in the log. Nobody could leave the field otherwise.
        if (error.GetCode() == Error::InvalidParam)
            PDF::AnnounceRefusal(dynamic_cast<PDF::IDocObject&>(*field_).GetObject(), text);
    }
    editor_.ClearModified();
    if (GetStoredText() == editor_.GetText()) return;
    is_loaded_ = false;
    OnPlacementChanged();
}

} // namespace QV::Controls
