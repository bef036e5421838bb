// Small libraries beside the main one, opened at first use: what costs much to start, and what few programs need.
#pragma once

#include <cstdint>
#include <string>

namespace QV::OS {

/// Where the library's modules and resource packs lie, with a "/" at its end: beside it, or in a folder of their own
/// there, as an installation has them. Empty when it can't be told.
std::string GetLibraryFolder();

/// The table of a module, null when the module is missing or has another version. It stays open until the process ends.
const void* OpenModuleTable(const char* name, std::uint32_t version);

/// A table is a plain struct of functions with two constants, `Name` and `Version`, and `std::uint32_t version` as its
/// first member. The module exports it through the function `GetModuleTable`.
template<class Table>
const Table* OpenModule()
{
    static const Table* table = static_cast<const Table*>(OpenModuleTable(Table::Name, Table::Version));
    return table;
}

} // namespace QV::OS
