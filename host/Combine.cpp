#include "Commands.h"
#include "Errors.h"
#include "Output.h"

#include "base/Unicode.h"
#include "pdf/core/DocumentEx.h"
#include "pdf/core/document/FileRef.h"
#include "pdf/navigation/files/EmbeddedFiles.h"
#include "platform/Application.h"
#include "platform/documents/Combiner.h"

#include <algorithm>
#include <filesystem>
#include <set>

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

/// "plan (2).pdf" for a second "plan.pdf".
static std::u16string FindFreeName(const std::u16string& name, const std::set<std::u16string>& taken)
{
    const std::size_t dot = std::min(name.rfind(u'.'), name.size());
    std::u16string free = name;
    for (unsigned number = 2; taken.contains(free); ++number) {
        const std::string text = " (" + std::to_string(number) + ")";
        free = name.substr(0, dot) + std::u16string(text.begin(), text.end()) + name.substr(dot);
    }
    return free;
}

/// False where not all of it can be read; then `data` has what can.
static bool ReadFile(const PDF::IFileRef& file, const StreamPtr& data)
{
    try {
        file.WriteData(data);
        return data->GetSize() >= file.GetSize();
    } catch (const CException& error) {
        if (error.GetCode() == Error::OutOfMemory || error.GetCode() == Error::OutOfSpace) throw;
        return false;
    }
}

static void CopyFile(PDF::IFileRef& target, const PDF::IFileRef& source, const StreamPtr& data)
{
    if (const auto description = source.GetDescription()) target.SetDescription(*description);
    if (const auto address = source.GetURL()) return target.SetURL(*address);
    target.Embed(data, true);
    if (const auto type = source.GetMimeType()) target.SetMimeType(*type);
}

/// What is attached to the document as a whole, such as the data of an invoice, which no page brings along. What it was
/// to its document ("Alternative") it isn't to all of them, so that isn't copied.
static void AppendFiles(PDF::IDocumentEx& target, PDF::IDocumentEx& source, const std::string& path)
{
    const auto files = source.GetEmbeddedFiles();
    const std::uint32_t count = files ? files->GetCount() : 0;
    if (count == 0) return;
    const auto attached = target.GetEmbeddedFiles();
    std::set<std::u16string> taken;
    for (std::uint32_t index = 0; index < attached->GetCount(); ++index) taken.insert(attached->GetFileName(index));
    for (std::uint32_t index = 0; index < count; ++index) {
        const std::u16string key = files->GetFileName(index);
        const ISmartPtr<PDF::IFileRef> file = files->GetFile(key);
        if (!file) continue;
        std::u16string name = file->GetFileName().value_or(key);
        if (name.empty()) name = key.empty() ? u"file" : key;
        const StreamPtr data = EntryPoint()->GetFactory().CreateMemoryStream();
        if (!file->GetURL() && !ReadFile(*file, data)) {
            TellMissing(path, "not all of an attached file can be read: " + ToUtf8(name));
            if (data->GetSize() == 0) continue;
        }
        name = FindFreeName(name, taken);
        CopyFile(*attached->CreateFile(name), *file, data);
        taken.insert(name);
    }
}

void CombineDocuments(const CArguments& arguments)
{
    const std::string path = GetPDFTarget(arguments);
    const ISmartPtr<PDF::IDocumentEx> combined = EntryPoint()->GetFactory().CreatePDFDocument();
    for (const std::string& file : arguments.GetFiles())
        ForFile(file, [&] {
            const ISmartPtr<PDF::IDocumentEx> document = OpenDocument(arguments, file);
            std::error_code error;
            if (std::filesystem::equivalent(file, path, error)) CheckSignatures(*document, file);
            Append(*combined, *document);
            AppendFiles(*combined, *document, file);
        });
    WriteDocument(*combined, path, false);
}

} // namespace Host
