// Writes small 3D files, block by block.
#pragma once

#include <bit>
#include <cstdint>
#include <map>
#include <string>

namespace Tools {

// The string is itself the buffer, so finished data can be nested or returned as a plain
// std::string. Numbers go out lowest byte first: U16(0x1234) appends 34 12.
class CSceneData : public std::string {
public:
    CSceneData& U8(std::uint32_t value) { return Put(value, 1); }
    CSceneData& U16(std::uint32_t value) { return Put(value, 2); }
    CSceneData& U32(std::uint32_t value) { return Put(value, 4); }
    CSceneData& F32(float value) { return U32(std::bit_cast<std::uint32_t>(value)); }
    template<class... Values>
    CSceneData& Floats(Values... values)
    {
        (F32(float(values)), ...);
        return *this;
    }
    CSceneData& Numbers(std::initializer_list<std::uint32_t> values)
    {
        for (const std::uint32_t value : values) U32(value);
        return *this;
    }
    CSceneData& Text(const std::string& text) { return U16(std::uint32_t(text.size())).Bytes(text); }
    /// Nothing turned, and moved by these.
    CSceneData& Matrix(float x, float y, float z) { return Floats(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, y, z, 1); }
    CSceneData& Bytes(const std::string& data)
    {
        append(data);
        return *this;
    }
    // Pads with zero bytes to a multiple of four, counted from the start of this string: 17
    // becomes 20.
    CSceneData& Align()
    {
        resize((size() + 3) / 4 * 4);
        return *this;
    }

private:
    CSceneData& Put(std::uint32_t value, int count)
    {
        for (; count; --count, value >>= 8) push_back(char(value));
        return *this;
    }
};

inline std::string MakeBlock(std::uint32_t type, const std::string& data, const std::string& metadata = {})
{
    // Both sizes are taken before padding. Five bytes of data are recorded as 5 but fill 8, so a
    // reader has to round up.
    const std::uint32_t size = std::uint32_t(data.size()), metadata_size = std::uint32_t(metadata.size());
    return CSceneData().Numbers({type, size, metadata_size}).Bytes(data).Align().Bytes(metadata).Align();
}

inline std::string MakeSceneHeader(std::uint32_t profile = 0)
{
    CSceneData data = CSceneData().Numbers({0, profile, 0, 0, 0, 106});
    // Units that are 2.0 times as long.
    if (profile & 8) data.Numbers({0, 0x40000000});
    return MakeBlock(0x443355, data, "maker");
}

/// Blocks under one name, the way other programs write each node.
inline std::string MakeChain(const std::string& name, std::uint32_t type, const std::string& blocks)
{
    // The name can have any length, so Align is what lets the nested blocks start at a multiple of
    // four. With a name of three bytes, 2 + 3 + 8 = 13 is padded to 16, and the blocks begin at
    // 20.
    return MakeBlock(0xFFFFFF14, CSceneData().Text(name).Numbers({type, 0}).Align().U32(1).Bytes(blocks));
}

/// Packs numbers with an arithmetic coder, or leaves them as they are.
class CNumberEncoder {
public:
    explicit CNumberEncoder(bool is_packed) : is_packed_(is_packed) {}

    void U8(std::uint32_t context, std::uint32_t value) { Put(context, value, 1); }
    void U32(std::uint32_t context, std::uint32_t value) { Put(context, value, 4); }
    // `value` has to be below `end`, and all values get an equal share.
    void Index(std::uint32_t value, std::uint32_t end)
    {
        if (is_packed_ && end < 0x3FFF)
            Narrow(value, 1, end);
        else
            PutPlain(value, 4);
    }
    std::string Finish()
    {
        // Narrow leaves an interval that contains 0x8000, so a single 1 followed by zeros names a
        // value inside it. Call this once, after the last number, as the state isn't reset.
        if (!IsAtStart()) PutBit(1);
        return bytes_;
    }

private:
    using Counts = std::map<std::uint32_t, std::uint32_t>;

