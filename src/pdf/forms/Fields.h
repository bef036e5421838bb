// Form fields and their places on pages, as hosts hold them.
//
// A place on a page is a widget. It is an annotation, too, and one object has both faces: ask an `IWidget` for its
// field with `GetField`, and a field for its widgets. Each widget of a field with several answers for the whole field.
//
// Values are stored as they are set; how the widgets look is stored by `IWidget::BuildFieldAppearance`, once for all
// changes. Resetting and importing do that themselves.
#pragma once

#include "base/DateTime.h"
#include "pdf/annots/Annots.h"
#include "pdf/core/FieldTypes.h"

namespace QV::PDF {

class IAnnotDesignEx;
class IBarcodeImage;
class IPageEx;
class ISignature;

/// A field, or a group of fields. Names of groups and fields are joined with ".".
class IFormNode : public IRefObject {
public:
    /// Nothing for a node that has none.
    virtual std::optional<std::u16string> GetPartialName() const = 0;
    /// Nothing when it or a group around it has no name.
    virtual std::optional<std::u16string> GetFullName() const = 0;
    /// The form itself for those at the top, null for the form.
    virtual ISmartPtr<IFormNode> GetParent() = 0;
    virtual bool IsField() const = 0;

protected:
    ~IFormNode() = default;
};

/// What fails has changed nothing. Codes: 0x4003 for an index that isn't there, 0x4005 for an entry that is no node,
/// 0x4007 for a name that is empty or has a ".", 0x4008 for a name that is taken and for circles.
class IFormGroupNode : public IFormNode {
public:
    virtual std::uint32_t GetChildCount() const = 0;
    /// Null for an entry that is neither field nor group.
    virtual ISmartPtr<IFormNode> GetChild(std::uint32_t index) = 0;
    /// The first one of this partial name, or -1.
    virtual std::int32_t FindChild(std::u16string_view name) const = 0;
    /// Into the group around this one. A group without children goes.
    virtual void MoveChildUp(std::uint32_t index) = 0;
    /// Into the group of this name beside it, which is made when missing.
    virtual void MoveChildToGroup(std::uint32_t index, std::u16string_view name) = 0;
    virtual void MoveChild(std::uint32_t index, IFormGroupNode& target) = 0;
    /// With all that is in it and its widgets.
    virtual void RemoveChild(std::uint32_t index) = 0;

protected:
    ~IFormGroupNode() = default;
};

class IWidget;

class IFormField : public IFormNode {
public:
    virtual FieldType GetFieldType() const = 0;
    /// What programs show instead of the name.
    virtual std::optional<std::u16string> GetAlternateName() const = 0;
    /// Code 0x4007 for an empty one.
    virtual void SetAlternateName(std::u16string_view name) = 0;
    virtual bool IsReadOnly() const = 0;
    virtual void SetReadOnly(bool on) = 0;
    virtual bool IsRequired() const = 0;
    virtual void SetRequired(bool on) = 0;
    /// Whether its value goes along when the form is sent.
    virtual bool IsExported() const = 0;
    virtual void SetExported(bool on) = 0;

