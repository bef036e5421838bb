// Formats that the library doesn't know yet, for which the factory answers null. Who builds one moves its interface
// into a header of its own. `AppFactory.h` only declares them, so that this file is no concern of anybody else.
#pragma once

#include "base/RefObject.h"

namespace QV {

namespace FB {
class IPackage : public IRefObject {};
} // namespace FB
namespace PALM {
class IPackage : public IRefObject {};
} // namespace PALM

} // namespace QV
