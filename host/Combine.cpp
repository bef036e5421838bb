#include "Commands.h"
#include "Errors.h"
#include "Output.h"

#include "platform/Application.h"
#include "platform/documents/Combiner.h"

#include <filesystem>

namespace Host {

using namespace QV;

/// The pages behind those that are there, with everything that belongs to them.
static void Append(PDF::IDocumentEx& target, PDF::IDocumentEx& source)
{
    constexpr std::uint32_t everything =
        CombineFlag::Destinations | CombineFlag::Outline | CombineFlag::Form | CombineFlag::Layers | CombineFlag::Links;
    constexpr std::uint32_t all_annotations = 0x0FFFFFFF;
    target.BeginAppend(source, everything);
    target.AppendPages(target.GetPages()->GetCount(), all_annotations, nullptr);
    target.EndAppend();
}

void CombineDocuments(const CArguments& arguments)
{
    const std::string path = GetPDFTarget(arguments);
    const ISmartPtr<PDF::IDocumentEx> combined = EntryPoint()->GetFactory().CreatePDFDocument();
    for (const std::string& file : arguments.GetFiles())
        ForFile(file, [&] {
            const ISmartPtr<PDF::IDocumentEx> document = OpenDocument(arguments, file);
            ShareBudget(*document, file);
            std::error_code error;
            if (std::filesystem::equivalent(file, path, error)) CheckSignatures(*document, file);
            Append(*combined, *document);
        });
    WriteDocument(*combined, path, false);
}

} // namespace Host
