// How annotations and fields look in a viewer, and how it marks them.
#include "graphics/PDFRenderOptions.h"
#include "graphics/contexts/BlockBudget.h"
#include "pdf/annots/marks/TextMarks.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Dom.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/signatures/Signatures.h"
#include "pdf/forms/Fields.h"
#include "platform/Log.h"
#include "platform/graphics/FixedColor.h"
#include "viewer/ToolKinds.h"
#include "viewer/controllers/AnnotInteraction.h"

namespace QV::Viewer {

using namespace PDF;
using Controls::ControlKind;
using Graphics::IDrawingContextEx;

namespace {

constexpr FixedColor LightBlue{ColorKind::RGB8, {140, 180, 255}};
constexpr FixedColor DarkBlue{ColorKind::RGB8, {0, 60, 120}};
constexpr FixedColor Red{ColorKind::RGB8, {250, 0, 0}};
constexpr FixedColor White{ColorKind::RGB8, {255, 255, 255}};

/// Hosts may replace these icons in the resource packs.
enum SignatureIcon : std::int32_t {
    // The values are the numbers under which GetAppearanceTemplate is asked for the icons. 0 has
    // to stay the one for none, because DrawSignatureIcon tests for it.
    NoIcon = 0,
    ToBeSigned = 21,
    ValidTimeStamp = 22,
    Certified = 23,
    ValidWithTime = 24,
    ValidExtended = 25,
    Valid = 26,
    Invalid = 27,
    CertifiedExtended = 28
};
/// In pixels.
constexpr double LargestIcon = 30;

// Only the plain state Valid goes on to the time stamp; the others have their icon at once, or
// none. An invalid time stamp makes an otherwise valid signature show as Invalid.
SignatureIcon GetIcon(ISignature& signature)
{
    switch (signature.GetStatus()) {
    case SignatureStatus::Invalid: return Invalid;
    case SignatureStatus::ValidExtended: return ValidExtended;
    case SignatureStatus::Certified: return Certified;
    case SignatureStatus::CertifiedExtended: return CertifiedExtended;
    case SignatureStatus::Valid: break;
    default: return NoIcon;
    }
    if (signature.GetSubFilterKind() == SignatureFormat::DocumentTimeStamp) return ValidTimeStamp;
    const TimeStampState stamp = signature.GetTimeStampStatus();
    return stamp == TimeStampState::Invalid ? Invalid : stamp == TimeStampState::Valid ? ValidWithTime : Valid;
}

/// Whether somebody can still fill it in.
bool IsOpenField(IFormField& field)
{
    // A push button has nothing to fill in, and a signature field is open until it has a
    // signature. Other kinds are open unless they are read-only.
    if (field.IsReadOnly()) return false;
    if (const auto* button = QueryInterface<IFieldButton>(&field)) return button->GetButtonType() != ButtonType::Push;
    auto* signature = QueryInterface<IFieldSignature>(&field);
    return !signature || !signature->GetSignature(false);
}

} // namespace

/// Draws records, page by page.
class CAnnotInteraction::Painter {
public:
    Painter(CAnnotInteraction& owner, IDrawingContextEx& target) : owner_(owner), target_(target) {}

    /// In place of the view's own matrix.
    void UsePage(std::int32_t page, const qv_matrix& matrix)
    {
        // Has to come before any drawing, since the matrix, the box and the renderer are set here.
        // For the same page and matrix the renderer must stay: it holds the annotation that
        // DrawNextBlock has begun, and a new one couldn't continue it.
        if (page == page_ && matrix == matrix_) return;
        page_ = page;
        matrix_ = matrix;
        const ISmartPtr<IPageEx> shown = owner_.document_.GetPages()->GetPage(std::uint32_t(page));
        box_ = shown->GetBoxRect();
        renderer_ = Graphics::CreateAnnotRenderer(target_, *shown);
        renderer_->BeginPage(matrix_, &box_, GetFlags() | Graphics::PDFRenderFlag::LeaveToTools);
    }
    void UsePageOf(const Record& record) { UsePage(record.page, owner_.finder_.GetViewMatrix(record.page)); }

