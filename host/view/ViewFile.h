// The file in the window. PDF files and XPS packages stay what they are; of others there is a PDF document in memory.
#pragma once

#include "../Formats.h"
#include "xps/PackageEx.h"

namespace Host {

class CViewFile {
public:
    explicit CViewFile(const CArguments& arguments);

    /// The one that was opened, or saved last.
    const std::string& GetPath() const { return path_; }
    QV::IBaseDocument& GetDocument() const;
    /// Null for a package.
    const PDFDocumentPtr& GetPDF() const { return pdf_; }

    bool IsModified() const;
    /// Its own, or a new one beside what was made into a PDF document.
    std::string GetSavePath() const;
    struct SaveResult {
        bool is_saved;
        std::string message;
    };
    /// Behind what a PDF file has, so that signatures stay valid; damaged files are written anew.
    SaveResult Save();

private:
    void Write(const std::string& path) const;

    std::string path_;
    /// One of the two.
    QV::ISmartPtr<QV::XPS::IPackageEx> package_;
    PDFDocumentPtr pdf_;
};

} // namespace Host
