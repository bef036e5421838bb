// What actions lead to, but can't be read yet. Who builds one moves its interface into a header of its own.
#pragma once

#include "base/RefObject.h"

namespace QV::PDF {

class I3DView : public IRefObject {};
class IMediaRendition : public IRefObject {};

} // namespace QV::PDF
