// Texts of XML forms, whose lines are spaced by rules of their own.
#pragma once

#include "graphics/appearance/xfa/XFA.h"

namespace QV::Graphics {

/// False, and nothing drawn, where there is no font at all.
bool DrawFormText(Drawing::Target& target, std::u16string_view text, const qv_rect& rect, const XFA::Font& font,
                  const XFA::Para& para, bool wraps);

} // namespace QV::Graphics
