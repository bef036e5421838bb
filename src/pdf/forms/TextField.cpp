#include "pdf/core/objects/TextObject.h"
#include "pdf/forms/FieldEvents.h"
#include "pdf/forms/FieldIndex.h"
#include "pdf/forms/FieldKinds.h"
#include "pdf/forms/FieldValues.h"

namespace QV::PDF {

static constexpr CTextEntry DefaultValue{"DV"};

// Properties

void CFieldText::SetPassword(bool on)
{
    if (on == IsPassword()) return;
    const std::u16string text = GetValue().value_or(u"");
    WriteFieldText(Field(), {});
    SetFlag(FieldFlag::Password, on);
    if (on) Field().Remove("DV");
    WriteFieldText(Field(), text);
}

void CFieldText::SetRichText(bool on)
{
    SetFlag(FieldFlag::RichText, on);
    if (on) return;
    for (const std::string_view key : {"RV", "DS"}) Field().Remove(key);
}

void CFieldText::SetComb(bool on)
{
    constexpr std::uint32_t others = FieldFlag::Multiline | FieldFlag::Password | FieldFlag::FileSelect;
    if (!HasFlag(others) && GetMaxLen()) SetFlag(FieldFlag::Comb, on);
}

std::int32_t CFieldText::GetMaxLen() const
{
    const INumeric* length = GetInherited<INumeric>(&GetObject(), "MaxLen");
    return length ? length->GetInteger() : 0;
}

void CFieldText::SetMaxLen(std::int32_t length)
{
    const CValueEdits values(Field().GetOwner());
    // Some widgets have one of their own, which would rule over this one.
    for (IDictionary* widget : GetWidgets(Field())) widget->Remove("MaxLen");
    Field().Set("MaxLen", GetFactory().MakeNumber(length));
}

bool CFieldText::GetDataPrep() const
{
    return IsValuePacked(Field());
}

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
    return ReadFieldText(Field());
}

void CFieldText::SetValue(std::u16string_view text)
{
    std::u16string wanted(text);
    if (!IsMultiline()) std::ranges::replace(wanted, u'\r', u' ');
    const std::optional<std::u16string> accepted = AnnounceValue(GetObject(), wanted);
    if (!accepted) return;
    StoreValue(*accepted);
    RunFormCalculations(GetObject());
}

void CFieldText::StoreValue(std::u16string_view text)
{
    // A password that is known already may still stand in the file.
    if (IsPassword() || GetValue().value_or(u"") != text) WriteFieldText(Field(), text);
}

std::optional<std::u16string> CFieldText::GetDefaultValue() const
{
    const IString* text = GetInherited<IString>(&Field(), DefaultValue.key);
    return text ? std::optional(text->GetText()) : std::nullopt;
}

void CFieldText::SetDefaultValue(std::optional<std::u16string_view> text)
{
    const CValueEdits values(Field().GetOwner());
    DefaultValue.Set(Field(), text && text->empty() ? std::nullopt : text);
}

void CFieldText::ResetValue()
{
    StoreValue(GetDefaultValue().value_or(u""));
    RebuildWidgets();
}

// Form data

void CFieldText::ImportValue(IDictionary& data)
{
    const std::optional<std::u16string> text = ReadTextObject(data.Get("V"));
    if (text) WriteFieldText(Field(), *text);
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
