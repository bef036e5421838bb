// The bytes of records.
#pragma once

#include "base/Exception.h"
#include "base/Matrix.h"

#include <cmath>
#include <cstdint>
#include <cstring>
#include <span>

namespace QV::Metafile {

/// A record or a part of one, at any address. Whatever it doesn't hold is code 0x4005, and so are numbers that are
/// none.
class CRecordData {
public:
    CRecordData() = default;
    explicit CRecordData(std::span<const std::uint8_t> bytes) : bytes_(bytes) {}

    std::uint64_t GetSize() const { return bytes_.size(); }
    bool IsEmpty() const { return bytes_.empty(); }
    std::span<const std::uint8_t> GetBytes() const { return bytes_; }

    /// Little-endian, as the machine has it.
    template<class T>
    T Get(std::uint64_t offset) const
    {
        Require(offset, sizeof(T));
        T value;
        std::memcpy(&value, bytes_.data() + offset, sizeof value);
        if constexpr (std::is_floating_point_v<T>)
            if (!std::isfinite(value)) ThrowError(Error::InvalidFormat);
        return value;
    }
    /// As many values as a record says that it has; `stride` is the distance from one to the next.
    void Require(std::uint64_t offset, std::uint64_t count, std::uint64_t stride = 1) const
    {
        if (offset > bytes_.size() || count > (bytes_.size() - offset) / stride) ThrowError(Error::InvalidFormat);
    }
    CRecordData GetPart(std::uint64_t offset, std::uint64_t size) const
    {
        Require(offset, size);
        return CRecordData(bytes_.subspan(offset, size));
    }
    CRecordData GetRest(std::uint64_t offset) const { return GetPart(offset, GetSize() - std::min(offset, GetSize())); }

    /// Two numbers of the same type.
    template<class T>
    qv_point GetPoint(std::uint64_t offset) const
    {
        return {double(Get<T>(offset)), double(Get<T>(offset + sizeof(T)))};
    }

private:
    std::span<const std::uint8_t> bytes_;
};

/// Six floats.
inline qv_matrix ReadMatrix(const CRecordData& data, std::uint64_t offset)
{
    const qv_point x = data.GetPoint<float>(offset), y = data.GetPoint<float>(offset + 8),
                   origin = data.GetPoint<float>(offset + 16);
    return {x.x, x.y, y.x, y.y, origin.x, origin.y};
}

/// Reads one value after the other.
class CDataCursor {
public:
    explicit CDataCursor(const CRecordData& data) : data_(data) {}

    template<class T>
    T Take()
    {
        const T value = data_.Get<T>(place_);
        place_ += sizeof(T);
        return value;
    }
    template<class T>
    std::vector<T> TakeArray(std::uint64_t count)
    {
        data_.Require(place_, count, sizeof(T));
        std::vector<T> values;
        values.reserve(count);
        while (values.size() < count) values.push_back(Take<T>());
        return values;
    }
    qv_point TakePoint()
    {
        const double x = Take<float>();
        return {x, Take<float>()};
    }
    /// Origin and extent.
    qv_rect TakeRect()
    {
        const qv_point origin = TakePoint(), extent = TakePoint();
        return {origin.x, origin.y, extent.x, extent.y};
    }
    CRecordData TakePart(std::uint64_t size)
    {
        const CRecordData part = data_.GetPart(place_, size);
        place_ += size;
        return part;
    }
    /// Behind what says its own size.
    CRecordData TakeSizedPart() { return TakePart(Take<std::uint32_t>()); }
    CRecordData TakeRest() { return TakePart(GetLeft()); }
    std::uint64_t GetLeft() const { return data_.GetSize() - place_; }

private:
    CRecordData data_;
    std::uint64_t place_ = 0;
};

} // namespace QV::Metafile
