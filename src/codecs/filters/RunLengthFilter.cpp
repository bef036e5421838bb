/*
 * Packs bytes into runs and unpacks them. Decoding reads a length byte, then either copies the
 * bytes that follow or repeats a single one. Encoding feeds the input byte by byte to a pending
 * run, which writes itself out when the kind of run changes or 128 bytes are reached, so what
 * still waits must be written before the end mark.
 */
#include "codecs/filters/RunLengthFilter.h"

#include "codecs/FilterWriter.h"
#include "platform/streams/StreamReaders.h"

namespace QV::Filters {

constexpr std::uint8_t EndOfData = 128;
constexpr std::size_t LongestRun = 128;

void CRunLengthFilter::Decode(const StreamPtr& input, IStream& output)
{
    CStreamIterator source(input, 0);
    CFilterWriter writer(output, GetBudget());
    while (!source.IsAtEnd()) {
        const std::uint8_t length = source.Next();
        if (length == EndOfData) break;
        if (length > EndOfData) {
            // Lengths 129 to 255 stand for 128 down to 2 copies: 254 repeats the next byte 3
            // times.
            if (!source.IsAtEnd()) writer.Repeat(source.Next(), 257 - length);
            continue;
        }
        for (int left = length + 1; left && !source.IsAtEnd(); --left) writer.WriteByte(source.Next());
    }
    writer.Flush();
}

namespace {

/// The bytes that wait until it is clear whether they are a run of equal ones.
class CPendingRun {
public:
    explicit CPendingRun(CFilterWriter& writer) : writer_(writer) {}

    void Add(std::uint8_t byte)
    {
        if (is_repeat_ ? byte == bytes_[0] && count_ < LongestRun : count_ && bytes_[count_ - 1] == byte) {
            if (!is_repeat_) {
                // The last byte of the literal run opens the repeat: with A B waiting, a second B
                // writes A alone and starts a repeat of B that counts 2.
                --count_;
                Write();
                bytes_[0] = byte;
                count_ = 1;
                is_repeat_ = true;
            }
            ++count_;
            return;
        }
        if (is_repeat_ || count_ == LongestRun) Write();
        bytes_[count_++] = byte;
    }
    void Write()
    {
        if (is_repeat_) {
            // A repeat holds 2 to 128 bytes, so this gives 255 to 129 and never the end mark.
            writer_.WriteByte(std::uint8_t(257 - count_));
            writer_.WriteByte(bytes_[0]);
        } else if (count_) {
            writer_.WriteByte(std::uint8_t(count_ - 1));
            writer_.Write(bytes_, count_);
        }
        count_ = 0;
        is_repeat_ = false;
    }

private:
    CFilterWriter& writer_;
    std::uint8_t bytes_[LongestRun];
    std::size_t count_ = 0;
    bool is_repeat_ = false;
};

} // namespace

void CRunLengthFilter::Encode(const StreamPtr& input, IStream& output)
{
    CStreamIterator source(input, 0);
    CFilterWriter writer(output, GetBudget());
    CPendingRun run(writer);
    while (!source.IsAtEnd()) run.Add(source.Next());
    run.Write();
    writer.WriteByte(EndOfData);
    writer.Flush();
}

} // namespace QV::Filters
