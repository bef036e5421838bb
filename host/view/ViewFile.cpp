#include "ViewFile.h"

#include "../Commands.h"
#include "../Errors.h"
#include "../XPS.h"
#include "FreePath.h"
#include "pdf/core/document/DocProperties.h"

namespace Host {

using namespace QV;

/// Whether all pages are there. Their markup is let go at once.
static bool IsWhole(XPS::IPackageEx& package)
{
    try {
        const std::uint32_t count = package.GetPageCount();
        for (std::uint32_t number = 0; number < count; ++number) {
            std::uint32_t index = number;
            const ISmartPtr<XPS::IDocumentEx> document = package.GetDocumentOfPage(index);
            const ISmartPtr<XPS::IPageEx> page = document->GetPage(index);
            page->GetContentBox();
            page->Unload();
        }
        return count > 0;
    } catch (const CException&) {
        return false;
    }
}

/// Null for packages that are better left alone: an edit would end their signatures, and damaged ones show as much as
/// there is when they become PDF documents.
static ISmartPtr<XPS::IPackageEx> OpenForEdits(const std::string& file)
{
    ISmartPtr<XPS::IPackageEx> package = OpenXPS(file);
    return package && IsWhole(*package) && !package->GetSignatures().GetFirstSignature() ? package : nullptr;
}

CViewFile::CViewFile(const CArguments& arguments) : path_(arguments.GetFile()), package_(OpenForEdits(path_))
{
    if (package_) return;
    pdf_ = OpenDocument(arguments);
    // Making it a PDF document, or mending it, was no edit of the user's.
    pdf_->GetProperties().GetSaveOptions().is_modified = false;
}

IBaseDocument& CViewFile::GetDocument() const
{
    if (package_) return *package_;
    return *pdf_;
}

bool CViewFile::IsModified() const
{
    return package_ ? package_->IsModified() : pdf_->GetProperties().IsModified();
}

std::string CViewFile::GetSavePath() const
{
    return package_ || !pdf_->GetFileName().empty() ? path_ : FindFreePath(path_, ".pdf");
}

void CViewFile::Write(const std::string& path) const
{
    if (package_)
        package_->SaveFile(DecodePath(path));
    else if (pdf_->CanSaveIncrementally())
        pdf_->SaveIncrementalToFile(DecodePath(path));
    else
        pdf_->SaveToFile(DecodePath(path));
}

CViewFile::SaveResult CViewFile::Save()
{
    const std::string path = GetSavePath();
    const bool is_update = package_ || pdf_->CanSaveIncrementally();
    try {
        if (package_ && !IsModified()) ThrowError(Error::InvalidUse);
        Write(path);
    } catch (const CException& error) {
        // Saving writes what is still being edited, so that only now it is known that there was nothing.
        if (is_update && !IsModified()) return {true, "Nothing has changed"};
        return {false, Describe(error.GetCode())};
    }
    const std::string message = path == path_ ? "Saved" : "Saved as " + path;
    path_ = path;
    return {true, message};
}

} // namespace Host