    // Draws all in one go, without a look at the time. The marks come first so that they lie below
    // the annotation, and their answer tells the renderer whether to leave out the field's
    // background.
    void DrawAppearance(const Record& record)
    {
        const CAnnotInfo info(*record.annotation);
        if (!IsShown(info)) return DrawToolFrame(info);
        is_colored_ = DrawFieldMarks(info, false);
        if (HasLook(record)) renderer_->DrawAnnotation(*record.annotation, is_colored_);
        if (record.type == AnnotationType::Widget) DrawSignatureIcon(info);
    }
    /// As much as the target's options allow at once. True while more remains, which the next call with the same record
    /// draws. The control of a focused one changes too often to be part of it.
    bool DrawNextBlock(const Record& record, bool is_focused)
    {
        const CAnnotInfo info(*record.annotation);
        if (!IsShown(info)) {
            DrawToolFrame(info);
        } else {
            // The marks belong to the first block only. Drawn again, the half transparent colour
            // would cover what earlier blocks have drawn. is_colored_ keeps their answer for the
            // control, which follows the last block.
            const bool continues = std::exchange(has_begun_, true);
            if (!continues) is_colored_ = DrawFieldMarks(info, is_focused);
            const bool has_more = continues
                                      ? renderer_->ContinueAnnotation()
                                      : HasLook(record) && renderer_->StartAnnotation(*record.annotation, is_colored_);
            if (has_more) return true;
            if (record.type == AnnotationType::Widget) DrawSignatureIcon(info);
        }
        // The look is complete here. Icon and control lie on top of it, so they had to wait for
        // its last block.
        has_begun_ = false;
        // DrawOverlay draws the focused control and the popups, above this layer.
        if (!is_focused && !IsPopup(record.control)) DrawControl(record, false);
        return false;
    }
    void DrawFocus(const Record& record) const
    {
        if (const CAnnotInfo info(*record.annotation); IsShown(info)) DrawFocusFrame(info);
    }
    void DrawControl(const Record& record, bool is_focused)
    {
        const auto draw = [&](bool is_edited) {
            target_.DrawControl(*record.control, matrix_,
                                {owner_.config_.GetLook(), is_edited, renderer_.get(), is_colored_});
        };
        // The empty box covers the text as it was.
        if (is_focused && IsFreeText(record.control)) draw(false);
        // For a focused free text this is the second pass, now as the edited one. A control whose
        // annotation already shows the same is left out.
        if (record.control && !ShowsAlready(*record.control)) draw(is_focused);
        // The name goes over the control, so it comes last. A focused field shows none, which
        // leaves its content readable.
        if (record.type != AnnotationType::Widget || is_focused || !(GetFlags() & InteractionFlag::ShowNames)) return;
        const CAnnotInfo info(*record.annotation);
        if (IsShown(info)) DrawFieldName(info);
    }

    // For use after an exception. DrawNextBlock looks only at has_begun_, so the next record would
    // otherwise be continued instead of started.
    void GiveUp() { has_begun_ = false; }

    /// Fields have outlines that reach beyond them.
    bool IsInView(const Record& record) const
    {
        // In pixels of the view, on each side. The outline of a required field reaches 2 pixels
        // out: its rectangle grows by 1, and half of its width of 2 is added.
        constexpr double margin = 4;
        return GetViewRect(CAnnotInfo(*record.annotation), margin).Intersects({0, 0, owner_.canvas_.GetViewSize()});
    }

private:
    std::uint32_t GetFlags() const { return owner_.config_.GetPDFInteractionFlags(); }
    static bool IsShown(const CAnnotInfo& info) { return info.IsViewable(true) && info.IsLayerVisible(OnScreen); }
    /// What it would draw is there as the look of its annotation.
    static bool ShowsAlready(const Controls::IControl& control)
    {
        // A redaction shows its annotation until it is hot, and from then on the control draws. A
        // button is left to its annotation as long as it keeps that appearance.
        const ControlKind kind = control.GetControlKind();
        return kind == ControlKind::Redaction ? !control.IsHot()
                                              : kind == ControlKind::Button && control.KeepsAppearance();
    }
    /// The annotation's own one, which some controls replace.
    static bool HasLook(const Record& record)
    {
        return record.type & GetLiveTypes() && (!record.control || record.control->KeepsAppearance());
    }
    qv_rect GetViewRect(const CAnnotInfo& info, double growth = 0) const
    {
        // The growth is added after the matrix, so it is in pixels of the view at every zoom.
        qv_rect rect = GetAnnotRect(info, matrix_, box_, owner_.config_.GetResolution());
        rect.Transform(matrix_);
        rect.InflateXY(growth, growth);
        return rect;
    }
    ISmartPtr<IFormField> GetField(const CAnnotInfo& info) const
    {
        // Null when the annotation is no widget, so callers have to test the answer.
        auto* widget = QueryInterface<IWidget>(ToAnnot(info.GetDictionary()).Get());
        return widget ? widget->GetField() : nullptr;
    }

