// Pages and drawings in the cells of a sheet.
#pragma once

#include "composed/sheets/Providers.h"

namespace QV::Layout {

/// From a page to the corner of its cell. Lying pages in upright cells are turned, and upright ones in lying cells.
qv_matrix FitPage(const qv_size& page, const qv_size& cell, const SFit& fit);
/// The same for a drawing that covers `content`. Nothing is turned.
qv_matrix FitContent(const qv_rect& content, const qv_size& cell, const SFit& fit);

} // namespace QV::Layout
