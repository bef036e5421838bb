// What the module for printers offers.
#pragma once

#include "system/Printers.h"

namespace QV::OS {

struct SPrintingModule {
    static constexpr const char* Name = "printing";
    static constexpr std::uint32_t Version = 2;

    std::uint32_t version;
    /// Doesn't throw. False for a printer that this machine doesn't know.
    bool (*read_printer)(const std::string& printer, const std::string& settings, SPrinterInfo& info);
    /// Throws only what reading the file does.
    bool (*print)(const SPrintJob& job);
};

} // namespace QV::OS
