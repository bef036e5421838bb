// Numbers of a record, with the highest byte first, as all programs for Palm devices wrote them.
#pragma once

#include "base/Exception.h"

#include <cstdint>
#include <string_view>

namespace QV::PALM {

/// Stands where a number of a record or an entry is missing.
constexpr std::uint32_t NoNumber = 0xFFFFFFFF;

/// Whatever lies outside of the record is code 0x4005.
class CBytes {
public:
    explicit CBytes(std::string_view bytes) : bytes_(bytes) {}

    std::size_t GetSize() const { return bytes_.size(); }
    std::string_view GetPart(std::uint64_t start, std::uint64_t length) const
    {
        if (start > bytes_.size() || length > bytes_.size() - start) ThrowError(Error::InvalidFormat);
        return bytes_.substr(std::size_t(start), std::size_t(length));
    }
    std::string_view GetRest(std::uint64_t start) const
    {
        if (start > bytes_.size()) ThrowError(Error::InvalidFormat);
        return bytes_.substr(std::size_t(start));
    }
    std::uint8_t Get8(std::uint64_t offset) const { return std::uint8_t(GetPart(offset, 1)[0]); }
    std::uint16_t Get16(std::uint64_t offset) const { return std::uint16_t(GetNumber(offset, 2)); }
    std::uint32_t Get32(std::uint64_t offset) const { return GetNumber(offset, 4); }
    bool Has(std::uint64_t offset, std::string_view magic) const
    {
        return offset <= bytes_.size() && bytes_.substr(std::size_t(offset)).starts_with(magic);
    }

private:
    std::uint32_t GetNumber(std::uint64_t offset, std::uint32_t length) const
    {
        std::uint32_t number = 0;
        for (const char byte : GetPart(offset, length)) number = number << 8 | std::uint8_t(byte);
        return number;
    }

    std::string_view bytes_;
};

/// Numbers of one to four bytes with seven bits each; the highest bit marks the last one. Moves `position` behind it.
std::uint32_t ReadVarint(const CBytes& bytes, std::uint64_t& position);
/// The same from its last byte backwards, as trailing entries of text records end; the first byte then has the mark and
/// `end` moves before it.
std::uint32_t ReadVarintBackward(const CBytes& bytes, std::uint64_t& end);

} // namespace QV::PALM
