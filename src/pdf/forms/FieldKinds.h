// The four kinds of fields.
#pragma once

#include "pdf/forms/Widget.h"

namespace QV::PDF {

class CFieldButton final : public CWidget<IFieldButton> {
public:
    explicit CFieldButton(IDictionary* widget) : CWidget(widget) {}

    FieldType GetFieldType() const override { return FieldType::Button; }
    void ResetValue() override;

    ButtonType GetButtonType() const override { return PDF::GetButtonType(Field()); }
    void SetButtonType(ButtonType type) override;
    bool IsNoToggleToOff() const override { return HasFlag(FieldFlag::NoToggleToOff); }
    void SetNoToggleToOff(bool on) override { SetFlag(FieldFlag::NoToggleToOff, on); }
    bool IsRadiosInUnison() const override { return HasFlag(FieldFlag::RadiosInUnison); }
    void SetRadiosInUnison(bool on) override { SetFlag(FieldFlag::RadiosInUnison, on); }

    std::uint32_t GetItemCount() const override;
    bool IsChecked(std::uint32_t item) const override;
    void SetChecked(std::uint32_t item, bool on) override;
    bool IsDefaultChecked(std::uint32_t item) const override;
    void SetDefaultChecked(std::uint32_t item, bool on) override;
    std::optional<std::u16string> GetExportValue(std::uint32_t item, bool from_options) const override;
    void SetExportValue(std::uint32_t item, std::u16string_view text, bool in_options) override;
    void SetValue(std::optional<std::u16string_view> name) override;
    bool GetRebuildFlag() const override { return needs_rebuild_; }
    void SetRebuildFlag(bool on) override { needs_rebuild_ = on; }

private:
    void StoreAppearance(bool clear) override;
    void ImportValue(IDictionary& data) override;
    /// Null for an entry that is none. Codes as `IFieldButton` says.
    IDictionary* GetItem(std::uint32_t item) const;
    /// Shows which widgets are on. The name may be that of none.
    void ShowState(std::string_view name);
    void RenameState(IDictionary& widget, const std::string& name);
    void SetOption(std::uint32_t item, std::u16string_view text);

    bool needs_rebuild_ = false;
};

class CFieldText final : public CWidget<IFieldText> {
public:
    explicit CFieldText(IDictionary* widget) : CWidget(widget) {}

    FieldType GetFieldType() const override { return FieldType::Text; }
    void ResetValue() override;

    bool IsMultiline() const override { return HasFlag(FieldFlag::Multiline); }
    void SetMultiline(bool on) override { SetFlag(FieldFlag::Multiline, on); }
    bool IsPassword() const override { return HasFlag(FieldFlag::Password); }
    void SetPassword(bool on) override;
    bool IsFileSelect() const override { return HasFlag(FieldFlag::FileSelect); }
    void SetFileSelect(bool on) override { SetFlag(FieldFlag::FileSelect, on); }
    bool IsRichText() const override { return HasFlag(FieldFlag::RichText); }
    void SetRichText(bool on) override;
    bool IsDoNotSpellCheck() const override { return HasFlag(FieldFlag::DoNotSpellCheck); }
    void SetDoNotSpellCheck(bool on) override { SetFlag(FieldFlag::DoNotSpellCheck, on); }
    bool IsDoNotScroll() const override { return HasFlag(FieldFlag::DoNotScroll); }
    void SetDoNotScroll(bool on) override { SetFlag(FieldFlag::DoNotScroll, on); }
    bool IsComb() const override { return HasFlag(FieldFlag::Comb); }
    void SetComb(bool on) override;
    std::int32_t GetMaxLen() const override;
    void SetMaxLen(std::int32_t length) override;
    bool GetDataPrep() const override;
    void SetDataPrep(bool on) override;

    std::optional<std::u16string> GetValue() const override;
    void SetValue(std::u16string_view text) override;
    std::optional<std::u16string> GetDefaultValue() const override;
    void SetDefaultValue(std::optional<std::u16string_view> text) override;
    ISmartPtr<IRichValue> GetRichText() override { return MakeRef<CRichValue>(Field(), true); }

private:
    void ImportValue(IDictionary& data) override;
    void ExportOptions(IDictionary& data) override;
    void StoreValue(std::u16string_view text);
};

class CFieldChoice final : public CWidget<IFieldChoice> {
public:
    explicit CFieldChoice(IDictionary* widget) : CWidget(widget) {}

    FieldType GetFieldType() const override { return FieldType::Choice; }
    void ResetValue() override;

    bool IsCombo() const override { return HasFlag(FieldFlag::Combo); }
    void SetCombo(bool on) override { SetFlag(FieldFlag::Combo, on); }
    bool IsEditable() const override { return HasFlag(FieldFlag::Edit); }
    void SetEditable(bool on) override
    {
        if (IsCombo()) SetFlag(FieldFlag::Edit, on);
    }
    bool IsMultiSelect() const override { return HasFlag(FieldFlag::MultiSelect); }
    void SetMultiSelect(bool on) override { SetFlag(FieldFlag::MultiSelect, on); }
    bool IsSorted() const override { return HasFlag(FieldFlag::Sort); }
    void SetSorted(bool on) override { SetFlag(FieldFlag::Sort, on); }
    bool IsDoNotSpellCheck() const override { return HasFlag(FieldFlag::DoNotSpellCheck); }
    void SetDoNotSpellCheck(bool on) override
    {
        if (IsCombo() && IsEditable()) SetFlag(FieldFlag::DoNotSpellCheck, on);
    }
    bool IsCommitOnSelChange() const override { return HasFlag(FieldFlag::CommitOnSelChange); }
    void SetCommitOnSelChange(bool on) override { SetFlag(FieldFlag::CommitOnSelChange, on); }

    std::uint32_t GetOptionCount() const override;
    std::uint32_t GetTopIndex() const override;
    void SetTopIndex(std::uint32_t index) override;
    std::optional<std::u16string> GetOption(std::uint32_t index, bool export_value) const override;
    void SetOption(std::uint32_t index, std::u16string_view text, bool export_value) override;
    void AddOption(std::u16string_view text) override;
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

private:
    void ImportValue(IDictionary& data) override;
    void ExportOptions(IDictionary& data) override;
    void CheckIndex(std::uint32_t index) const;
    const std::vector<bool>& GetSelection() const;
    /// The field's own list, to be changed.
    IArray& TakeOptions();
    void StoreSelection(const std::vector<bool>& selection);
    void StoreValues(const std::vector<std::u16string>& values);
    /// Where the indexes that the file keeps lead after a change of the list; nothing for an option that went.
    template<class Mapping>
    void Renumber(Mapping map);

    /// Read for the document's state with this number: hosts ask for each option.
    mutable std::vector<bool> selection_;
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
    void ImportValue(IDictionary&) override {}
};

} // namespace QV::PDF
