#include "pdf/content/images/ArchiveJpx.h"

#include <cstddef>
#include <cstdint>

namespace QV::PDF {

namespace {

std::uint64_t ReadNumber(std::string_view bytes, std::size_t place, std::size_t size)
{
    std::uint64_t number = 0;
    for (std::size_t index = place; index < place + size && index < bytes.size(); ++index)
        number = number << 8 | std::uint8_t(bytes[index]);
    return number;
}

/// Such files consist of boxes with a name and a length.
template<class Take>
void ForEachBox(std::string_view data, Take take)
{
    while (data.size() >= 8) {
        constexpr std::uint64_t up_to_end = 0, long_form = 1;
        std::uint64_t length = ReadNumber(data, 0, 4);
        const std::size_t header = length == long_form ? 16 : 8;
        if (length == up_to_end) length = data.size();
        if (length == long_form) length = ReadNumber(data, 8, 8);
        if (length < header || length > data.size()) return;
        take(data.substr(4, 4), data.substr(header, std::size_t(length) - header));
        data.remove_prefix(std::size_t(length));
    }
}

struct SHeader {
    std::uint64_t channels = 0, transparent = 0;
    bool has_one_depth = true;
    std::uint32_t spaces = 0, best_spaces = 0;
    bool has_odd_space = false;

    void Take(std::string_view name, std::string_view box)
    {
        if (name == "ihdr") channels = ReadNumber(box, 8, 2);
        if (name == "bpcc") has_one_depth = box.find_first_not_of(box.substr(0, 1)) == box.npos;
        if (name == "cdef")
            for (std::size_t row = 2; row + 6 <= box.size(); row += 6) transparent += ReadNumber(box, row + 2, 2) != 0;
        if (name != "colr") return;
        constexpr std::uint64_t listed = 1, last_known = 3, appearance_model = 19;
        const std::uint64_t method = ReadNumber(box, 0, 1);
        ++spaces;
        best_spaces += ReadNumber(box, 2, 1) == 1;
        has_odd_space |=
            method < listed || method > last_known || (method == listed && ReadNumber(box, 3, 4) == appearance_model);
    }
};

} // namespace

bool IsArchiveJpx(std::string_view file, bool has_color_space)
{
    SHeader header;
    ForEachBox(file, [&](std::string_view name, std::string_view box) {
        if (name == "jp2h")
            ForEachBox(box, [&](std::string_view inner, std::string_view data) { header.Take(inner, data); });
    });
    // Referees count transparency among the colours.
    for (const std::uint64_t count : {header.channels, header.channels - header.transparent})
        if (count != 1 && count != 3 && count != 4) return false;
    if (!header.has_one_depth) return false;
    return has_color_space ||
           (header.spaces && !header.has_odd_space && (header.spaces == 1 || header.best_spaces == 1));
}

} // namespace QV::PDF
