// Fields of XML forms, as hosts hold them. Each reads and writes the form's own texts: all objects of one field see the
// same, and changes are saved with the document.
#pragma once

#include "base/DateTime.h"
#include "content/richtext/XHTMLText.h"
#include "platform/streams/Stream.h"

#include <optional>
#include <vector>

namespace QV::OS {
class ILocale;
}

namespace QV::PDFXFA {

enum class FieldKind : std::uint32_t {
    None,
    Button,
    Choice,
    CheckButton,
    Text,
    Numeric,
    Password,
    DateTime,
    Image,
    Signature,
    Barcode,
    RadioButtonGroup
};

using OptionalText = std::optional<std::u16string>;

/// Texts are nothing where they are empty or missing.
class IField : public IRefObject {
public:
    virtual FieldKind GetFieldType() const = 0;
    virtual OptionalText GetLocale() const = 0;
    virtual OptionalText GetCaption() const = 0;
    virtual void SetCaption(std::u16string_view text) = 0;
    /// As it is stored, without a picture. The form's own default where nobody has set one.
    virtual OptionalText GetValue() const = 0;
    /// An empty text takes the value away, and no default comes back.
    virtual void SetValue(std::u16string_view text) = 0;
    /// How the value is shown.
    virtual OptionalText GetFormatPicture() const = 0;
    /// How it is typed.
    virtual OptionalText GetEditPicture() const = 0;
    /// All fields of this name in the form have one value, such as a name that stands on each page.
    virtual bool IsShared() const = 0;

protected:
    ~IField() = default;
};

enum class ButtonHighlight : std::uint32_t { Default, None, Outline, Push };
enum class ButtonFace : std::uint32_t { Normal, Down, Rollover };

class IFieldButton : public IField {
public:
    virtual ButtonHighlight GetHighlight() const = 0;
    virtual OptionalText GetStateCaption(ButtonFace face) const = 0;
    /// Null without formatting.
    virtual ISmartPtr<XHTML::IRichTextEx> GetStateRichCaption(ButtonFace face) const = 0;

protected:
    ~IFieldButton() = default;
};

enum class CheckMark : std::uint32_t { Default, Check, Circle, Cross, Diamond, Square, Star };

class IFieldCheckButton : public IField {
public:
    virtual CheckMark GetMark() const = 0;
    virtual void SetMark(CheckMark mark) = 0;
    virtual bool IsRound() const = 0;
    virtual void SetRound(bool on) = 0;
    virtual bool IsChecked() const = 0;
    virtual void SetChecked(bool on) = 0;

protected:
    ~IFieldCheckButton() = default;
};

/// Its items share one value, so one at most is on. Code 0x4003 for an item that isn't there.
class IFieldRadioButtonGroup : public IField {
public:
    virtual CheckMark GetMark() const = 0;
    virtual void SetMark(CheckMark mark) = 0;
    virtual std::uint32_t GetItemCount() const = 0;
    virtual ISmartPtr<IFieldCheckButton> GetItem(std::uint32_t index) const = 0;
    virtual bool IsItemChecked(std::uint32_t index) const = 0;
    virtual void SetItemChecked(std::uint32_t index, bool on) = 0;

protected:
    ~IFieldRadioButtonGroup() = default;
};

/// Fields that are typed into. Cells for single letters need a field that doesn't scroll: code 0x4008 for all others.
class IFieldEdit : public IField {
public:
    virtual bool CanScrollHorizontally() const = 0;
    virtual void SetScrollHorizontally(bool on) = 0;
    virtual bool IsComb() const = 0;
    virtual void SetComb(bool on) = 0;
    virtual std::int32_t GetCombCells() const = 0;
    /// Code 0x4008 without cells.
    virtual void SetCombCells(std::int32_t count) = 0;

protected:
    ~IFieldEdit() = default;
};

class IFieldText : public IFieldEdit {
public:
    virtual bool IsRichText() const = 0;
    virtual void SetRichText(bool on) = 0;
    virtual bool IsMultiLine() const = 0;
    virtual void SetMultiLine(bool on) = 0;
    /// The form's own formatted text; null for none. Code 0x4008 for a field without formatting.
    virtual ISmartPtr<XHTML::IRichTextEx> GetRichValue() const = 0;

protected:
    ~IFieldText() = default;
};

class IFieldDateTime : public IFieldEdit {
public:
    /// The value is a time of day, without a date.
    virtual bool IsTimeOfDay() const = 0;
    virtual bool HasPicker() const = 0;
    /// Zeros for what the value doesn't say.
    virtual qv_datetime GetDateTime() const = 0;
    /// Midnight counts as a date alone, unless the field is for times.
    virtual void SetDateTime(const qv_datetime& date) = 0;

protected:
    ~IFieldDateTime() = default;
};

class IFieldNumeric : public IFieldEdit {
public:
    /// 0 for none.
    virtual double GetNumber() const = 0;
    virtual void SetNumber(double number) = 0;

protected:
    ~IFieldNumeric() = default;
};

/// Without cells.
class IFieldPassword : public IFieldEdit {
public:
    virtual char16_t GetPasswordChar() const = 0;
    virtual void SetPasswordChar(char16_t letter) = 0;

protected:
    ~IFieldPassword() = default;
};

/// Codes: 0x4003 for an item that isn't there, 0x4007 for an empty text, 0x4008 for a typed text where none can be.
class IFieldChoice : public IField {
public:
    virtual bool IsCommitOnSelect() const = 0;
    virtual void SetCommitOnSelect(bool on) = 0;
    virtual bool IsMultiSelect() const = 0;
    virtual void SetMultiSelect(bool on) = 0;
    virtual bool IsTextEntry() const = 0;
    virtual void SetTextEntry(bool on) = 0;
    virtual bool IsDropDown() const = 0;
    virtual void SetDropDown(bool on) = 0;

    virtual std::uint32_t GetItemCount() const = 0;
    /// The first one, or -1.
    virtual std::int32_t GetSelectedIndex() const = 0;
    virtual bool IsItemSelected(std::uint32_t index) const = 0;
    virtual void SetItemSelected(std::uint32_t index, bool on) = 0;
    /// By the stored texts; one that no item has is typed. Only the first one counts where one can be selected.
    virtual void SetSelection(const std::vector<std::u16string>& texts) = 0;
    /// What is shown, or what is stored for it. Lists that don't tell them apart store what they show.
    virtual std::u16string GetItemText(std::uint32_t index, bool stored) const = 0;
    virtual void SetItemText(std::uint32_t index, std::u16string_view text, bool stored) = 0;
    virtual void AddItem(std::u16string_view text) = 0;
    virtual void RemoveItem(std::uint32_t index) = 0;

protected:
    ~IFieldChoice() = default;
};

enum class ImageAspect : std::uint32_t { Default, None, Actual, Width, Height };

class IFieldImage : public IField {
public:
    virtual bool IsEmbedded() const = 0;
    virtual ImageAspect GetAspect() const = 0;
    /// Writes nothing when there is none.
    virtual void GetImageData(IStream& target) const = 0;
    /// Where a linked picture lies.
    virtual OptionalText GetHref() const = 0;

protected:
    ~IFieldImage() = default;
};

/// The form that a PDF file has beside its fields.
class IDocument : public IRefObject {
public:
    /// The languages that the form brings along, else that of the desktop.
    virtual ISmartPtr<OS::ILocale> GetLocale() = 0;
    /// By the full name of the PDF field; null when the form has none such.
    virtual ISmartPtr<IField> CreateField(std::u16string_view full_name) = 0;

protected:
    ~IDocument() = default;
};

} // namespace QV::PDFXFA
