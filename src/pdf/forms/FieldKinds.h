// The four kinds of fields.
#pragma once

#include "pdf/forms/FieldValues.h"
#include "pdf/forms/Widget.h"

namespace QV::PDF {

// MakeFormField makes the object for one widget dictionary, so a field with three widgets can have
// three such objects. What belongs to the field as a whole is reached through Field().
class CFieldButton final : public CWidget<IFieldButton> {
public:
    explicit CFieldButton(IDictionary* widget) : CWidget(widget) {}

    FieldType GetFieldType() const override { return FieldType::Button; }
    void ResetValue() override;

    // The qualifier is needed: the member of the same name hides the free function, which reads
    // the type from the field's dictionary.
    ButtonType GetButtonType() const override { return PDF::GetButtonType(Field()); }
    void SetButtonType(ButtonType type) override;
    bool IsNoToggleToOff() const override { return HasFlag(FieldFlag::NoToggleToOff); }
    void SetNoToggleToOff(bool on) override { SetFlag(FieldFlag::NoToggleToOff, on); }
    bool IsRadiosInUnison() const override;
    void SetRadiosInUnison(bool on) override;

    std::uint32_t GetItemCount() const override;
    bool IsChecked(std::uint32_t item) const override;
    void SetChecked(std::uint32_t item, bool on) override;
    bool IsDefaultChecked(std::uint32_t item) const override;
    void SetDefaultChecked(std::uint32_t item, bool on) override;
    // Entry `item` of "Opt" belongs to the widget at that place, an order that JoinExportValues in
    // FieldTree.cpp keeps when two buttons become one.
    std::optional<std::u16string> GetExportValue(std::uint32_t item, bool from_options) const override;
    void SetExportValue(std::uint32_t item, std::u16string_view text, bool in_options) override;
    void SetValue(std::optional<std::u16string_view> name) override;
    void ShowXFAValue(bool or_none) override;
    void StoreXFAValue() override;
    // Kept in this object alone: setting it writes nothing to the dictionary, and a newly made
    // object starts with false.
    bool GetRebuildFlag() const override { return needs_rebuild_; }
    void SetRebuildFlag(bool on) override { needs_rebuild_ = on; }

private:
    // Buttons and signatures have their own way of doing this; text and choice fields use what
    // CWidget has.
    void StoreAppearance(bool clear) override;
    void ImportValue(IDictionary& data) override;
    void ExportOptions(IDictionary& data) override;
    /// Null for an entry that is none. Codes as `IFieldButton` says.
    IDictionary* GetItem(std::uint32_t item) const;
    /// Shows which widgets are on. The name may be that of none.
    void ShowState(std::string_view name);
    void StoreState(std::string_view name);
    /// The state that the XML form has; nothing without one.
    std::optional<std::string> ReadXFAState() const;
    void WriteXFAState(std::string_view name);
    void RenameState(IDictionary& widget, const std::string& name);
    void SetOption(std::uint32_t item, std::u16string_view text);

    bool needs_rebuild_ = false;
};

// Settings that the XML form knows too go through GetSetting and SetSetting, which get its member
// and the matching flag side by side. Those that stand in the flags alone use HasFlag and SetFlag.
// A new setting must be read by the same route as it is written, or the answer may not be what was
// set.
class CFieldText final : public CWidget<IFieldText> {
public:
    explicit CFieldText(IDictionary* widget) : CWidget(widget) {}

    FieldType GetFieldType() const override { return FieldType::Text; }
    void ResetValue() override;

