// Puts a word-processing document on pages.
#pragma once

#include "ooxml/layout/BodyFlow.h"
#include "ooxml/word/Reader.h"

namespace QV::OOXML {

/// For one document. Headers and footers are measured before the text of their page, and painted when all pages are
/// there: only then is their number known.
class CWordLayouter {
public:
    CWordLayouter(CWordProcessing& document, CRCDocProvider& pages);

    /// `progress` may be null. Code 0x4005 for a text that needs more pages than any of its size would.
    void Layout(ICombineProgress* progress);

private:
    /// A header, a footer or a text, and the place for it among the objects of its page.
    struct SArea {
        Content::CRichCollection* target = nullptr;
        const Word::CHdrFtr* source = nullptr;
        qv_rect rect;
        CContent content;
    };
    struct SPage {
        SPageNumbers numbers;
        SPageFrames frames;
        std::vector<SArea> areas;
    };

    void AddPage();
    void AddMargin(SPage& page, Content::CRichContent& content, const Word::CHdrFtr* source, const qv_rect& rect);
    double MeasureMargin(const SPage& page, const Word::CHdrFtr* source, double width, double most);
    CContent LayoutMargin(const SPage& page, const Word::CHdrFtr& source, const qv_rect& rect);
    void FillColumns(SPage& page, Content::CRichContent& content);
    FlowResult FillColumn();
    void BeginPageNumber();
    void PaintLatePages();
    void Paint(SArea& area, std::uint32_t page, const SPageNumbers& numbers);

    Word::COPCProvider reader_;
    Word::CPropertyResolver resolver_;
    CRCDocProvider& pages_;
    CFontCache fonts_;
    CImageCache images_;
    CNumberingLabeller labeller_;
    SLayoutContext context_;
    CBodyFlow flow_;
    bool is_section_start_ = true;
    std::uint32_t most_pages_;
    /// By part and width.
    std::map<std::pair<std::string, double>, double> heights_;
    /// With what can't be painted yet.
    std::vector<SPage> late_;
};

} // namespace QV::OOXML
