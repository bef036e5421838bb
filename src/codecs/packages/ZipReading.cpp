// Archives that are there already.
#include "base/Guards.h"
#include "base/Unicode.h"
#include "codecs/Limits.h"
#include "codecs/packages/ZipArchive.h"
#include "codecs/packages/ZipFormat.h"

#include <algorithm>

namespace QV::ZIP {

namespace {

/// Code 0x4005 where the stream ends before that.
std::string ReadWhole(QV::IStream& stream, std::uint64_t position, std::uint64_t size)
{
    std::string bytes = ReadStreamPart(stream, position, size);
    if (bytes.size() < size) ThrowError(Error::InvalidFormat);
    return bytes;
}

void CheckSignature(const CRecord& record, std::uint32_t signature)
{
    if (record.Get32(0) != signature) ThrowError(Error::InvalidFormat);
}

/// Where the last record begins. Only a comment may follow it, or what got there on the way.
std::uint64_t FindEnd(QV::IStream& stream)
{
    constexpr std::uint64_t longest_comment = 0xFFFF;
    const std::uint64_t size = stream.GetSize();
    if (size <= EndSize) ThrowError(Error::InvalidFormat);
    const std::uint64_t usual = size - EndSize;
    if (CRecord(ReadWhole(stream, usual, EndSize)).Get32(0) == EndSignature) return usual;
    const std::uint64_t first = usual - std::min(usual, longest_comment);
    const std::size_t found = ReadWhole(stream, first, usual - first + 4).rfind("PK\5\6");
    if (found == std::string::npos) ThrowError(Error::InvalidFormat);
    return first + found;
}

/// The list of all entries, which the last record leads to.
std::string FindDirectory(QV::IStream& stream)
{
    const std::uint64_t end_position = FindEnd(stream);
    const std::string end = ReadWhole(stream, end_position, EndSize);
    const CRecord record(end);
    std::uint64_t directory_size = record.Get32(12), offset = record.Get32(16);
    if (directory_size == TooLarge || offset == TooLarge) {
        if (end_position < Zip64LocatorSize) ThrowError(Error::InvalidFormat);
        const std::string locator = ReadWhole(stream, end_position - Zip64LocatorSize, Zip64LocatorSize);
        CheckSignature(CRecord(locator), Zip64LocatorSignature);
        const std::string large_end = ReadWhole(stream, CRecord(locator).Get64(8), Zip64EndSize);
        CheckSignature(CRecord(large_end), Zip64EndSignature);
        directory_size = CRecord(large_end).Get64(40);
        offset = CRecord(large_end).Get64(48);
    }
    if (directory_size == 0) ThrowError(Error::InvalidFormat);
    return ReadWhole(stream, offset, directory_size);
}

struct Place {
    std::uint64_t size, stored_size, offset;
};

/// Some writers put all three values into the block for large ones, others only those that didn't fit their fields.
void ReadZip64Block(const CRecord& block, std::size_t length, Place& place)
{
    const bool has_all = length >= 24;
    std::size_t offset = 0;
    for (std::uint64_t* value : {&place.size, &place.stored_size, &place.offset}) {
        if (!has_all && (*value != TooLarge || offset + 8 > length)) continue;
        *value = block.Get64(offset);
        offset += 8;
    }
}

Place ReadPlace(const CRecord& central, std::string_view extra)
{
    Place place{central.Get32(24), central.Get32(20), central.Get32(42)};
    while (extra.size() >= 4) {
        const CRecord block(extra);
        const std::size_t length = block.Get16(2);
        if (block.Get16(0) == Zip64Block) {
            ReadZip64Block(CRecord(block.GetPart(4, length)), length, place);
            break;
        }
        extra.remove_prefix(std::min(extra.size(), length + 4));
    }
    return place;
}

/// All places where it stands, in their order.
std::vector<std::uint64_t> FindSignatures(QV::IStream& stream, std::string_view signature)
{
    constexpr std::uint64_t piece = 1 << 20;
    std::vector<std::uint64_t> places;
    for (std::uint64_t start = 0; start < stream.GetSize(); start += piece) {
        const std::string bytes = ReadStreamPart(stream, start, piece + signature.size() - 1);
        for (std::size_t at = 0; (at = bytes.find(signature, at)) != std::string::npos; ++at)
            places.push_back(start + at);
    }
    return places;
}

/// A directory for an archive that has lost its own, or bytes in front of it: each entry begins with a header that says
/// the same. Entries that aren't wholly there are left out.
class CDirectoryRestorer {
public:
    explicit CDirectoryRestorer(QV::IStream& stream) : stream_(stream), descriptors_(FindSignatures(stream, "PK\7\x08"))
    {}