    /// Hidden ones can be had by the tool for annotations.
    void DrawToolFrame(const CAnnotInfo& info) const
    {
        // The frame shows only when the active tool handles annotations of this type. Without such
        // a tool, hidden ones leave no trace.
        const auto* tool = owner_.tool_ ? QueryInterface<IToolAnnot>(&owner_.tool_->GetToolState()) : nullptr;
        if (!tool || !(tool->GetAnnotMask() & info.GetType())) return;
        target_.DrawRectangle(GetViewRect(info), {.color = DarkBlue, .strokes = true}, true);
    }

    /// Answers whether the field's own background is to be left out.
    bool DrawFieldMarks(const CAnnotInfo& info, bool is_focused) const
    {
        constexpr std::uint32_t colors = InteractionFlag::ColorFields | InteractionFlag::ColorFieldsBelow;
        const std::uint32_t flags = GetFlags();
        if (info.GetType() != AnnotationType::Widget || !(flags & (colors | InteractionFlag::OutlineRequired)))
            return false;
        const ISmartPtr<IFormField> field = info.HasPMD() ? nullptr : GetField(info);
        if (!field || !IsOpenField(*field)) return false;
        // A focused field loses its colour while somebody works in it, but a required one keeps
        // its outline.
        const bool is_colored = !is_focused && flags & colors;
        if (is_colored) target_.DrawRectangle(GetViewRect(info), {.color = LightBlue, .opacity = 0.5}, true);
        if (flags & InteractionFlag::OutlineRequired && field->IsRequired())
            target_.DrawRectangle(GetViewRect(info, 1), {.color = Red, .strokes = true, .width = 2}, true);
        // Both flags for colour draw the same rectangle. With ColorFields the field's own
        // background is left out, so the colour stays visible; with ColorFieldsBelow alone the
        // answer is false, and that background is drawn over it.
        return is_colored && flags & InteractionFlag::ColorFields;
    }

    void DrawFocusFrame(const CAnnotInfo& info) const
    {
        const CColorValue color = owner_.config_.GetPageBorderColor();
        constexpr std::uint32_t marks = AnnotationType::TextMarkup | AnnotationType::Redact;
        // Marks on text get an outline along their quads, because one rectangle around several
        // lines would take in text that isn't marked. Without quads the rectangle has to do.
        const std::optional<qv_quad_list> text =
            info.GetType() & marks ? GetQuadPoints(info.GetDictionary()) : std::nullopt;
        if (!text || text->empty())
            return target_.DrawRectangle(GetViewRect(info, 1), {.color = color, .strokes = true}, true);
        target_.DrawRegion(Graphics::CRegion(*text), matrix_, IDrawingContextEx::RegionMode::Outline, 3,
                           {.color = color, .strokes = true, .width = 2});
    }

    void DrawSignatureIcon(const CAnnotInfo& info) const
    {
        constexpr std::uint32_t marks = InteractionFlag::MarkUnsigned | InteractionFlag::MarkSigned;
        // The field is looked up only when the host wants one of the marks, as this runs for every
        // widget.
        const ISmartPtr<IFormField> field = GetFlags() & marks ? GetField(info) : nullptr;
        auto* signed_field = QueryInterface<IFieldSignature>(field.Get());
        const SignatureIcon icon = signed_field ? ChooseIcon(signed_field->GetSignature(false)) : NoIcon;
        IStreamObject* stream = icon ? owner_.document_.GetDOMService().GetAppearanceTemplate(icon) : nullptr;
        const ISmartPtr<IXOFormEx> form = stream ? CXOForm::FromObject(stream) : nullptr;
        if (!form || form->GetBBox().IsEmpty()) return;
        // In the lower left corner of the field, as the page has it.
        qv_rect place = GetAnnotRect(info, matrix_, box_, owner_.config_.GetResolution());
        // The place is in units of the page and the limit in pixels: at 2 pixels a unit, 30 pixels
        // are 15 units. So the icon doesn't grow with the zoom.
        const double largest = LargestIcon / matrix_.GetMaxScale();
        const qv_rect size = form->GetBBox();
        // The smaller ratio keeps the icon's proportions and holds it inside the field. With a
        // limit of 15, an icon of 100 by 50 in a field of 60 by 10 gets the lesser of 0.15 and
        // 0.2, and becomes 15 by 7.5.
        const double scale =
            std::min(std::min(largest, place.width) / size.width, std::min(largest, place.height) / size.height);
        place.width = size.width * scale;
        place.height = size.height * scale;
        renderer_->DrawForm(*form, place, false, 0);
    }

