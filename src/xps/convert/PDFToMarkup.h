// Pages of PDF documents as markup.
#pragma once

#include "pdf/content/PagesEx.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "xps/convert/ContentToMarkup.h"
#include "xps/pages/Page.h"

namespace QV::XPS {

/// Where a page shows what markup has no words for, such as blending, a picture of the page covers it. The text below
/// can still be found.
class CPDFToMarkup {
public:
    CPDFToMarkup(CPartsFromPDF& parts, PDF::IPageEx& source, CPage& target, std::uint32_t annotation_mask);
    void Convert();

private:
    void ConvertAnnotations();
    void ConvertAnnotation(const PDF::CAnnotInfo& annotation);
    void CoverMissedAreas();
    /// The parts that the page shows, and the dictionary of drawings.
    void ListResources();

    CPartsFromPDF& parts_;
    PDF::IPageEx& source_;
    CPage& target_;
    std::uint32_t annotation_mask_;
    qv_matrix matrix_;
    ISmartPtr<OPC::XmlPart> part_;
    CMarkupWriter markup_;
    CContentToMarkup content_;
};

} // namespace QV::XPS
