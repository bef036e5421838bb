// How elements look that no style sheet says anything about.
#pragma once

#include <string_view>

namespace QV::XHTML {

std::string_view GetDefaultStyles(bool is_fb2);

} // namespace QV::XHTML
