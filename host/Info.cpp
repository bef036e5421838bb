/*
 * Prints what is known of a document: its properties, protection, signatures and page sizes.
 * ShowInfo first tries the file as an XPS package, and takes it as a PDF document when that gives
 * null. Both ways end in ShowPageSizes, which gets a function for the size of a page and the
 * number of its units in an inch, so that it needs to know neither format.
 */
#include "Commands.h"

#include "XPS.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/document/DocProperties.h"
#include "pdf/core/security/Security.h"
#include "pdf/core/signatures/Signatures.h"
#include "xps/Properties.h"

namespace Host {

using namespace QV;

namespace {

// Pages of the same size that follow each other share a line. With A4, A4 and A5, page 2 ends the
// first run, since page 3 differs, and the lines are for "1-2" and "3".
template<class GetSize>
void ShowPageSizes(std::uint32_t count, double units_per_inch, GetSize&& get_size)
{
    Print("Pages:      %u\n", count);
    qv_size size;
    for (std::uint32_t index = 0, first = 0; index < count; ++index) {
        if (index == first) size = get_size(index);
        // The test for the last page has to come first: it keeps get_size from being asked for a
        // page behind the end.
        const bool is_last = index + 1 == count || !(get_size(index + 1) == size);
        if (!is_last) continue;
        const std::string range =
            first == index ? std::to_string(first + 1) : std::to_string(first + 1) + "-" + std::to_string(index + 1);
        // In a PDF document, 595 x 842 units at 72 per inch give 210 x 297 mm.
        Print("  %-9s %.0f x %.0f mm\n", range.c_str(), size.width * 25.4 / units_per_inch,
              size.height * 25.4 / units_per_inch);
        // The next turn finds index equal to first and fetches the size for the new run.
        first = index + 1;
    }
}

const char* DescribeProtection(PDF::IDocSecurity& security)
{
    switch (security.GetLoadedSecurityKind()) {
    case PDF::SecurityKind::None: return "none";
    case PDF::SecurityKind::Password: return "password";
    case PDF::SecurityKind::PublicKey: return "certificates";
    default: return "of another program";
    }
}

void ShowText(const char* label, const std::optional<std::u16string>& text)
{
    // A property that is missing gives no line at all. The label takes 11 columns and a blank, so
    // that values stand below those of the lines with fixed labels.
    if (text) Print("%-11s %s\n", label, ToLine(*text).c_str());
}

void ShowXPSInfo(XPS::IPackageEx& package)
{
    if (const XPS::ICoreProperties* properties = package.GetCoreProperties()) {
        ShowText("Title:", properties->GetTitle());
        ShowText("Author:", properties->GetCreator());
    }
    Print("Format:     %s\n", package.GetFormat() == XPS::Format::XPS ? "XPS" : "OpenXPS");
    Print("Documents:  %u\n", package.GetDocumentSequence().GetDocumentCount());
    unsigned signatures = 0;
    XPS::ISignatures& list = package.GetSignatures();
    // Signatures are reached one from the other here, so they are counted by walking through them.
    for (auto signature = list.GetFirstSignature(); signature; signature = list.GetNextSignature(*signature))
        ++signatures;
    Print("Signatures: %u\n", signatures);
    constexpr double units_per_inch = 96;
    ShowPageSizes(package.GetPageCount(), units_per_inch, [&](std::uint32_t index) {
        const ISmartPtr<XPS::IDocumentEx> document = package.GetDocumentOfPage(index);
        const ISmartPtr<XPS::IPageEx> page = document->GetPage(index);
        return qv_size(page->GetWidth(), page->GetHeight());
    });
}

} // namespace

void ShowInfo(const CArguments& arguments)
{
    // An XPS package is described as it is, with its own format and documents, and not as the PDF
    // file that could be made of it.
    if (const ISmartPtr<XPS::IPackageEx> package = OpenXPS(arguments.GetFile())) return ShowXPSInfo(*package);
    const ISmartPtr<PDF::IDocumentEx> document = OpenDocument(arguments);
    PDF::IDocProperties& properties = document->GetProperties();
    // The label with its colon is a temporary string, which lives until ShowText has returned.
    for (const char* key : {"Title", "Author", "Producer"})
        ShowText((std::string(key) + ":").c_str(), properties.GetInfoText(DecodeName(key)));
    Print("Version:    %s\n", ToUtf8(properties.GetVersion()).c_str());
    Print("Protection: %s\n", DescribeProtection(properties.GetSecurity()));
    Print("Linearized: %s\n", properties.IsLinearized() ? "yes" : "no");
    Print("Revisions:  %u\n", properties.GetRevisionCount());
    Print("Signatures: %zu\n", properties.GetSignatures().size());
    PDF::IPages& pages = *document->GetPages();
    ShowPageSizes(pages.GetCount(), 72, [&](std::uint32_t index) { return pages.GetPage(index)->GetDisplaySize(); });
}

} // namespace Host
