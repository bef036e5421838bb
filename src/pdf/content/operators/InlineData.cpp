/*
 * Finds where the data of an inline image stop by following the structure of their filter.
 * `FindDataEnd` picks a walker by the filter's short or full name; run lengths and JPEG are
 * skipped through, while Flate has to be inflated. Errors on the way become an empty answer,
 * except for lack of memory.
 */
#include "pdf/content/operators/InlineData.h"

#include "codecs/filters/ZStream.h"
#include "platform/streams/StreamReaders.h"

namespace QV::PDF::Content {

static std::optional<std::uint64_t> FindRunLengthEnd(CStreamIterator& data)
{
    constexpr std::uint8_t end = 128;
    while (!data.IsAtEnd()) {
        const std::uint8_t length = data.Next();
        if (length == end) return data.GetPosition();
        // Below 128, length + 1 plain bytes follow; above it, a single byte to repeat. In 02 a b c
        // FF x 80 the steps are 3 and 1, and the end lies behind the seventh byte.
        data.Advance(length < end ? length + 1u : 1u);
    }
    return std::nullopt;
}

static std::optional<std::uint64_t> FindJpegEnd(CStreamIterator& data)
{
    constexpr std::uint8_t start = 0xD8, end = 0xD9, scan = 0xDA;
    if (data.Next() != 0xFF || data.Next() != start) return std::nullopt;
    while (!data.IsAtEnd()) {
        // Markers stand between segments, and between the codes of a scan, where FF 00 is none.
        if (data.Next() != 0xFF) continue;
        while (data.PeekByte() == 0xFF && !data.IsAtEnd()) data.Next();
        const std::uint8_t marker = data.Next();
        if (marker == end) return data.GetPosition();
        // D0 to D9 stand alone, without a length; so do the values below C0, among them the 00
        // after an FF in a scan.
        const bool has_length = marker >= 0xC0 && (marker < 0xD0 || marker >= scan);
        if (!has_length) continue;
        const std::uint32_t high = data.Next(), length = high << 8 | data.Next();
        // The length counts its own two bytes: 00 10 means 16, so 14 are skipped. An FF D9 inside
        // a segment, as in an embedded preview, is thus not taken for the end.
        if (length > 2) data.Advance(length - 2);
    }
    return std::nullopt;
}

static std::optional<std::uint64_t> FindFlateEnd(const StreamPtr& stream, std::uint64_t start, COutputBudget& budget)
{
    struct CNowhere final : IByteSink {
        void Write(const void*, std::size_t) override {}
    } nowhere;
    stream->Seek(start);
    Filters::CZStream data(stream, false);
    // Only the end matters, so the output is dropped, yet it still draws on the budget.
    data.Inflate(nowhere, budget);
    return data.GetEnd() ? std::optional(data.GetEnd()) : std::nullopt;
}

std::optional<std::uint64_t> FindDataEnd(const StreamPtr& stream, std::uint64_t start, std::string_view filter,
                                         COutputBudget& budget)
{
    try {
        if (filter == "Fl" || filter == "FlateDecode") return FindFlateEnd(stream, start, budget);
        CStreamIterator data(stream, start);
        if (filter == "RL" || filter == "RunLengthDecode") return FindRunLengthEnd(data);
        if (filter == "DCT" || filter == "DCTDecode") return FindJpegEnd(data);
    } catch (const CException& error) {
        if (error.GetCode() == Error::OutOfMemory) throw;
    }
    return std::nullopt;
}

} // namespace QV::PDF::Content
