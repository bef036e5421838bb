#include "import/metafile/EMFPlusReader.h"

namespace QV::GDIPlus {

std::optional<bool> CEMFPlusReader::IsComplete(const CRecordData& comment)
{
    constexpr std::uint16_t has_others_too = 1;
    CRecordData rest = comment;
    const CRecordData record = TakeRecord(rest);
    if (record.IsEmpty() || record.Get<std::uint16_t>(0) != Header) return std::nullopt;
    return !(GetFlags(record) & has_others_too);
}

bool CEMFPlusReader::HasOldMetafile(const CRecordData& comment)
{
    constexpr std::uint32_t image = 5, metafile = 2, last_old_kind = 2;
    CRecordData rest = comment;
    for (CRecordData record = TakeRecord(rest); !record.IsEmpty(); record = TakeRecord(rest)) {
        const std::uint16_t flags = GetFlags(record);
        // Behind the total size, if the object comes in pieces, and its version.
        const std::uint64_t place = HeaderSize + (flags & RecordFlag::Continues ? 8 : 4);
        if (record.Get<std::uint16_t>(0) == Object && (flags >> 8 & 0x7F) == image && record.GetSize() >= place + 8 &&
            record.Get<std::uint32_t>(place) == metafile && record.Get<std::uint32_t>(place + 4) <= last_old_kind)
            return true;
    }
    return false;
}

CRecordData CEMFPlusReader::TakeRecord(CRecordData& rest)
{
    if (rest.GetSize() < HeaderSize) return {};
    const auto size = rest.Get<std::uint32_t>(4);
    if (size < HeaderSize || size > rest.GetSize()) return {};
    const CRecordData record = rest.GetPart(0, size);
    rest = rest.GetRest(size);
    return record;
}

CRecordData CEMFPlusReader::AddPiece(const CRecordData& record)
{
    // Each piece repeats how long the object is. It isn't asked for memory: that grows with the data that are there.
    const std::uint64_t total = record.Get<std::uint32_t>(12);
    const std::span<const std::uint8_t> piece = record.GetRest(16).GetBytes();
    const std::span<const std::uint8_t> header = record.GetPart(0, HeaderSize).GetBytes();
    const bool continues = missing_ && std::ranges::equal(header.first(4), std::span(joined_.back()).first(4));
    if (!continues) {
        if (missing_) joined_.pop_back();
        joined_.emplace_back(header.begin(), header.end());
        missing_ = total;
    }
    const std::uint64_t used = std::min<std::uint64_t>(missing_, piece.size());
    joined_.back().insert(joined_.back().end(), piece.begin(), piece.begin() + std::ptrdiff_t(used));
    missing_ -= used;
    return missing_ ? CRecordData() : CRecordData(joined_.back());
}

/// Seven bits, or fifteen with the highest bit set.
static double TakeRelative(CDataCursor& cursor)
{
    const auto first = cursor.Take<std::uint8_t>();
    if (!(first & 0x80)) return first & 0x40 ? first - 0x80 : first;
    const int value = (first & 0x7F) << 8 | cursor.Take<std::uint8_t>();
    return value & 0x4000 ? value - 0x8000 : value;
}

std::vector<qv_point> TakePoints(CDataCursor& cursor, std::uint64_t count, std::uint16_t flags)
{
    const bool is_relative = flags & RecordFlag::RelativePoints, is_short = flags & RecordFlag::ShortNumbers;
    if (count > cursor.GetLeft() / (is_relative ? 2 : is_short ? 4 : 8)) ThrowError(Error::InvalidFormat);
    std::vector<qv_point> points;
    points.reserve(count);
    qv_point last;
    while (points.size() < count) {
        if (is_relative) {
            last.x += TakeRelative(cursor);
            last.y += TakeRelative(cursor);
        } else if (is_short) {
            last.x = cursor.Take<std::int16_t>();
            last.y = cursor.Take<std::int16_t>();
        } else {
            last = cursor.TakePoint();
        }
        points.push_back(last);
    }
    return points;
}

qv_rect TakeRectangle(CDataCursor& cursor, std::uint16_t flags)
{
    if (!(flags & RecordFlag::ShortNumbers)) return cursor.TakeRect();
    const double x = cursor.Take<std::int16_t>(), y = cursor.Take<std::int16_t>(), width = cursor.Take<std::int16_t>();
    return {x, y, width, double(cursor.Take<std::int16_t>())};
}

} // namespace QV::GDIPlus
