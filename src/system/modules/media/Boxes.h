// The boxes that MP4 files consist of: a size, a name of four letters, then numbers or more boxes.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace QV::Films {

/// How many of a file are looked at. Hours of film in fragments have some ten thousand.
constexpr int MostBoxes = 1'000'000;

/// The highest byte comes first. What lies behind the end reads as 0.
inline std::uint64_t GetNumber(std::string_view data, std::uint64_t place, int size)
{
    std::uint64_t value = 0;
    for (; size > 0; --size, ++place) value = value << 8 | (place < data.size() ? std::uint8_t(data[place]) : 0u);
    return value;
}

inline void PutNumber(std::string& data, std::uint64_t value, int size)
{
    while (size-- > 0) data.push_back(char(value >> 8 * size));
}

struct SBox {
    std::string_view name;
    std::string_view content;
};

/// Size of a box with its header, and of that; nothing for what can't be one. `rest`: from there to the end of what
/// holds it.
struct SBoxSize {
    std::uint64_t whole, header;
};
inline std::optional<SBoxSize> ReadBoxSize(std::string_view start, std::uint64_t rest)
{
    std::uint64_t size = GetNumber(start, 0, 4), header = 8;
    if (size == 1) size = GetNumber(start, 8, 8), header = 16;
    // The last one may leave it open.
    if (size == 0) size = rest;
    if (size < header || size > rest) return std::nullopt;
    return SBoxSize{size, header};
}

inline std::vector<SBox> ListBoxes(std::string_view data)
{
    std::vector<SBox> boxes;
    while (const auto size = ReadBoxSize(data, data.size())) {
        boxes.push_back({data.substr(4, 4), data.substr(size->header, size->whole - size->header)});
        data.remove_prefix(size->whole);
    }
    return boxes;
}

/// The content of the first one of that name; empty without one.
inline std::string_view FindBox(std::string_view data, std::string_view name)
{
    for (const SBox& box : ListBoxes(data))
        if (box.name == name) return box.content;
    return {};
}

inline std::string MakeBox(std::string_view name, std::string_view content)
{
    constexpr std::uint32_t header = 8;
    std::string box;
    PutNumber(box, content.size() + header, 4);
    return box.append(name).append(content);
}

} // namespace QV::Films
