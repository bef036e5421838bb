// Until there are form fields. Each body moves to the folder that does its work.
#include "pdf/annots/Widgets.h"

namespace QV::PDF {

bool MakeFormField(IDictionary&)
{
    return false;
}

void InvalidateButtonAppearance(IDictionary&) {}

} // namespace QV::PDF
