// The values of fields as the file has them. Who draws a field reads them here, without opening the form.
#pragma once

#include "pdf/annots/building/RichValue.h"
#include "pdf/core/objects/Containers.h"
#include "pdf/forms/FieldIndex.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace QV::PDF {

/// "V" or "DV", the field's own or that of a group around it. Null for none.
IObject* FindFieldValue(IDictionary& field, std::string_view key);
/// Some widgets have a value besides that of their field, and some programs show it. Each new value of a field ends it.
void RemoveWidgetValues(IDictionary& field);

// Text fields

/// Nothing for an empty one.
std::optional<std::u16string> ReadFieldText(IDictionary& field);
/// Takes formatting away, which would show the old text. An empty text is no value.
void WriteFieldText(IDictionary& field, std::u16string_view text);
/// Between the bytes of "V" and those of its text string. What doesn't unpack is plain text.
bool IsValuePacked(IDictionary& field);
/// The same text with formatting, in the font and colour of this widget; for a field in those of its first one.
ISmartPtr<IRichValue> GetFormattedText(IDictionary& widget);
/// When a field gets another dictionary: passwords are kept by field. The old one keeps it for undo.
void CopyPassword(const IDictionary& source, const IDictionary& target);

// Check boxes and radio buttons

inline constexpr std::string_view OffState = "Off";
/// The name under which a widget is on. One that has no look for it yet answers the name that it will have.
std::string GetOnState(IDictionary& widget);
/// The same for all widgets of a field.
std::vector<std::string> GetOnStates(IDictionary& field);
/// Whether a widget can show that it is on.
bool HasOnState(IDictionary& widget);
/// The name of the look that counts now; `OffState` when it is off.
std::string GetShownState(IDictionary& widget);
/// What the field says of the widget at this place besides its state: the option of that place.
std::optional<std::u16string> GetButtonOption(IDictionary& field, std::uint32_t item);
/// What a state stands for in form data: the option of the first widget that has it, else its name.
std::u16string GetMeaning(IDictionary& field, std::string_view state);

// Choices

/// The options of a field, read when it is made; values are compared as texts, however they are encoded.
class CChoiceOptions {
public:
    explicit CChoiceOptions(IDictionary& field) : field_(field), list_(FindList(field)) {}

    std::uint32_t GetCount() const { return list_ ? list_->GetCount() : 0; }
    /// Nothing for an entry without text.
    std::optional<std::u16string> GetText(std::uint32_t index, bool export_value) const;
    /// For each option.
    std::vector<bool> GetSelection() const;
    std::int32_t GetSelectedIndex() const;
    std::uint32_t GetTopIndex() const;
    /// What a combo box shows.
    std::optional<std::u16string> GetSelectedText(bool export_value) const;
    /// A text that is no option, in a combo box that takes such.
    std::optional<std::u16string> GetTypedText() const;

private:
    static IArray* FindList(IDictionary& field);
    /// Of the places that the file keeps beside the values.
    std::vector<bool> GetIndexedSelection() const;

    IDictionary& field_;
    IArray* list_;
};

/// A string, or the strings of an array.
std::vector<std::u16string> ReadTexts(IObject* value);

} // namespace QV::PDF