    /// Null when it stands on no page.
    virtual ISmartPtr<IWidget> GetFirstWidget() = 0;
    /// Null behind the last one; the first one for null. Code 0x4007 for a widget of another field.
    virtual ISmartPtr<IWidget> GetNextWidget(const IWidget* previous) = 0;
    /// Takes a widget over from another field of the same type. Code 0x4008 for one that can't be had.
    virtual void AddWidget(IWidget& widget) = 0;
    /// The scripts of the field: `ActionTrigger::Keystroke`, `Format`, `Validate` or `Calculate`, else code 0x4007.
    /// Null when it has none at all, unless `create` is set.
    virtual ISmartPtr<IPDFActions> GetAdditionalActions(std::uint32_t trigger, bool create) = 0;
    /// Back to the default value, or to none. What is signed stays.
    virtual void ResetValue() = 0;

protected:
    ~IFormField() = default;
};

class IWidget : public IAnnot {
public:
    virtual ISmartPtr<IFormField> GetField() = 0;
    virtual ISmartPtr<IAnnotDesignEx> CreateDesign() = 0;
    /// Stores how the widget looks with the field's present value, so that every program shows the same. Check boxes,
    /// radio buttons and push buttons keep the look that they have, unless something in it was changed. With `clear`
    /// that look goes instead. Nothing is drawn for signatures: give their widget a form by `IAnnot::SetAppearance`.
    virtual void BuildFieldAppearance(bool clear) = 0;
    /// Null when it stands on none; then `detach` takes it out of the form.
    virtual ISmartPtr<IPageEx> FindPage(bool detach) = 0;
    /// How the widget of a text field shows its value as a barcode; null when it doesn't.
    virtual ISmartPtr<IBarcodeImage> GetPaperMetaData() = 0;
    /// 1 PDF417, 2 QR Code, 3 Data Matrix, with new settings; 0 for a text as usual. Code 0x4008 for other fields.
    virtual void SetPaperMetaData(std::int32_t symbology) = 0;

protected:
    ~IWidget() = default;
};

/// Check boxes and radio buttons have one item for each widget. Items with the same name go on together. Codes: 0x4008
/// for push buttons, which have no value; 0x4003 for an item that isn't there.
class IFieldButton : public IFormField {
public:
    virtual ButtonType GetButtonType() const = 0;
    virtual void SetButtonType(ButtonType type) = 0;
    /// A click on a radio button that is on leaves it so.
    virtual bool IsNoToggleToOff() const = 0;
    virtual void SetNoToggleToOff(bool on) = 0;
    virtual bool IsRadiosInUnison() const = 0;
    virtual void SetRadiosInUnison(bool on) = 0;

    virtual std::uint32_t GetItemCount() const = 0;
    virtual bool IsChecked(std::uint32_t item) const = 0;
    virtual void SetChecked(std::uint32_t item, bool on) = 0;
    virtual bool IsDefaultChecked(std::uint32_t item) const = 0;
    virtual void SetDefaultChecked(std::uint32_t item, bool on) = 0;
    /// The name under which the item is on, or with `from_options` the value that the file has beside it.
    virtual std::optional<std::u16string> GetExportValue(std::uint32_t item, bool from_options) const = 0;
    /// Code 0x4008 for an empty text, and for the name "Off".
    virtual void SetExportValue(std::uint32_t item, std::u16string_view text, bool in_options) = 0;
    /// Turns on the items of this name. Nothing, "Off" and names that no item has turn all off.
    virtual void SetValue(std::optional<std::u16string_view> name) = 0;
    /// Whether `IWidget::BuildFieldAppearance` draws this widget anew.
    virtual bool GetRebuildFlag() const = 0;
    virtual void SetRebuildFlag(bool on) = 0;

protected:
    ~IFieldButton() = default;
};

class IFieldText : public IFormField {
public:
    virtual bool IsMultiline() const = 0;
    virtual void SetMultiline(bool on) = 0;
    /// The document keeps a password in memory alone: it is in no file.
    virtual bool IsPassword() const = 0;
    virtual void SetPassword(bool on) = 0;
    virtual bool IsFileSelect() const = 0;
    virtual void SetFileSelect(bool on) = 0;
    virtual bool IsRichText() const = 0;
    /// Without it the formatting goes.
    virtual void SetRichText(bool on) = 0;
    virtual bool IsDoNotSpellCheck() const = 0;
    virtual void SetDoNotSpellCheck(bool on) = 0;
    virtual bool IsDoNotScroll() const = 0;
    virtual void SetDoNotScroll(bool on) = 0;
    /// A cell for each letter. Only with a maximum length, and not for several lines, passwords and files: then nothing
    /// happens.
    virtual bool IsComb() const = 0;
    virtual void SetComb(bool on) = 0;
    /// 0 for none. Longer texts are stored whole.
    virtual std::int32_t GetMaxLen() const = 0;
    virtual void SetMaxLen(std::int32_t length) = 0;
    /// The value is packed in the file.
    virtual bool GetDataPrep() const = 0;
    virtual void SetDataPrep(bool on) = 0;

