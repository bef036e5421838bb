// For programs that open whatever their users have.
#pragma once

#include "pdf/core/DocumentEx.h"

#include <exception>
#include <string>
#include <vector>

namespace QV {

/// Opens a PDF file, or makes a new PDF document of what another file shows: office documents, web pages, books, XPS,
/// text, pictures, drawings. It goes by what is in the file more than by its name, and "http" addresses are fetched.
///
/// Names and passwords are UTF-8. Code 0x400B asks for a password, 0x4002 says that it is wrong.
/// `missing` hears in words what is damaged and left out while all else is there, such as one sheet of a workbook, and
/// that a PDF file had to be repaired. Don't save over a file of which it has heard.
ISmartPtr<PDF::IDocumentEx> OpenAnyFile(const std::string& file, const std::string& password = {},
                                        std::vector<std::string>* missing = nullptr);

/// What went wrong, in words for a user, whether the library has thrown it or `OpenAnyFile`.
std::string Describe(const std::exception& error);

} // namespace QV