    bool IsAtStart() const { return low_ == 0 && high_ == 0xFFFF && pending_ == 0; }

    // Symbol 0 announces a value that has no count in this context, so values are stored as value
    // + 1. In a new context, 7 goes out as the escape and then plain, which leaves the counts 2
    // for 0 and 1 for 8. The next 7 is coded as 1 of 3.
    void Put(std::uint32_t context, std::uint32_t value, int size)
    {
        if (!is_packed_) return PutPlain(value, size);
        Counts& counts = contexts_[context];
        if (counts.empty()) counts[0] = 1;
        const std::uint32_t symbol = value + 1;
        const auto known = counts.find(symbol);
        if (known != counts.end() && known->second) return PutSymbol(counts, symbol);
        PutSymbol(counts, 0);
        PutPlain(value, size);
        Count(counts, symbol);
    }
    void PutSymbol(Counts& counts, std::uint32_t symbol)
    {
        std::uint32_t below = 0, total = 0;
        for (const auto& [other, count] : counts) {
            if (other < symbol) below += count;
            total += count;
        }
        Narrow(below, counts[symbol], total);
        Count(counts, symbol);
    }
    static void Count(Counts& counts, std::uint32_t symbol)
    {
        if (symbol >= 0xFFFF) return;
        std::uint32_t total = 0;
        for (const auto& entry : counts) total += entry.second;
        // Halving keeps the total at 0x1FFF or less. A count that drops to zero makes Put escape
        // again, but the escape itself must never get there, hence the extra one.
        if (total >= 0x1FFF) {
            for (auto& entry : counts) entry.second /= 2;
            ++counts[0];
        }
        ++counts[symbol];
    }

    // From the full interval, narrowing to one of 256 equal parts would emit the same eight bits,
    // so they are written directly. Without packing the state never leaves the start, and the
    // output is plain bytes, lowest first.
    void PutPlain(std::uint32_t value, int size)
    {
        for (; size; --size, value >>= 8) {
            std::uint32_t reversed = 0;
            for (int bit = 0; bit < 8; ++bit) reversed = reversed << 1 | (value >> bit & 1);
            if (!IsAtStart())
                Narrow(reversed, 1, 256);
            else
                for (int bit = 0; bit < 8; ++bit) PutBit(value >> bit & 1);
        }
    }
    void Narrow(std::uint32_t below, std::uint32_t count, std::uint32_t total)
    {
        const std::uint32_t range = high_ - low_ + 1;
        high_ = low_ + (below + count) * range / total - 1;
        low_ += below * range / total;
        // Shifts out leading bits until the interval is wider than 0x4000. That is more than any
        // total used here, so no counted symbol shrinks to nothing.
        for (;; low_ *= 2, high_ = 2 * high_ + 1) {
            if (high_ < 0x8000 || low_ >= 0x8000) {
                const std::uint32_t bit = low_ >= 0x8000;
                PutBit(bit);
                for (; pending_; --pending_) PutBit(!bit);
                low_ -= bit << 15;
                high_ -= bit << 15;
            } else if (low_ >= 0x4000 && high_ < 0xC000) {
                // The next bit is still open, but the one after it will be its opposite. Such bits
                // are counted and written once the first is known.
                ++pending_;
                low_ -= 0x4000;
                high_ -= 0x4000;
            } else {
                break;
            }
        }
    }
    void PutBit(std::uint32_t bit)
    {
        if (bit_count_ % 8 == 0) bytes_ += '\0';
        bytes_.back() |= char(bit << bit_count_++ % 8);
    }

    const bool is_packed_;
    std::map<std::uint32_t, Counts> contexts_;
    std::string bytes_;
    std::uint32_t bit_count_ = 0, low_ = 0, high_ = 0xFFFF, pending_ = 0;
};

} // namespace Tools
