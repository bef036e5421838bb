// Web pages and plain text, laid out on A4.
#include "Console.h"
#include "Errors.h"
#include "Formats.h"

#include "base/Unicode.h"
#include "html/RichTextDocument.h"
#include "html/TextDocument.h"
#include "platform/Application.h"

namespace Host {

using namespace QV;

/// 20 mm on each side.
static XHTML::SPageSetup GetPaper()
{
    constexpr double margin = 20 / 25.4 * 72;
    return {margin, margin, margin, margin};
}

PDFDocumentPtr OpenWebPage(const CArguments&, const std::string& file)
{
    using namespace XHTML;
    const ISmartPtr<IRichTextDocumentEx> document = EntryPoint()->GetFactory().CreateRichTextDocument();
    document->SetPageSetup(GetPaper(), -1);
    IImportProvider& provider = *document->GetImportProvider(true);
    provider.SetImportFlags(ImportFlag::ShrinkPictures | ImportFlag::IdTargets);
    if (file.starts_with("http"))
        provider.ImportUrl(DecodePath(file), {}, {});
    else
        provider.ImportFile(DecodePath(file));
    document->ResolveLinks();
    return ConvertToPDF(*document);
}

PDFDocumentPtr OpenPlainText(const CArguments&, const std::string& file)
{
    const ISmartPtr<ITextDocument> document = EntryPoint()->GetFactory().CreateTextDocument();
    // Eighty letters fill a line.
    document->SetFont(u"Courier New", 400, 0, 5, 10);
    document->LoadText(EntryPoint()->GetFactory().OpenFileForReading(DecodePath(file)), GetPaper(), false, 0);
    return ConvertToPDF(*document);
}

} // namespace Host
