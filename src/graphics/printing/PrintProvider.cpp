#include "graphics/printing/PrintProvider.h"

#include "base/Ascii.h"
#include "base/Unicode.h"
#include "graphics/printing/PrintControl.h"
#include "pdf/core/AnnotationTypes.h"
#include "platform/Log.h"
#include "system/Printers.h"

#include <numeric>

namespace QV::Print {

constexpr double UnitsPerInch = 96;

namespace {

/// One page or one range between two separators.
struct SRangeItem {
    std::uint32_t first = 0;
    /// Nothing stands behind the "-": up to the last page.
    std::optional<std::uint32_t> last;
    bool is_range = false;
};

void SkipBlanks(std::u16string_view& text)
{
    while (text.starts_with(u' ')) text.remove_prefix(1);
}

std::optional<std::uint32_t> ReadNumber(std::u16string_view& text)
{
    constexpr std::uint32_t largest = 100'000'000;
    if (text.empty() || !Ascii::IsDigit(text[0])) return std::nullopt;
    std::uint32_t number = 0;
    for (; !text.empty() && Ascii::IsDigit(text[0]); text.remove_prefix(1))
        number = std::min(largest, number * 10 + (text[0] - u'0'));
    return number;
}

std::optional<SRangeItem> ReadItem(std::u16string_view text)
{
    SRangeItem item;
    SkipBlanks(text);
    const std::optional<std::uint32_t> first = ReadNumber(text);
    item.first = first.value_or(1);
    SkipBlanks(text);
    item.is_range = text.starts_with(u'-');
    if (item.is_range) {
        text.remove_prefix(1);
        SkipBlanks(text);
        item.last = ReadNumber(text);
        SkipBlanks(text);
    }
    return text.empty() && (first || item.is_range) ? std::optional(item) : std::nullopt;
}

void AddPages(const SRangeItem& item, std::uint32_t count, std::vector<std::uint32_t>& pages)
{
    if (!item.is_range) {
        if (item.first >= 1 && item.first <= count) pages.push_back(item.first - 1);
        return;
    }
    const std::uint32_t last = item.last.value_or(count);
    if ((item.first == 0 && last == 0) || (item.first > count && last > count)) return;
    const std::uint32_t from = std::clamp(item.first, 1u, count), to = std::clamp(last, 1u, count);
    for (std::uint32_t page = from; page != to; from < to ? ++page : --page) pages.push_back(page - 1);
    pages.push_back(to - 1);
}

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

std::vector<std::uint32_t> ParsePageRange(std::u16string_view text, std::uint32_t page_count)
{
    std::vector<std::uint32_t> pages;
    for (bool has_more = page_count != 0; has_more;) {
        const std::size_t end = std::min(text.find_first_of(u",;"), text.size());
        const std::optional<SRangeItem> item = ReadItem(text.substr(0, end));
        if (!item) return {};
        AddPages(*item, page_count, pages);
        has_more = end < text.size();
        text.remove_prefix(has_more ? end + 1 : end);
    }
    return pages;
}

CPrintProvider::CPrintProvider(const ISmartPtr<Viewer::IDocumentProvider>& document, const SPrintTarget& target)
    : document_(document),
      target_(target)
{
    if (!document_ || document_->GetPageCount() == 0) ThrowError(Error::InvalidUse);
    Log::WriteLine(3, "Prepare print of [", target.job_name, "] to [", target.printer_name,
                   target.output ? "] as a stream" : "]");
    ReadPaper();
}

/// A stream needs no printer: without one it gets pages of the usual size.
void CPrintProvider::ReadPaper()
{
    constexpr qv_size a4(210 / 25.4 * UnitsPerInch, 297 / 25.4 * UnitsPerInch);
    const std::optional<OS::SPrinterInfo> printer =
        OS::GetPrinterInfo(ToUtf8(target_->printer_name), target_->printer_settings);
    if (!printer && !target_->output) {
        Log::WriteLine(2, "OpenPrinter failed: ", target_->printer_name);
        ThrowError(Error::OutOfRange);
    }
    if (!printer) {
        paper_ = a4;
        printable_ = {0, 0, a4.width, a4.height};
        return;
    }
    resolution_ = printer->resolution;
    const double scale = UnitsPerInch / resolution_;
    const qv_rect& area = printer->printable;
    Log::WriteLine(5, "PRINTER: ", resolution_, " * ", printer->paper.width, " x ", printer->paper.height);
    Log::WriteLine(5, "PA ", area.x, ", ", area.y, ", ", area.width, ", ", area.height);
    paper_ = {printer->paper.width * scale, printer->paper.height * scale};
    printable_ = {area.x * scale, area.y * scale, area.width * scale, area.height * scale};
}

void CPrintProvider::SetPageRange(std::u16string_view range)
{
    if (page_set_ != PageSet::Range) ThrowError(Error::InvalidUse);
    if (range.empty()) ThrowError(Error::InvalidParam);
    range_ = range;
}

std::vector<std::uint32_t> CPrintProvider::GetSheets()
{
    const std::uint32_t count = document_->GetPageCount();
    std::vector<std::uint32_t> pages;
    if (page_set_ == PageSet::Range) {
        pages = ParsePageRange(range_, count);
    } else {
        const std::uint32_t first = page_set_ == PageSet::Even ? 1 : 0, step = page_set_ == PageSet::All ? 1 : 2;
        for (std::uint32_t page = first; page < count; page += step) pages.push_back(page);
    }
    if (is_reversed_) std::reverse(pages.begin(), pages.end());
    return pages;
}

/// Where a page lies on its sheet.
qv_matrix CPrintProvider::PlacePage(std::uint32_t page)
{
    const double to_paper = UnitsPerInch / document_->GetUnitsPerInch();
    qv_size size = document_->GetPageSize(page);
    size = {size.width * to_paper, size.height * to_paper};
    // Square ones fit either way.
    const bool is_turned = rotates_ && (paper_.width - paper_.height) * (size.width - size.height) < 0;
    if (is_turned) std::swap(size.width, size.height);

    const bool fits_area = scale_mode_ == ScaleMode::FitArea || scale_mode_ == ScaleMode::ShrinkToArea;
    const qv_rect area = fits_area ? printable_ : qv_rect(0, 0, paper_.width, paper_.height);
    const bool is_too_large = size.width > area.width || size.height > area.height;
    const bool is_fitted = scale_mode_ == ScaleMode::FitArea || scale_mode_ == ScaleMode::FitPaper ||
                           (is_too_large && scale_mode_ != ScaleMode::ActualSize);
    const double scale = is_fitted ? std::min(area.width / size.width, area.height / size.height) : 1;
    const double x = area.x + (centers_ ? (area.width - scale * size.width) / 2 : 0);
    const double y = area.y + (centers_ ? (area.height - scale * size.height) / 2 : 0);
    return document_->GetPageMatrix(page, scale, is_turned ? 90 : 0, x, y, UnitsPerInch);
}

void CPrintProvider::Print(IPrintProgress* progress)
{
    constexpr std::uint32_t for_printing = 0x4000000;
    if (!target_) ThrowError(Error::InvalidUse);
    const PrintEvents events(document_->GetSourceDocument());
    const std::vector<std::uint32_t> sheets = GetSheets();
    if (sheets.empty()) ThrowError(Error::InvalidParam);
    const SPrintTarget target = *std::exchange(target_, std::nullopt);
    const auto control = MakeRef<CPrintControl>(OpenPrintJob(target), resolution_);
    control->SetPageSetup(paper_);
    Log::WriteLine(3, "Start print ", sheets.size(), " sheet(s)");
    for (std::uint32_t sheet = 0; sheet < sheets.size(); ++sheet) {
        const std::uint32_t page = sheets[sheet];
        if (progress && !progress->OnSheet(page, sheet, std::uint32_t(sheets.size()))) {
            Log::WriteLine(2, "Print canceled");
            break;
        }
        const ISmartPtr<Graphics::IDrawingContextEx> context = control->StartPage();
        try {
            // Of the annotations only the fields of forms belong on paper.
            bool goes_on =
                document_->DrawPageEx(page, *context, PlacePage(page), for_printing, PDF::AnnotationType::Widget);
            while (goes_on) goes_on = context->ContinueRendering(false);
        } catch (const CException&) {
            // The other pages are wanted all the same.
            Log::WriteLine(2, "Page printing failed");
        }
        control->EndPage();
    }
    control->Finish();
    Log::WriteLine(4, "Print ended");
}

} // namespace QV::Print