    /// Nothing for an empty field.
    virtual std::optional<std::u16string> GetValue() const = 0;
    virtual void SetValue(std::u16string_view text) = 0;
    virtual std::optional<std::u16string> GetDefaultValue() const = 0;
    /// Nothing takes it away.
    virtual void SetDefaultValue(std::optional<std::u16string_view> text) = 0;
    /// The value with formatting.
    virtual ISmartPtr<IRichValue> GetRichText() = 0;

    // Fields for dates and numbers, which only XML forms have: nothing, and code 0x4008, for others. They show their
    // value by the form's pictures.

    /// Zeros for an empty field.
    virtual std::optional<qv_datetime> GetDateValue() const = 0;
    virtual void SetDateValue(const qv_datetime& date) = 0;
    /// A date field whose value has hours and minutes, but no day.
    virtual bool IsTimeOfDay() const = 0;
    /// 0 for an empty field.
    virtual std::optional<double> GetNumericValue() const = 0;
    virtual void SetNumericValue(double number) = 0;

protected:
    ~IFieldText() = default;
};

/// Options have a text that is shown and one that is exported, which may be the same. Codes: 0x4003 for an option that
/// isn't there, 0x4008 for what this field can't have.
class IFieldChoice : public IFormField {
public:
    /// A line with a list that drops down, else a list.
    virtual bool IsCombo() const = 0;
    virtual void SetCombo(bool on) = 0;
    /// Other texts than those of the list may be typed; only with `IsCombo`.
    virtual bool IsEditable() const = 0;
    virtual void SetEditable(bool on) = 0;
    virtual bool IsMultiSelect() const = 0;
    virtual void SetMultiSelect(bool on) = 0;
    virtual bool IsSorted() const = 0;
    virtual void SetSorted(bool on) = 0;
    virtual bool IsDoNotSpellCheck() const = 0;
    virtual void SetDoNotSpellCheck(bool on) = 0;
    virtual bool IsCommitOnSelChange() const = 0;
    virtual void SetCommitOnSelChange(bool on) = 0;

    virtual std::uint32_t GetOptionCount() const = 0;
    /// The first one that a list shows.
    virtual std::uint32_t GetTopIndex() const = 0;
    virtual void SetTopIndex(std::uint32_t index) = 0;
    /// Nothing for an entry without text.
    virtual std::optional<std::u16string> GetOption(std::uint32_t index, bool export_value) const = 0;
    /// An empty export value makes it the same as the text shown.
    virtual void SetOption(std::uint32_t index, std::u16string_view text, bool export_value) = 0;
    virtual void AddOption(std::u16string_view text) = 0;
    virtual void RemoveOption(std::uint32_t index) = 0;
    virtual void MoveOption(std::uint32_t from, std::uint32_t to) = 0;

    /// The first one, or -1.
    virtual std::int32_t GetSelectedIndex() const = 0;
    virtual bool IsSelected(std::uint32_t index) const = 0;
    virtual void SetSelected(std::uint32_t index, bool on) = 0;
    /// A typed text that is no option.
    virtual std::optional<std::u16string> GetValue() const = 0;
    virtual void SetValue(std::u16string_view text) = 0;
    virtual std::optional<std::u16string> GetDefaultValue() const = 0;
    virtual void SetDefaultValue(std::optional<std::u16string_view> text) = 0;
    /// What the line of a combo box shows; nothing for a list.
    virtual std::optional<std::u16string> GetSelectedText(bool export_value) const = 0;
    /// Selects the option of this text in a combo box, or types it. False when it can't have it.
    virtual bool SelectByText(std::u16string_view text) = 0;

protected:
    ~IFieldChoice() = default;
};

class IFieldSignature : public IFormField {
public:
    /// Null for a field that isn't signed, unless `create` is set: then it can be, with the next save.
    virtual ISmartPtr<ISignature> GetSignature(bool create) = 0;
    /// With the rights that it grants. Its picture stays until the widget is drawn anew.
    virtual void RemoveSignature() = 0;

protected:
    ~IFieldSignature() = default;
};

} // namespace QV::PDF
