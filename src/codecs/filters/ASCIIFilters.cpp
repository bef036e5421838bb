#include "codecs/filters/ASCIIFilters.h"

#include "base/Ascii.h"
#include "codecs/FilterWriter.h"
#include "platform/streams/StreamReaders.h"

namespace QV::Filters {

void CASCIIHexFilter::Decode(const StreamPtr& input, IStream& output)
{
    CStreamIterator source(input, 0);
    CFilterWriter writer(output, GetBudget());
    int high = -1;
    while (!source.IsAtEnd()) {
        const std::uint8_t character = source.Next();
        const int digit = Ascii::GetHexValue(character);
        if (digit < 0) {
            if (Ascii::IsBlank(character)) continue;
            break;
        }
        if (high < 0) {
            high = digit;
            continue;
        }
        writer.WriteByte(std::uint8_t(high << 4 | digit));
        high = -1;
    }
    if (high >= 0) writer.WriteByte(std::uint8_t(high << 4));
    writer.Flush();
}

namespace {

/// Five digits to the base 85 are four bytes.
class CBase85Group {
public:
    explicit CBase85Group(CFilterWriter& writer) : writer_(writer) {}

    bool IsEmpty() const { return count_ == 0; }
    void Add(std::uint32_t digit)
    {
        value_ = value_ * 85 + digit;
        if (++count_ == 5) Write(4);
    }
    /// Digits left at the end are one more than the bytes that they stand for.
    void Finish()
    {
        if (IsEmpty()) return;
        const unsigned bytes = count_ - 1;
        for (; count_ < 5; ++count_) value_ = value_ * 85 + 84;
        Write(bytes);
    }

private:
    void Write(unsigned bytes)
    {
        for (unsigned index = 0; index < bytes; ++index) writer_.WriteByte(std::uint8_t(value_ >> (24 - 8 * index)));
        value_ = count_ = 0;
    }

    CFilterWriter& writer_;
    std::uint32_t value_ = 0;
    unsigned count_ = 0;
};

} // namespace

void CASCII85Filter::Decode(const StreamPtr& input, IStream& output)
{
    CStreamIterator source(input, 0);
    CFilterWriter writer(output, GetBudget());
    CBase85Group group(writer);
    while (!source.IsAtEnd()) {
        const std::uint8_t character = source.Next();
        if (character >= '!' && character <= 'u') {
            group.Add(character - '!');
        } else if (character == 'z' && group.IsEmpty()) {
            writer.Repeat(0, 4);
        } else if (character == '~') {
            group.Finish();
            if (source.PeekByte() == '>') break;
        } else if (!Ascii::IsBlank(character) && character != '\b' && character != 0x7F) {
            writer.Flush();
            ThrowError(Error::InvalidFormat);
        }
    }
    writer.Flush();
}

} // namespace QV::Filters
