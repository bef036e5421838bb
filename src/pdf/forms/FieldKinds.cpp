/*
 * Makes the object that fits the type of a widget's field. Callers fetch it through the
 * dictionary's GetDocObject; false means that none was made.
 */
#include "pdf/forms/FieldKinds.h"

#include "pdf/annots/Widgets.h"

namespace QV::PDF {

bool MakeFormField(IDictionary& widget)
{
    switch (GetFieldType(widget)) {
    case FieldType::Button: new CFieldButton(&widget); return true;
    case FieldType::Text: new CFieldText(&widget); return true;
    case FieldType::Choice: new CFieldChoice(&widget); return true;
    case FieldType::Signature: new CFieldSignature(&widget); return true;
    default: return false;
    }
}

} // namespace QV::PDF
