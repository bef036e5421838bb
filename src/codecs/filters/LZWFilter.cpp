#include "codecs/filters/LZWFilter.h"

#include "platform/streams/StreamReaders.h"

namespace QV::Filters {

namespace {

constexpr std::uint32_t ClearCode = 256;
constexpr std::uint32_t EndCode = 257;
constexpr std::uint32_t TableSize = 4097;

class CLZWDecoder {
public:
    CLZWDecoder(const StreamPtr& source, std::uint32_t early_change) : source_(source, 0), early_change_(early_change)
    {}

    /// The string of the next code; empty at the end.
    std::string_view ReadString()
    {
        std::uint32_t code = ReadCode();
        while (code == ClearCode) {
            Reset();
            code = ReadCode();
        }
        if (code == EndCode) return {};
        if (next_ == TableSize) Reset();
        // There is no string before the first one to repeat.
        if (code > next_ || (code == next_ && is_first_)) return {};

        std::size_t start = sizeof text_;
        std::uint32_t link = code;
        if (code == next_) {
            --start;
            link = previous_;
        }
        while (link >= 256) {
            text_[--start] = table_[link].last;
            link = table_[link].prefix;
        }
        text_[--start] = char(link);
        if (code == next_) text_[sizeof text_ - 1] = char(link);
        AddEntry(char(link));
        previous_ = code;
        return {text_ + start, sizeof text_ - start};
    }

private:
    struct Entry {
        std::uint16_t prefix;
        char last;
    };

    void Reset()
    {
        next_ = 258;
        width_ = 9;
        is_first_ = true;
    }

    std::uint32_t ReadCode()
    {
        while (bit_count_ < width_) {
            if (source_.PeekByte() == 0 && source_.IsAtEnd()) return EndCode;
            bits_ = bits_ << 8 | source_.Next();
            bit_count_ += 8;
        }
        bit_count_ -= width_;
        return bits_ >> bit_count_ & ((1u << width_) - 1);
    }

    void AddEntry(char first)
    {
        if (is_first_) {
            is_first_ = false;
            return;
        }
        table_[next_++] = {std::uint16_t(previous_), first};
        const std::uint32_t reached = next_ + early_change_;
        if (reached == 512 || reached == 1024 || reached == 2048) ++width_;
    }

    CStreamIterator source_;
    std::uint32_t early_change_;
    std::uint32_t bits_ = 0;
    std::uint32_t bit_count_ = 0;
    std::uint32_t width_ = 9;
    std::uint32_t next_ = 258;
    std::uint32_t previous_ = 0;
    bool is_first_ = true;
    Entry table_[TableSize];
    char text_[TableSize + 4];
};

} // namespace

void CLZWFilter::Expand(const StreamPtr& input, IByteSink& output)
{
    const auto decoder = std::make_unique<CLZWDecoder>(input, ParamInteger("EarlyChange", 1) ? 1 : 0);
    std::string chunk;
    const auto write = [&] {
        GetBudget().Take(chunk.size());
        output.Write(chunk.data(), chunk.size());
        chunk.clear();
    };
    constexpr std::size_t chunk_size = 65536;
    for (std::string_view text = decoder->ReadString(); !text.empty(); text = decoder->ReadString()) {
        chunk += text;
        if (chunk.size() >= chunk_size) write();
    }
    write();
}

} // namespace QV::Filters
