/*
 * Lays out selected pages in two cells per sheet, either in reading order or so that the printed
 * leaves can be folded into a booklet. The setters or VisitSettings fill in sheet, margins and the
 * two sides, and MakeSheets reads them when the layout is made. It finds the page for a cell, has
 * FitPage compute the matrix and passes both to PlacePage.
 */
#include "composed/sheets/BookletProvider.h"

#include "composed/sheets/Fitting.h"

namespace QV::Layout {

void CBookletProvider::SetSheet(const qv_size& size, const SMargins& margins, double left_inner, double right_inner)
{
    // Covers the outer margins only; GetCell copes with inner margins that leave no width.
    CheckSheet(size, margins);
    size_ = size;
    margins_ = margins;
    sides_[0].inner_margin = left_inner;
    sides_[1].inner_margin = right_inner;
}

void CBookletProvider::SetAlignment(FitMode mode, Alignment left_horizontal, Alignment left_vertical,
                                    Alignment right_horizontal, Alignment right_vertical)
{
    sides_[0].fit = {mode, left_horizontal, left_vertical};
    sides_[1].fit = {mode, right_horizontal, right_vertical};
}

void CBookletProvider::VisitSettings(CSettings& settings)
{
    CSelectingProvider::VisitSettings(settings);
    auto& [left, right] = sides_;
    settings.VisitSheet(u"SheetSize", size_, margins_);
    settings.Visit(u"SheetMLM", left.inner_margin);
    settings.Visit(u"SheetMRM", right.inner_margin);
    settings.Visit(u"Collate", collation_);
    settings.Visit(u"Fit", left.fit.mode);
    // Both sides share one mode, which is stored once, so the right side has to follow the left
    // after loading.
    right.fit.mode = left.fit.mode;
    settings.Visit(u"AlignHL", left.fit.horizontal);
    settings.Visit(u"AlignVL", left.fit.vertical);
    settings.Visit(u"AlignHR", right.fit.horizontal);
    settings.Visit(u"AlignVR", right.fit.vertical);
    settings.Visit(u"DecoBackLeft", left.back);
    settings.Visit(u"DecoBackRight", right.back);
    settings.Visit(u"DecoOverLeft", left.over);
    settings.Visit(u"DecoOverRight", right.over);
    // Loading writes the fields directly and bypasses the check in SetSheet.
    if (settings.IsLoading()) CheckSheet(size_, margins_);
}

qv_rect CBookletProvider::GetCell(bool right) const
{
    const double inner = sides_[right].inner_margin, outer = right ? margins_.right : margins_.left;
    // On a sheet 842 wide with outer margins of 20 and inner ones of 10, the left cell runs from
    // 20 to 411 and the right one from 431 to 822.
    const double x = right ? size_.width / 2 + inner : outer;
    return {x, margins_.top, std::max(1.0, size_.width / 2 - inner - outer),
            size_.height - margins_.top - margins_.bottom};
}

Sheets CBookletProvider::MakeSheets(const CSourcePages& source)
{
    const std::vector<std::uint32_t> pages = SelectPages(source);
    const auto count = std::uint32_t(pages.size());
    const bool is_folded = collation_ == Collation::Booklet || collation_ == Collation::BookletToo;
    if (!is_folded && collation_ != Collation::Pairs) return {};
    // A folded leaf has four pages on two sheets, so the count is rounded up to whole leaves: 5
    // pages give 4 sheets, as pairs only 3.
    const std::uint32_t sheet_count = is_folded ? (count + 3) / 4 * 2 : (count + 1) / 2;
    CheckSheetCount(sheet_count, source.GetCount());
    Sheets sheets;
    for (std::uint32_t number = 0; number < sheet_count; ++number) {
        const ISmartPtr<CPage>& sheet = sheets.emplace_back(MakeSheet(size_));
        for (const bool right : {false, true}) {
            // Front and back of a leaf are two sheets; the first pages lie on the right of the fronts.
            const bool counts_from_end = (number % 2 == 0) != right;
            // With 8 pages in a booklet the sheets hold positions 7 and 0, 1 and 6, 5 and 2, 3 and
            // 4, left before right.
            const std::uint32_t position = !is_folded        ? 2 * number + right
                                           : counts_from_end ? 2 * sheet_count - 1 - number
                                                             : number;
            // Positions past the last page stay blank, without a placeholder. For 5 pages these
            // are 5, 6 and 7.
            if (position >= count) continue;
            const Side& side = sides_[right];
            const qv_rect cell = GetCell(right);
            const qv_matrix matrix = FitPage(source.GetSize(pages[position]), cell.GetSize(), side.fit);
            const auto place = PlacePage(*sheet, pages[position], source.GetScale(), matrix, cell);
            place->SetDecoBack(side.back);
            place->SetDecoOver(side.over);
        }
    }
    return sheets;
}

} // namespace QV::Layout
