#include "pdf/forms/FieldAppearance.h"

#include "pdf/core/objects/OwnParts.h"
#include "pdf/core/objects/ValueConversions.h"
#include "pdf/forms/BarcodeSettings.h"
#include "pdf/forms/FieldTree.h"

namespace QV::PDF {

CFieldAppearance::CFieldAppearance(IDictionary& widget)
    : widget_(widget),
      field_(GetFieldOf(widget)),
      design_(MakeRef<CAnnotDesign>(widget)),
      type_(GetFieldType(widget)),
      background_(design_->GetBackgroundColor()),
      border_color_(design_->GetBorderColor())
{
    const qv_rect rect = ArrayToRect(widget.GetArray("Rect"));
    const std::int32_t rotation = design_->GetRotation();
    box_ = rotation % 180 ? qv_rect(0, 0, rect.height, rect.width) : qv_rect(0, 0, rect.width, rect.height);
    matrix_.RotateAt(box_.GetCenter(), rotation, true);
}

std::optional<SDrawnBox> CFieldAppearance::Draw(CAppearanceBuilder& builder, AppearanceKind kind) const
{
    if (box_.IsEmpty() || type_ == FieldType::None || type_ == FieldType::Signature) return {};
    const ButtonState state = ButtonState(kind);
    if (type_ == FieldType::Button && GetButtonType(field_) == ButtonType::Push) {
        if (state != ButtonState::Normal && !HasOwnLook(state)) return {};
        DrawPushButton(builder, state);
    } else if (type_ == FieldType::Button) {
        DrawSymbolBox(builder, GetShownState(widget_) != OffState, state == ButtonState::Down);
    } else if (kind != AppearanceKind::Normal) {
        return {};
    } else if (type_ == FieldType::Choice) {
        DrawChoice(builder);
    } else if (const ISmartPtr<IBarcodeImage> barcode = GetBarcodeSettings(widget_)) {
        DrawBarcode(builder, *barcode);
    } else {
        DrawText(builder);
    }
    return SDrawnBox{box_, matrix_};
}

template<class Drawing>
IObject* CFieldAppearance::MakeForm(Drawing draw) const
{
    CAppearanceBuilder builder(widget_.GetOwner());
    draw(builder);
    return widget_.GetFactory().MakeReference(&builder.WriteFormXObject(box_, &matrix_));
}

IDictionary* CFieldAppearance::MakeStates(std::string_view name, bool is_down) const
{
    IDictionary* states = widget_.GetFactory().MakeDictionary();
    const auto draw = [&](bool is_on) {
        return MakeForm([&](CAppearanceBuilder& builder) { DrawSymbolBox(builder, is_on, is_down); });
    };
    states->Set(OffState, draw(false));
    states->Set(name, draw(true));
    return states;
}

bool CFieldAppearance::Store()
{
    if (box_.IsEmpty() || type_ == FieldType::None || type_ == FieldType::Signature) return false;
    IDictionary* appearances = widget_.GetFactory().MakeDictionary();
    if (type_ == FieldType::Button && GetButtonType(field_) != ButtonType::Push) {
        const std::string name = GetOnState(widget_);
        appearances->Set("N", MakeStates(name, false));
        appearances->Set("D", MakeStates(name, true));
    } else {
        constexpr std::pair<const char*, AppearanceKind> kinds[] = {
            {"N", AppearanceKind::Normal}, {"D", AppearanceKind::Down}, {"R", AppearanceKind::Rollover}};
        for (const auto& [key, kind] : kinds) {
            CAppearanceBuilder builder(widget_.GetOwner());
            if (!Draw(builder, kind)) continue;
            IStreamObject& form = builder.WriteFormXObject(box_, &matrix_);
            appearances->Set(key, widget_.GetFactory().MakeReference(&form));
        }
    }
    widget_.Set("AP", appearances);
    return true;
}

void CFieldAppearance::StoreOnState(std::string_view name)
{
    IDictionary& appearances = EnsureOwnDictionary(widget_, "AP");
    const bool has_states = As<IDictionary>(appearances.Get("N"));
    if (!has_states) appearances.Set("N", widget_.GetFactory().MakeDictionary());
    IDictionary& states = EnsureOwnDictionary(appearances, "N");
    const auto store = [&](std::string_view state, bool is_on) {
        states.Set(state, MakeForm([&](CAppearanceBuilder& builder) {
                       if (!box_.IsEmpty()) DrawSymbolBox(builder, is_on, false);
                   }));
    };
    store(name, true);
    // Without it the box would be gone in other programs once it is off.
    if (!has_states) store("Off", false);
}

// Border and background

CFieldAppearance::SFrame CFieldAppearance::GetFrame() const
{
    SFrame frame{box_, design_->GetBorderStyle(), design_->GetBorderWidth()};
    const double width = frame.width;
    const auto has_room = [&](const qv_rect& rect) { return rect.width > 2 * width && rect.height > 2 * width; };
    if (!(width > 0) || !has_room(box_)) return {box_};
    frame.content.Deflate(width, width);
    if (!frame.IsRaised()) return frame;
    if (has_room(frame.content))
        frame.content.Deflate(width, width);
    else
        frame.style = BorderStyle::Solid;
    return frame;
}

void CFieldAppearance::DrawBackground(CAppearanceBuilder& builder, const CColorValue& color) const
{
    if (!color.GetCount()) return;
    builder.SetColors(color, {});
    builder.GetGraphics().AddRectangle(box_);
    builder.PaintPath();
}

void CFieldAppearance::SetStroke(CAppearanceBuilder& builder, const SFrame& frame) const
{
    builder.SetColors({}, border_color_);
    builder.GetGraphics().SetLineWidth(float(frame.width));
    if (frame.style == BorderStyle::Dashed) builder.GetGraphics().SetDash(design_->GetBorderDashArray(), 0);
}

void CFieldAppearance::DrawBorder(CAppearanceBuilder& builder, const SFrame& frame, bool is_down) const
{
    if (!(frame.width > 0)) return;
    Content::CPDFGraphics& graphics = builder.GetGraphics();
    const double half = frame.width / 2;
    graphics.SaveState();
    if (border_color_.GetCount()) {
        SetStroke(builder, frame);
        if (frame.style == BorderStyle::Underline) {
            const qv_point end(0, half);
            graphics.MoveTo({box_.width, half});
            graphics.LineTo({&end, 1});
        } else {
            qv_rect line = box_;
            line.Deflate(half, half);
            graphics.AddRectangle(line);
        }
        builder.PaintPath();
    }
    if (frame.IsRaised() && background_.GetCount()) DrawBevel(builder, frame, is_down);
    graphics.RestoreState();
}

/// A band of light along two sides and one of shadow along the others.
void CFieldAppearance::DrawBevel(CAppearanceBuilder& builder, const SFrame& frame, bool is_down) const
{
    const double outer = frame.width, inner = 2 * frame.width;
    const double right = box_.width, top = box_.height;
    for (const bool is_upper_left : {true, false}) {
        builder.SetColors(GetBevelColor(frame.style, is_upper_left, is_down), {});
        const qv_point first = is_upper_left ? qv_point(outer, outer) : qv_point(right - outer, top - outer);
        const qv_point middle[] = {is_upper_left ? qv_point(outer, top - outer) : qv_point(right - outer, outer),
                                   is_upper_left ? qv_point(right - outer, top - outer) : qv_point(outer, outer),
                                   is_upper_left ? qv_point(right - inner, top - inner) : qv_point(inner, inner),
                                   is_upper_left ? qv_point(inner, top - inner) : qv_point(right - inner, inner),
                                   is_upper_left ? qv_point(inner, inner) : qv_point(right - inner, top - inner)};
        builder.GetGraphics().MoveTo(first);
        builder.GetGraphics().LineTo(middle);
        builder.PaintPath();
    }
}

void CFieldAppearance::DrawRoundBorder(CAppearanceBuilder& builder, const SFrame& frame, bool is_down) const
{
    if (!(frame.width > 0)) return;
    Content::CPDFGraphics& graphics = builder.GetGraphics();
    qv_rect line = box_;
    line.Deflate(frame.width / 2, frame.width / 2);
    graphics.SaveState();
    if (border_color_.GetCount()) {
        SetStroke(builder, frame);
        builder.AddCircle(line);
        builder.PaintPath();
    }
    if (frame.IsRaised() && background_.GetCount()) {
        line.Deflate(frame.width, frame.width);
        const double radius = std::min(line.width, line.height) / 2;
        graphics.SetLineWidth(float(frame.width));
        graphics.ConcatTransform(qv_matrix::Rotation(45) *
                                 qv_matrix::Translation(line.GetCenter().x, line.GetCenter().y));
        for (const bool is_upper_left : {true, false}) {
            const double start = is_upper_left ? radius : -radius;
            builder.SetColors({}, GetBevelColor(frame.style, is_upper_left, is_down));
            graphics.MoveTo({start, 0});
            graphics.ArcTo({radius, radius}, 0, {-start, 0}, false, true);
            builder.PaintPath();
        }
    }
    graphics.RestoreState();
}

CColorValue DarkenColor(const CColorValue& color)
{
    CColorValue dark = color.ToComponents();
    const std::span<float> parts = dark.GetFloats();
    // More black is what makes inks darker.
    if (parts.size() == 4)
        parts[3] = std::min(parts[3] + 0.25f, 1.f);
    else
        for (float& part : parts) part = std::max(part - 0.25f, 0.f);
    return dark;
}

CColorValue CFieldAppearance::GetBevelColor(BorderStyle style, bool is_upper_left, bool is_down) const
{
    if (style == BorderStyle::Beveled)
        return is_upper_left != is_down ? CColorValue(ColorKind::Gray, {1}) : DarkenColor(background_);
    if (is_down) return {ColorKind::Gray, {is_upper_left ? 0.f : 1.f}};
    return {ColorKind::Gray, {is_upper_left ? 0.5019f : 0.752f}};
}

} // namespace QV::PDF
