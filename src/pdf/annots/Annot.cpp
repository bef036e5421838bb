/*
 * Draws the appearances of annotations, stores them, and converts annotations to PDF/A.
 * DrawAppearance keeps one form for each kind and calls MakeAppearance again when the change
 * stamps or the turn differ from those of the kept one; MakeAppearance prepares a builder and
 * leaves the drawing itself to Draw. The storing methods replace the whole "AP" entry, and some
 * then adjust "Rect" to what was drawn. ConvertToPDFA runs its steps in a fixed order, because the
 * flags decide which appearance may be kept.
 */
#include "pdf/annots/Annot.h"

#include "geo/Measures.h"
#include "pdf/content/Page.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/content/annotations/AnnotTransform.h"
#include "pdf/content/operators/GraphicsState.h"
#include "pdf/core/Limits.h"
#include "pdf/core/document/CatalogToPDFA.h"
#include "platform/graphics/GeometryFunctions.h"
#include "platform/graphics/RGBHelper.h"

namespace QV::PDF {

// Drawing

/// The last change of the fields around a widget, whose values and looks it shows.
static std::uint64_t GetLastFieldChange(IDictionary& widget)
{
    // The widget itself does not count here, and without a parent the result is 0.
    std::uint64_t change = 0;
    IDictionary* field = widget.GetDictionary("Parent");
    // The limit ends the walk in files whose "Parent" entries lead back in a circle.
    for (std::uint32_t step = 0; field && step < Limits::ParentSteps; ++step) {
        change = std::max(change, field->GetChangeStamp());
        field = field->GetDictionary("Parent");
    }
    return change;
}

/// The last change of a value outside of the annotation. Lists of points may have their parts there as well.
static std::uint64_t GetLastOuterChange(IObject* value, std::uint32_t depth = 0)
{
    IObject* target = ResolveObject(value);
    if (!target || !target->IsContainer()) return 0;
    // What stands directly in the annotation adds no stamp of its own; a reference adds that of
    // its target. In both cases the elements of an array are still looked at.
    std::uint64_t change =
        value->GetType() == ObjectType::Indirect ? static_cast<CContainer*>(target)->GetChangeStamp() : 0;
    // Arrays at depth 0 and 1 are opened. For a list of lines, these are the list and each line in
    // it; what a line holds is asked for its stamp but not opened.
    constexpr std::uint32_t levels = 2;
    const IArray* array = depth < levels ? As<IArray>(target) : nullptr;
    // A number ends the loop instead of being skipped, so a long list of coordinates costs a
    // single look.
    for (std::uint32_t index = 0; array && index < array->GetCount(); ++index) {
        IObject* element = array->GetRaw(index);
        // Most hold nothing but numbers.
        if (!element || element->GetType() == ObjectType::Numeric) break;
        change = std::max(change, GetLastOuterChange(element, depth + 1));
    }
    return change;
}

/// Of the form, which has the fonts for all texts, and the looks of fields that have none of their own.
static std::uint64_t GetLastFormChange(IDOMService& service)
{
    IDictionary* form = service.GetDocProps().GetCatalog().GetDictionary("AcroForm");
    return form ? form->GetLastChange() : 0;
}

/// The last change of the annotation, or of a value that it keeps outside.
static std::uint64_t GetLastChange(IDictionary& annotation)
{
    std::uint64_t change = annotation.GetLastChange();
    for (const auto& [key, value] : annotation.GetEntries()) {
        // These change for reasons of their own.
        if (key == "P" || key == "Parent" || key == "Popup" || key == "IRT") continue;
        change = std::max(change, GetLastOuterChange(value));
    }
    // GetLastOuterChange opens arrays but not dictionaries, so the parts of a measure need a
    // function of their own.
    if (IDictionary* measure = annotation.GetDictionary("Measure"))
        change = std::max(change, GetLastMeasureChange(*measure));
    const std::uint32_t type = GetAnnotTypeBit(annotation);
    constexpr std::uint32_t texts = AnnotationType::Widget | AnnotationType::FreeText | AnnotationType::Redact;
    // These types draw text, for which the form has the fonts. A widget also depends on the fields
    // above it, which the next line adds.
    if (type & texts) change = std::max(change, GetLastFormChange(annotation.GetOwner()));
    return type == AnnotationType::Widget ? std::max(change, GetLastFieldChange(annotation)) : change;
}

// Returns the kept form as long as nothing that it depends on has changed. A null result is kept,
// too, so that an annotation with nothing to draw is not tried again on each call.
IStreamObject* CAnnotBase::DrawAppearance(AppearanceKind kind)
{
    IDictionary& annotation = GetAnnotDictionary();
    SDrawn& drawn = drawn_[std::size_t(kind)];
    // One more than the stamp, so it is above 0 even if nothing has changed yet, and 0 stays free
    // for a form that was not drawn.
    const std::uint64_t change = GetLastChange(annotation) + 1;
    constexpr std::uint32_t icons =
        AnnotationType::Text | AnnotationType::Stamp | AnnotationType::FileAttachment | AnnotationType::Sound;
    // Kept beside the stamp, as the turn is not part of it. For types other than these icons it
    // stays 0 and makes no difference.
    const std::int32_t turn = GetAnnot().GetType() & icons ? CAnnotInfo(annotation).GetUprightTurn() : 0;
    if (drawn.change != change || drawn.turn != turn) {
        const CQuietEdits quiet(annotation.GetOwner());
        // Flattened, it belongs to the page, and steps may bring it back there.
        const bool is_free = drawn.form && !drawn.form->IsIndirect();
        // A form that has become indirect is left as it is, and a new one is made in its place.
        drawn.form = MakeAppearance(kind, is_free ? drawn.form : nullptr);
        drawn.change = change;
        drawn.turn = turn;
    }
    return drawn.form;
}

/// Other programs draw markers as shapes, lines and ink that mix with the text below, which no entry says.
static void KeepBlending(CAppearanceBuilder& builder, IDictionary& annotation)
{
    const IStreamObject* old = CAnnotInfo(annotation).GetAppearanceStream();
    const IDictionary* resources = old ? old->GetDictionary("Resources") : nullptr;
    const IDictionary* states = resources ? resources->GetDictionary("ExtGState") : nullptr;
    // The first state with a readable blend mode wins; -1 stands for none.
    for (std::uint32_t index = 0; states && index < states->GetCount(); ++index) {
        const IDictionary* state = states->GetDictionary(states->GetKey(index));
        IObject* mode = state ? state->Get("BM") : nullptr;
        if (Content::ReadBlendMode(mode) == -1) continue;
        // A new state with the blend mode alone. Taking over the old one would also bring its
        // other settings, such as opacity, into the new drawing.
        IDictionary& kept = *annotation.GetFactory().MakeDictionary();
        kept.Set("Type", annotation.GetFactory().MakeName("ExtGState"));
        kept.Set("BM", mode->Clone(annotation.GetFactory()));
        return builder.GetGraphics().SetExtGState(kept);
    }
}

// Draws into `reused`, if there is one. Null comes back when Draw has nothing to show, so callers
// must check the result.
IStreamObject* CAnnotBase::MakeAppearance(AppearanceKind kind, IStreamObject* reused)
{
    CAppearanceBuilder builder(GetAnnotDictionary().GetOwner(), reused);
    // Highlights always mix.
    if (GetAnnot().GetType() & AnnotationType::Markup & ~AnnotationType::Highlight)
        KeepBlending(builder, GetAnnotDictionary());
    // Comes after KeepBlending, because a graphics state affects what is drawn after it.
    const std::optional<SDrawnBox> drawn = Draw(builder, kind);
    return drawn ? &builder.WriteFormXObject(drawn->box, drawn->matrix ? &*drawn->matrix : nullptr) : nullptr;
}

// Draws by the rules of the other annotation's own type. The cast relies on CreateAnnot making
// objects that derive from CAnnotBase.
IStreamObject* CAnnotBase::MakeAppearanceOf(IDictionary& other, AppearanceKind kind, IStreamObject* reused)
{
    const ISmartPtr<IAnnotEx> annotation = CreateAnnot(other);
    return annotation ? static_cast<CAnnotBase&>(*annotation).MakeAppearance(kind, reused) : nullptr;
}

void CAnnotBase::StoreDrawnAppearance()
{
    IDictionary& annotation = GetAnnotDictionary();
    CObjectStorage& storage = annotation.GetFactory();
    // Drawn and checked before the annotation is touched, so the error below leaves its entries as
    // they were. Passing null makes forms apart from those that DrawAppearance keeps and draws
    // over.
    IStreamObject* normal = MakeAppearance(AppearanceKind::Normal, nullptr);
    if (!normal) ThrowError(Error::InvalidUse);
    IDictionary* appearances = storage.MakeDictionary();
    appearances->Set("N", storage.MakeReference(normal));
    if (IStreamObject* down = MakeAppearance(AppearanceKind::Down, nullptr))
        appearances->Set("D", storage.MakeReference(down));
    if (IStreamObject* rollover = MakeAppearance(AppearanceKind::Rollover, nullptr))
        appearances->Set("R", storage.MakeReference(rollover));
    // Replaces the whole entry, so an old "D" or "R" goes away unless it was drawn again above.
    annotation.Set("AP", appearances);
    StoreOwnBox(*normal);
}

/// Programs fit what is stored into the rectangle, whatever that was before.
void CAnnotBase::StoreOwnBox(IStreamObject& drawn)
{
    IDictionary& annotation = GetAnnotDictionary();
    const CAnnotInfo info(annotation);
    // For other types the rectangle is the user's choice and stays.
    if (!info.HasOwnBox() && !info.HasOwnSize()) return;
    qv_rect box = GetFormBounds(drawn);
    // With a size of its own, the annotation takes just the size from the drawing, and its place
    // from the present rectangle. Otherwise the bounds of the drawing are the new rectangle.
    if (info.HasOwnSize()) box = info.GetResizedRect(box.GetSize());
    annotation.Set("Rect", RectToArray(annotation.GetFactory(), box));
}

// With `fit`, or without a rectangle to fill, the form is turned upright and the rectangle takes
// its size. Otherwise the rectangle stays, and viewers scale the form into it. A form without a
// stream object behind it is refused.
void CAnnotBase::SetFormAppearance(IXOForm& form, bool fit)
{
    const auto* object = QueryInterface<IDocObject>(&form);
    IStreamObject* stream = object ? As<IStreamObject>(&object->GetObject()) : nullptr;
    if (!stream) ThrowError(Error::InvalidParam);
    if (fit || !GetAnnot().GetRect()) return StoreIcon(MakeUpright(stream));
    SetOnlyAppearance(*stream);
}

// Throws before anything is stored if there is no icon; MakeUpright passes a null on to here.
void CAnnotBase::StoreIcon(IStreamObject* icon)
{
    if (!icon) ThrowError(Error::InvalidUse);
    SetOnlyAppearance(*icon);
    FitRectToSize(GetFormBounds(*icon).GetSize());
}

static void TurnForm(IXOForm& form, std::int32_t degrees)
{
    qv_rect box = form.GetBBox();
    qv_matrix matrix = form.GetMatrix();
    // The box goes through the form's matrix first, so the turn is about the centre of what shows,
    // and that centre stays in place. Just the matrix is written back; the form's own box does not
    // change.
    box.Transform(matrix);
    matrix.RotateAt(box.GetCenter(), degrees, true);
    form.SetMatrix(matrix);
}

// Returns the same object if no turn is needed, and a turned copy otherwise, so the result may
// still be shared with other annotations.
IStreamObject* CAnnotBase::MakeUpright(IStreamObject* icon)
{
    IDictionary& annotation = GetAnnotDictionary();
    const std::int32_t turn = icon ? CAnnotInfo(annotation).GetUprightTurn() : 0;
    if (!turn) return icon;
    // Others show the same one, and on their pages it may stand upright as it is.
    IStreamObject* copy = As<IStreamObject>(icon->IObject::Clone(annotation.GetFactory()));
    TurnForm(*CXOForm::FromObject(copy), turn);
    return copy;
}

ISmartPtr<IXOForm> CAnnotBase::GetFormAppearance() const
{
    IStreamObject* stream = CAnnotInfo(GetAnnotDictionary()).GetAppearanceStream();
    // An image can stand there instead of a form, and gives null. A stream without "Subtype" still
    // counts as a form.
    return stream && stream->GetNameValue("Subtype") != "Image" ? CXOForm::FromObject(stream) : nullptr;
}

// Place

void CAnnotBase::FitRectToSize(const qv_size& size)
{
    GetAnnot().SetRect(CAnnotInfo(GetAnnotDictionary()).GetResizedRect(size));
}

// With the flag, viewers turn it with its page about the corner that is the upper left one of "Rect".
void CAnnotBase::LeaveTurningToViewers()
{
    IDictionary& annotation = GetAnnotDictionary();
    const CAnnotInfo info(annotation);
    const std::int32_t turn = info.GetUprightTurn();
    std::optional<qv_rect> rect = GetAnnot().GetRect();
    if (!turn || !rect) return;
    // With an empty size, the origin is the corner about which viewers turn.
    const qv_point corner = info.GetResizedRect({}).GetOrigin();
    // On a page turned sideways, the sides trade places: 100 by 20 becomes 20 by 100.
    if (turn % 180) std::swap(rect->width, rect->height);
    // "y" grows upwards, so the lower edge lies one height below the corner. With the corner at
    // (50, 700) and a size of 20 by 100, the rectangle begins at (50, 600).
    GetAnnot().SetRect({corner.x, corner.y - rect->height, rect->width, rect->height});
    IStreamObject* appearance = info.GetAppearanceStream();
    if (!appearance) return;
    // Others may show the same one.
    IStreamObject* copy = As<IStreamObject>(appearance->IObject::Clone(annotation.GetFactory()));
    // Takes back the turn that MakeUpright gives, as viewers now do the turning.
    TurnForm(*CXOForm::FromObject(copy), -turn);
    SetOnlyAppearance(*copy);
}

void CAnnotBase::TransformAll(const qv_matrix& matrix)
{
    // Checked first, so that nothing has changed when it throws.
    if (!GetAnnot().GetRect()) ThrowError(Error::InvalidUse);
    TransformAnnotation(GetAnnotDictionary(), matrix, Graphics::GetMatrixRotationAngle(matrix));
}

// Entries

void CAnnotBase::StoreContents(std::u16string_view text)
{
    IDictionary& annotation = GetAnnotDictionary();
    // The same text again must not reach the lines below: "RC" holds the formatted version of it,
    // which would be lost. For a new text, that version no longer fits and is removed.
    if (AnnotEntry::Contents.Get(&annotation) == text) return;
    AnnotEntry::Contents.Write(annotation, text);
    annotation.Remove("RC");
}

void CAnnotBase::StoreColor(const CColorValue& color)
{
    // Annotations store a colour as a bare array whose length tells gray, RGB or CMYK, so these
    // kinds, alpha among them, have no form there.
    const ColorKind kind = color.GetKind();
    if (kind == ColorKind::Gray8 || kind == ColorKind::RGBA || kind == ColorKind::Components)
        ThrowError(Error::InvalidParam);
    AnnotEntry::Color.Set(GetAnnotDictionary(), color);
}

void CAnnotBase::StoreOptionalContent(ILayer* layer)
{
    IDictionary& annotation = GetAnnotDictionary();
    if (!layer) {
        // Redactions have a colour there.
        if (annotation.GetDictionary("OC")) annotation.Remove("OC");
        return;
    }
    const auto* object = QueryInterface<IDocObject>(layer);
    // Nothing is written if the annotation already has this very layer. A layer without an object
    // of a document is passed over without an error.
    if (!object || annotation.GetDictionary("OC") == &object->GetObject()) return;
    annotation.Set("OC", annotation.GetFactory().MakeReference(&object->GetObject()));
}

// The result is -1 if neither key has a number. "StructParent" is asked first, so it wins if both
// are there.
std::int32_t CAnnotBase::ReadStructParent() const
{
    for (const std::string_view key : {"StructParent", "StructParents"})
        if (const auto* place = GetInherited<INumeric>(&GetAnnotDictionary(), key)) return place->GetInteger();
    return -1;
}

void CAnnotBase::StoreStructParent(std::int32_t key)
{
    IDictionary& annotation = GetAnnotDictionary();
    // Has to go before ReadStructParent is asked below. Otherwise a 5 found under this key would
    // equal a new key of 5, and nothing would be written under "StructParent".
    annotation.Remove("StructParents");
    if (key == -1)
        annotation.Remove("StructParent");
    else if (key != ReadStructParent())
        annotation.Set("StructParent", annotation.GetFactory().MakeNumber(key));
}

ISmartPtr<IPDFActions> CAnnotBase::MakeActions(std::uint32_t trigger)
{
    // Exactly one trigger, so neither 0 nor a combination. The range check depends on the order of
    // the values, with those of annotations lying between MouseUp and AnnotationPageInvisible.
    const bool is_own = std::has_single_bit(trigger) && trigger >= ActionTrigger::MouseUp &&
                        trigger <= ActionTrigger::AnnotationPageInvisible;
    if (!is_own) ThrowError(Error::InvalidParam);
    // What a click on a link does stands in the annotation itself.
    const bool is_link = GetAnnot().GetType() == AnnotationType::Link && trigger == ActionTrigger::MouseUp;
    return CreateActionList(GetAnnotDictionary(), trigger, is_link ? ActionPlace::Activation : ActionPlace::Triggers);
}

ISmartPtr<IPopup> GetPopupOf(IDictionary& annotation)
{
    IDictionary* popup = annotation.GetDictionary("Popup");
    return popup ? QueryInterface<IPopup>(CreateAnnot(*popup)) : nullptr;
}

// PDF/A

/// One unit large and without content, for what must not show.
static IStreamObject& MakeEmptyForm(IDOMService& service)
{
    return CreateFormXObject(service, {0, 0, 1, 1})->GetStream();
}

// The new dictionary has just "N", so appearances for other states go away. The form goes in by
// reference and can be shared.
void CAnnotBase::SetOnlyAppearance(IStreamObject& form)
{
    IDictionary* appearances = GetAnnotDictionary().GetFactory().MakeDictionary();
    appearances->Set("N", GetAnnotDictionary().GetFactory().MakeReference(&form));
    GetAnnotDictionary().Set("AP", appearances);
}

void CAnnotBase::ConvertFlags(IPDFAContext& context)
{
    IDictionary& annotation = GetAnnotDictionary();
    const std::int32_t flags = std::int32_t(GetAnnot().GetFlags());
    constexpr std::int32_t locked_contents = 0x200;
    // The level shifted by 4 is the part of the standard. Part 1 builds on PDF 1.4, which does not
    // know the flag for locked contents yet.
    const std::int32_t forbidden = AnnotFlag::Invisible | AnnotFlag::Hidden | AnnotFlag::NoView |
                                   AnnotFlag::ToggleNoView | (context.GetLevel() >> 4 == 1 ? locked_contents : 0);
    // Hidden alone, which is 2, becomes Print alone, which is 4.
    const std::int32_t allowed = (flags & ~forbidden) | AnnotFlag::Print;
    if (flags == allowed) return;
    // These flags are all that kept it from showing.
    if (CAnnotInfo(annotation).IsHidden()) SetOnlyAppearance(MakeEmptyForm(annotation.GetOwner()));
    // Comes after IsHidden has seen the old flags. The other way round, a hidden annotation would
    // begin to show.
    GetAnnot().SetFlags(std::uint32_t(allowed));
    context.ReportError(PDFAMessage::Warning | PDFASubject::AnnotFlags);
}

void CAnnotBase::ConvertActions(IPDFAContext& context)
{
    IDictionary& annotation = GetAnnotDictionary();
    RemoveDisallowedActions(annotation, "A", context);
    IDictionary* actions = annotation.GetDictionary("AA");
    if (!actions) return;
    for (const std::string_view key : {"E", "X", "D", "U", "Fo", "Bl"}) RemoveDisallowedActions(*actions, key, context);
    // These triggers for pages came with PDF 1.5, so part 1 drops them whatever they do. For later
    // parts, it depends on the action.
    for (const std::string_view key : {"PO", "PC", "PV", "PI"})
        if (context.GetLevel() >> 4 == 1)
            actions->Remove(key);
        else
            RemoveDisallowedActions(*actions, key, context);
}

/// Only the normal appearance may stay, as a stream; later parts of the standard demand one.
void CAnnotBase::ConvertAppearance(IPDFAContext& context)
{
    IDictionary& annotation = GetAnnotDictionary();
    IDictionary* old = annotation.GetDictionary("AP");
    IStreamObject* normal = old ? old->GetStream("N") : nullptr;
    // Already as it should be: a stream for "N", and nothing else.
    if (normal && old->GetCount() == 1) return;
    // Part 1 accepts annotations without an appearance; in later parts, links and popups may still
    // go without.
    const bool needs_none =
        context.GetLevel() >> 4 == 1 || GetAnnotTypeBit(annotation) & (AnnotationType::Link | AnnotationType::Popup);
    if (!old && needs_none) return;
    // "N" may be a dictionary with one stream for each state. If this finds none either, a new one
    // is drawn.
    if (!normal) normal = CAnnotInfo(annotation).GetAppearanceStream();
    if (!normal && (normal = MakeAppearance(AppearanceKind::Normal, nullptr))) StoreOwnBox(*normal);
    // Only those without any extent may go without, says the standard.
    IArray* rect = annotation.GetArray("Rect");
    const qv_rect place = ArrayToRect(rect);
    // A missing rectangle counts as having an extent, since nothing shows that it is empty.
    const bool has_place = !rect || place.width != 0 || place.height != 0;
    // Last resort for those that need an appearance but cannot be drawn: a form that shows
    // nothing.
    if (!normal && has_place && !needs_none) normal = &MakeEmptyForm(annotation.GetOwner());
    // Nothing was there and nothing was made, so there is no change to report.
    if (!normal && !old) return;
    if (normal)
        SetOnlyAppearance(*normal);
    else
        annotation.Remove("AP");
    context.ReportError(PDFAMessage::Warning | PDFASubject::AnnotAppearance);
}

CColorValue ConvertInksToRGB(IDOMService& service, const CColorValue& color)
{
    const ISmartPtr<IRGBHelper> transformer = service.GetColorTransformer(false);
    // Without a transformer, the plain conversion of the colour has to do.
    if (!transformer) return color.ToRGB();
    CColorValue rgb(ColorKind::RGB);
    constexpr std::int32_t relative = 2;
    transformer->Transform(color.GetFloats().data(), rgb.GetFloats().data(), relative);
    return rgb;
}

// Gray and RGB stay as they are. Both colours are looked at on their own, so there can be two
// reports for one annotation.
void CAnnotBase::ConvertColors(IPDFAContext& context)
{
    IDictionary& annotation = GetAnnotDictionary();
    for (const CColorEntry& entry : {AnnotEntry::Color, AnnotEntry::InteriorColor}) {
        const CColorValue color = entry.Get(&annotation);
        if (color.GetKind() != ColorKind::CMYK) continue;
        entry.Set(annotation, ConvertInksToRGB(annotation.GetOwner(), color));
        context.ReportError(PDFAMessage::Warning | PDFASubject::DeviceColor);
    }
}

void CAnnotBase::ConvertToPDFA(IPDFAContext& context)
{
    IDictionary& annotation = GetAnnotDictionary();
    // Opacity is transparency, which part 1 does not allow. The report is made just when there was
    // an entry to remove.
    if (context.GetLevel() >> 4 == 1 && annotation.Remove("CA"))
        context.ReportError(PDFAMessage::Warning | PDFASubject::AnnotOpacity);
    // Has to come before ConvertAppearance. For a hidden annotation it may store an empty form,
    // which ConvertAppearance then finds complete and leaves alone, instead of drawing something
    // visible.
    ConvertFlags(context);
    ConvertActions(context);
    // Fields look after the rest themselves.
    if (GetAnnotTypeBit(annotation) == AnnotationType::Widget) return;
    ConvertAppearance(context);
    ConvertColors(context);
}

} // namespace QV::PDF
