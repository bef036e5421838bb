// Which paper suits a page.
#pragma once

#include "base/Geometry.h"

namespace QV::Print {

/// The usual paper that the page fits on with the least waste, or else one of its own size; in units of 1/96 inch. With
/// `rotates` the page may be turned, so that the paper always stands upright.
qv_size ChoosePaper(const qv_size& page, bool rotates);

} // namespace QV::Print
