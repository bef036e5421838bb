// Font files as fonts of documents.
#pragma once

#include "pdf/core/DOMService.h"
#include "pdf/core/text/Font.h"

namespace QV::PDF {

/// A composite font to write new text with, through its builder. The same one for the same file, however often that was
/// loaded. Null for kinds of fonts that PDF files can't hold.
ISmartPtr<IFontEx> CreateFileFont(IDOMService& document, const ISmartPtr<IFontFile>& program, bool is_vertical = false);

} // namespace QV::PDF