    std::string Run()
    {
        std::string directory;
        std::uint64_t end = 0;
        for (const std::uint64_t place : FindSignatures(stream_, "PK\3\4"))
            // What stands in the data of an entry belongs to an archive in the archive.
            if (place >= end && place < TooLarge) end = std::max(end, AddEntry(place, directory));
        return directory;
    }

private:
    /// Answers where the entry ends; 0 for a damaged one.
    std::uint64_t AddEntry(std::uint64_t place, std::string& directory)
    {
        constexpr std::size_t sizes = 14, sizes_size = 12;
        std::string local = ReadStreamPart(stream_, place, LocalSize);
        if (local.size() < LocalSize) return 0;
        const std::uint64_t names_size = CRecord(local).Get16(26) + CRecord(local).Get16(28);
        const std::uint64_t start = place + LocalSize + names_size;
        if (CRecord(local).Get16(6) & DescriptorFlag && CRecord(local).Get32(18) == 0) {
            const std::string descriptor = FindDescriptor(start);
            if (descriptor.empty()) return 0;
            local.replace(sizes, sizes_size, descriptor, 4, sizes_size);
        }
        const std::uint64_t end = start + CRecord(local).Get32(18);
        if (end > stream_.GetSize() || CRecord(local).Get16(26) == 0) return 0;
        // The two kinds of header have most fields in common.
        directory += std::string("PK\1\2\0\0", 6) + local.substr(4) + std::string(10, '\0');
        for (int shift = 0; shift < 32; shift += 8) directory += char(place >> shift);
        directory += ReadStreamPart(stream_, place + LocalSize, names_size);
        return end;
    }

    /// The record behind the data of an entry whose header was written before its size was known; empty without one.
    std::string FindDescriptor(std::uint64_t start)
    {
        // Others stand in the data of archives in the archive.
        constexpr int most = 100;
        auto next = std::lower_bound(descriptors_.begin(), descriptors_.end(), start);
        for (int left = most; left > 0 && next != descriptors_.end() && looks_.TryTake(); --left, ++next) {
            const std::string descriptor = ReadStreamPart(stream_, *next, 16);
            if (descriptor.size() == 16 && CRecord(descriptor).Get32(8) == *next - start) return descriptor;
        }
        return {};
    }

    QV::IStream& stream_;
    const std::vector<std::uint64_t> descriptors_;
    /// Each is mostly looked at once. Small files with a million of them would take minutes.
    CStepBudget looks_{2 * descriptors_.size() + 10'000};
};

/// Other files hold archives, too: a PDF file with an office document attached is none itself. Nor is it read to its
/// end to find that out.
bool BeginsAsArchive(QV::IStream& stream)
{
    constexpr std::uint64_t furthest = 4096;
    return ReadStreamPart(stream, 0, furthest).find("PK\3\4") != std::string::npos;
}

} // namespace

void Archive::Read(const StreamPtr& stream)
{
    if (!entries_.empty()) ThrowError(Error::InvalidUse);
    if (!stream) ThrowError(Error::InvalidParam);
    try {
        ReadDirectory(stream, FindDirectory(*stream));
    } catch (const CException& error) {
        if (error.GetCode() != Error::InvalidFormat || !BeginsAsArchive(*stream)) throw;
        const std::string directory = CDirectoryRestorer(*stream).Run();
        if (directory.empty()) throw;
        entries_.clear();
        ReadDirectory(stream, directory);
    }
}

void Archive::ReadDirectory(const StreamPtr& stream, std::string_view directory)
{
    // Some damaged files list an entry under two names. With a thousand names for one, a small file would be a large
    // one.
    constexpr std::uint64_t most_uses = 2;
    CStepBudget stored(stream->GetSize() * most_uses);
    texts_.Add(stream->GetSize() * Limits::TextExpansion);
    while (!directory.empty()) {
        const CRecord central(directory);
        CheckSignature(central, CentralSignature);
        const std::size_t name_size = central.Get16(28), extra_size = central.Get16(30);
        if (!name_size) ThrowError(Error::InvalidFormat);
        const std::string_view name = central.GetPart(CentralSize, name_size);
        const Place place = ReadPlace(central, central.GetPart(CentralSize + name_size, extra_size));
        const std::size_t whole = CentralSize + name_size + extra_size + central.Get16(32);
        central.GetPart(0, whole);
        directory.remove_prefix(whole);
        // A folder. Some programs pack its nothing.
        if (name.back() == '/' && !place.size) continue;

        const std::string local = ReadWhole(*stream, place.offset, LocalSize);
        CheckSignature(CRecord(local), LocalSignature);
        const std::uint64_t start = place.offset + LocalSize + CRecord(local).Get16(26) + CRecord(local).Get16(28);
        if (start > stream->GetSize() || place.stored_size > stream->GetSize() - start)
            ThrowError(Error::InvalidFormat);
        // Old programs write names in the code page of their machine.
        const auto [found, is_new] = entries_.try_emplace(EncodeName(DecodeName(name)));
        if (!is_new) continue;
        Entry& entry = found->second;
        entry.name_ = found->first;
        stored.Take(place.stored_size);
        if (place.stored_size) entry.data_ = CreateStreamSection(stream, start, place.stored_size);
        entry.method_ = central.Get16(10);
        // Some say that nothing unpacks to a lot.
        entry.size_ = entry.method_ && place.stored_size ? place.size : place.stored_size;
        entry.crc_ = central.Get32(16);
        entry.texts_ = &texts_;
    }
}

void Archive::ReplaceBackslashes()
{
    for (auto next = entries_.begin(); next != entries_.end();) {
        const auto entry = next++;
        if (entry->first.find('\\') == std::string::npos || entry->first.find('/') != std::string::npos) continue;
        EntryMap::node_type node = entries_.extract(entry);
        std::replace(node.key().begin(), node.key().end(), '\\', '/');
        node.mapped().name_ = node.key();
        if (auto result = entries_.insert(std::move(node)); !result.inserted)
            removed_.push_back(std::move(result.node));
    }
}

} // namespace QV::ZIP
