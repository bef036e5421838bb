/*
 * Chooses pages of a source and puts them on sheets. A provider's Layout wraps the source in
 * CSourcePages, calls MakeSheets and inserts the result only afterwards, so a check that throws in
 * between leaves the document unchanged. The selection, the conversion to points and the size
 * checks here are shared by the rules; the basic rule gives a selected page a sheet of its own
 * size.
 */
#include "composed/sheets/BaseProvider.h"

#include "composed/Limits.h"
#include "graphics/printing/PrintProvider.h"

#include <numeric>

namespace QV::Layout {

void CPageSelection::Set(PageChoice choice, std::u16string_view range, std::uint32_t page)
{
    const bool has_range = choice == PageChoice::Range || choice == PageChoice::AllButRange;
    choice_ = choice;
    // Text given with another choice is dropped, so no unused range gets into the settings.
    range_ = has_range ? range : std::u16string_view();
    page_ = page;
}

// Gives zero-based indexes, so Odd takes 0, 2, 4, which are the pages 1, 3, 5. A choice that meets
// no page gives an empty list.
std::vector<std::uint32_t> CPageSelection::Select(std::uint32_t page_count) const
{
    std::vector<std::uint32_t> pages;
    const auto add = [&](std::uint32_t first, std::uint32_t step) {
        for (std::uint32_t page = first; page < page_count; page += step) pages.push_back(page);
    };
    const auto add_one = [&](std::uint32_t page) {
        if (page < page_count) pages.push_back(page);
    };
    switch (choice_) {
    case PageChoice::All: add(0, 1); break;
    case PageChoice::Odd: add(0, 2); break;
    case PageChoice::Even:
    case PageChoice::EvenToo: add(1, 2); break;
    case PageChoice::OddAfterFirst: add(2, 2); break;
    case PageChoice::First: add_one(0); break;
    // Without pages the subtraction wraps to the largest number, which add_one rejects.
    case PageChoice::Last: add_one(page_count - 1); break;
    case PageChoice::One: add_one(page_); break;
    case PageChoice::Range: return Print::ParsePageRange(range_, page_count);
    case PageChoice::AllButRange: {
        std::vector<bool> is_left_out(page_count);
        // Indexes the flags directly and so relies on parsed pages lying below page_count.
        for (const std::uint32_t page : Print::ParsePageRange(range_, page_count)) is_left_out[page] = true;
        add(0, 1);
        std::erase_if(pages, [&](std::uint32_t page) { return is_left_out[page]; });
        break;
    }
    }
    return pages;
}

void CPageSelection::VisitSettings(CSettings& settings)
{
    settings.Visit(u"PageSet", choice_);
    settings.Visit(u"PageRange", range_);
    settings.Visit(u"PageIndex", page_);
}

qv_size CSourcePages::GetSize(std::uint32_t page) const
{
    // At 300 units per inch the scale is 0.24, so a width of 2550 becomes 612 points. Needs a
    // source, as GetScale uses the viewable unchecked.
    const double scale = GetScale();
    const qv_size size = viewable_->GetPageSize(page);
    const auto get_length = [&](double length) { return length * scale >= 0.001 ? length * scale : 1; };
    return {get_length(size.width), get_length(size.height)};
}

ISmartPtr<IPlaceholderEx> PlacePage(CPage& sheet, std::uint32_t page, double scale, const qv_matrix& matrix,
                                    const qv_rect& rect)
{
    const ISmartPtr<IPlaceholderEx> place = sheet.AddPlaceholder();
    // The scale comes first: it takes source units to points, in which the matrix counts.
    place->SetMatrix(qv_matrix::Scaling(scale, scale) * matrix);
    place->SetPageIndex(page);
    place->SetRect({rect.x, rect.y, std::max(1.0, rect.width), std::max(1.0, rect.height)});
    return place;
}

void CheckSheetCount(double sheets, std::uint32_t page_count)
{
    // Adding as double cannot wrap, and the negated comparison also refuses NaN. Five pages allow
    // up to 10005 sheets.
    if (!(sheets <= double(page_count) + Limits::SpareSheets)) ThrowError(Error::InvalidParam);
}

void CheckSheet(const qv_size& size, const SMargins& margins)
{
    constexpr double least = 10;
    // The size is tested by itself too, since negative margins could make a tiny sheet seem roomy.
    // Exactly 10 points are refused.
    const bool has_room = size.width > least && size.height > least &&
                          size.width - margins.left - margins.right > least &&
                          size.height - margins.top - margins.bottom > least;
    if (!has_room) ThrowError(Error::InvalidParam);
}

void CBasicProvider::VisitSettings(CSettings& settings)
{
    CSelectingProvider::VisitSettings(settings);
    settings.Visit(u"DecoBack", back_);
    settings.Visit(u"DecoOver", over_);
}

Sheets CBasicProvider::MakeSheets(const CSourcePages& source)
{
    const std::vector<std::uint32_t> pages = SelectPages(source);
    CheckSheetCount(double(pages.size()), source.GetCount());
    Sheets sheets;
    for (const std::uint32_t page : pages) {
        const qv_size size = source.GetSize(page);
        // The reference is good only until the next emplace_back, which may move the elements.
        const ISmartPtr<CPage>& sheet = sheets.emplace_back(MakeSheet(size));
        sheet->SetDecoBack(back_);
        sheet->SetDecoOver(over_);
        PlacePage(*sheet, page, source.GetScale(), {}, {0, 0, size});
    }
    return sheets;
}

} // namespace QV::Layout
