// Push buttons, check boxes and radio buttons.
#include "pdf/forms/FieldAppearance.h"
#include "pdf/forms/FieldTree.h"
#include "pdf/forms/Widget.h"

namespace QV::PDF {

// Push buttons

namespace {

// One of the two counts: `formatted` when it is set, else `text`.
struct SCaption {
    ISmartPtr<XHTML::IRichTextEx> formatted;
    std::u16string text;
};

/// What an XML form that fields are bound to writes on the button; nothing without one.
std::optional<SCaption> FindXFACaption(IDictionary& widget, ButtonState state)
{
    const auto* field = QueryInterface<IFormFieldEx>(CreateWidgetObject(&widget).Get());
    const auto* button = field ? QueryInterface<PDFXFA::IFieldButton>(field->GetXFAField()) : nullptr;
    if (!button) return {};
    // The face of the state goes before the normal one, and within a face rich text before plain.
    // A plain caption for the pressed button thus wins over a rich one for the normal state. The
    // cast needs both enumerations to number their faces alike.
    for (const PDFXFA::ButtonFace face : {PDFXFA::ButtonFace(state), PDFXFA::ButtonFace::Normal}) {
        if (auto formatted = button->GetStateRichCaption(face)) return SCaption{std::move(formatted), {}};
        if (auto text = button->GetStateCaption(face)) return SCaption{nullptr, std::move(*text)};
    }
    return {};
}

} // namespace

/// While the mouse is down or over it; else it looks as always.
bool CFieldAppearance::HasOwnLook(ButtonState state) const
{
    // Pushing moves the content, so the pressed button differs even when caption and icon are the
    // same.
    const bool is_pushed = state == ButtonState::Down && design_->GetHighlightMode() == HighlightMode::Push;
    const CaptionPlace place = design_->GetCaptionPlace();
    // `IconOnly` counts without asking for an icon of this state.
    const bool has_icon =
        place == CaptionPlace::IconOnly || (place != CaptionPlace::CaptionOnly && design_->GetIcon(state));
    // `FindXFACaption` falls back to the normal face, so a normal caption from the XML form is
    // enough to give each state its own look.
    return is_pushed || has_icon || !design_->GetCaption(state).empty() || FindXFACaption(widget_, state);
}

void CFieldAppearance::DrawPushButton(CAppearanceBuilder& builder, ButtonState state) const
{
    const bool is_down = state == ButtonState::Down;
    const SFrame frame = GetFrame();
    DrawBackground(builder, background_);
    DrawBorder(builder, frame, is_down);
    qv_rect content = frame.content;
    // The y axis points up, so the content moves right and down by the border's width: with a
    // width of 2, a corner at (3, 3) goes to (5, 1).
    if (is_down && design_->GetHighlightMode() == HighlightMode::Push)
        content.x += frame.width, content.y -= frame.width;
    qv_rect face = content;
    face.Deflate(frame.width, frame.width);
    // A tiny button gets its background and border alone. Leaving here, before the state is saved,
    // keeps saves and restores in pairs.
    if (face.width < 2 || face.height < 2) return;
    builder.GetGraphics().SaveState();
    // Clips to the content at rest, not the moved one, so that a pushed face can't run over the
    // border.
    builder.GetGraphics().Clip(frame.content);
    const std::optional<SCaption> caption = FindXFACaption(widget_, state);
    // A caption from the XML form replaces the whole face, icon included, and is laid out in
    // `content` rather than the smaller `face`.
    if (!caption)
        DrawFace(builder, face, state);
    else if (caption->formatted)
        builder.DrawRichTextBlock(*caption->formatted, content, true);
    else
        builder.DrawTextBox(caption->text, content, ParseDefaultAppearance(widget_), {HorizontalPlace::Center, true});
    builder.GetGraphics().RestoreState();
}

void CFieldAppearance::DrawFace(CAppearanceBuilder& builder, const qv_rect& face, ButtonState state) const
{
    std::u16string caption = design_->GetCaption(state);
    // Caption and icon fall back to the normal state independently: a caption for the pressed
    // state can stand beside the normal icon.
    if (caption.empty()) caption = design_->GetCaption(ButtonState::Normal);
    const CaptionPlace place = design_->GetCaptionPlace();
    ISmartPtr<IImageObject> icon = place == CaptionPlace::CaptionOnly ? nullptr : design_->GetIcon(state);
    if (!icon && place != CaptionPlace::CaptionOnly) icon = design_->GetIcon(ButtonState::Normal);
    if (icon) return DrawFaceParts(builder, face, caption, *icon);
    // Without an icon the caption gets the whole face, unless the button is to show none.
    if (place == CaptionPlace::IconOnly) return;
    builder.DrawTextBox(caption, face, ParseDefaultAppearance(widget_), {HorizontalPlace::Center, true});
}

void CFieldAppearance::DrawFaceParts(CAppearanceBuilder& builder, const qv_rect& face, std::u16string_view caption,
                                     IImageObject& icon) const
{
    const CaptionPlace place = design_->GetCaptionPlace();
    SDefaultAppearance look = ParseDefaultAppearance(widget_);
    // A font size below 1 asks for text that is fitted to its box.
    const bool is_fitted = look.size < 1, is_beside = place == CaptionPlace::Left || place == CaptionPlace::Right;
    const bool shares = is_beside || place == CaptionPlace::Above || place == CaptionPlace::Below;
    // Both start with the whole face and keep it where caption and icon don't share it, or where
    // there is no caption.
    qv_rect icon_box = face, caption_box = face;
    if (shares && !caption.empty()) {
        // A trial size to measure with: beside the icon it follows the height, so a face of 27
        // gives 20; above or below it is 12.
        if (is_fitted) look.size = is_beside ? face.height / 1.35 : 12;
        qv_size size = builder.MeasureTextLine(caption, look);
        // A line of 90 at size 12 in a face of 60 is brought down to size 8, and its height
        // shrinks by the same factor, so it needn't be measured again.
        if (is_fitted && !is_beside && size.width > face.width) {
            look.size *= face.width / size.width;
            size.height *= face.width / size.width;
        }
        if (is_beside) {
            // Fitted text leaves the icon at least a fifth: of a face of 100, a line of 95 gets 80
            // and the icon 20. Text of a fixed size may take the whole width; the icon is then
            // skipped below.
            caption_box.width = std::min(size.width, is_fitted ? 0.8 * face.width : face.width);
            icon_box.width = face.width - caption_box.width;
            (place == CaptionPlace::Right ? caption_box.x : icon_box.x) +=
                place == CaptionPlace::Right ? icon_box.width : caption_box.width;
        } else {
            // Here fitted text takes half the height at most. The upper box is then moved up by
            // the height of the lower one, so that the two meet without overlapping.
            caption_box.height = std::min(size.height, is_fitted ? face.height / 2 : face.height);
            icon_box.height = face.height - caption_box.height;
            (place == CaptionPlace::Above ? caption_box.y : icon_box.y) +=
                place == CaptionPlace::Above ? icon_box.height : caption_box.height;
        }
        // The trial size served to divide the face. Back at 0 the text is fitted to its final box,
        // which can be narrower than the measured line.
        if (is_fitted && is_beside) look.size = 0;
    }
    if (icon_box.width > 1 && icon_box.height > 1) builder.DrawXObjectFitted(*design_, icon_box, icon);
    // Checked here because the caption may be set although the button shows its icon alone.
    if (place != CaptionPlace::IconOnly)
        builder.DrawTextBox(caption, caption_box, look, {HorizontalPlace::Center, true});
}

// Check boxes and radio buttons

void CFieldAppearance::DrawSymbolBox(CAppearanceBuilder& builder, bool is_on, bool is_down) const
{
    const bool is_radio = GetButtonType(field_) == ButtonType::Radio;
    const IDictionary* characteristics = widget_.GetDictionary("MK");
    const IString* caption = characteristics ? characteristics->GetString("CA") : nullptr;
    std::string_view symbol = caption ? caption->GetBytes() : std::string_view();
    // In ZapfDingbats "l" is a filled circle and "4" a check mark.
    if (symbol.empty()) symbol = is_radio ? "l" : "4";
    // It takes both for a round frame: a check box with "l" shows a circle in a rectangular frame,
    // and a radio button with another symbol gets a rectangular frame, too.
    const bool is_bullet = symbol[0] == 'l', is_round = is_radio && is_bullet;
    SFrame frame{box_, design_->GetBorderStyle(), design_->GetBorderWidth()};
    // Pressing darkens the background, except with a beveled border, where the border alone gets
    // `is_down`.
    const CColorValue fill = is_down && frame.style != BorderStyle::Beveled ? DarkenColor(background_) : background_;
    if (!is_round) {
        DrawBackground(builder, fill);
        DrawBorder(builder, frame, is_down);
    } else {
        // A colour without components means no background, so nothing is filled.
        if (fill.GetCount()) {
            builder.SetColors(fill, {});
            builder.AddCircle(box_);
            builder.PaintPath();
        }
        DrawRoundBorder(builder, frame, is_down);
    }
    // The unchecked look ends with the frame.
    if (!is_on) return;
    frame.content.Deflate(frame.GetInset(), frame.GetInset());
    // Written as a negation so that a size that is not a number is turned away as well.
    if (!(frame.content.width > 0) || !(frame.content.height > 0)) return;
    SDefaultAppearance look = ParseDefaultAppearance(widget_, true);
    // The bullet is drawn as a path and needs no font. Its size follows the box, not the font
    // size.
    if (is_bullet) {
        builder.SetColors(look.color, {});
        qv_rect bullet = frame.content;
        bullet.Deflate(bullet.width / 4, bullet.height / 4);
        builder.AddCircle(bullet);
        builder.PaintPath();
        return;
    }
    // The codes are those of this font, whatever the text names.
    look.font = "ZaDb";
    // `DrawTextBox` takes text, not font codes, so the symbol is decoded first.
    const std::u16string text = DecodeSymbols(widget_.GetOwner(), symbol);
    builder.GetGraphics().SaveState();
    // A symbol with a fixed font size may be larger than the box; the clip keeps it off the
    // border.
    builder.GetGraphics().Clip(frame.content);
    builder.DrawTextBox(text, frame.content, look, {HorizontalPlace::Center, true});
    builder.GetGraphics().RestoreState();
}

} // namespace QV::PDF
