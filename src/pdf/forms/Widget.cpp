#include "pdf/forms/Widget.h"

#include "pdf/annots/AnnotDesign.h"
#include "pdf/annots/Widgets.h"
#include "pdf/content/Page.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/content/annotations/AnnotPages.h"
#include "pdf/content/annotations/AnnotRemoval.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/PDFAContext.h"
#include "pdf/core/objects/OwnParts.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/forms/BarcodeSettings.h"
#include "pdf/forms/FieldAppearance.h"
#include "pdf/forms/FieldIndex.h"
#include "pdf/forms/Forms.h"

namespace QV::PDF {

ISmartPtr<IAnnotDesignEx> MakeDesign(IDictionary& widget)
{
    return MakeRef<CAnnotDesign>(widget);
}

// Widgets of the field

ISmartPtr<IWidget> CFieldBase::FindNextWidget(const IWidget* previous)
{
    IDictionary& field = GetFieldDictionary();
    std::uint32_t next = 0;
    if (previous) {
        const IDictionary& last = GetDictionaryOf(*previous, field);
        // Mostly that of the last answer: people ask for one after the other.
        const std::int32_t index = &last == &field                           ? 0
                                   : GetWidget(field, last_answer_) == &last ? std::int32_t(last_answer_)
                                                                             : FindIn(field.GetArray("Kids"), last);
        if (index < 0) ThrowError(Error::InvalidParam);
        next = std::uint32_t(index) + 1;
    }
    last_answer_ = next;
    return CreateWidgetObject(GetWidget(field, next));
}

void CFieldBase::TakeWidget(IWidget& object)
{
    IDictionary& field = GetFieldDictionary();
    const auto* wrapper = QueryInterface<IDocObject>(&object);
    if (!wrapper) ThrowError(Error::InvalidParam);
    IDictionary& widget = wrapper->GetObject();
    IDictionary& old_field = GetFieldOf(widget);
    const FieldType type = GetFieldType(field);
    const bool is_foreign = &widget.GetFactory() != &field.GetFactory() || GetFieldType(old_field) != type;
    if (is_foreign || type == FieldType::Signature || &old_field == &field || widget.Get("Kids"))
        ThrowError(Error::InvalidUse);
    IDictionary& target = SeparateFieldFromWidget(field);
    SeparateFieldFromWidget(old_field);
    RemoveFromForm({&widget});
    AttachWidget(target, widget);
    InvalidateButtonAppearance(widget);
}

ISmartPtr<IPageEx> CFieldBase::FindWidgetPage(bool detach)
{
    IDictionary& widget = GetWidgetDictionary();
    const ISmartPtr<IPageEx> page = CPage::FromObject(FindAnnotationPage(widget));
    if (!page && detach && IsWidget()) RemoveFromForm({&widget});
    return page;
}

void CFieldBase::RebuildWidgets()
{
    for (IDictionary* widget : GetWidgets(GetFieldDictionary()))
        if (const ISmartPtr<IWidget> object = CreateWidgetObject(widget)) object->BuildFieldAppearance(false);
}

void CFieldBase::RebuildOldForm()
{
    if (IFormFieldsEx* form = GetWidgetDictionary().GetOwner().GetDocProps().FindFormFields())
        form->RebuildOldAppearances();
}

PDFXFA::IDocument* CFieldBase::FindXFADocument() const
{
    IFormFieldsEx* form = GetWidgetDictionary().GetOwner().GetDocProps().FindFormFields();
    return form && form->GetXFAOptions() & XFAOption::BindFields ? form->GetXFADocument() : nullptr;
}

PDFXFA::IField* CFieldBase::GetXFAField() const
{
    PDFXFA::IDocument* document = FindXFADocument();
    if (!document) return nullptr;
    const std::uint64_t number = GetWidgetDictionary().GetOwner().GetDocProps().FindFormFields()->GetXFANumber();
    const std::uint64_t change = GetWidgetDictionary().GetFactory().GetLifeMark().GetChangeNumber();
    if (xfa_number_ == number && xfa_change_ == change) return xfa_field_.Get();
    // A field that got another name would share its value with the next one of the old name.
    const std::optional<std::u16string> name = GetFullName(GetFieldDictionary());
    if (xfa_number_ != number || xfa_name_ != name) xfa_field_ = name ? document->CreateField(*name) : nullptr;
    xfa_name_ = name;
    xfa_number_ = number;
    xfa_change_ = change;
    return xfa_field_.Get();
}

void CFieldBase::ShowSharedValue()
{
    if (!GetXFAField() || !GetXFAField()->IsShared()) return;
    const auto get_name = [](const IDictionary& field) {
        const std::u16string name = GetPartialName(field).value_or(u"");
        return name.substr(0, name.find(u'['));
    };
    IDictionary& own = GetFieldDictionary();
    const std::u16string name = get_name(own);
    const std::vector<IDictionary*> fields = own.GetOwner().GetDocProps().GetFormFields()->GetFieldDictionaries();
    for (IDictionary* field : fields) {
        if (field == &own || get_name(*field) != name) continue;
        if (auto* other = QueryInterface<IFormFieldEx>(CreateFormField(field).Get())) other->ShowXFAValue(true);
    }
}

// Entries

void CFieldBase::StoreAlternateName(std::u16string_view name)
{
    if (name.empty()) ThrowError(Error::InvalidParam);
    CTextEntry("TU").Set(GetFieldDictionary(), name);
}

ISmartPtr<IPDFActions> CFieldBase::MakeFieldActions(std::uint32_t trigger, bool create)
{
    const bool is_own =
        std::has_single_bit(trigger) && trigger >= ActionTrigger::Keystroke && trigger <= ActionTrigger::Calculate;
    if (!is_own) ThrowError(Error::InvalidParam);
    IDictionary& field = GetFieldDictionary();
    return create || field.GetDictionary("AA") ? CreateActionList(field, trigger) : nullptr;
}

// Looks

void CFieldBase::StoreAppearance(bool clear)
{
    IDictionary& widget = GetWidgetDictionary();
    if (clear) {
        widget.Remove("AP");
        return;
    }
    FitBarcodeSettings(widget);
    CFieldAppearance(widget).Store();
}

std::optional<SDrawnBox> CFieldBase::DrawWidget(CAppearanceBuilder& builder, AppearanceKind kind)
{
    return IsWidget() ? CFieldAppearance(GetWidgetDictionary()).Draw(builder, kind) : std::nullopt;
}

// PDF/A

static bool HasUsableAppearance(const IDictionary& widget)
{
    const IDictionary* appearances = widget.GetDictionary("AP");
    IObject* normal = appearances ? appearances->Get("N") : nullptr;
    if (auto* form = As<IStreamObject>(normal)) return form->GetDataSlot() && form->GetDataSlot()->GetSize();
    IDictionary* states = As<IDictionary>(normal);
    return states && states->GetCount() && As<IStreamObject>(states->Get(states->GetKey(0)));
}

bool CFieldBase::IsHidden() const
{
    return CAnnotInfo(GetWidgetDictionary()).IsHidden();
}

void CFieldBase::ConvertWidget(IPDFAContext& context, bool was_hidden)
{
    IDictionary& widget = GetWidgetDictionary();
    CObjectStorage& storage = widget.GetFactory();
    const IDictionary* signature = GetFieldDictionary().GetDictionary("V");
    if (GetFieldType(widget) == FieldType::Signature && signature && signature->Get("ByteRange"))
        context.ReportError(PDFAMessage::Warning | PDFASubject::Signature);
    for (const std::string_view key : {"AA", "A"})
        if (widget.Remove(key)) context.ReportError(PDFAMessage::Warning | PDFASubject::WidgetActions);
    if (!IsWidget()) return;
    if (!was_hidden && !HasUsableAppearance(widget)) {
        widget.Remove("AP");
        // Some fields have nothing to show.
        if (!CFieldAppearance(widget).Store() || !widget.GetDictionary("AP")) {
            IStreamObject& empty = CreateFormXObject(widget.GetOwner(), {0, 0, 1, 1})->GetStream();
            EnsureDictionary(widget, "AP", false).Set("N", storage.MakeReference(&empty));
        }
        context.ReportError(PDFAMessage::Warning | PDFASubject::AnnotAppearance);
    }
    IDictionary& appearances = EnsureOwnDictionary(widget, "AP");
    for (const std::string_view key : {"D", "R"}) appearances.Remove(key);
    // Signatures without any data in theirs lose it when the document is saved.
    if (IStreamObject* form = appearances.GetStream("N");
        form && !(form->GetDataSlot() && form->GetDataSlot()->GetSize()))
        WriteStreamData(widget.GetOwner(), CreateMemoryStream(" ", 1), form, Compression::None);
    // Buttons that are only pushed have one state, but it needs a name as well.
    if (IStreamObject* form = appearances.GetStream("N"); form && GetFieldType(widget) == FieldType::Button) {
        IDictionary* states = storage.MakeDictionary();
        states->Set("On", storage.MakeReference(form));
        appearances.Set("N", states);
        widget.Set("AS", storage.MakeName("On"));
    }
    const auto design = MakeRef<CAnnotDesign>(widget);
    if (design->GetBorderColor().GetKind() != ColorKind::CMYK) return;
    design->SetBorderColor(ConvertInksToRGB(widget.GetOwner(), design->GetBorderColor()));
    context.ReportError(PDFAMessage::Warning | PDFASubject::DeviceColor);
}

} // namespace QV::PDF