    SignatureIcon ChooseIcon(const ISmartPtr<ISignature>& signature) const
    {
        const bool marks_signed = GetFlags() & InteractionFlag::MarkSigned;
        // Drawing doesn't wait for the verification. It is only asked for, and not even that
        // unless signed fields are to be marked; until it is done the field has no icon.
        if (signature && !signature->IsVerified()) {
            if (marks_signed) owner_.verifier_.VerifyLater(signature);
            return NoIcon;
        }
        // A signature that is still New counts as unsigned, like none at all.
        if (!signature || signature->GetStatus() == SignatureStatus::New)
            return GetFlags() & InteractionFlag::MarkUnsigned ? ToBeSigned : NoIcon;
        return marks_signed ? GetIcon(*signature) : NoIcon;
    }

    void DrawFieldName(const CAnnotInfo& info) const
    {
        const ISmartPtr<IFormField> field = GetField(info);
        const qv_rect place = GetViewRect(info);
        // Fields of up to 8 pixels in width are too narrow for a name.
        if (!field || place.width <= 8) return;
        // The text has 11 points, which are 22 pixels at 144 pixels an inch.
        const Graphics::TextDrawStyle style{.font_size = double(owner_.config_.GetResolution() * 11 / 72),
                                            .flags = Graphics::TextFlag::NoWrapping,
                                            .family = u"Arial",
                                            .horizontal_placement = 2,
                                            .vertical_placement = 5};
        const CColorValue edge = DarkBlue;
        target_.DrawText(style, place, field->GetFullName().value_or(u""), White, &edge, 2);
    }

    CAnnotInteraction& owner_;
    IDrawingContextEx& target_;
    std::int32_t page_ = -1;
    qv_matrix matrix_;
    qv_rect box_;
    std::unique_ptr<Graphics::IPDFAnnotRenderer> renderer_;
    bool is_colored_ = false;
    /// Only a part of the record's look is there so far.
    bool has_begun_ = false;
};

/// The focused one comes last, on top of the others.
class CAnnotInteraction::LayerPainting {
public:
    LayerPainting(CAnnotInteraction& owner, IDrawingContextEx& target)
        : target_(&target),
          painter_(owner, target),
          records_(owner.records_)
    {
        const AnnotPtr focused = owner.GetFocusObject();
        const Record* record = focused ? owner.FindRecord(*focused) : nullptr;
        if (!record) return;
        focused_ = record->annotation.Get();
        // Stable, so that the others keep their order and overlap as before: of A, F, B with F
        // focused it makes A, B, F. IsFocused compares with focused_, which therefore has to be
        // set first.
        std::ranges::stable_partition(records_, [&](const Record& other) { return !IsFocused(other); });
    }

    /// True while more remains.
    bool DrawNextBlock()
    {
        // One budget for the whole call, shared by all records that it reaches.
        const Graphics::CBlockBudget block(target_->GetOptions());
        for (; position_ < records_.size(); ++position_) {
            const Record& record = records_[position_];
            if (block.HasTime() && block.IsOver()) return true;
            // The position stays on a record that has more to draw, so the next call continues it.
            // Only a finished one, or one that is out of view or broken, lets the loop move on.
            if (DrawRecord(record)) return true;
        }
        return false;
    }

private:
    bool IsFocused(const Record& record) const { return record.annotation.Get() == focused_; }
    /// A broken one hides none of the others.
    bool DrawRecord(const Record& record)
    {
        try {
            painter_.UsePageOf(record);
            return painter_.IsInView(record) && painter_.DrawNextBlock(record, IsFocused(record));
        } catch (const std::exception& error) {
            Log::WriteLine(2, "Dynamic drawing failed ", error.what());
            painter_.GiveUp();
            return false;
        }
    }

