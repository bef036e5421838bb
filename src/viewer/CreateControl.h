// The controls of annotations and fields. They are made in `viewer/tools/controls`.
#pragma once

#include "graphics/appearance/controls/Controls.h"

namespace QV::PDF {
class IAnnot;
}

namespace QV::Controls {

/// For a field, the window of a note, or a text that stands on its page; null for what can't be changed, and for other
/// annotations. It is placed before it gets the focus.
ControlPtr CreateControl(const ISmartPtr<PDF::IAnnot>& annotation);
/// For a mark of what is to be erased, which shows under the pointer what will stand there. Null for
/// other annotations.
ControlPtr CreateRedactionControl(const ISmartPtr<PDF::IAnnot>& annotation);

} // namespace QV::Controls
