#include "graphics/printing/PrintProvider.h"

#include "base/Unicode.h"
#include "graphics/Limits.h"
#include "graphics/PDFRenderOptions.h"
#include "graphics/contexts/BitmapContext.h"
#include "graphics/printing/Papers.h"
#include "graphics/printing/PrintControl.h"
#include "pdf/core/AnnotationTypes.h"
#include "platform/Log.h"
#include "system/Locale.h"
#include "system/Printers.h"

#include <numeric>

namespace QV::Print {

constexpr double UnitsPerInch = 96;

namespace {

/// Tells when printing begins and ends: what is still being edited belongs on the paper.
class PrintEvents {
public:
    explicit PrintEvents(const ISmartPtr<IBaseDocument>& document) : document_(document)
    {
        Fire(DocEvent::PrintBegins);
    }
    ~PrintEvents()
    {
        try {
            Fire(DocEvent::PrintHasEnded);
        } catch (const std::exception& error) {
            Log::WriteLine(1, "The host's event sink has failed after printing ", error.what());
        }
    }
    PrintEvents(const PrintEvents&) = delete;
    PrintEvents& operator=(const PrintEvents&) = delete;

private:
    void Fire(std::uint32_t code) const
    {
        if (auto* events = QueryInterface<IBaseDocEvents>(document_.Get())) events->FireDocEvent(code);
    }
    const ISmartPtr<IBaseDocument> document_;
};

} // namespace

CPrintProvider::CPrintProvider(const ISmartPtr<Viewer::IDocumentProvider>& document, const SPrintTarget& target)
    : document_(document),
      render_flags_(PDF::AnnotationType::Widget)
{
    if (!document_ || document_->GetPageCount() == 0) ThrowError(Error::InvalidUse);
    CPrintProvider::PreparePrint(target);
}

void CPrintProvider::PreparePrint(const SPrintTarget& target)
{
    if (target.job_name.empty()) ThrowError(Error::InvalidParam);
    Log::WriteLine(3, "Prepare print of [", target.job_name, "] to [", target.printer_name,
                   target.output ? "] as a stream" : "]");
    ReadPaper(target);
    target_ = target;
    target_->output = TakeHostStream(target.output);
}

void CPrintProvider::PrepareTarget(const StreamPtr& output, const qv_size& paper, const qv_rect& printable,
                                   std::uint32_t resolution)
{
    const bool has_size = paper.width > 0 && paper.height > 0 && printable.width > 0 && printable.height > 0;
    if (!has_size || resolution == 0) ThrowError(Error::InvalidParam);
    if (output) target_ = SPrintTarget{{}, {}, {}, TakeHostStream(output)};
    paper_ = {paper, printable};
    resolution_ = resolution;
}

/// A stream needs no printer: without one it gets pages of the size that the user's country knows.
void CPrintProvider::ReadPaper(const SPrintTarget& target)
{
    const std::optional<OS::SPrinterInfo> printer =
        OS::GetPrinterInfo(ToUtf8(target.printer_name), target.printer_settings);
    if (!printer && !target.output) {
        Log::WriteLine(2, "OpenPrinter failed: ", target.printer_name);
        ThrowError(Error::OutOfRange);
    }
    if (!printer) {
        const qv_size inches = OS::GetUserPaper();
        const qv_size size(inches.width * UnitsPerInch, inches.height * UnitsPerInch);
        paper_ = {size, {0, 0, size.width, size.height}};
        return;
    }
    resolution_ = printer->resolution;
    const double scale = UnitsPerInch / resolution_;
    const qv_rect& area = printer->printable;
    Log::WriteLine(5, "PRINTER: ", resolution_, " * ", printer->paper.width, " x ", printer->paper.height);
    Log::WriteLine(5, "PA ", area.x, ", ", area.y, ", ", area.width, ", ", area.height);
    paper_ = {{printer->paper.width * scale, printer->paper.height * scale},
              {area.x * scale, area.y * scale, area.width * scale, area.height * scale}};
}

void CPrintProvider::SetPageRange(std::u16string_view range)
{
    if (page_set_ != PageSet::Range) ThrowError(Error::InvalidUse);
    if (range.empty()) ThrowError(Error::InvalidParam);
    range_ = range;
}

void CPrintProvider::SetRenderFlags(std::uint32_t flags)
{
    constexpr std::uint32_t replies = 0x10000000, popups = 0x8000;
    render_flags_ = flags & ~(replies | popups);
}

std::vector<std::uint32_t> CPrintProvider::GetSheets()
{
    const std::uint32_t count = document_->GetPageCount();
    std::vector<std::uint32_t> pages;
    if (page_set_ == PageSet::Range) {
        pages = ParsePageRange(range_, count);
    } else {
        const std::uint32_t first = page_set_ == PageSet::Even ? 1 : 0,
                            step = page_set_ == PageSet::Odd || page_set_ == PageSet::Even ? 2 : 1;
        for (std::uint32_t page = first; page < count; page += step) pages.push_back(page);
    }
    if (is_reversed_) std::reverse(pages.begin(), pages.end());
    return pages;
}

qv_size CPrintProvider::GetPageSize(std::uint32_t page)
{
    const double to_paper = UnitsPerInch / document_->GetUnitsPerInch();
    try {
        const qv_size size = document_->GetPageSize(page);
        return {size.width * to_paper, size.height * to_paper};
    } catch (const CException&) {
        // Of a page that can't be read: the others are wanted all the same.
        return {};
    }
}

CPrintProvider::Paper CPrintProvider::GetPaper(std::uint32_t page)
{
    const qv_size size = GetPageSize(page);
    if (!chooses_paper_ || !(size.width > 0) || !(size.height > 0)) return paper_;
    const qv_size chosen = ChoosePaper(size, rotates_);
    return {chosen, {0, 0, chosen.width, chosen.height}};
}

CPrintProvider::Placement CPrintProvider::PlacePage(std::uint32_t page, const Paper& paper)
{
    qv_size size = GetPageSize(page);
    // Square ones fit either way.
    const bool is_turned = rotates_ && (paper.size.width - paper.size.height) * (size.width - size.height) < 0;
    if (is_turned) std::swap(size.width, size.height);

    const bool fits_area = scale_mode_ == ScaleMode::FitArea || scale_mode_ == ScaleMode::ShrinkToArea;
    const qv_rect area = fits_area ? paper.printable : qv_rect(0, 0, paper.size.width, paper.size.height);
    const bool is_too_large = size.width > area.width || size.height > area.height;
    const bool shrinks = scale_mode_ == ScaleMode::ShrinkToArea || scale_mode_ == ScaleMode::ShrinkToPaper;
    const bool is_fitted =
        scale_mode_ == ScaleMode::FitArea || scale_mode_ == ScaleMode::FitPaper || (is_too_large && shrinks);
    const bool has_area = size.width > 0 && size.height > 0;
    const double scale = is_fitted && has_area ? std::min(area.width / size.width, area.height / size.height) : 1;
    const double width = scale * size.width, height = scale * size.height;
    const double x = area.x + (centers_ ? (area.width - width) / 2 : 0);
    const double y = area.y + (centers_ ? (area.height - height) / 2 : 0);
    return {{x, y, width, height}, scale, is_turned ? 90 : 0};
}

/// On a sheet that is shown `zoom` times as large as the paper.
void CPrintProvider::DrawPage(std::uint32_t page, const Paper& paper, Graphics::IDrawingContextEx& context,
                              std::uint32_t purpose, double zoom)
{
    const Placement place = PlacePage(page, paper);
    const qv_matrix matrix = document_->GetPageMatrix(page, place.scale * zoom, place.rotation, place.rect.x * zoom,
                                                      place.rect.y * zoom, UnitsPerInch);
    bool goes_on = document_->DrawPageEx(page, context, matrix, draw_options_ | purpose, render_flags_);
    while (goes_on) goes_on = context.ContinueRendering(false);
}

/// As fine as the printer takes it, or as memory does.
void CPrintProvider::PrintPicture(std::uint32_t page, const Paper& paper, Graphics::IDrawingContextEx& context)
{
    const double largest_side = std::max(paper.size.width, paper.size.height) / UnitsPerInch;
    const double square_inches = paper.size.width * paper.size.height / (UnitsPerInch * UnitsPerInch);
    const double dpi = std::min({double(resolution_), Drawing::Bitmap::LargestSide / largest_side,
                                 std::sqrt(Graphics::Limits::PagePixels / square_inches)});
    const auto count = [&](double side) { return std::max(1u, std::uint32_t(side * dpi / UnitsPerInch)); };
    const ISmartPtr<Graphics::CBitmapContext> picture =
        Graphics::CBitmapContext::Create(count(paper.size.width), count(paper.size.height), {dpi, dpi}, false);
    // A clear picture would need a mask beside it.
    picture->EraseBackground(CColorValue::FromBytes(ColorKind::RGB8, {255, 255, 255}), 1, true);
    picture->SetResolution(dpi);
    DrawPage(page, paper, *picture, Graphics::PDFRenderFlag::Printing, 1);
    const qv_matrix place = qv_matrix::Scaling(UnitsPerInch / dpi, UnitsPerInch / dpi);
    picture->DrawContext(context, 0, 0, &place);
}

void CPrintProvider::PrintPage(std::uint32_t page, const Paper& paper, Graphics::IDrawingContextEx& context)
{
    if (print_mode_ == PrintMode::Bitmap) return PrintPicture(page, paper, context);
    // White paper changes nothing, but cairo adds up the areas of all letters unless something lies below them.
    context.EraseBackground(CColorValue::FromBytes(ColorKind::RGB8, {255, 255, 255}), 1, true);
    DrawPage(page, paper, context, Graphics::PDFRenderFlag::Printing, 1);
}

void CPrintProvider::Print(IPrintProgress* progress)
{
    if (!target_) ThrowError(Error::InvalidUse);
    const PrintEvents events(document_->GetSourceDocument());
    const std::vector<std::uint32_t> sheets = GetSheets();
    if (sheets.empty()) ThrowError(Error::InvalidParam);
    const SPrintTarget target = *std::exchange(target_, std::nullopt);
    const auto control = MakeRef<CPrintControl>(OpenPrintJob(target), resolution_);
    Log::WriteLine(3, "Start print ", sheets.size(), " sheet(s)");
    bool is_complete = true;
    for (std::uint32_t sheet = 0; sheet < sheets.size(); ++sheet) {
        const std::uint32_t page = sheets[sheet];
        if (progress && !progress->OnSheet(page, sheet, std::uint32_t(sheets.size()))) {
            Log::WriteLine(2, "Print canceled");
            break;
        }
        const Paper paper = GetPaper(page);
        control->SetPageSetup(paper.size);
        const ISmartPtr<Graphics::IDrawingContextEx> context = control->StartPage();
        try {
            PrintPage(page, paper, *context);
        } catch (const std::exception&) {
            // The other pages are wanted all the same.
            Log::WriteLine(2, "Page printing failed");
            is_complete = false;
        }
        if (control->IsPageFull()) {
            Log::WriteLine(1, target.job_name, ": page ", page + 1,
                           " is cut off, since it shows too much for a printer");
            is_complete = false;
        }
        control->EndPage();
    }
    control->Finish();
    Log::WriteLine(4, "Print ended");
    if (!is_complete) ThrowError(Error::BreakProcessing);
}

ISmartPtr<Graphics::IBitmapData> CPrintProvider::RenderSheetBitmap(std::uint32_t sheet, std::uint32_t max_width,
                                                                   std::uint32_t max_height)
{
    const std::vector<std::uint32_t> sheets = GetSheets();
    if (sheet >= sheets.size()) return nullptr;
    const std::uint32_t page = sheets[sheet];
    const Paper paper = GetPaper(page);
    const double zoom = std::min(max_width / paper.size.width, max_height / paper.size.height);
    const auto context = Graphics::CBitmapContext::Create(std::uint32_t(std::ceil(paper.size.width * zoom)),
                                                          std::uint32_t(std::ceil(paper.size.height * zoom)),
                                                          {UnitsPerInch, UnitsPerInch}, false);
    context->EraseBackground(CColorValue::FromBytes(ColorKind::RGB8, {192, 192, 192}), 1, true);
    qv_rect shown = PlacePage(page, paper).rect;
    shown.Intersect(paper.printable);
    if (shown.width > 0 && shown.height > 0) {
        shown = {shown.x * zoom, shown.y * zoom, shown.width * zoom, shown.height * zoom};
        context->DrawRectangle(shown, {.color = CColorValue::FromBytes(ColorKind::RGB8, {255, 255, 255})}, false);
        const Drawing::ClipGuard clip(context->GetTarget(), *Drawing::Geometry::CreateRectangle(shown));
        DrawPage(page, paper, *context, Graphics::PDFRenderFlag::PrintableOnly, zoom);
    }
    return context->CreateBitmapData(false);
}

} // namespace QV::Print
