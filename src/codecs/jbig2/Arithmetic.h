// The adaptive arithmetic decoder of JBIG2, and the numbers that it carries.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace QV::Jbig2 {

/// What was learnt about one context: a state of the table, times two, and the more probable bit.
using Context = std::uint8_t;
using Contexts = std::vector<Context>;

/// Reading on behind the end is allowed: encoders may leave out the last bytes.
class CArithmeticDecoder {
public:
    explicit CArithmeticDecoder(std::span<const std::uint8_t> data);
    bool ReadBit(Context& context);

private:
    void ReadByte();
    std::uint32_t At(std::size_t position) const { return position < data_.size() ? data_[position] : 0xFF; }

    std::span<const std::uint8_t> data_;
    std::size_t position_ = 0;
    std::uint32_t code_;
    std::uint32_t interval_ = 0x8000;
    int bits_left_ = 0;
};

/// Contexts of one kind of number.
using IntegerContexts = std::array<Context, 512>;

/// Nothing stands for the sign "out of band", which ends lists.
std::optional<std::int32_t> ReadInteger(CArithmeticDecoder& decoder, IntegerContexts& contexts);
/// The number of a symbol; `contexts` has room for 2 to the power of `length`.
std::uint32_t ReadSymbolId(CArithmeticDecoder& decoder, Contexts& contexts, std::uint32_t length);

} // namespace QV::Jbig2
