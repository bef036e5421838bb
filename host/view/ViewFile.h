// The file in the window. PDF files and XPS packages stay what they are; of others there is a PDF document in memory.
#pragma once

#include "../Formats.h"
#include "xps/PackageEx.h"

#include <ctime>
#include <optional>
#include <tuple>

#include <sys/types.h>

namespace Host {

/// Tells one state of a file from others: its place on the disk, its size and when it was written.
using FileState = std::optional<std::tuple<dev_t, ino_t, off_t, std::time_t, long>>;

class CViewFile {
public:
    explicit CViewFile(const CArguments& arguments);

    /// The one that was opened, or saved last.
    const std::string& GetPath() const { return path_; }
    QV::IBaseDocument& GetDocument() const;
    /// Null for a package.
    const PDFDocumentPtr& GetPDF() const { return pdf_; }

    bool IsModified() const;
    /// Its own, unless that is damaged, somebody else has written it meanwhile, or nobody may. Then it is a new one,
    /// and so it is for what was made into a PDF document.
    std::string GetSavePath() const;
    struct SaveResult {
        bool is_saved;
        std::string message;
    };
    /// Behind what a PDF file has, so that signatures stay valid; what was read from a damaged one is written anew.
    SaveResult Save();

private:
    /// Why its own path won't do; empty when it does.
    std::string DescribeObstacle() const;
    void Write(const std::string& path) const;
    void WriteUpdate(const std::string& path) const;

    std::string path_;
    /// As it was read, or saved last.
    FileState state_;
    /// The damage that the document knows of is that of the file which was opened.
    bool was_saved_ = false;
    /// One of the two.
    QV::ISmartPtr<QV::XPS::IPackageEx> package_;
    PDFDocumentPtr pdf_;
};

} // namespace Host
