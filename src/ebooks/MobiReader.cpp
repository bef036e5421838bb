// Opening books: the list of records, the headers, title and author.
#include "ebooks/MobiReader.h"

#include "platform/Log.h"
#include "system/CodePages.h"

#include <algorithm>

namespace QV::PALM {

namespace {

constexpr std::uint32_t PalmDocHeader = 16;
/// As much of a header as anybody reads.
constexpr std::uint32_t HeaderSize = 264;

bool IsEncrypted(std::string_view record)
{
    return CBytes(record).Get16(12) != 0;
}

/// Where the metadata follow.
std::uint32_t GetHeaderEnd(const CBytes& record)
{
    const std::uint32_t length = record.Get32(20);
    // The length counts from the mark "MOBI" at 16, so a length of 232 ends the header at 248. The
    // least length, 8, just covers the mark and the length field.
    if (!record.Has(PalmDocHeader, "MOBI") || length < 8 || length > 4096) ThrowError(Error::InvalidFormat);
    return PalmDocHeader + length;
}

} // namespace

void CMobiReader::Header::Read(std::string_view record, std::uint32_t first_record)
{
    base = first_record;
    // A fixed size lets callers ask for any field up to HeaderSize, even of a short header; what
    // is missing reads as zero.
    bytes.assign(HeaderSize, '\0');
    // Numbers of records that older headers don't have.
    for (const std::uint32_t field : {112, 120, 192, 224, 244, 248, 252, 256, 260})
        std::fill_n(bytes.begin() + field, 4, '\xFF');
    // Comes after the filling, so that fields the header does have replace the NoNumber marks.
    std::copy_n(record.begin(), std::min<std::size_t>(record.size(), HeaderSize), bytes.begin());
}

std::optional<std::uint32_t> CMobiReader::Header::GetRecord(std::uint32_t offset) const
{
    const std::uint32_t number = Get32(offset);
    if (number == NoNumber) return std::nullopt;
    // Record numbers of an inner book count from its own header: number 12 with base 300 is record
    // 312 of the file. The test stops a sum that would wrap around.
    if (number > NoNumber - base) ThrowError(Error::InvalidFormat);
    return number + base;
}

void CMobiReader::Open(const StreamPtr& stream)
{
    // Both checks come before the reset, so a refused call leaves an open book as it was.
    if (format_ != BookFormat::None) ThrowError(Error::InvalidUse);
    if (!stream) ThrowError(Error::InvalidParam);
    *this = {};
    try {
        ReadDatabase(stream);
        ReadBook();
    } catch (const CException&) {
        // Failure isn't thrown on: the reset puts the format back to None, and that is how a
        // caller learns of it.
        Log::WriteLine(2, "this mobi format is not supported");
        *this = {};
    }
}

void CMobiReader::ReadDatabase(const StreamPtr& stream)
{
    constexpr std::uint32_t head = 78, entry = 8;
    const std::string start = ReadStreamPart(*stream, 0, head);
    const CBytes bytes(start);
    const std::uint32_t count = bytes.Get16(76);
    if (bytes.Has(60, "BOOKMOBI"))
        format_ = BookFormat::Mobi;
    else if (bytes.Has(60, "TEXt"))
        format_ = BookFormat::PalmDoc;
    if (format_ == BookFormat::None || count == 0) ThrowError(Error::InvalidFormat);
    if (format_ == BookFormat::PalmDoc) Log::WriteLine(4, "mobi text");
    // The list follows the head with 8 bytes for each record, of which the first 4 are its start:
    // 300 records take the bytes from 78 to 2478.
    const std::string list = ReadStreamPart(*stream, head, std::uint64_t(count) * entry);
    for (std::uint32_t record = 0; record < count; ++record) {
        records_.push_back(CBytes(list).Get32(std::uint64_t(record) * entry));
        // A record ends where the next one starts, so falling starts would give negative lengths.
        // Equal ones are fine and make an empty record.
        if (record && records_[record] < records_[record - 1]) ThrowError(Error::InvalidFormat);
    }
    stream_ = stream;
}

void CMobiReader::ReadBook()
{
    const std::string record = ReadRecord(0);
    const CBytes bytes(record);
    Log::WriteLine(4, "mobi c = ", std::uint32_t(bytes.Get16(0)), ", e = ", std::uint32_t(bytes.Get16(12)),
                   ", rec = ", std::uint32_t(records_.size()));
    if (IsEncrypted(record)) ThrowError(Error::InvalidFormat);
    // These books end their header at 16 bytes and have no metadata, so title and author stay
    // empty.
    if (format_ == BookFormat::PalmDoc) return header_.Read(bytes.GetPart(0, PalmDocHeader), 0);

    const std::uint32_t end = GetHeaderEnd(bytes);
    // Must come before the metadata, because DecodeText takes the encoding from header_.
    header_.Read(std::string_view(record).substr(0, end), 0);
    Log::WriteLine(5, "ver = ", header_.GetVersion(), ", enc = ", header_.Get32(28), ", id = ", header_.Get32(32));
    constexpr std::uint32_t metadata_head = 12;
    if (bytes.Has(end, "EXTH") && bytes.GetSize() >= end + metadata_head)
        ReadMetadata(bytes.GetRest(end + metadata_head));
    // A broken inner book costs only itself: the outer one stays open as Mobi.
    try {
        if (inner_record_) ReadInnerBook();
    } catch (const CException&) {
        inner_.reset();
    }
    if (inner_) format_ = BookFormat::Kf8;
    // Last choice for the title, after the metadata and the name in the inner header.
    if (title_.empty()) title_ = ReadFullName(header_, record);
}

void CMobiReader::ReadInnerBook()
{
    const std::string record = ReadRecord(inner_record_);
    const std::uint32_t end = GetHeaderEnd(CBytes(record));
    if (IsEncrypted(record)) ThrowError(Error::InvalidFormat);
    inner_.emplace().Read(std::string_view(record).substr(0, end), inner_record_);
    Log::WriteLine(5, "ver = ", inner_->GetVersion(), ", enc = ", inner_->Get32(28), ", id = ", inner_->Get32(32),
                   ", off = ", inner_record_);
    if (title_.empty()) title_ = ReadFullName(*inner_, record);
}

void CMobiReader::ReadMetadata(std::string_view entries)
{
    constexpr std::uint32_t head = 8;
    const CBytes bytes(entries);
    for (std::uint64_t place = 0; place + head <= bytes.GetSize();) {
        const std::uint32_t type = bytes.Get32(place), length = bytes.Get32(place + 4);
        place += head;
        Log::WriteLine(5, "tag ", type);
        // The length includes the 8 bytes of the entry's head. A smaller one can't be right, and
        // would wrap in the subtraction below; the walk goes on behind this head.
        if (length < head) continue;
        if (length - head > bytes.GetSize() - place) break;
        // One bad entry is dropped, and reading goes on with the next, as place doesn't depend on
        // what ReadEntry does.
        try {
            ReadEntry(type, bytes.GetPart(place, length - head));
        } catch (const CException&) {
            Log::WriteLine(4, "mobi tag is wrong: ", type);
        }
        place += length - head;
    }
}

void CMobiReader::ReadEntry(std::uint32_t type, std::string_view data)
{
    const auto read_number = [&] {
        std::uint32_t number = 0;
        // Takes up to four bytes, high one first; fewer are accepted: 01 2C gives 300, and no data
        // gives 0.
        for (const char byte : data.substr(0, 4)) number = number << 8 | std::uint8_t(byte);
        return number;
    };
    switch (type) {
    case 99:
    // Both types write the same title, so the later one in the file wins.
    case 503: title_ = DecodeText(data); break;
    case 100: author_ += (author_.empty() ? u"" : u", ") + DecodeText(data); break;
    case 121: {
        const std::uint32_t record = read_number();
        // Zero would make record - 1 wrap around. A number past the list makes OpenRecord throw,
        // which ReadMetadata catches, so inner_record_ stays as it was.
        if (!record || record == NoNumber) break;
        // Not the whole record: damaged books name thousands.
        const StreamPtr boundary = OpenRecord(record - 1);
        if (boundary && ReadStreamPart(*boundary, 0, 8) == "BOUNDARY") inner_record_ = record;
        break;
    }
    case 201:
        if (read_number() != NoNumber) cover_ = read_number();
        break;
    default: break;
    }
}

std::u16string CMobiReader::ReadFullName(const Header& header, std::string_view record) const
{
    // The offset counts from the start of the record and may lie behind the header, so callers
    // pass the whole record.
    const std::uint32_t offset = header.Get32(84), length = header.Get32(88);
    return offset && length ? DecodeText(CBytes(record).GetPart(offset, length)) : std::u16string();
}

std::u16string CMobiReader::DecodeText(std::string_view bytes) const
{
    constexpr std::uint32_t wide = 65002;
    const std::uint32_t encoding = header_.Get32(28);
    std::u16string text = OS::MultiByteToWide(bytes, encoding == wide   ? OS::Utf16LittleEndian
                                                     : encoding == 1252 ? 1252
                                                                        : OS::Utf8);
    // Cuts at the first zero character. Without one, find answers npos, and the minimum keeps the
    // full size.
    text.resize(std::min(text.find(u'\0'), text.size()));
    return text;
}

// Records

std::uint64_t CMobiReader::GetRecordStart(std::uint32_t number) const
{
    // One past the last record stands for the end of the stream, so the last record has an end
    // too. The maximum keeps that end from lying before the last start when the file is cut short.
    return number < records_.size() ? records_[number] : std::max<std::uint64_t>(stream_->GetSize(), records_.back());
}

StreamPtr CMobiReader::OpenRecord(std::uint32_t number) const
{
    if (number >= records_.size()) ThrowError(Error::OutOfRange);
    // Both ends are held within the stream, so a truncated file gives short or empty records: with
    // 4800 bytes, a record from 5000 to 5200 becomes an empty one at 4800.
    const std::uint64_t size = stream_->GetSize(), start = std::min(GetRecordStart(number), size);
    return CreateStreamSection(stream_, start, std::min(GetRecordStart(number + 1), size) - start);
}

std::string CMobiReader::ReadRecord(std::uint32_t number) const
{
    return ReadWholeStream(*OpenRecord(number));
}

void CMobiReader::RequireBook() const
{
    // Refuses PalmDOC books as well as a reader with nothing open, since neither has the header
    // fields and indexes that callers go on to read.
    if (format_ != BookFormat::Mobi && format_ != BookFormat::Kf8) ThrowError(Error::InvalidUse);
}

} // namespace QV::PALM