    // Later calls go on drawing here, so the target has to live as long as the painting.
    ISmartPtr<IDrawingContextEx> target_;
    Painter painter_;
    /// Drawing may ask for the records again.
    std::vector<Record> records_;
    // Only compared by address, never read.
    const IDictionary* focused_ = nullptr;
    std::size_t position_ = 0;
};

std::uint64_t CAnnotInteraction::GetLayerNumber()
{
    // The records must be up to date before the first one is used. It also gives access to the
    // document's count of changes; with no records there is none to ask, and the answer is 0.
    PrepareRecords();
    if (records_.empty()) return 0;
    const CLifeMark& life = records_.front().annotation->GetFactory().GetLifeMark();
    // Stores the new number and compares it with the one from the last call. After any change
    // RedrawLayer runs before layer_ is answered.
    const std::uint64_t known_change = std::exchange(document_change_, life.GetChangeNumber());
    if (known_change != document_change_) RedrawLayer();
    return layer_;
}

// Draws one block and answers whether more remains. With begins a new painting replaces one that
// is half done; without it the kept one continues, and when there is none the answer is false.
bool CAnnotInteraction::DrawLayer(IDrawingContextEx& target, bool begins)
{
    if (begins) {
        PrepareRecords();
        painting_ = std::make_shared<LayerPainting>(*this, target);
    }
    // Drawing may lead to another layer.
    const std::shared_ptr<LayerPainting> painting = std::exchange(painting_, nullptr);
    if (!painting || !painting->DrawNextBlock()) return false;
    // If drawing has begun another painting meanwhile, that one is newer and stays, and this one
    // is dropped.
    if (!painting_) painting_ = painting;
    return true;
}

// Draws what lies above the layer, from the bottom up: the focused annotation's frame and control,
// the notes around the controls, the other popups, the popup with the focus, and the note being
// edited. The order of the calls is the order in which they cover each other.
void CAnnotInteraction::DrawOverlay(IDrawingContextEx& target)
{
    IDynNotesController* notes = canvas_.GetActiveDynNotes();
    const AnnotPtr focused = GetFocusObject();
    const Record* found = focused ? FindRecord(*focused) : nullptr;
    // A copy, since drawing may renew the records and leave the pointer without its target.
    const std::optional<Record> record = found ? std::optional(*found) : std::nullopt;
    Painter painter(*this, target);
    if (record) {
        painter.UsePageOf(*record);
        painter.DrawFocus(*record);
        if (!IsPopup(record->control)) painter.DrawControl(*record, true);
    }
    if (notes) notes->Draw(target, NoteLayer::BelowControls);
    if (notes) notes->Draw(target, NoteLayer::AboveControls);
    for (const Record& popup : std::vector<Record>(records_)) {
        // The popup with the focus is left for later, so that no other one covers it.
        if (!IsPopup(popup.control) || (record && popup.control == record->control)) continue;
        painter.UsePageOf(popup);
        painter.DrawControl(popup, false);
    }
    if (notes) notes->Draw(target, NoteLayer::Popups);
    if (record && IsPopup(record->control)) {
        // The page steps back behind the window while a tool is at rest.
        if (is_tool_mode_ && record->control->IsVisible())
            target.EraseBackground(config_.GetBackgroundColor(), 0.25, false);
        // Needed again: the loop over the popups may have left the painter on another page.
        painter.UsePageOf(*record);
        painter.DrawControl(*record, true);
    }
    if (notes) notes->Draw(target, NoteLayer::Edited);
}

// Draws the fields of one page with a matrix of the caller's, at once and with no regard to the
// focus. The controls serve the view as well, so they are placed for it again at the end.
void CAnnotInteraction::DrawFields(IDrawingContextEx& target, std::int32_t page, const qv_matrix& matrix)
{
    PrepareRecords(page);
    // Holds an exception back until the controls are in their places again; it is thrown on after
    // that.
    std::exception_ptr failure;
    try {
        Painter painter(*this, target);
        for (const Record& record : std::vector<Record>(records_)) {
            if (record.page != page || record.type != AnnotationType::Widget) continue;
            // Not UsePageOf, which would take the matrix of the view.
            painter.UsePage(page, matrix);
            painter.DrawAppearance(record);
            painter.DrawControl(record, false);
        }
    } catch (...) {
        failure = std::current_exception();
    }
    // The controls have to go back to their places in the view: somebody may be typing.
    placed_for_ = 0;
    PlaceControls();
    if (failure) std::rethrow_exception(failure);
}

} // namespace QV::Viewer
