// Printers of this machine.
#pragma once

#include "base/Geometry.h"
#include "system/ByteStream.h"

#include <cstdint>
#include <optional>
#include <string>

namespace QV::OS {

/// A sheet as pages lie on it, in the printer's pixels: on its side when the settings ask for landscape.
struct SPrinterInfo {
    /// Dots per inch.
    std::uint32_t resolution = 600;
    qv_size paper;
    qv_rect printable;
};

/// Settings are text, such as "copies=2 sides=two-sided-long-edge", with the names that printers have for their
/// options. What isn't named is as the printer has it. Nothing for a printer that isn't there, or where nothing can be
/// printed.
std::optional<SPrinterInfo> GetPrinterInfo(const std::string& printer, const std::string& settings = {});

struct SPrintJob {
    std::string printer;
    std::string title;
    std::string settings;
    /// Of all its pages, in units of 1/96 inch.
    qv_size paper;
    /// A PDF file.
    IByteSource* file = nullptr;
};

/// Puts a job into the printer's queue. Code 0x4001 when that fails.
void Print(const SPrintJob& job);

} // namespace QV::OS
