// What the keys of a host are.
#pragma once

#include "viewer/ViewerOptions.h"

namespace QV::Viewer {

/// A virtual-key code; 0 for what is no key.
std::uint32_t MapKey(std::uint32_t key, KeyCodeScheme scheme);

} // namespace QV::Viewer