    bool IsMultiline() const override { return GetSetting(&PDFXFA::IFieldText::IsMultiLine, FieldFlag::Multiline); }
    void SetMultiline(bool on) override { SetSetting(&PDFXFA::IFieldText::SetMultiLine, FieldFlag::Multiline, on); }
    // One of the two is enough. With a password field in the XML form this stays true even when
    // the flag is cleared, so changing the flag alone doesn't always change the answer.
    bool IsPassword() const override { return HasFlag(FieldFlag::Password) || FindXFAField<PDFXFA::IFieldPassword>(); }
    void SetPassword(bool on) override;
    bool IsFileSelect() const override { return HasFlag(FieldFlag::FileSelect); }
    void SetFileSelect(bool on) override { SetFlag(FieldFlag::FileSelect, on); }
    bool IsRichText() const override { return GetSetting(&PDFXFA::IFieldText::IsRichText, FieldFlag::RichText); }
    void SetRichText(bool on) override;
    bool IsDoNotSpellCheck() const override { return HasFlag(FieldFlag::DoNotSpellCheck); }
    void SetDoNotSpellCheck(bool on) override { SetFlag(FieldFlag::DoNotSpellCheck, on); }
    bool IsDoNotScroll() const override;
    void SetDoNotScroll(bool on) override;
    // Asked of IFieldEdit, not of IFieldText as multiline and rich text are.
    bool IsComb() const override { return GetSetting(&PDFXFA::IFieldEdit::IsComb, FieldFlag::Comb); }
    void SetComb(bool on) override;
    std::int32_t GetMaxLen() const override;
    void SetMaxLen(std::int32_t length) override;
    bool GetDataPrep() const override;
    void SetDataPrep(bool on) override;

    // The optional lets a missing value be told from an empty text.
    std::optional<std::u16string> GetValue() const override;
    void SetValue(std::u16string_view text) override;
    std::optional<std::u16string> GetDefaultValue() const override;
    void SetDefaultValue(std::optional<std::u16string_view> text) override;
    ISmartPtr<IRichValue> GetRichText() override { return GetFormattedText(GetObject()); }
    std::optional<qv_datetime> GetDateValue() const override;
    void SetDateValue(const qv_datetime& date) override;
    bool IsTimeOfDay() const override;
    std::optional<double> GetNumericValue() const override;
    void SetNumericValue(double number) override;

    void ShowXFAValue(bool or_none) override;
    void StoreXFAValue() override;
    std::shared_ptr<const IMaskedInput> CreateMask() const override;

private:
    /// A value as it is shown, and as the XML form stores it.
    struct SValue {
        // The two can differ when the field has a picture: a date may be shown as 31.12.2024 and
        // stored as 2024-12-31. ReadTyped makes both halves from one typed text, and ChangeValue
        // and StoreValue take them as a pair, so that they can't drift apart on the way.
        std::u16string shown, stored;
    };
    /// Nothing for a text that the field's picture doesn't take.
    std::optional<SValue> ReadTyped(std::u16string_view text) const;
    void ChangeValue(const SValue& value);
    void SetStoredValue(const std::u16string& stored);
    void ImportValue(IDictionary& data) override;
    void ExportOptions(IDictionary& data) override;
    void StoreValue(const SValue& value);
};

// Options are known by their index, so a change of the list has to carry the stored indexes along;
// Renumber is there for this.
class CFieldChoice final : public CWidget<IFieldChoice> {
public:
    explicit CFieldChoice(IDictionary* widget) : CWidget(widget) {}

    FieldType GetFieldType() const override { return FieldType::Choice; }
    void ResetValue() override;

    bool IsCombo() const override { return GetSetting(&XFAField::IsDropDown, FieldFlag::Combo); }
    void SetCombo(bool on) override { SetSetting(&XFAField::SetDropDown, FieldFlag::Combo, on); }
    bool IsEditable() const override { return GetSetting(&XFAField::IsTextEntry, FieldFlag::Edit); }
    void SetEditable(bool on) override
    {
        // Typing belongs to combo boxes. On a list box the call does nothing and reports nothing,
        // also when it would clear the flag, so SetCombo(true) has to come before
        // SetEditable(true).
        if (IsCombo()) SetSetting(&XFAField::SetTextEntry, FieldFlag::Edit, on);
    }
    bool IsMultiSelect() const override { return GetSetting(&XFAField::IsMultiSelect, FieldFlag::MultiSelect); }
    void SetMultiSelect(bool on) override { SetSetting(&XFAField::SetMultiSelect, FieldFlag::MultiSelect, on); }
    bool IsSorted() const override { return HasFlag(FieldFlag::Sort); }
    // This writes the flag and moves no option by itself.
    void SetSorted(bool on) override { SetFlag(FieldFlag::Sort, on); }
    bool IsDoNotSpellCheck() const override { return HasFlag(FieldFlag::DoNotSpellCheck); }
    void SetDoNotSpellCheck(bool on) override
    {
        // Only a combo box that takes typed text has something to check, so the order is SetCombo,
        // SetEditable, then this. The getter doesn't ask for these two: a flag that a file sets on
        // a list box still reads as true, and can't be cleared here.
        if (IsCombo() && IsEditable()) SetFlag(FieldFlag::DoNotSpellCheck, on);
    }
    bool IsCommitOnSelChange() const override
    {
        return GetSetting(&XFAField::IsCommitOnSelect, FieldFlag::CommitOnSelChange);
    }
    void SetCommitOnSelChange(bool on) override
    {
        SetSetting(&XFAField::SetCommitOnSelect, FieldFlag::CommitOnSelChange, on);
    }

