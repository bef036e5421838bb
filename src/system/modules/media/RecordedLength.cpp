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

std::uint64_t ReadNumber(IByteSource& clip, std::uint64_t place, std::uint64_t size)
{
    char bytes[8]{};
    size = std::min<std::uint64_t>(size, sizeof bytes);
    clip.ReadAt(place, bytes, size);
    return GetNumber({bytes, size}, 0, int(size));
}

/// Names and sizes say in their first byte how long they are: it has a 0 for each byte behind it, then a 1.
int GetLength(IByteSource& clip, std::uint64_t place)
{
    return std::countl_zero(std::uint8_t(ReadNumber(clip, place, 1))) + 1;
}

} // namespace

double GetRecordedLength(IByteSource& clip)
{
    if (ReadNumber(clip, 0, 4) != Name::Header) return 0;
    std::uint64_t nanoseconds = 1'000'000, cluster = 0;
    double last = 0;
    for (std::uint64_t place = 0; place < clip.GetSize();) {
        const int name_length = GetLength(clip, place), size_length = GetLength(clip, place + name_length);
        if (name_length > 4 || size_length > 8) break;
        const std::uint64_t name = ReadNumber(clip, place, name_length);
        const std::uint64_t size = ReadNumber(clip, place + name_length, size_length) ^ 1ull << 7 * size_length;
        place += name_length + size_length;
        switch (name) {
        case Name::Duration: return 0;
        // Their size may be unknown. What they hold comes next.
        case Name::Segment:
        case Name::Info:
        case Name::Cluster:
        case Name::BlockGroup: continue;
        case Name::TimestampScale: nanoseconds = ReadNumber(clip, place, size); break;
        case Name::Timestamp: cluster = ReadNumber(clip, place, size); break;
        case Name::Block:
        case Name::SimpleBlock: {
            // Behind the number of its track.
            const auto delay = std::int16_t(ReadNumber(clip, place + GetLength(clip, place), 2));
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
