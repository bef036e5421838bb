// What annotations need of forms.
#pragma once

#include "pdf/content/annotations/Annotation.h"

namespace QV::PDF {

/// The object of a widget, which is annotation and form field in one; the dictionary holds its first reference. False
/// when it can't be made: then the widget is listed and drawn like any other annotation.
bool MakeFormField(IDictionary& widget);
/// A check box or radio button is drawn anew when its form is next. Nothing for anything else.
void InvalidateButtonAppearance(IDictionary& widget);

} // namespace QV::PDF
