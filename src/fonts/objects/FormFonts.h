// The fonts that a document's form has ready for what is typed.
#pragma once

#include "base/FontChoice.h"

namespace QV::PDF {

class IDOMService;
class IFontEx;

/// The one that shows this face; null when there is none. `IDOMService::CreateFont` answers it, too.
IFontEx* FindFormFont(IDOMService& service, const SFontChoice& face);

} // namespace QV::PDF
