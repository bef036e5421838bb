#include "system/imaging/Orientation.h"

namespace QV::Imaging {

namespace {

/// Numbers in the byte order of the file; 0 behind its end.
class CNumbers {
public:
    explicit CNumbers(std::string_view data) : data_(data), is_little_(data.starts_with("II")) {}

    std::uint32_t Get(std::size_t position, std::size_t size) const
    {
        if (position > data_.size() || data_.size() - position < size) return 0;
        std::uint32_t number = 0;
        for (std::size_t index = 0; index < size; ++index)
            number = number << 8 | std::uint8_t(data_[position + (is_little_ ? size - 1 - index : index)]);
        return number;
    }

private:
    std::string_view data_;
    bool is_little_;
};

} // namespace

std::uint32_t ReadOrientation(std::string_view camera_data)
{
    constexpr std::uint32_t upright = 1, last = 8, tag = 0x0112;
    constexpr std::size_t entry_size = 12;
    const CNumbers numbers(camera_data);
    const std::size_t directory = numbers.Get(4, 4), count = numbers.Get(directory, 2);
    for (std::size_t index = 0; index < count; ++index) {
        const std::size_t entry = directory + 2 + index * entry_size;
        if (numbers.Get(entry, 2) != tag) continue;
        const std::uint32_t orientation = numbers.Get(entry + 8, 2);
        return orientation >= upright && orientation <= last ? orientation : upright;
    }
    return upright;
}

} // namespace QV::Imaging
