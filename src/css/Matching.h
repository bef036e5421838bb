// Whether a selector means an element.
#pragma once

#include "base/Guards.h"
#include "css/NodeStyler.h"
#include "css/Selectors.h"

namespace QV::CSS {

/// What a pseudo-element belongs to counts as the element. Each comparison with an element takes a step.
bool Matches(const SSelector& selector, INodeStyler& node, CStepBudget& steps);

} // namespace QV::CSS
