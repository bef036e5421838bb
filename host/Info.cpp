#include "Commands.h"

#include "pdf/content/PagesEx.h"
#include "pdf/core/document/DocProperties.h"
#include "pdf/core/security/Security.h"
#include "pdf/core/signatures/Signatures.h"

namespace Host {

using namespace QV;

namespace {

void ShowPageSizes(PDF::IPages& pages)
{
    const std::uint32_t count = pages.GetCount();
    Print("Pages:      %u\n", count);
    qv_size size;
    for (std::uint32_t index = 0, first = 0; index < count; ++index) {
        if (index == first) size = pages.GetPage(index)->GetDisplaySize();
        const bool is_last = index + 1 == count || !(pages.GetPage(index + 1)->GetDisplaySize() == size);
        if (!is_last) continue;
        const std::string range =
            first == index ? std::to_string(first + 1) : std::to_string(first + 1) + "-" + std::to_string(index + 1);
        Print("  %-9s %.0f x %.0f mm\n", range.c_str(), size.width * 25.4 / 72, size.height * 25.4 / 72);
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

} // namespace

void ShowInfo(const CArguments& arguments)
{
    const ISmartPtr<PDF::IDocumentEx> document = OpenDocument(arguments);
    PDF::IDocProperties& properties = document->GetProperties();
    for (const char* key : {"Title", "Author", "Producer"})
        if (const std::optional<std::u16string> text = properties.GetInfoText(DecodeName(key)))
            Print("%-11s %s\n", (std::string(key) + ":").c_str(), ToLine(*text).c_str());
    Print("Version:    %s\n", ToUtf8(properties.GetVersion()).c_str());
    Print("Protection: %s\n", DescribeProtection(properties.GetSecurity()));
    Print("Linearized: %s\n", properties.IsLinearized() ? "yes" : "no");
    Print("Revisions:  %u\n", properties.GetRevisionCount());
    Print("Signatures: %zu\n", properties.GetSignatures().size());
    ShowPageSizes(*document->GetPages());
}

} // namespace Host
