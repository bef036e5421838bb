// Fields as the file has them: a tree of dictionaries.
//
// A field with one place on a page may be one dictionary with it; else its widgets stand in "Kids". Nobody keeps which
// dictionary is whose field: edits and undo change it.
#pragma once

#include "pdf/core/objects/DocObject.h"
#include "pdf/forms/Fields.h"

#include <vector>

namespace QV::PDF {

/// The field of a widget, which may be the widget itself. A field is its own.
IDictionary& GetFieldOf(IDictionary& widget);
/// The field gets flags of its own, but only when the bit differs.
void SetFieldFlag(IDictionary& field, std::uint32_t flag, bool on);

/// Has fields or further groups below it, not just widgets.
bool IsFieldGroup(const IDictionary& node);
/// Neither a group nor a node of no known type.
bool IsField(IDictionary& node);
/// One dictionary with its only widget.
bool IsMergedWithWidget(const IDictionary& field);
std::uint32_t GetWidgetCount(const IDictionary& field);
/// Null for one that isn't there, and for an entry that is none.
IDictionary* GetWidget(IDictionary& field, std::uint32_t index);
std::vector<IDictionary*> GetWidgets(IDictionary& field);

std::optional<std::u16string> GetPartialName(const IDictionary& node);
std::optional<std::u16string> GetFullName(const IDictionary& node);

/// Whether a node is this one, or stands somewhere below it.
bool IsInside(const IDictionary& node, const IDictionary& group);
/// The "Kids" or "Fields" that a node stands in; null when it stands in none.
IArray* GetSiblings(IDictionary& node);

/// The scripts in "AA" that are the field's; what the mouse does is the widget's.
inline constexpr std::string_view FieldActionKeys[] = {"K", "F", "V", "C"};
/// Belongs to the field, not to its widget.
bool IsFieldKey(std::string_view key);
/// The field without a widget of its own, so that it can have several. Answers its dictionary, a new one when it was
/// one with its widget. Code 0x4008 for signatures, which have just one.
IDictionary& SeparateFieldFromWidget(IDictionary& field);
/// Gives all widgets of a field to another one; both are separated first.
void MoveWidgetsTo(IDictionary& source, IDictionary& target);
void AttachWidget(IDictionary& field, IDictionary& widget);

/// Whether two fields of the same name can become one without losing anything. Never signatures.
bool CanMergeFields(IDictionary& first, IDictionary& second);
/// The same for what is known to be two fields: those with thousands of widgets take long to be told from groups.
bool SayTheSame(IDictionary& first, IDictionary& second);
/// Takes over widgets of the second one, which keeps nothing, and what the first one lacks.
void MergeFields(IDictionary& first, IDictionary& second);

/// The object of a field or group, the same each time; null for what is neither.
ISmartPtr<IFormNode> CreateFormNode(IDictionary* node);
ISmartPtr<IFormField> CreateFormField(IDictionary* field);
/// The group around a node, or the form.
ISmartPtr<IFormNode> GetParentNode(IDictionary& node);
ISmartPtr<IWidget> CreateWidgetObject(IDictionary* widget);

} // namespace QV::PDF
