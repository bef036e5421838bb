// The text of a book, and the flows and files that it consists of.
#include "codecs/filters/LZ77Filter.h"
#include "ebooks/HuffDecoder.h"
#include "ebooks/Limits.h"
#include "ebooks/MobiReader.h"
#include "platform/Log.h"
#include "system/CodePages.h"

#include <algorithm>

namespace QV::PALM {

namespace {

// Unpacks the text records of a book into one string and cuts that into flows. ReadText takes the
// records behind the one with the book's header, strips what trails the text in each, and appends
// what it unpacks. GetText hands out the result whole; GetFlows divides it by a table of start and
// end offsets when the book has one. Both leave the encoding of the markup to MakeMarkup. An error
// in the records ends ReadText early, but what was written before it is kept.
enum Compression : std::uint16_t { None = 1, LZ77 = 2, Huffman = 17480 };

constexpr std::uint32_t FirstKf8Version = 8;

/// What stands behind the text in a record: entries that end with their length, then the rest of a letter.
std::string_view WithoutTrailingEntries(std::string_view record, std::uint16_t flags)
{
    const CBytes bytes(record);
    std::uint64_t end = record.size();
    // Each set bit stands for one entry, the highest bit for the last in the record. A length
    // counts its own bytes too, so only `end` moves on and `place` is dropped. With flags 6, 100
    // bytes and lengths 3 and 5, `end` goes to 97, then to 92.
    for (std::uint32_t bit = 15; bit > 0; --bit) {
        if (!(flags >> bit & 1)) continue;
        std::uint64_t place = end;
        const std::uint32_t length = ReadVarintBackward(bytes, place);
        if (length > end) ThrowError(Error::InvalidFormat);
        end -= length;
    }
    if (flags & 1) {
        if (end == 0) ThrowError(Error::InvalidFormat);
        // The low two bits hold the number of bytes less one: a last byte of 0x02 cuts three. This
        // comes after the loop, because these bytes stand in front of the entries.
        const std::uint32_t length = (bytes.Get8(end - 1) & 3) + 1;
        if (length > end) ThrowError(Error::InvalidFormat);
        end -= length;
    }
    return record.substr(0, std::size_t(end));
}

StreamPtr MakeStream(std::string_view bytes)
{
    return CreateMemoryStream(bytes.data(), bytes.size());
}

} // namespace

std::string CMobiReader::ReadText(const Header& header) const
{
    const StreamPtr text = CreateMemoryStream();
    try {
        const std::uint32_t count = header.Get16(8), first = header.base + 1;
        const std::uint16_t compression = header.Get16(0), flags = header.Get16(242);
        Log::WriteLine(5, header.base ? "mobi cont8: " : "mobi cont: ", first, "+ ", count, flags ? ", ex" : " ");
        if (count == 0) ThrowError(Error::InvalidFormat);
        HuffDecoder huffman;
        if (compression == Huffman) {
            const std::uint32_t record = header.GetRecord(112).value_or(~0u), records = header.Get32(116);
            Log::WriteLine(5, "huff: ", record, "+ ", records);
            // The first record holds the codes and the others the dictionary, so at least two are
            // needed. With record 50 and a count of 3, 50 goes to LoadHuff, 51 and 52 to LoadCdic,
            // in that order.
            if (records < 2) ThrowError(Error::InvalidFormat);
            huffman.LoadHuff(ReadRecord(record));
            for (std::uint32_t index = 1; index < records; ++index) huffman.LoadCdic(ReadRecord(record + index));
        }
        COutputBudget budget(std::max(Limits::UnpackedBase, Limits::UnpackedShare * stream_->GetSize()));
        for (std::uint32_t number = first; number < first + count; ++number) {
            const std::string record = ReadRecord(number);
            std::string_view packed = WithoutTrailingEntries(record, flags);
            Log::WriteLine(5, "R ", record.size(), "- ", record.size() - packed.size());
            std::string unpacked;
            if (compression == LZ77) {
                Filters::CLZ77Filter filter;
                filter.SetBudget(&budget);
                filter.Decode(MakeStream(packed), *text);
                // The filter has already written to `text`.
                continue;
            }
            // `packed` is only a view; `unpacked` lives outside of this statement to keep its
            // bytes until they are written.
            if (compression == Huffman) packed = unpacked = huffman.Decompress(packed, budget);
            if (compression == Huffman || compression == None) text->Write(packed.data(), std::uint32_t(packed.size()));
        }
    } catch (const CException&) {
        Log::WriteLine(2, "mobi cont is wrong");
    }
    return ReadWholeStream(*text);
}

/// Pages often name another encoding than the one that they have, so a byte-order mark says which.
StreamPtr CMobiReader::MakeMarkup(const Header& header, std::string text) const
{
    if (format_ == BookFormat::PalmDoc || header.GetVersion() >= FirstKf8Version) return MakeStream(text);
    // Code page 1252 has to become UTF-8 before the mark goes in front: the byte E9 turns into C3
    // A9.
    if (header_.Get32(28) == 1252) text = OS::WideToMultiByte(OS::MultiByteToWide(text, 1252), OS::Utf8);
    return MakeStream("\xEF\xBB\xBF" + text);
}

StreamPtr CMobiReader::GetText(bool kf8) const
{
    // PalmDOC texts are welcome here, so this asks for less than RequireBook.
    if (format_ == BookFormat::None) ThrowError(Error::InvalidUse);
    const Header& header = GetHeader(kf8);
    return MakeMarkup(header, ReadText(header));
}

std::vector<StreamPtr> CMobiReader::GetFlows(bool kf8) const
{
    RequireBook();
    const Header& header = GetHeader(kf8);
    std::string text = ReadText(header);
    const std::uint32_t count = header.Get32(196);
    std::vector<StreamPtr> flows;
    try {
        const bool is_kf8 = header.GetVersion() >= FirstKf8Version;
        std::optional<std::uint32_t> record;
        if (count > 1 && is_kf8) record = header.GetRecord(192);
        // Older books keep the number of the table in 16 bits, where 0xFFFF means that there is
        // none.
        if (count > 1 && !is_kf8 && header.Get16(194) != 0xFFFF) record = header.Get16(194);
        if (!record) {
            Log::WriteLine(5, "mobi flow is cont");
            return {MakeMarkup(header, std::move(text))};
        }
        Log::WriteLine(5, is_kf8 ? "mobi flow8: " : "mobi flow: ", *record, "+ ", count);
        const std::string table = ReadRecord(*record);
        const CBytes bytes(table);
        constexpr std::uint32_t head = 12;
        if (!bytes.Has(0, "FDST") || bytes.Get32(4) != head || bytes.Get32(8) != count)
            ThrowError(Error::InvalidFormat);
        // Called for its check of the bounds; the result isn't needed. In 32 bits, 0x20000000
        // entries times 8 would wrap to 0.
        bytes.GetPart(head, std::uint64_t(count) * 8);
        // Flows that overlap would be copied as often as a small table says.
        std::uint32_t used = 0;
        for (std::uint32_t flow = 0; flow < count; ++flow) {
            const std::uint32_t start = bytes.Get32(head + 8 * std::uint64_t(flow));
            const std::uint32_t end = bytes.Get32(head + 8 * std::uint64_t(flow) + 4);
            Log::WriteLine(5, "S ", start, ".. ", end);
            // Gaps and empty flows pass, steps back don't: after 0 to 100, a flow from 100 to 150
            // is taken, one from 90 to 150 refused.
            if (start < used || end < start) ThrowError(Error::InvalidFormat);
            used = end;
            const std::string_view part = CBytes(text).GetPart(start, end - start);
            // The offsets count bytes of the text as unpacked, so it is cut first and converted
            // afterwards. Only the first flow is markup.
            flows.push_back(flow == 0 ? MakeMarkup(header, std::string(part)) : MakeStream(part));
        }
    } catch (const CException&) {
        Log::WriteLine(2, "mobi flow is wrong");
    }
    return flows;
}

} // namespace QV::PALM
