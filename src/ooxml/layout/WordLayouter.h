// Puts a word-processing document on pages.
#pragma once

#include "ooxml/layout/BodyFlow.h"
#include "ooxml/word/Reader.h"

namespace QV::OOXML {

/// For one document. Headers and footers are laid out before the text of their page, which stands beside their
/// pictures. What shows the number of pages is painted when all are there.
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
        /// Of the margin; what is beyond its height is cut.
        qv_rect rect;
        CColumnContent content;
        /// It shows the number of pages.
        bool needs_count = false;
    };
    struct SPage {
        SPageNumbers numbers;
        SPageFrames frames;
        /// That can't be painted yet.
        std::vector<SArea> areas;
        /// Where pictures of header and footer leave no room for the text.
        std::vector<qv_rect> taken;
    };

    void AddPage();
    void AddMargin(SPage& page, Content::CRichContent& content, const Word::CHdrFtr* source, const qv_rect& rect);
    /// Paints it, as soon as that can be.
    void AddArea(SPage& page, SArea area);
    double MeasureMargin(const SPage& page, const Word::CHdrFtr* source, double width, double most);
    void LayoutMargin(const SPage& page, SArea& area);
    void FillPage(SPage& page, Content::CRichContent& content);
    void FillColumns(const SPage& page, const std::vector<qv_rect>& taken);
    FlowResult FillColumn();
    /// The next section, when it begins on the same page: in the same column, or in others below that.
    bool GoOnWithNextSection(bool in_other_columns);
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
    /// What a section that began further down on the page would have it numbered.
    std::optional<std::int32_t> later_number_;
    /// By part and width.
    std::map<std::pair<std::string, double>, double> heights_;
    /// With what can't be painted yet.
    std::vector<SPage> late_;
};

} // namespace QV::OOXML
