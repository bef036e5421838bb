// What the style sheets of a page say of the drawings in it.
#pragma once

#include "css/Manager.h"
#include "html/source/Entity.h"

namespace QV::XHTML {

/// Writes it into the "style" attributes of the elements in a drawing, whose import knows no page.
void ApplyPageStyles(CSS::CManager& rules, CEntity& drawing);

} // namespace QV::XHTML
