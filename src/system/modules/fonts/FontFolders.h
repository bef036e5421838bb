// Where fonts lie, without all that fontconfig's configuration says about them.
#pragma once

#include <fontconfig/fontconfig.h>

#include <memory>
#include <string>
#include <vector>

namespace QV::OS {

using ConfigPtr = std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)>;

/// Lists the same fonts as the whole configuration. Most of that tells which fonts replace which, and reading it takes
/// longer than many documents need to be drawn. Null when it is not laid out as usual: then read all of it.
ConfigPtr LoadFontFolders();
/// The folders of a configuration, null for the one in force, and the settings that name them; also what doesn't exist
/// yet.
void ListSources(FcConfig* config, std::vector<std::string>& sources);

} // namespace QV::OS
