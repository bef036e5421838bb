// Form data as FDF: small files in the syntax of PDF.
#pragma once

#include "pdf/forms/data/ExportChoice.h"

namespace QV::PDF {

void WriteFDF(CDocProps& document, IFieldsList* list, const SFormDataOptions& options, const StreamPtr& output);
/// Code 0x4005 for what is no FDF.
void ImportFDF(CDocProps& document, const StreamPtr& data, std::uint32_t flags);

} // namespace QV::PDF
