/*
 * Lays out the selected source pages one to a sheet, with a background, a header and a footer, and
 * can put a cover sheet in front of the whole layout. MakeSheets builds the sheets and queues
 * their drawings in unfitted_. Layout then calls FitDrawings, which gives the queued drawings
 * their matrices once the sheets are in the document. Should that fail, Layout takes the new
 * sheets out again and passes the exception on.
 */
#include "composed/sheets/OfficeProvider.h"

#include "composed/sheets/DecoElement.h"
#include "composed/sheets/Fitting.h"
#include "content/Objects.h"

#include <map>

namespace QV::Layout {

void COfficeProvider::SetCover(const DecoPtr& decoration, const qv_size& size)
{
    cover_ = decoration;
    cover_size_ = size;
}

ISmartPtr<Content::IRichContent> COfficeProvider::SetStrip(Strip& strip, bool enabled, Alignment alignment,
                                                           bool on_first_page, double number_width)
{
    // Enabling makes a new decoration each time, so content from an earlier call no longer belongs
    // to the strip. The caller fills in the content returned here.
    strip = {enabled ? GetDocument().CreateDecoElement() : nullptr, alignment, on_first_page, number_width};
    return enabled ? strip.decoration->GetContent() : nullptr;
}

void COfficeProvider::VisitSettings(CSettings& settings)
{
    // Saving and loading both come through here, so these names are part of the file format.
    CSelectingProvider::VisitSettings(settings);
    settings.Visit(u"CoverSize", cover_size_);
    settings.Visit(u"BackFit", background_fit_.mode);
    settings.Visit(u"BackHA", background_fit_.horizontal);
    settings.Visit(u"BackVA", background_fit_.vertical);
    settings.Visit(u"HeaderHA", header_.alignment);
    settings.Visit(u"FooterHA", footer_.alignment);
    settings.Visit(u"HeaderFP", header_.is_on_first_page);
    settings.Visit(u"FooterFP", footer_.is_on_first_page);
    settings.Visit(u"HeaderNW", header_.number_width);
    settings.Visit(u"FooterNW", footer_.number_width);
    settings.Visit(u"DecoCover", cover_);
    settings.Visit(u"DecoBack", background_);
    settings.Visit(u"Header", header_.decoration);
    settings.Visit(u"Footer", footer_.decoration);
}

/// The cover comes before everything else in the layout, wherever the pages go.
std::uint32_t COfficeProvider::Layout(std::uint32_t index)
{
    const CSourcePages source(GetDocument().GetSourceViewable());
    // A cover needs a source with pages and a positive size. Without a decoration its sheet is
    // still added.
    const bool has_cover = source.GetCount() != 0 && cover_size_.width > 0 && cover_size_.height > 0;
    std::uint32_t sheets = CSelectingProvider::Layout(index);
    if (has_cover) {
        const double scale = source.GetScale();
        const auto cover = MakeSheet({cover_size_.width * scale, cover_size_.height * scale});
        cover->SetDecoBack(cover_);
        // This moves the sheets just laid out up by one, which the indices below allow for.
        GetDocument().InsertSheets(0, {cover});
        ++sheets;
    }
    try {
        // With index 5, three pages and a cover, sheets is 4 and the last new sheet is 5 + 4 - 1 =
        // 8. Without the cover it is 7.
        if (sheets) FitDrawings(index + sheets - 1);
    } catch (...) {
        // Headers ask how many sheets there are, so these had to be there first.
        for (std::uint32_t left = sheets - has_cover; left > 0; --left)
            GetDocument().RemovePage(index + has_cover + left - 1);
        // The pages went first, from the back: 8, 7, 6 for index 5 and three pages. Taking the
        // cover earlier would have shifted them.
        if (has_cover) GetDocument().RemovePage(0);
        throw;
    }
    return sheets;
}

/// All sheets share them, and the last one has the longest numbers.
void COfficeProvider::FitDrawings(std::uint32_t last_sheet)
{
    const ISmartPtr<CPage>& sheet = GetDocument().GetSheet(last_sheet);
    const std::uint32_t page = sheet->GetPlaceholderCount() ? sheet->GetPlace(0)->GetPageIndex() : NoPage;
    // The exchange empties the queue up front, so an exception leaves no old entries in it.
    for (const Unfitted& one : std::exchange(unfitted_, {})) {
        // The texts get their numbers before the bounds are taken, as the fit depends on how wide
        // they are.
        GetDocument().PrepareDecoration(*one.placed, {last_sheet, 0, 1, page});
        // Item 0 is the composite that Place created.
        auto& composite = dynamic_cast<Content::IRichComposite&>(one.placed->GetContent()->GetObjects().GetItem(0));
        composite.SetMatrix(FitContent(one.drawing->GetContent()->GetObjectsBounds(), one.size, one.fit));
    }
}

DecoPtr COfficeProvider::Place(const DecoPtr& drawing, const SFit& fit, const qv_size& size)
{
    if (!drawing) return nullptr;
    const DecoPtr placed = GetDocument().CreateDecoElement();
    auto& composite = dynamic_cast<Content::IRichComposite&>(
        placed->GetContent()->GetObjects().CreateObject(0, Content::ObjectType::Composite));
    composite.SetRichContent(*drawing->GetContent());
    // The matrix goes on the composite and not on the drawing, so one drawing can serve sheets of
    // several sizes.
    unfitted_.push_back({placed, drawing, fit, size});
    return placed;
}

Sheets COfficeProvider::MakeSheets(const CSourcePages& source)
{
    const std::vector<std::uint32_t> pages = SelectPages(source);
    CheckSheetCount(double(pages.size()), source.GetCount());
    // Entries may be left from a run that failed before FitDrawings.
    unfitted_.clear();
    std::map<std::pair<double, double>, Placed> placed;
    Sheets sheets;
    for (const std::uint32_t page : pages) {
        const qv_size size = source.GetSize(page);
        const ISmartPtr<CPage>& sheet = sheets.emplace_back(MakeSheet(size));
        const auto place = PlacePage(*sheet, page, source.GetScale(), {}, {0, 0, size});
        // Sizes are compared exactly. Two pages of 595 by 842 share one set of drawings, and one
        // of 842 by 595 gets its own.
        const auto [found, is_new] = placed.try_emplace({size.width, size.height});
        Placed& drawings = found->second;
        if (is_new) {
            const SFit top{FitMode::None, header_.alignment, Alignment::Start};
            const SFit bottom{FitMode::None, footer_.alignment, Alignment::End};
            drawings = {Place(background_, background_fit_, size), Place(header_.decoration, top, size),
                        Place(footer_.decoration, bottom, size)};
        }
        sheet->SetDecoBack(drawings.background);
        // The header lies over the place and the footer over the sheet, as each has a single slot
        // for what lies over it. Page 0 is the first of the source, so a selection starting at
        // page 3 has both strips on its first sheet.
        if (page != 0 || header_.is_on_first_page) place->SetDecoOver(drawings.header);
        if (page != 0 || footer_.is_on_first_page) sheet->SetDecoOver(drawings.footer);
    }
    return sheets;
}

} // namespace QV::Layout
