/*
 * Picks orientation and resolution out of TIFF-like camera data. `FindValue` searches the first
 * directory for a tag, and `CNumbers` reads numbers in either byte order. Reads beyond the end
 * give 0, so short data and missing tags need no errors and lead to the defaults.
 */
#include "system/imaging/CameraData.h"

namespace QV::Imaging {

namespace {

/// Numbers in the byte order of the file; 0 behind its end.
class CNumbers {
public:
    explicit CNumbers(std::string_view data) : data_(data), is_little_(data.starts_with("II")) {}

    std::uint32_t Get(std::size_t position, std::size_t size) const
    {
        // Subtracts rather than adds, because `position` may be the largest number there is when
        // `FindValue` found nothing, and a sum would wrap.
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

/// Where the value of an entry stands; behind the end for none.
std::size_t FindValue(const CNumbers& numbers, std::uint32_t tag)
{
    constexpr std::size_t entry_size = 12;
    const std::size_t directory = numbers.Get(4, 4), count = numbers.Get(directory, 2);
    for (std::size_t index = 0; index < count; ++index) {
        const std::size_t entry = directory + 2 + index * entry_size;
        if (numbers.Get(entry, 2) == tag) return entry + 8;
    }
    return std::size_t(-1);
}

} // namespace

std::uint32_t ReadOrientation(std::string_view camera_data)
{
    constexpr std::uint32_t upright = 1, last = 8, tag = 0x0112;
    const CNumbers numbers(camera_data);
    // A missing tag gives 0, which is out of range and so means upright.
    const std::uint32_t orientation = numbers.Get(FindValue(numbers, tag), 2);
    return orientation >= upright && orientation <= last ? orientation : upright;
}

std::optional<std::pair<double, double>> ReadResolution(std::string_view camera_data)
{
    constexpr std::uint32_t across = 0x011A, down = 0x011B, unit = 0x0128, no_unit = 1, centimetre = 3;
    const CNumbers numbers(camera_data);
    const auto read = [&](std::uint32_t tag) {
        // The entry holds only the place of a fraction, two numbers of 4 bytes. Place 0 means a
        // missing tag; without that test the first bytes of the data would pass for a fraction.
        const std::size_t place = numbers.Get(FindValue(numbers, tag), 4);
        const std::uint32_t divisor = numbers.Get(place + 4, 4);
        return place && divisor ? double(numbers.Get(place, 4)) / divisor : 0;
    };
    const double x = read(across), y = read(down);
    const std::uint32_t kind = numbers.Get(FindValue(numbers, unit), 2);
    // A missing unit reads as 0 and counts as inches.
    if (!(x > 1 && y > 1) || kind == no_unit) return {};
    // 118 dots per centimetre are 299.72 per inch.
    const double factor = kind == centimetre ? 2.54 : 1;
    return std::pair(x * factor, y * factor);
}

} // namespace QV::Imaging
