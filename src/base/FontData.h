// Bytes of a font file, most significant byte first.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string_view>

namespace QV {

/// A table's tag as a number.
constexpr std::uint32_t MakeTag(const char (&text)[5])
{
    return std::uint32_t(std::uint8_t(text[0])) << 24 | std::uint32_t(std::uint8_t(text[1])) << 16 |
           std::uint32_t(std::uint8_t(text[2])) << 8 | std::uint8_t(text[3]);
}

/// A view; what it points to must outlive it. Reading beyond the end answers zeros, so that damaged fonts need no test
/// at each step.
class CFontData {
public:
    constexpr CFontData() = default;
    constexpr CFontData(const std::uint8_t* data, std::size_t size) : data_(data), size_(size) {}

    const std::uint8_t* GetData() const { return data_; }
    std::size_t GetSize() const { return size_; }
    bool IsEmpty() const { return size_ == 0; }
    bool Has(std::uint64_t offset, std::uint64_t length) const { return length <= size_ && offset <= size_ - length; }

    std::uint8_t Get8(std::uint64_t offset) const { return Has(offset, 1) ? data_[offset] : 0; }
    std::uint16_t Get16(std::uint64_t offset) const
    {
        return Has(offset, 2) ? std::uint16_t(data_[offset] << 8 | data_[offset + 1]) : 0;
    }
    std::int16_t GetSigned16(std::uint64_t offset) const { return std::int16_t(Get16(offset)); }
    std::uint32_t Get32(std::uint64_t offset) const
    {
        return Has(offset, 4) ? std::uint32_t(Get16(offset)) << 16 | Get16(offset + 2) : 0;
    }
    std::int32_t GetSigned32(std::uint64_t offset) const { return std::int32_t(Get32(offset)); }

    /// What there is of a part.
    CFontData GetPart(std::uint64_t offset, std::uint64_t length = UINT64_MAX) const
    {
        if (offset >= size_) return {};
        return {data_ + offset, std::size_t(std::min<std::uint64_t>(length, size_ - offset))};
    }
    std::string_view GetBytes() const { return {reinterpret_cast<const char*>(data_), size_}; }

private:
    const std::uint8_t* data_ = nullptr;
    std::size_t size_ = 0;
};

} // namespace QV
