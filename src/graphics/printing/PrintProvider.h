// Prints the pages of any document that shows some.
#pragma once

#include "platform/documents/DocumentProvider.h"
#include "platform/documents/PrintProvider.h"

namespace QV::Print {

/// The page indexes that a text such as "1-3;5" names, in its order; pages that aren't there are left out. Empty for a
/// text with any error in it.
std::vector<std::uint32_t> ParsePageRange(std::u16string_view text, std::uint32_t page_count);

/// Lengths are in units of 1/96 inch.
class CPrintProvider final : public CRefCounter<IPrintProvider> {
public:
    /// Codes: 0x4008 for a document without pages, 0x4003 for a printer that isn't there.
    CPrintProvider(const ISmartPtr<Viewer::IDocumentProvider>& document, const SPrintTarget& target);

    PageSet GetPageSet() const override { return page_set_; }
    void SetPageSet(PageSet set) override { page_set_ = set; }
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
    std::uint32_t GetSheetCount() override { return std::uint32_t(GetSheets().size()); }
    void Print(IPrintProgress* progress) override;

private:
    void ReadPaper();
    /// The page indexes in the order of printing.
    std::vector<std::uint32_t> GetSheets();
    qv_matrix PlacePage(std::uint32_t page);

    ISmartPtr<Viewer::IDocumentProvider> document_;
    /// Its job is used up by printing.
    std::optional<SPrintTarget> target_;
    std::uint32_t resolution_ = 600;
    qv_size paper_;
    qv_rect printable_;
    PageSet page_set_ = PageSet::All;
    std::u16string range_;
    ScaleMode scale_mode_ = ScaleMode::ShrinkToArea;
    bool is_reversed_ = false;
    bool rotates_ = true;
    bool centers_ = true;
};

} // namespace QV::Print
