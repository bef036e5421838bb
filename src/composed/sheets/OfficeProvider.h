// Pages with a cover, a background, a header and a footer.
#pragma once

#include "composed/sheets/BaseProvider.h"

namespace QV::Layout {

class COfficeProvider final : public CSelectingProvider<IOfficeProvider> {
public:
    explicit COfficeProvider(CLayoutDocument& document) : CSelectingProvider(document, ProviderType::Office) {}

    std::uint32_t Layout(std::uint32_t index) override;
    void SetCover(const DecoPtr& decoration, const qv_size& size) override;
    void SetBackground(const DecoPtr& decoration, const SFit& fit) override
    {
        background_ = decoration;
        background_fit_ = fit;
    }
    ISmartPtr<Content::IRichContent> SetHeader(bool enabled, Alignment alignment, bool on_first_page,
                                               double number_width) override
    {
        return SetStrip(header_, enabled, alignment, on_first_page, number_width);
    }
    ISmartPtr<Content::IRichContent> SetFooter(bool enabled, Alignment alignment, bool on_first_page,
                                               double number_width) override
    {
        return SetStrip(footer_, enabled, alignment, on_first_page, number_width);
    }
    void SetSecondCover(const DecoPtr& decoration, const qv_size& size) override
    {
        second_cover_ = decoration;
        second_cover_size_ = size;
    }
    void VisitSettings(CSettings& settings) override;

private:
    /// A header or a footer.
    struct Strip {
        DecoPtr decoration;
        Alignment alignment = Alignment::Start;
        bool is_on_first_page = false;
        double number_width = 0;
    };
    /// The drawings as they lie on sheets of one size.
    struct Placed {
        DecoPtr background, header, footer;
    };
    ISmartPtr<Content::IRichContent> SetStrip(Strip& strip, bool enabled, Alignment alignment, bool on_first_page,
                                              double number_width);
    DecoPtr Place(const DecoPtr& drawing, const SFit& fit, const qv_size& size);
    void FitDrawings(std::uint32_t last_sheet);
    Sheets MakeSheets(const CSourcePages& source) override;

    DecoPtr cover_, second_cover_;
    qv_size cover_size_, second_cover_size_;
    DecoPtr background_;
    SFit background_fit_;
    Strip header_, footer_;
    /// Drawings on new sheets. They get their places when their texts can say how many sheets there are.
    struct Unfitted {
        DecoPtr placed, drawing;
        SFit fit;
        qv_size size;
    };
    std::vector<Unfitted> unfitted_;
};

} // namespace QV::Layout
