// Archives that are there already.
#include "base/Guards.h"
#include "base/Unicode.h"
#include "codecs/Limits.h"
#include "codecs/packages/ZipArchive.h"
#include "codecs/packages/ZipFormat.h"

#include <algorithm>
#include <set>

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

/// As other programs take a name: it ends at a zero, both kinds of slash are one, and "./" or a slash too many is
/// nothing.
std::string GetPlainName(std::string_view name)
{
    std::string plain;
    for (name = name.substr(0, name.find('\0')); !name.empty();) {
        const std::string_view piece = name.substr(0, name.find_first_of("/\\"));
        name.remove_prefix(std::min(name.size(), piece.size() + 1));
        if (!piece.empty() && piece != ".") plain.append(plain.empty() ? "" : "/").append(piece);
    }
    return plain;
}

} // namespace

void Archive::Read(const StreamPtr& stream)
{
    if (!entries_.empty()) ThrowError(Error::InvalidUse);
    if (!stream) ThrowError(Error::InvalidParam);
    ReadDirectory(stream, FindDirectory(*stream));
    std::set<std::string, NameOrder> respelt;
    for (const auto& [name, entry] : entries_)
        if (const std::string plain = GetPlainName(name); plain != name)
            has_repeated_names_ |= entries_.contains(plain) || !respelt.insert(plain).second;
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
        has_repeated_names_ |= !is_new;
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
