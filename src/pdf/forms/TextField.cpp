/*
 * Keeps the text of a field in two places, the field's V and, if there is one, its partner in the
 * XML form. A value travels as a pair: the text as shown and the text as stored. Values that are
 * set go through ReadTyped, are announced to the event sink, stored in both places and followed by
 * the calculations. Resets and imports store directly, without announcement or calculations.
 * Passwords are kept out of the XML form.
 */
#include "base/Numbers.h"
#include "base/Unicode.h"
#include "pdf/core/objects/TextObject.h"
#include "pdf/forms/FieldEvents.h"
#include "pdf/forms/FieldIndex.h"
#include "pdf/forms/FieldKinds.h"
#include "pdf/forms/FieldValues.h"
#include "pdf/forms/xfa/XFAValues.h"

namespace QV::PDF {

static constexpr CTextEntry DefaultValue{"DV"};

// Properties

void CFieldText::SetPassword(bool on)
{
    if (on == IsPassword()) return;
    if (FindXFAField<PDFXFA::IFieldPassword>()) ThrowError(Error::InvalidUse);
    // Read before anything changes, as GetValue depends on the password flag. The text is emptied
    // under the old flag and written again under the new one; the XML value and the default go
    // too, since they would show a password in the clear.
    const std::u16string text = GetValue().value_or(u"");
    if (PDFXFA::IField* field = on ? GetXFAField() : nullptr) field->SetValue({});
    WriteFieldText(Field(), {});
    SetFlag(FieldFlag::Password, on);
    if (on) Field().Remove("DV");
    WriteFieldText(Field(), text);
}

void CFieldText::SetRichText(bool on)
{
    SetSetting(&PDFXFA::IFieldText::SetRichText, FieldFlag::RichText, on);
    if (on) return;
    for (const std::string_view key : {"RV", "DS"}) Field().Remove(key);
}

// Does nothing without a maximal length, which gives the number of cells, or for a field with many
// lines, a password or a file name.
void CFieldText::SetComb(bool on)
{
    constexpr std::uint32_t others = FieldFlag::Multiline | FieldFlag::Password | FieldFlag::FileSelect;
    if (HasFlag(others) || !GetMaxLen()) return;
    // Cells don't scroll.
    const std::int32_t length = GetMaxLen();
    if (auto* field = on ? FindXFAField<PDFXFA::IFieldEdit>() : nullptr) field->SetScrollHorizontally(false);
    // The length is read before this. With comb on, GetMaxLen asks the XML field for its cells,
    // and they are set only afterwards.
    SetSetting(&PDFXFA::IFieldEdit::SetComb, FieldFlag::Comb, on);
    if (auto* field = on ? FindXFAField<PDFXFA::IFieldEdit>() : nullptr) field->SetCombCells(length);
}

bool CFieldText::IsDoNotScroll() const
{
    const auto* field = FindXFAField<PDFXFA::IFieldEdit>();
    return field ? !field->CanScrollHorizontally() : HasFlag(FieldFlag::DoNotScroll);
}

void CFieldText::SetDoNotScroll(bool on)
{
    if (auto* field = FindXFAField<PDFXFA::IFieldEdit>()) field->SetScrollHorizontally(!on);
    SetFlag(FieldFlag::DoNotScroll, on);
}

// The cells of an XML comb field come first, then MaxLen, looked up from the widget towards the
// field. 0 means that there is no limit.
std::int32_t CFieldText::GetMaxLen() const
{
    const auto* field = FindXFAField<PDFXFA::IFieldEdit>();
    if (field && field->IsComb()) return field->GetCombCells();
    const INumeric* length = GetInherited<INumeric>(&GetObject(), "MaxLen");
    return length ? length->GetInteger() : 0;
}

void CFieldText::SetMaxLen(std::int32_t length)
{
    // Some widgets have one of their own, which would rule over this one.
    for (IDictionary* widget : GetWidgets(Field())) widget->Remove("MaxLen");
    Field().Set("MaxLen", GetFactory().MakeNumber(length));
    // GetMaxLen would go on giving the old number of cells otherwise.
    if (auto* field = FindXFAField<PDFXFA::IFieldEdit>(); field && field->IsComb()) field->SetCombCells(length);
}

bool CFieldText::GetDataPrep() const
{
    return IsValuePacked(Field());
}

// The text is read while the old setting still tells how it is packed, then written under the new
// one. The formatted text is held meanwhile and put back, since it doesn't change.
void CFieldText::SetDataPrep(bool on)
{
    if (on == GetDataPrep()) return;
    const std::u16string text = GetValue().value_or(u"");
    IObject* formatted = Field().GetRaw("RV");
    Field().Set("DataPrep", GetFactory().MakeNumber(on));
    WriteFieldText(Field(), text);
    if (formatted) Field().Set("RV", formatted);
}

// Values

std::optional<std::u16string> CFieldText::GetValue() const
{
    // A stored "2000" may come back as "2,000.00". If it can't be shown, the stored text is
    // returned, and without a value in the XML form the field's own text.
    const PDFXFA::IField* field = IsPassword() ? nullptr : GetXFAField();
    if (!field) return ReadFieldText(Field());
    const std::optional<std::u16string> stored = field->GetValue();
    if (!stored) return ReadFieldText(Field());
    const std::optional<std::u16string> shown = PDFXFA::ShowValue(*FindXFADocument(), *field, *stored);
    return shown && !shown->empty() ? shown : stored;
}

// Tries the text as shown first: "2,000.00" gives that and the stored "2000". If it can't be read
// so, it is taken as stored and its shown form is made. Null when both fail: SetValue then throws,
// while resets and imports take the text as it is for both.
std::optional<CFieldText::SValue> CFieldText::ReadTyped(std::u16string_view text) const
{
    const SValue plain{std::u16string(text), std::u16string(text)};
    const PDFXFA::IField* field = GetXFAField();
    if (!field || text.empty() || IsPassword()) return plain;
    const std::optional<std::u16string> stored = PDFXFA::ReadShownValue(*FindXFADocument(), *field, text);
    if (stored) return stored->empty() ? SValue() : SValue{plain.shown, *stored};
    // Programs set values as they are stored, too.
    const std::optional<std::u16string> shown = PDFXFA::ShowValue(*FindXFADocument(), *field, text);
    return shown && !shown->empty() ? std::optional(SValue{*shown, plain.stored}) : std::nullopt;
}

void CFieldText::SetValue(std::u16string_view text)
{
    std::u16string wanted(text);
    if (!IsMultiline()) std::ranges::replace(wanted, u'\r', u' ');
    const std::optional<SValue> value = ReadTyped(wanted);
    if (!value) ThrowError(Error::InvalidParam);
    ChangeValue(*value);
}

// The event sink may refuse the value, which ends this without an error, or return another text,
// which has to be read anew. Calculations run last, when they can see the new value.
void CFieldText::ChangeValue(const SValue& value)
{
    const std::optional<std::u16string> accepted = AnnounceValue(GetObject(), value.shown);
    if (!accepted) return;
    const std::optional<SValue> changed = *accepted == value.shown ? value : ReadTyped(*accepted);
    if (!changed) ThrowError(Error::InvalidParam);
    StoreValue(*changed);
    RunFormCalculations(GetObject());
}

void CFieldText::StoreValue(const SValue& value)
{
    PDFXFA::IField* field = GetXFAField();
    // "2000" was typed, and "2,000.00" is what all programs show.
    const std::optional<std::u16string> written =
        field && !IsPassword() ? PDFXFA::ShowValue(*FindXFADocument(), *field, value.stored) : std::nullopt;
    const std::u16string& shown = written && !written->empty() ? *written : value.shown;
    // Done even if the text turns out to be the same, so that no widget keeps a value of its own.
    RemoveWidgetValues(Field());
    // A password that is known already may still stand in the file.
    if (IsPassword() || ReadFieldText(Field()).value_or(u"") != shown) {
        if (IsPassword()) SetFlag(FieldFlag::Password, true);
        WriteFieldText(Field(), shown);
    }
    // The XML form gets an empty text in place of a password.
    const std::u16string stored = IsPassword() ? std::u16string() : value.stored;
    if (!field || field->GetValue().value_or(u"") == stored) return;
    field->SetValue(stored);
    ShowSharedValue();
}

// Carries the value from the XML form to the field. If the XML form has none, GetValue falls back
// to the field's text and nothing changes, unless `or_none` is set: then the field is emptied.
// Widgets are rebuilt only for a new text.
void CFieldText::ShowXFAValue(bool or_none)
{
    if (!GetXFAField() || IsPassword()) return;
    const std::optional<std::u16string> text = or_none && !GetXFAField()->GetValue() ? std::nullopt : GetValue();
    if (text == ReadFieldText(Field())) return;
    WriteFieldText(Field(), text.value_or(u""));
    RebuildWidgets();
}

// The other direction: what the field holds goes to the XML form, in its stored form where it can
// be read.
void CFieldText::StoreXFAValue()
{
    if (!GetXFAField()) return;
    const std::u16string text = ReadFieldText(Field()).value_or(u"");
    StoreValue(ReadTyped(text).value_or(SValue{text, text}));
}

std::shared_ptr<const IMaskedInput> CFieldText::CreateMask() const
{
    return GetXFAField() ? PDFXFA::CreateMask(*FindXFADocument(), *GetXFAField()) : nullptr;
}

// Dates and numbers

std::optional<qv_datetime> CFieldText::GetDateValue() const
{
    const auto* field = FindXFAField<PDFXFA::IFieldDateTime>();
    return field ? std::optional(field->GetDateTime()) : std::nullopt;
}

bool CFieldText::IsTimeOfDay() const
{
    const auto* field = FindXFAField<PDFXFA::IFieldDateTime>();
    return field && field->IsTimeOfDay();
}

void CFieldText::SetDateValue(const qv_datetime& date)
{
    const auto* field = FindXFAField<PDFXFA::IFieldDateTime>();
    if (!field) ThrowError(Error::InvalidUse);
    SetStoredValue(PDFXFA::WriteStoredDate(*field, date));
}

std::optional<double> CFieldText::GetNumericValue() const
{
    const auto* field = FindXFAField<PDFXFA::IFieldNumeric>();
    return field ? std::optional(field->GetNumber()) : std::nullopt;
}

void CFieldText::SetNumericValue(double number)
{
    if (!FindXFAField<PDFXFA::IFieldNumeric>()) ThrowError(Error::InvalidUse);
    SetStoredValue(FromUtf8(FormatShortest(number)));
}

// Skips ReadTyped, as the stored form is known. The callers have made sure that there is an XML
// field, which is used here without a check.
void CFieldText::SetStoredValue(const std::u16string& stored)
{
    ChangeValue({PDFXFA::ShowValue(*FindXFADocument(), *GetXFAField(), stored).value_or(stored), stored});
}

std::optional<std::u16string> CFieldText::GetDefaultValue() const
{
    const IString* text = GetInherited<IString>(&Field(), DefaultValue.key);
    return text ? std::optional(text->GetText()) : std::nullopt;
}

// An empty default counts as none.
void CFieldText::SetDefaultValue(std::optional<std::u16string_view> text)
{
    DefaultValue.Set(Field(), text && text->empty() ? std::nullopt : text);
}

// Without a default the field becomes empty. StoreValue doesn't redraw the widgets, so that is
// done here.
void CFieldText::ResetValue()
{
    const std::u16string text = GetDefaultValue().value_or(u"");
    StoreValue(ReadTyped(text).value_or(SValue{text, text}));
    RebuildWidgets();
}

// Form data

void CFieldText::ImportValue(IDictionary& data)
{
    // Data without a V leaves the value alone. The formatted text follows after the plain one has
    // been stored, and passwords take none.
    const std::optional<std::u16string> text = ReadTextObject(data.Get("V"));
    if (text) StoreValue(ReadTyped(*text).value_or(SValue{*text, *text}));
    if (IsPassword()) return;
    if (IObject* formatted = GetService().Import(data.Get("RV"))) Field().Set("RV", GetFactory().MakeValue(formatted));
}

void CFieldText::ExportOptions(IDictionary& data)
{
    // Unpacked, and passwords too: who sends the form wants them.
    if (const std::optional<std::u16string> text = GetValue()) data.Set("V", data.GetFactory().MakeTextString(*text));
    if (IObject* formatted = data.GetOwner().Import(Field().Get("RV")))
        data.Set("RV", data.GetFactory().MakeValue(formatted));
}

} // namespace QV::PDF
