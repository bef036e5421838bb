#include "RecordedLength.h"

#include "Boxes.h"

#include <algorithm>
#include <bit>

namespace QV::Films {

namespace {

/// Of the elements that such files consist of: a name, a size, then a value or more elements.
namespace Name {
constexpr std::uint64_t Header = 0x1A45DFA3, Segment = 0x18538067, Info = 0x1549A966, TimestampScale = 0x2AD7B1,
                        Duration = 0x4489, Cluster = 0x1F43B675, Timestamp = 0xE7, BlockGroup = 0xA0, Block = 0xA1,
                        SimpleBlock = 0xA3;
} // namespace Name

/// Names and sizes say in their first byte how long they are: it has a 0 for each byte behind it, then a 1.
int GetLength(std::string_view data, int place)
{
    return std::countl_zero(std::uint8_t(GetNumber(data, place, 1))) + 1;
}

} // namespace

double GetRecordedLength(IByteSource& clip)
{
    std::uint64_t nanoseconds = 1'000'000, cluster = 0;
    double last = 0;
    for (std::uint64_t place = 0; place < clip.GetSize();) {
        // Name, size and all numbers that count. An hour has some hundred thousand elements.
        char bytes[32]{};
        const std::string_view data(bytes, clip.ReadAt(place, bytes, sizeof bytes));
        if (place == 0 && GetNumber(data, 0, 4) != Name::Header) return 0;
        const int name_length = GetLength(data, 0), size_length = GetLength(data, name_length);
        if (name_length > 4 || size_length > 8) break;
        const std::uint64_t size = GetNumber(data, name_length, size_length) ^ 1ull << 7 * size_length;
        const int start = name_length + size_length;
        place += start;
        const auto get_value = [&] { return GetNumber(data, start, int(std::min<std::uint64_t>(size, 8))); };
        switch (GetNumber(data, 0, name_length)) {
        case Name::Duration: return 0;
        // Their size may be unknown. What they hold comes next.
        case Name::Segment:
        case Name::Info:
        case Name::Cluster:
        case Name::BlockGroup: continue;
        case Name::TimestampScale: nanoseconds = get_value(); break;
        case Name::Timestamp: cluster = get_value(); break;
        case Name::Block:
        case Name::SimpleBlock: {
            // Behind the number of its track.
            const auto delay = std::int16_t(GetNumber(data, start + GetLength(data, start), 2));
            last = std::max(last, (double(cluster) + delay) * double(nanoseconds) / 1000);
            break;
        }
        default: break;
        }
        if (size > clip.GetSize() - place) break;
        place += size;
    }
    return last;
}

} // namespace QV::Films
