// Prints the pages of any document that shows some.
#pragma once

#include "platform/documents/DocumentProvider.h"
#include "platform/documents/PageRange.h"
#include "platform/documents/PrintProvider.h"

namespace QV::Print {

/// Lengths are in units of 1/96 inch.
class CPrintProvider final : public CRefCounter<IPrintProvider> {
public:
    /// Codes: 0x4008 for a document without pages, 0x4003 for a printer that isn't there.
    CPrintProvider(const ISmartPtr<Viewer::IDocumentProvider>& document, const SPrintTarget& target);

    PageSet GetPageSet() const override { return page_set_; }
    // Stores the choice and nothing else. `range_` isn't touched, so its text survives while
    // another page set is chosen.
    void SetPageSet(PageSet set) override { page_set_ = set; }
    // The text is reported while `PageSet::Range` is chosen. With another set the answer is an
    // empty string, even if `range_` still holds one.
    std::u16string GetPageRange() const override { return page_set_ == PageSet::Range ? range_ : std::u16string(); }
    void SetPageRange(std::u16string_view range) override;
    bool GetReverseOrder() const override { return is_reversed_; }
    void SetReverseOrder(bool reverse) override { is_reversed_ = reverse; }
    ScaleMode GetScaleMode() const override { return scale_mode_; }
    void SetScaleMode(ScaleMode mode) override { scale_mode_ = mode; }
    bool GetAutoRotate() const override { return rotates_; }
    void SetAutoRotate(bool rotate) override { rotates_ = rotate; }
    bool GetCenter() const override { return centers_; }
    void SetCenter(bool center) override { centers_ = center; }
    // Counts the list that GetSheets returns. That method isn't const, so this getter can't be
    // const like the ones around it.
    std::uint32_t GetSheetCount() override { return std::uint32_t(GetSheets().size()); }
    void Print(IPrintProgress* progress) override;
    PrintMode GetPrintMode() const override { return print_mode_; }
    void SetPrintMode(PrintMode mode) override { print_mode_ = mode; }
    std::uint32_t GetDrawOptions() const override { return draw_options_; }
    void SetDrawOptions(std::uint32_t options) override { draw_options_ = options; }
    std::uint32_t GetRenderFlags() const override { return render_flags_; }
    void SetRenderFlags(std::uint32_t flags) override;
    bool GetAutoPaper() const override { return chooses_paper_; }
    void SetAutoPaper(bool automatic) override { chooses_paper_ = automatic; }
    ISmartPtr<Graphics::IBitmapData> RenderSheetBitmap(std::uint32_t sheet, std::uint32_t max_width,
                                                       std::uint32_t max_height) override;
    void PreparePrint(const SPrintTarget& target) override;
    void PrepareTarget(const StreamPtr& output, const qv_size& paper, const qv_rect& printable,
                       std::uint32_t resolution) override;

private:
    // Both members are lengths in 1/96 inch, so a sheet of 8.5 by 11 inches is 816 by 1056.
    struct Paper {
        qv_size size;
        qv_rect printable;
    };
    // The defaults stand for a page that is neither scaled nor turned. `rect` still has to be
    // filled in.
    struct Placement {
        /// Of the page on the paper.
        qv_rect rect;
        double scale = 1;
        std::int32_t rotation = 0;
    };
    void ReadPaper(const SPrintTarget& target);
    /// The page indexes in the order of printing.
    std::vector<std::uint32_t> GetSheets();
    qv_size GetPageSize(std::uint32_t page);
    /// What the page is printed on.
    Paper GetPaper(std::uint32_t page);
    // The paper is handed in because GetPaper answers page by page. The same paper must go on to
    // the drawing methods, or the placement won't match the sheet.
    Placement PlacePage(std::uint32_t page, const Paper& paper);
    void DrawPage(std::uint32_t page, const Paper& paper, Graphics::IDrawingContextEx& context, std::uint32_t purpose,
                  double zoom);
    void PrintPage(std::uint32_t page, const Paper& paper, Graphics::IDrawingContextEx& context);
    void PrintPicture(std::uint32_t page, const Paper& paper, Graphics::IDrawingContextEx& context);

    // Held through a smart pointer, since pages are still asked for long after construction.
    ISmartPtr<Viewer::IDocumentProvider> document_;
    /// Its job is used up by printing.
    std::optional<SPrintTarget> target_;
    std::uint32_t resolution_ = 600;
    Paper paper_;
    PageSet page_set_ = PageSet::All;
    std::u16string range_;
    ScaleMode scale_mode_ = ScaleMode::ShrinkToArea;
    bool is_reversed_ = false;
    bool rotates_ = true;
    bool centers_ = true;
    PrintMode print_mode_ = PrintMode::Default;
    std::uint32_t draw_options_ = 0;
    // Has no initial value here, unlike the settings around it, so the constructor must set it
    // before GetRenderFlags is called.
    std::uint32_t render_flags_;
    bool chooses_paper_ = false;
};

} // namespace QV::Print
