// Puts a word-processing document on pages.
#pragma once

#include "content/documents/DocProvider.h"
#include "content/text/TextStyle.h"
#include "ooxml/word/PropertyResolver.h"
#include "ooxml/word/Reader.h"

namespace QV::OOXML {

/// For one document. So far its paragraphs stand below each other, from left to right.
class CWordLayouter {
public:
    CWordLayouter(CWordProcessing& document, CRCDocProvider& pages);
    ~CWordLayouter();

    /// `progress` may be null.
    void Layout(ICombineProgress* progress);

private:
    bool AddPage();
    void AddParagraph(const Word::CParagraph& paragraph);
    Content::CTextStyle& MakeStyle(const Word::CRunProperties& run);

    Word::COPCProvider reader_;
    Word::CPropertyResolver resolver_;
    CRCDocProvider& pages_;
    ICombineProgress* progress_ = nullptr;
    /// Has the styles that texts are measured with.
    CRCHolder holder_;
    ISmartPtr<Content::CRichContent> scratch_;
    ISmartPtr<Content::CRichContent> page_;
    qv_rect body_;
    double y_ = 0;
};

} // namespace QV::OOXML
