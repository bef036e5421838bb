// XPS packages, which are drawn, read and printed as they are. For all else they are PDF documents like other formats.
#pragma once

#include "xps/PageEx.h"
#include "xps/SignaturesEx.h"

#include <string>

namespace Host {

/// Null for a file of another kind, whatever it is called.
QV::ISmartPtr<QV::XPS::IPackageEx> OpenXPS(const std::string& file);

/// The page with this number in the whole package. Damaged ones are an error that names them.
QV::ISmartPtr<QV::XPS::IPageEx> GetPage(QV::XPS::IPackageEx& package, std::uint32_t index);

} // namespace Host
