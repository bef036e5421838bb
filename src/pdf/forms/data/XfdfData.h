// Form data as XFDF: the same values and comments as XML.
#pragma once

#include "pdf/forms/data/ExportChoice.h"

namespace QV::PDF {

void WriteXFDF(CDocProps& document, IFieldsList* list, const SFormDataOptions& options, const StreamPtr& output);
/// Code 0x4005 for what is no XML. Comments that can't be read are left out.
void ImportXFDF(CDocProps& document, const StreamPtr& data, std::uint32_t flags);

} // namespace QV::PDF
