// Character maps as resource packs hold them: read already, since taking their text apart takes longer than most pages.
#pragma once

#include "base/Exception.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace QV {

/// What a map leads to.
enum class MapKind : std::uint32_t { CIDs = 1, Texts = 2 };

/// Collects numbers, small ones in few bytes.
class CReadyMapWriter {
public:
    explicit CReadyMapWriter(MapKind kind) { Add(std::uint32_t(kind)); }

    void Add(std::uint32_t number)
    {
        for (; number >= 0x80; number >>= 7) data_ += char(number | 0x80);
        data_ += char(number);
    }
    /// Near ones are small, whichever is the larger.
    void AddDistance(std::uint32_t from, std::uint32_t to)
    {
        const std::int32_t distance = std::int32_t(to - from);
        Add(std::uint32_t(distance) << 1 ^ std::uint32_t(distance >> 31));
    }
    void Add(std::string_view text)
    {
        Add(std::uint32_t(text.size()));
        data_ += text;
    }

    /// No text of a map begins like this.
    static constexpr char Mark = 1;
    const std::string& GetData() const { return data_; }

private:
    std::string data_{Mark};
};

/// Gives them back in their order. Code 0x4005 when there are no more.
class CReadyMapReader {
public:
    static bool IsReady(std::string_view data) { return data.starts_with(CReadyMapWriter::Mark); }
    CReadyMapReader(std::string_view data, MapKind kind) : data_(data.substr(1))
    {
        if (Read() != std::uint32_t(kind)) ThrowError(Error::InvalidFormat);
    }

    std::uint32_t Read()
    {
        std::uint32_t number = 0;
        for (std::uint32_t shift = 0; shift < 35; shift += 7) {
            if (position_ == data_.size()) break;
            const std::uint32_t byte = std::uint8_t(data_[position_++]);
            number |= (byte & 0x7F) << shift;
            if (byte < 0x80) return number;
        }
        ThrowError(Error::InvalidFormat);
    }
    std::uint32_t ReadDistance(std::uint32_t from)
    {
        const std::uint32_t number = Read();
        return from + (number >> 1 ^ (0 - (number & 1)));
    }
    /// How many things follow, each of some bytes at least.
    std::uint32_t ReadCount(std::uint32_t least_bytes)
    {
        const std::uint32_t count = Read();
        if (count > (data_.size() - position_) / least_bytes) ThrowError(Error::InvalidFormat);
        return count;
    }
    std::string_view ReadText()
    {
        const std::uint32_t length = ReadCount(1);
        position_ += length;
        return data_.substr(position_ - length, length);
    }

private:
    std::string_view data_;
    std::size_t position_ = 0;
};

} // namespace QV
