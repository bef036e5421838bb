// What the program can open. Whatever a file is, commands get a PDF document of it.
//
// A new format is a function that makes the document, in a file of its own here, and a row in `Formats.cpp`.
#pragma once

#include "Arguments.h"
#include "FileLook.h"
#include "pdf/core/DocumentEx.h"
#include "platform/documents/Document.h"

#include <functional>
#include <string>

namespace QV::PDF {
class IDocResources;
class IXOForm;
} // namespace QV::PDF

namespace Host {

using PDFDocumentPtr = QV::ISmartPtr<QV::PDF::IDocumentEx>;

/// Opens a PDF file, or makes a new document in memory of what another file shows.
PDFDocumentPtr OpenAnyFormat(const CArguments& arguments, const std::string& file);

/// `file` as it is; with "--password" when it is protected. The user hears when it is damaged.
PDFDocumentPtr OpenPDF(const CArguments& arguments, const std::string& file);
/// Tells the user of the damage that has come to light so far. False when there is none.
bool TellDamage(QV::PDF::IDocumentEx& document, const std::string& file);

/// Word-processing documents, workbooks and presentations; with "--password" when they are protected.
PDFDocumentPtr OpenOfficeDocument(const CArguments& arguments, const std::string& file);
/// With the pictures and style sheets that belong to it; from a file or an address.
PDFDocumentPtr OpenWebPage(const CArguments& arguments, const std::string& file);
PDFDocumentPtr OpenEPUB(const CArguments& arguments, const std::string& file);
PDFDocumentPtr OpenFB2(const CArguments& arguments, const std::string& file);
/// PalmDOC texts, MOBI and KF8 books.
PDFDocumentPtr OpenMOBI(const CArguments& arguments, const std::string& file);
PDFDocumentPtr OpenXPSAsPDF(const CArguments& arguments, const std::string& file);
PDFDocumentPtr OpenPlainText(const CArguments& arguments, const std::string& file);
/// Photographs, faxes and scans: a page for each frame. Null for what is no picture.
PDFDocumentPtr OpenPicture(const std::string& file);
PDFDocumentPtr OpenSVG(const CArguments& arguments, const std::string& file);
PDFDocumentPtr OpenFormula(const CArguments& arguments, const std::string& file);
/// On A4, as large as it fits: drawings of CAD programs don't know how large they are on paper.
PDFDocumentPtr OpenDXF(const CArguments& arguments, const std::string& file);

PDFDocumentPtr OpenMetafile(const CArguments& arguments, const std::string& file);
/// A new document whose one page is as large as the form that is made for it, times `scale`.
PDFDocumentPtr
ShowOnPage(const std::string& file,
           const std::function<QV::ISmartPtr<QV::PDF::IXOForm>(QV::PDF::IDocResources& document)>& import,
           double scale = 1);

/// Tells the user when the library has left out parts of what it read from a file, for all of them would have been too
/// much. For conversions: what commands do afterwards is left to `CSourceWatch`.
void TellAbridged(const QV::IBaseDocument& document, const std::string& file);
/// For formats whose pages are laid out: all pages with links, outline and embedded fonts. A document without pages is
/// an error.
PDFDocumentPtr ConvertToPDF(QV::IBaseDocument& document, const std::string& file);

} // namespace Host
