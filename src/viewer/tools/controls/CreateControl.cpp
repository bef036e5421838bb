#include "viewer/CreateControl.h"

#include "viewer/tools/controls/ButtonField.h"
#include "viewer/tools/controls/CalendarField.h"
#include "viewer/tools/controls/ComboField.h"
#include "viewer/tools/controls/FreeTextControl.h"
#include "viewer/tools/controls/PopupControl.h"
#include "viewer/tools/controls/RedactionControl.h"

namespace QV::Controls {

static ControlPtr CreateChoiceControl(const ISmartPtr<PDF::IWidget>& widget, PDF::IFieldChoice& field)
{
    if (field.IsReadOnly()) return nullptr;
    if (field.IsCombo()) return MakeRef<CComboField>(widget);
    return MakeRef<CListField>(widget);
}

static ControlPtr CreateTextControl(const ISmartPtr<PDF::IWidget>& widget, PDF::IFieldText& field)
{
    if (field.GetDateValue() && !field.IsTimeOfDay() && !field.IsReadOnly()) return MakeRef<CCalendarField>(widget);
    return MakeRef<CTextField>(widget, CTextField::Role::Field);
}

ControlPtr CreateControl(const ISmartPtr<PDF::IAnnot>& annotation)
{
    if (const auto popup = QueryInterface<PDF::IPopup>(annotation)) return MakeRef<CPopupControl>(popup);
    if (const auto text = QueryInterface<PDF::IFreeText>(annotation)) return MakeRef<CFreeTextControl>(text);
    if (annotation && annotation->GetType() == PDF::AnnotationType::Text)
        return MakeRef<CPopupControl>(QueryInterface<PDF::IMarkupAnnot>(annotation));
    const auto widget = QueryInterface<PDF::IWidget>(annotation);
    const ISmartPtr<PDF::IFormField> field = widget ? widget->GetField() : nullptr;
    switch (field ? field->GetFieldType() : PDF::FieldType::None) {
    case PDF::FieldType::Button: return MakeRef<CButtonField>(widget);
    case PDF::FieldType::Text: return CreateTextControl(widget, *QueryInterface<PDF::IFieldText>(field));
    case PDF::FieldType::Choice: return CreateChoiceControl(widget, *QueryInterface<PDF::IFieldChoice>(field));
    default: return nullptr;
    }
}

ControlPtr CreateRedactionControl(const ISmartPtr<PDF::IAnnot>& annotation)
{
    const auto mark = QueryInterface<PDF::IRedact>(annotation);
    return mark ? ControlPtr(MakeRef<CRedactionControl>(mark)) : nullptr;
}

} // namespace QV::Controls
