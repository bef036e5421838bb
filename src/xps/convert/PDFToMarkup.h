// Pages of PDF documents as markup.
#pragma once

#include "pdf/content/PagesEx.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "xps/convert/ContentToMarkup.h"
#include "xps/pages/Page.h"

namespace QV::XPS {

/// Writes into a root that is empty but for its attributes. Where a page shows what markup has no words for, such as
/// blending, a picture of the page covers it. The text below can still be found.
class CPDFToMarkup {
public:
    CPDFToMarkup(CPartsFromPDF& parts, PDF::IPageEx& source, SMarkupTarget target, std::uint32_t annotation_mask);
    void Convert();
    /// What the page needs, as relationships from the part that has its markup by now.
    void ListResources(CPage& page) const;

private:
    void ConvertAnnotations();
    void ConvertAnnotation(const PDF::CAnnotInfo& annotation);
    void CoverMissedAreas();

    CPartsFromPDF& parts_;
    PDF::IPageEx& source_;
    XML::Node& root_;
    std::string folder_;
    std::uint32_t annotation_mask_;
    qv_matrix matrix_;
    CMarkupWriter markup_;
    CContentToMarkup content_;
};

} // namespace QV::XPS
