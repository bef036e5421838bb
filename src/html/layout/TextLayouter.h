// Plain text on pages, and the pages and columns of every layout.
#pragma once

#include "content/documents/DocProvider.h"
#include "content/text/MeasuredText.h"
#include "html/ImportProps.h"
#include "platform/documents/DocLoader.h"

namespace QV::XHTML {

/// Adds pages to a document, one import for each layouter. Every column is a group on its page.
class CTextLayouter {
public:
    /// Pages are filled with the background unless that is clear.
    CTextLayouter(const CColorValue& background, CRCDocProvider& document)
        : background_(background),
          document_(document)
    {}

    /// Lines end with "\n". The loader is asked before each page; it may be null.
    void LayoutText(std::u16string_view text, const CImportProps& props, IDocLoader* loader);

protected:
    /// Where the next column goes, on a new page if need be. Null when the loader wants no more pages.
    Content::CRichCollection* NextPage(CImportProps& props);
    /// The one that it has given last.
    Content::CRichCollection& GetLastColumn() const;
    void DrawPageBackground(Content::CRichContent& page, const qv_size& size);
    /// What is too wide ends at the edge of its column. Counts for all pages from `first_page` on.
    void ClipColumns(const CImportProps& props, std::uint32_t first_page);
    /// For styles and texts that are only measured.
    Content::CRichContent& GetScratch() const { return *scratch_; }

    CColorValue background_;
    CRCDocProvider& document_;
    IDocLoader* doc_loader_ = nullptr;

private:
    class CTextColumns;

    CRCHolder holder_;
    ISmartPtr<Content::CRichContent> scratch_ = holder_.CreateRichContent(0, 0, Content::ContentOption::ComplexText);
};

} // namespace QV::XHTML
