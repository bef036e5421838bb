// What the module for barcodes offers to `codecs/barcodes`.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace QV::Barcode {

/// Numbers as the library behind the module has them.
struct SSymbolSettings {
    int symbology = 0;
    int option_1 = -1;
    int option_2 = 0;
    int option_3 = 0;
};

/// The squares of a symbol, one byte each, row by row; 1 is dark.
struct SModules {
    std::uint32_t columns = 0;
    std::uint32_t rows = 0;
    std::vector<std::uint8_t> dark;
};

/// No function throws, but for memory that runs out.
struct BarcodesModule {
    static constexpr const char* Name = "barcodes";
    static constexpr std::uint32_t Version = 1;

    std::uint32_t version;
    /// Nothing for what the symbol can't hold.
    std::optional<SModules> (*encode)(const SSymbolSettings& settings, std::string_view bytes);
    /// Finds a symbol of one kind, 1 to 3 as `Barcode.h` numbers them, in a grey picture. Answers UTF-8.
    std::optional<std::string> (*decode)(std::uint32_t kind, const std::uint8_t* pixels, std::uint32_t width,
                                         std::uint32_t height);
};

} // namespace QV::Barcode
