// Pictures, fonts, sounds and films of a book.
#include "codecs/filters/FlateFilter.h"
#include "ebooks/Limits.h"
#include "ebooks/MobiReader.h"
#include "platform/Log.h"

#include <algorithm>

namespace QV::PALM {

namespace {

// Tells by a record's first bytes what it is, and turns it into a stream that can be used on its
// own. GetResources walks the records from the book's first resource on: GetKind names each, and
// ReadResource passes pictures through, unpacks fonts or cuts the head off sounds and films, until
// a record marks the end. GetCover and GetSources instead go straight to one record, whose place
// comes from the book's header and metadata. All three need a book that is already open.
constexpr std::string_view EndOfFile = "\xE9\x8E\r\n";

/// Names as files of the kind end; empty behind the last resource.
std::u16string_view GetKind(IStream& record)
{
    const std::string start = ReadStreamPart(record, 0, 8);
    const CBytes bytes(start);
    if (bytes.Has(0, "BOUNDARY") || bytes.Has(0, EndOfFile)) return {};
    constexpr std::pair<std::string_view, std::u16string_view> kinds[] = {
        {"\xFF\xD8\xFF", u"JPG"}, {"\x89PNG\r\n\x1A\n", u"PNG"}, {"GIF8", u"GIF"}, {"FONT", u"FNT"}, {"AUDI", u"BIN"},
        {"VIDE", u"BIN"}};
    // Stands behind the test for end marks, because one of these has just four bytes and must
    // still end the list.
    if (start.size() < 8) return u"UNK";
    for (const auto& [magic, kind] : kinds)
        if (bytes.Has(0, magic)) return kind;
    std::uint32_t size = 0;
    // Bytes 2 to 5 hold the size of a bitmap file, lowest byte first, hence the way down: 36 10 00
    // 00 gives 0x1036, or 4150. Two letters alone would match too much, so the size has to agree
    // as well.
    for (int index = 5; index >= 2; --index) size = size << 8 | bytes.Get8(std::uint64_t(index));
    return bytes.Has(0, "BM") && size == record.GetSize() ? u"BMP" : u"UNK";
}

/// The font itself; in books it may be packed, and masked by a key that stands beside it.
StreamPtr ReadFont(IStream& record, COutputBudget& budget)
{
    constexpr std::uint32_t is_packed = 1, is_masked = 2;
    constexpr std::size_t masked_bytes = 1040;
    const std::string font = ReadWholeStream(record);
    const CBytes bytes(font);
    const std::uint32_t size = bytes.Get32(4), flags = bytes.Get32(8);
    std::string data(bytes.GetRest(bytes.Get32(12)));
    const std::string_view key = flags & is_masked ? bytes.GetPart(bytes.Get32(20), bytes.Get32(16)) : "";
    // A record may claim a mask and give a key of length 0; the remainder below would then divide
    // by zero. The key repeats: with 16 bytes, byte 17 of the data meets key byte 1.
    if (!key.empty())
        for (std::size_t index = 0; index < std::min(data.size(), masked_bytes); ++index)
            data[index] = char(data[index] ^ key[index % key.size()]);
    const bool packed = flags & is_packed;
    Log::WriteLine(5,
                   packed ? (key.empty() ? "flate font" : "obf+flate font") : (key.empty() ? "ttf font" : "obf font"));
    const StreamPtr plain = CreateMemoryStream(data.data(), data.size());
    if (!packed) return plain;
    const StreamPtr unpacked = CreateMemoryStream();
    Filters::CFlateFilter filter;
    filter.SetBudget(&budget);
    filter.Decode(plain, *unpacked);
    if (unpacked->GetSize() != size) ThrowError(Error::InvalidFormat);
    unpacked->Rewind();
    return unpacked;
}

/// What follows a head that says where it begins.
StreamPtr ReadMedia(const StreamPtr& record)
{
    const std::uint32_t start = CBytes(ReadStreamPart(*record, 0, 8)).Get32(4);
    // A start equal to the size gives an empty stream; a larger one would make the unsigned
    // subtraction below wrap around.
    if (start > record->GetSize()) ThrowError(Error::InvalidFormat);
    return CreateStreamSection(record, start, record->GetSize() - start);
}

StreamPtr ReadResource(const StreamPtr& record, std::u16string_view kind, COutputBudget& fonts)
{
    if (kind == u"FNT") return ReadFont(*record, fonts);
    return kind == u"BIN" ? ReadMedia(record) : record;
}

} // namespace

std::vector<StreamPtr> CMobiReader::GetResources() const
{
    RequireBook();
    // The markup counts from 1.
    std::vector<StreamPtr> resources{nullptr};
    const auto first = header_.GetRecord(108);
    if (!first) return resources;
    Log::WriteLine(5, "mobi res: ", *first);
    // One budget for the fonts of the whole book, so that it is their sum that is limited.
    COutputBudget fonts(std::max(Limits::UnpackedBase, Limits::UnpackedShare * stream_->GetSize()));
    for (std::uint32_t number = *first; number < records_.size(); ++number) {
        const StreamPtr record = OpenRecord(number);
        const std::u16string_view kind = GetKind(*record);
        if (kind.empty()) break;
        Log::WriteLine(5, "R ", kind, " = ", record->GetSize());
        try {
            resources.push_back(ReadResource(record, kind, fonts));
        } catch (const CException&) {
            // Keeps the numbers of those behind it: when resource 3 is damaged, resource 4 still
            // stands at index 4.
            resources.push_back(nullptr);
        }
    }
    return resources;
}

std::u16string_view CMobiReader::GetResourceKindName(IStream& resource)
{
    const std::u16string_view kind = GetKind(resource);
    return kind.empty() ? u"BIN" : kind;
}

StreamPtr CMobiReader::GetCover() const
{
    const bool is_book = format_ == BookFormat::Mobi || format_ == BookFormat::Kf8;
    const auto first = is_book ? header_.GetRecord(108) : std::nullopt;
    // Added in 64 bits, since 4294967295 + 2 would wrap to 1 in 32 and pass for a record.
    if (!first || !cover_ || std::uint64_t(*first) + *cover_ >= records_.size()) return nullptr;
    Log::WriteLine(5, "mobi cover: ", *first, "+ ", *cover_);
    return OpenRecord(*first + *cover_);
}

StreamPtr CMobiReader::GetSources() const
{
    constexpr std::uint32_t head = 16;
    const bool is_book = format_ == BookFormat::Mobi || format_ == BookFormat::Kf8;
    const auto number = is_book ? header_.GetRecord(224) : std::nullopt;
    if (!number || *number >= records_.size()) return nullptr;
    const StreamPtr record = OpenRecord(*number);
    if (record->GetSize() <= head || ReadStreamPart(*record, 0, 4) != "SRCS") return nullptr;
    Log::WriteLine(5, "mobi src: ", *number, " = ", record->GetSize() - head);
    return CreateStreamSection(record, head, record->GetSize() - head);
}

} // namespace QV::PALM
