#include "Commands.h"
#include "Errors.h"
#include "Formats.h"
#include "SourceWatch.h"

#include "pdf/core/document/DocCollections.h"
#include "pdf/core/document/DocProperties.h"
#include "pdf/core/security/Security.h"
#include "platform/Application.h"

#include <cmath>
#include <filesystem>
#include <numeric>

namespace Host {

using namespace QV;

static void Unlock(PDF::IDocumentEx& document, const CArguments& arguments)
{
    PDF::IDocSecurity& security = document.GetProperties().GetSecurity();
    if (security.GetLoadedSecurityKind() != PDF::SecurityKind::Password) return;
    auto& protection = dynamic_cast<PDF::IPasswordSecurity&>(security.GetStandardSecurity());
    const std::u16string password = DecodeName(arguments.Get("--password"));
    const bool names_owner = arguments.Has("--owner-password");
    // It may be both passwords, and saving with the same protection takes both.
    const bool is_owner =
        protection.SetOwnerPassword(names_owner ? DecodeName(arguments.Get("--owner-password")) : password);
    // Most files that have one for the owner open without any.
    const bool is_user = protection.SetUserPassword(password) || (is_owner && protection.SetUserPassword({}));
    if (is_owner || (is_user && !names_owner)) return;
    if (names_owner || arguments.Has("--password")) throw CException(Error::AuthFailed);
    // Where only attachments are protected, the pages open all the same.
    document.GetCollections().GetCatalog();
}

ISmartPtr<PDF::IDocumentEx> OpenDocument(const CArguments& arguments)
{
    return OpenDocument(arguments, arguments.GetFile());
}

ISmartPtr<PDF::IDocumentEx> OpenDocument(const CArguments& arguments, const std::string& file)
{
    ISmartPtr<PDF::IDocumentEx> document = OpenAnyFormat(arguments, file);
    if (document->GetPages()->GetCount() == 0) throw CFileError{file, "the document has no pages"};
    CSourceWatch::Begin(document, file);
    return document;
}

constexpr std::uint32_t read_into_memory = 64 << 20;

PDFDocumentPtr OpenPDF(const CArguments& arguments, const std::string& file)
{
    ISmartPtr<PDF::IDocumentEx> document = EntryPoint()->GetFactory().CreatePDFDocument();
    document->LoadFromFile(DecodePath(file), read_into_memory);
    Unlock(*document, arguments);
    TellDamage(*document, file);
    return document;
}

bool TellDamage(PDF::IDocumentEx& document, const std::string& file)
{
    const PDF::FileDamage damage = document.GetDamage();
    if (damage == PDF::FileDamage::Repaired) TellDoubt(file, "the file is damaged: parts of it may be missing");
    if (damage == PDF::FileDamage::PagesLost)
        TellMissing(file, "the file is damaged: pages are lost, and other parts may be missing");
    return damage != PDF::FileDamage::None;
}

void DetachFromFile(PDF::IDocumentEx& document, const CArguments& arguments)
{
    // Larger ones would take many seconds, and room that temporary files may not have.
    constexpr std::uintmax_t largest_copy = 1 << 30;
    const std::u16string path = document.GetFileName();
    std::error_code error;
    const std::uintmax_t size = path.empty() ? 0 : std::filesystem::file_size(arguments.GetFile(), error);
    if (error || size <= read_into_memory || size > largest_copy) return;
    try {
        document.LoadFromFileCopy(path, read_into_memory);
    } catch (const CException&) {
        // Without room for a copy it stays as it is.
        return;
    }
    Unlock(document, arguments);
}

std::vector<std::uint32_t> ChoosePages(const CArguments& arguments, std::uint32_t count)
{
    if (count == 0) throw std::runtime_error("the document has no pages");
    if (arguments.Has("--page")) {
        const double number = arguments.GetNumber("--page", 1);
        if (number != std::floor(number)) throw CUsageError("--page takes a whole number");
        if (number > count) throw CUsageError("the last page is " + std::to_string(count));
        return {std::uint32_t(number) - 1};
    }
    std::vector<std::uint32_t> pages(count);
    std::iota(pages.begin(), pages.end(), 0);
    return pages;
}

} // namespace Host
