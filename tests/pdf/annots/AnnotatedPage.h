// A document of one page with annotations.
#pragma once

#include "pdf/core/Doc.h"

#include "pdf/PDFFiles.h"

namespace Tools {

// Both kinds of entries are pasted in as PDF text with their leading slash. Objects 1 to 3 are
// taken and there are no others, so annotations have to be written out in place.
inline QV::ISmartPtr<QV::PDF::CDoc> LoadPage(const std::string& annotations, const std::string& page_entries = {},
                                             const std::string& catalog_entries = {})
{
    return LoadPDF(
        MakePDF({"<</Type/Catalog/Pages 2 0 R" + catalog_entries + ">>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                 "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]" + page_entries + "/Annots[" + annotations + "]>>"}));
}

} // namespace Tools
