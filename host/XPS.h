// XPS packages, which are drawn, read and printed as they are. For all else they are PDF documents like other formats.
#pragma once

#include "xps/PageEx.h"
#include "xps/SignaturesEx.h"

#include <functional>
#include <string>

namespace Host {

/// Null for a file of another kind, whatever it is called.
QV::ISmartPtr<QV::XPS::IPackageEx> OpenXPS(const std::string& file);

/// Gives `use` the page with this number in the whole package. The user hears of damaged ones, and the others go on.
void UsePage(QV::XPS::IPackageEx& package, std::uint32_t index, const std::function<void(QV::XPS::IPageEx& page)>& use);

} // namespace Host