    std::uint32_t GetOptionCount() const override;
    std::uint32_t GetTopIndex() const override;
    void SetTopIndex(std::uint32_t index) override;
    // An option has two texts, one to be shown and one to be exported; `export_value` picks
    // between them.
    std::optional<std::u16string> GetOption(std::uint32_t index, bool export_value) const override;
    void SetOption(std::uint32_t index, std::u16string_view text, bool export_value) override;
    void AddOption(std::u16string_view text) override;
    // The options behind it move up by one: when 1 of four options goes, 2 becomes 1 and 3 becomes
    // 2. A stored index that isn't changed along with them would lead to the wrong option.
    void RemoveOption(std::uint32_t index) override;
    void MoveOption(std::uint32_t from, std::uint32_t to) override;

    std::int32_t GetSelectedIndex() const override;
    bool IsSelected(std::uint32_t index) const override;
    void SetSelected(std::uint32_t index, bool on) override;
    std::optional<std::u16string> GetValue() const override;
    void SetValue(std::u16string_view text) override;
    std::optional<std::u16string> GetDefaultValue() const override;
    void SetDefaultValue(std::optional<std::u16string_view> text) override;
    std::optional<std::u16string> GetSelectedText(bool export_value) const override;
    bool SelectByText(std::u16string_view text) override;

    void ShowXFAValue(bool or_none) override;
    void StoreXFAValue() override;

private:
    using XFAField = PDFXFA::IFieldChoice;

    void ImportValue(IDictionary& data) override;
    void ExportOptions(IDictionary& data) override;
    void CheckIndex(std::uint32_t index) const;
    /// Null also when nothing is selected or typed there.
    const XFAField* FindFilledXFAField() const;
    // The answer is a reference, and a later question may fill the list anew once the document has
    // changed. Take a copy to alter it and hand that to StoreSelection.
    const std::vector<bool>& GetSelection() const;
    /// The field's own list, to be changed.
    IArray& TakeOptions();
    IArray& TakeOwnOptions();
    // One entry for each option in the order of the list: of four options with just the last one
    // on, that is false, false, false, true.
    void StoreSelection(const std::vector<bool>& selection);
    void StoreValues(const std::vector<std::u16string>& values);
    /// Where the indexes that the file keeps lead after a change of the list; nothing for an option that went.
    template<class Mapping>
    void Renumber(Mapping map);

    /// Read for the document's state with this number: hosts ask for each option.
    mutable std::vector<bool> selection_;
    // Empty until the first reading, so that it equals no number and an unread list isn't taken
    // for an empty selection. Both members are mutable because const questions fill them.
    mutable std::optional<std::uint64_t> selection_change_;
};

class CFieldSignature final : public CWidget<IFieldSignature> {
public:
    explicit CFieldSignature(IDictionary* widget) : CWidget(widget) {}

    FieldType GetFieldType() const override { return FieldType::Signature; }
    void ResetValue() override;

    ISmartPtr<ISignature> GetSignature(bool create) override;
    void RemoveSignature() override;

private:
    void StoreAppearance(bool clear) override;
    // Imported data leaves a signature as it is: the data is neither read nor reported as an
    // error.
    void ImportValue(IDictionary&) override {}
};

} // namespace QV::PDF
