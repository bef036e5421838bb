// Fields of bits in a stream, the most significant bit first.
#pragma once

#include "platform/streams/StreamReaders.h"

#include <algorithm>
#include <memory>
#include <vector>

namespace QV {

/// Reads from an iterator that the caller keeps. Bits behind the end are 0.
class CBitReader {
public:
    explicit CBitReader(CStreamIterator& source) : source_(source) {}

    /// 0 to 32 bits.
    std::uint32_t ReadBits(unsigned count)
    {
        while (held_ < count) {
            bits_ = bits_ << 8 | (source_.IsAtEnd() ? 0 : source_.Next());
            held_ += 8;
        }
        held_ -= count;
        return std::uint32_t(bits_ >> held_ & ((std::uint64_t(1) << count) - 1));
    }
    bool ReadBit() { return ReadBits(1) != 0; }
    /// Skips the rest of a byte that is partly read.
    void AlignToByte() { held_ = 0; }
    /// Every byte has been taken, if not all of its bits.
    bool IsAtEnd() { return source_.IsAtEnd(); }

private:
    CStreamIterator& source_;
    std::uint64_t bits_ = 0;
    unsigned held_ = 0;
};

/// Writes into a temporary stream of its own.
class CBitWriter {
public:
    CBitWriter();

    /// The low `count` bits, 0 to 32.
    void WriteBits(unsigned count, std::uint32_t value)
    {
        bits_ = bits_ << count | (value & ((std::uint64_t(1) << count) - 1));
        held_ += count;
        while (held_ >= 8) {
            held_ -= 8;
            PutByte(std::uint8_t(bits_ >> held_));
        }
    }
    /// Fills up a byte that is partly written with zero bits.
    void AlignToByte()
    {
        if (held_) WriteBits(8 - held_, 0);
    }
    /// Everything written so far, with its last byte filled up. Rewind it before reading.
    ISmartPtr<ISmartStream> DetachStream();

private:
    static constexpr std::uint32_t BufferSize = 16384;

    void PutByte(std::uint8_t byte)
    {
        if (used_ == BufferSize) Flush();
        buffer_[used_++] = byte;
    }
    void Flush();

    ISmartPtr<ISmartStream> stream_;
    std::unique_ptr<std::uint8_t[]> buffer_;
    std::uint32_t used_ = 0;
    std::uint64_t bits_ = 0;
    unsigned held_ = 0;
};

/// Writes behind what an array of bytes, which the caller keeps, has already.
class CBitArrayWriter {
public:
    explicit CBitArrayWriter(std::vector<std::uint8_t>& bytes) : bytes_(bytes) {}

    /// The low `count` bits, 0 to 32.
    void WriteBits(unsigned count, std::uint32_t value)
    {
        while (count > 0) {
            if (free_ == 0) bytes_.push_back(0), free_ = 8;
            const unsigned part = std::min(count, free_);
            count -= part;
            free_ -= part;
            bytes_.back() |= std::uint8_t((value >> count & ((1u << part) - 1)) << free_);
        }
    }
    /// The rest of a byte that is partly written stays 0.
    void AlignToByte() { free_ = 0; }

private:
    std::vector<std::uint8_t>& bytes_;
    /// Bits of the last byte.
    unsigned free_ = 0;
};

} // namespace QV
