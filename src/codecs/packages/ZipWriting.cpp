// Archives as files.
#include "base/DateTime.h"
#include "codecs/packages/ZipArchive.h"
#include "codecs/packages/ZipFormat.h"
#include "platform/streams/BufferedStreamWriter.h"
#include "platform/text/DateText.h"

#include <algorithm>

namespace QV::ZIP {

namespace {

/// From here on values stand in the fields for large ones.
constexpr std::uint64_t FirstLarge = std::uint64_t(1) << 31;

struct Stamp {
    std::uint16_t time, date;
};

// ZIP takes DOS stamps, which count seconds in twos and years from 1980. 13:45:30 becomes 13 << 11
// | 45 << 5 | 15 = 28079, and 5 March 2024 becomes 44 << 9 | 3 << 5 | 5 = 22629.
Stamp GetStamp()
{
    const qv_datetime now = GetCurrentLocalTime();
    return {std::uint16_t(now.hour << 11 | now.minute << 5 | now.second / 2),
            std::uint16_t((now.year - 1980) << 9 | now.month << 5 | now.day)};
}

/// What both headers of an entry say.
struct Header {
    // A view of the entry's own name, which must stay unchanged until the central directory is
    // written.
    std::string_view name;
    Stamp stamp;
    std::uint32_t crc;
    std::uint64_t size, stored_size;
    std::uint16_t method;
    /// Its sizes stand in 64 bits behind the data.
    bool is_large;
};

/// Sum and sizes as this header gives them, which may have them elsewhere.
void WriteVersionToSizes(CBufferedStreamWriter& writer, const Header& header, std::uint32_t crc,
                         std::uint32_t stored_size, std::uint32_t size)
{
    // Where `char` is signed, bytes from 0x80 up are negative and would pass for ASCII without the
    // cast.
    const bool is_ascii =
        std::all_of(header.name.begin(), header.name.end(), [](char byte) { return std::uint8_t(byte) < 0x80; });
    writer.WriteUInt16(Version);
    // Follows the entry's own `is_large` and not its offset, so that local header and central
    // record agree on whether a descriptor stands behind the data.
    writer.WriteUInt16(std::uint16_t((header.is_large ? DescriptorFlag : 0) | (is_ascii ? 0 : Utf8Flag)));
    writer.WriteUInt16(header.method);
    writer.WriteUInt16(header.stamp.time);
    writer.WriteUInt16(header.stamp.date);
    writer.WriteUInt32(crc);
    writer.WriteUInt32(stored_size);
    writer.WriteUInt32(size);
    writer.WriteUInt16(std::uint16_t(header.name.size()));
}

void WriteUInt64(CBufferedStreamWriter& writer, std::uint64_t value)
{
    // The low half goes first: 0x100000002 is written as 2, then 1.
    writer.WriteUInt32(std::uint32_t(value));
    writer.WriteUInt32(std::uint32_t(value >> 32));
}

void WriteLocalHeader(CBufferedStreamWriter& writer, const Header& header)
{
    writer.WriteUInt32(LocalSignature);
    // Zeros here send readers to the descriptor for sum and sizes. In the other case both sizes
    // are below 2^31, so the casts lose nothing.
    if (header.is_large)
        WriteVersionToSizes(writer, header, 0, 0, 0);
    else
        WriteVersionToSizes(writer, header, header.crc, std::uint32_t(header.stored_size), std::uint32_t(header.size));
    writer.WriteUInt16(0);
    writer.Write(header.name);
}

void WriteDescriptor(CBufferedStreamWriter& writer, const Header& header)
{
    writer.WriteUInt32(DescriptorSignature);
    writer.WriteUInt32(header.crc);
    WriteUInt64(writer, header.stored_size);
    WriteUInt64(writer, header.size);
}

void WriteCentralRecord(CBufferedStreamWriter& writer, const Header& header, std::uint64_t offset)
{
    constexpr std::uint16_t block_size = 28;
    // A small entry that begins far into the stream needs the 64-bit block too, for its offset.
    // All three values then move there together.
    const bool is_large = header.is_large || offset >= FirstLarge;
    writer.WriteUInt32(CentralSignature);
    writer.WriteUInt16(Version);
    WriteVersionToSizes(writer, header, header.crc, is_large ? TooLarge : std::uint32_t(header.stored_size),
                        is_large ? TooLarge : std::uint32_t(header.size));
    // The block's 28 bytes are three 64-bit values and a 32-bit disk number. Its tag and length
    // add 4, which makes 32.
    writer.WriteUInt16(is_large ? block_size + 4 : 0);
    // No comment, the first disk, no attributes.
    writer.WriteUInt16(0);
    writer.WriteUInt16(0);
    writer.WriteUInt16(0);
    writer.WriteUInt32(0);
    writer.WriteUInt32(is_large ? TooLarge : std::uint32_t(offset));
    writer.Write(header.name);
    if (!is_large) return;
    writer.WriteUInt16(Zip64Block);
    writer.WriteUInt16(block_size);
    // The full size comes first here, while the descriptor begins with the stored one.
    WriteUInt64(writer, header.size);
    WriteUInt64(writer, header.stored_size);
    WriteUInt64(writer, offset);
    writer.WriteUInt32(0);
}

void WriteLargeEnd(CBufferedStreamWriter& writer, std::uint64_t count, std::uint64_t size, std::uint64_t offset)
{
    writer.WriteUInt32(Zip64EndSignature);
    // The record's length leaves out its signature and this field itself, 4 + 8 bytes.
    WriteUInt64(writer, Zip64EndSize - 12);
    writer.WriteUInt16(Version);
    writer.WriteUInt16(Version);
    writer.WriteUInt32(0);
    writer.WriteUInt32(0);
    // Entries on this disk and entries in all, which are the same in an archive of one part.
    WriteUInt64(writer, count);
    WriteUInt64(writer, count);
    WriteUInt64(writer, size);
    WriteUInt64(writer, offset);

    writer.WriteUInt32(Zip64LocatorSignature);
    writer.WriteUInt32(0);
    // The 64-bit end record directly follows the directory, so it begins where that ends. Nothing
    // may be written between the two.
    WriteUInt64(writer, offset + size);
    writer.WriteUInt32(1);
}

void WriteEnd(CBufferedStreamWriter& writer, std::uint64_t count, std::uint64_t size, std::uint64_t offset)
{
    // 0xFFFF itself is the mark for a count that stands elsewhere, so 65534 entries are the most
    // that the plain record can tell. One large value moves all of them to the 64-bit record.
    const bool is_large = count >= 0xFFFF || size >= FirstLarge || offset >= FirstLarge;
    if (is_large) WriteLargeEnd(writer, count, size, offset);
    writer.WriteUInt32(EndSignature);
    // Two 16-bit disk numbers in one go, both 0.
    writer.WriteUInt32(0);
    writer.WriteUInt16(std::uint16_t(is_large ? 0xFFFF : count));
    writer.WriteUInt16(std::uint16_t(is_large ? 0xFFFF : count));
    writer.WriteUInt32(is_large ? TooLarge : std::uint32_t(size));
    writer.WriteUInt32(is_large ? TooLarge : std::uint32_t(offset));
    writer.WriteUInt16(0);
}

} // namespace

bool Archive::Entry::IsZip64() const
{
    // Either size is enough, as packed data can be larger than what went in. An entry without data
    // counts as 0 stored bytes.
    return std::max(size_, data_ ? data_->GetSize() : 0) >= FirstLarge;
}

std::vector<Archive::Entry*> Archive::GetOrderedEntries()
{
    std::vector<Entry*> order;
    GetWriteOrder(order);
    // An empty answer from `GetWriteOrder` means no special order: the entries then go in the
    // order of `entries_`.
    if (order.empty())
        for (auto& [name, entry] : entries_) order.push_back(&entry);
    return order;
}

// Builds the whole archive in a temporary stream before it touches the target, because entries may
// still read their data from that target. A null `stream` receives the temporary one itself.
void Archive::Save(StreamPtr& stream)
{
    struct Written {
        Entry* entry;
        Header header;
        std::uint64_t offset, data_start;
    };
    if (entries_.empty()) ThrowError(Error::InvalidUse);
    // Offsets count from the start of the stream, wherever in it the archive begins.
    const std::uint64_t start = stream ? stream->GetPosition() : 0;
    const StreamPtr archive = CreateTempStream();
    const Stamp stamp = GetStamp();
    CBufferedStreamWriter writer(*archive);
    std::vector<Written> all;
    for (Entry* entry : GetOrderedEntries()) {
        // The headers have 16 bits for the length of a name.
        if (entry->name_.size() > 0xFFFF) ThrowError(Error::InvalidParam);
        const std::uint64_t stored_size = entry->data_ ? entry->data_->GetSize() : 0;
        // Without data the method is 0, plain storage, whatever the entry names.
        const Header header{entry->name_,    stamp,       entry->crc_,
                            entry->size_,    stored_size, stored_size ? entry->method_ : std::uint16_t(0),
                            entry->IsZip64()};
        // Counts from the start of the archive; `start` is added only for the central directory.
        // With 100 bytes in front, the first entry is 0 here and 100 there.
        const std::uint64_t offset = writer.GetPosition();
        WriteLocalHeader(writer, header);
        all.push_back({entry, header, offset, writer.GetPosition()});
        if (!stored_size) continue;
        // The data goes to `archive` past the writer's buffer, so the header has to leave the
        // buffer first or it would land behind its data.
        writer.Flush();
        entry->data_->Rewind();
        CopyStreamRange(*entry->data_, *archive, stored_size);
        if (header.is_large) WriteDescriptor(writer, header);
    }
    const std::uint64_t directory = writer.GetPosition();
    for (const Written& written : all) WriteCentralRecord(writer, written.header, start + written.offset);
    WriteEnd(writer, all.size(), writer.GetPosition() - directory, start + directory);
    writer.Flush();

    // From here the entries read from the new archive. This has to come before the target is
    // overwritten, since their old data may lie in it.
    for (const Written& written : all)
        if (written.header.stored_size)
            written.entry->data_ = CreateStreamSection(archive, written.data_start, written.header.stored_size);
    archive->Rewind();
    if (!stream) {
        stream = archive;
        return;
    }
    // Entries that were read from this stream have moved its position.
    stream->Seek(start);
    CopyStreamRange(*archive, *stream, archive->GetSize());
}

} // namespace QV::ZIP
