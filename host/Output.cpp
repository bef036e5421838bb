#include "Output.h"

#include "Errors.h"
#include "Formats.h"
#include "SourceWatch.h"
#include "base/Unicode.h"
#include "platform/Application.h"

#include <algorithm>
#include <filesystem>

namespace Host {

using namespace QV;

void ProtectSource(const std::string& path)
{
    CSourceWatch::Ask();
    if (MayLackParts(path))
        throw CFileError{path, "not replaced, since the new file may lack parts of it: name another one with -o"};
}

void ReplaceFile(const std::string& path, const std::function<void(const StreamPtr& file)>& write)
{
    ProtectSource(path);
    ForFile(path, [&] { EntryPoint()->GetFactory().ReplaceFile(DecodePath(path), write); });
}

/// Of files that people have. Others, such as "tmp" and "2024", promise nothing.
static constexpr std::string_view other_formats[] = {
    "ai",   "avif", "azw",  "azw3",  "bmp", "cer",  "crt",  "csv",  "der",  "djvu", "doc",  "docm",
    "docx", "dotx", "dwg",  "dxf",   "emf", "eml",  "eps",  "epub", "fb2",  "gif",  "heic", "htm",
    "html", "ico",  "jp2",  "jpeg",  "jpg", "json", "jxr",  "key",  "md",   "mml",  "mobi", "odg",
    "odp",  "ods",  "odt",  "oxps",  "p12", "pem",  "pfx",  "png",  "pot",  "potx", "pps",  "ppsx",
    "ppt",  "pptm", "pptx", "prc",   "ps",  "psd",  "rtf",  "svg",  "svgz", "tif",  "tiff", "txt",
    "webp", "wmf",  "xht",  "xhtml", "xls", "xlsm", "xlsx", "xltx", "xml",  "xps",  "zip"};

bool IsSource(const CArguments& arguments, const std::string& path)
{
    std::error_code error;
    return std::ranges::any_of(arguments.GetFiles(),
                               [&](const std::string& file) { return std::filesystem::equivalent(file, path, error); });
}

std::string GetPDFTarget(const CArguments& arguments)
{
    const std::string path = arguments.Require("-o");
    const std::string ending = GetNameEnding(path);
    if (std::ranges::find(other_formats, ending) != std::end(other_formats))
        throw CUsageError("this command writes PDF files: " + path + " would be none of its kind");
    // PDF files may be called anything.
    const std::string old = ending == "pdf" || !std::filesystem::exists(path) ? "" : CFileLook(path).GetStart();
    if (!old.empty() && old.find("%PDF-") == std::string::npos)
        throw CUsageError("a PDF file would take the place of " + path + ", which is none");
    return path;
}

} // namespace Host
