/*
 * Opens a compound file, which holds streams cut into sectors and a directory tree that names
 * them, and gives out its streams as copies. The constructor checks the header, then reads the
 * sector table, the table for small streams and the directory. The sector table has to come first,
 * since the other two are found by following chains through it. FindEntry walks the tree to an
 * index, and OpenStream follows that entry's chain and copies its sectors into a temporary stream.
 */
#include "ooxml/package/CompoundFile.h"

#include "base/Ascii.h"
#include "codecs/packages/ZipArchive.h"
#include "codecs/packages/ZipFormat.h"

#include <algorithm>

namespace QV::CFB {

namespace {

// Numbers above LastSector are markers such as EndOfChain and no places in the file, so ReadSector
// refuses them.
constexpr std::uint32_t LastSector = 0xFFFFFFFA, EndOfChain = 0xFFFFFFFE;
constexpr std::uint32_t HeaderSize = 512, EntrySize = 128, MiniSectorSize = 64;
/// Smaller streams lie together in that of the root.
constexpr std::uint64_t MiniStreamCutoff = 4096;

std::uint64_t GetNumber(std::string_view bytes, std::size_t offset, std::size_t size)
{
    return ZIP::CRecord(bytes).Get(offset, size);
}
std::uint32_t Get32(std::string_view bytes, std::size_t offset)
{
    return ZIP::CRecord(bytes).Get32(offset);
}

char16_t ToCapital(char16_t letter)
{
    return Ascii::IsSmallLetter(letter) ? char16_t(letter - (u'a' - u'A')) : letter;
}

/// The length of its name is stated in bytes, with a null at the end.
std::u16string ReadName(std::string_view entry)
{
    // The count at 64 includes the null: 10 bytes give 10 / 2 - 1 = 4 letters. More than 63 bytes
    // are cut to the 31 letters that fit, and fewer than 2 give an empty name, so the subtraction
    // can't wrap.
    const std::size_t bytes = GetNumber(entry, 64, 2);
    std::u16string name(bytes > 63 ? 31 : bytes < 2 ? 0 : bytes / 2 - 1, u'\0');
    for (std::size_t index = 0; index < name.size(); ++index)
        name[index] = ToCapital(char16_t(GetNumber(entry, index * 2, 2)));
    return name;
}

/// The order of a directory: by length first.
int CompareNames(std::u16string_view left, std::u16string_view right)
{
    // "ZZ" stands before "AAA". Both sides must be in capitals already, as ReadName and FindEntry
    // make them.
    if (left.size() != right.size()) return left.size() < right.size() ? -1 : 1;
    return left.compare(right);
}

bool IsHeader(std::string_view header)
{
    constexpr std::string_view signature = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1";
    const auto is_zero = [&](std::size_t offset, std::size_t size) {
        return header.substr(offset, size).find_first_not_of('\0') == header.npos;
    };
    // The size is checked first, because substr throws for an offset behind the end.
    if (header.size() < HeaderSize || !header.starts_with(signature) || !is_zero(8, 16) || !is_zero(34, 6))
        return false;
    const std::uint64_t version = GetNumber(header, 26, 2), sector_shift = GetNumber(header, 30, 2);
    // Sectors have 1 << 9 = 512 bytes in version 3, which states no count of directory sectors,
    // and 1 << 12 = 4,096 in version 4.
    const bool fits_version =
        version == 3 ? sector_shift == 9 && Get32(header, 40) == 0 : version == 4 && sector_shift == 12;
    // A shift of 6 means 1 << 6 = 64 bytes, so MiniSectorSize and the cutoff can be constants
    // elsewhere.
    return fits_version && GetNumber(header, 28, 2) == 0xFFFE && GetNumber(header, 32, 2) == 6 &&
           Get32(header, 56) == MiniStreamCutoff;
}

} // namespace

CCompoundFile::CCompoundFile(const StreamPtr& file) : file_(file), file_size_(file->GetSize())
{
    const std::string header = ReadStreamPart(*file_, 0, HeaderSize);
    if (!IsHeader(header)) ThrowError(Error::InvalidFormat);
    sector_size_ = 1u << GetNumber(header, 30, 2);
    ReadFAT(header);
    ReadMiniFAT(header);
    ReadDirectory(header, GetNumber(header, 26, 2) == 3);
}

/// The header takes the place of a sector in front of the first one.
std::string CCompoundFile::ReadSector(std::uint32_t sector) const
{
    if (sector > LastSector) ThrowError(Error::InvalidFormat);
    // With 512 bytes, sector 0 starts at 512 and sector 5 at 3,072. The product needs 64 bits, as
    // files may be larger than 4 GB.
    std::string bytes = ReadStreamPart(*file_, (std::uint64_t(sector) + 1) * sector_size_, sector_size_);
    if (bytes.size() < sector_size_) ThrowError(Error::InvalidFormat);
    return bytes;
}

void CCompoundFile::AppendSector(Table& table, std::uint32_t sector) const
{
    const std::string bytes = ReadSector(sector);
    for (std::size_t offset = 0; offset < bytes.size(); offset += 4) table.push_back(Get32(bytes, offset));
}

void CCompoundFile::ReadFAT(std::string_view header)
{
    const std::uint32_t count = Get32(header, 44);
    // The count comes from the file. Held against the file's size, it can't make the reserve below
    // ask for more bytes than the file has.
    if (std::uint64_t(count) * sector_size_ > file_size_) ThrowError(Error::InvalidFormat);
    fat_.reserve(std::size_t(count) * sector_size_ / 4);
    std::uint32_t read = 0;
    // The header has room for (512 - 76) / 4 = 109 sector numbers.
    for (std::size_t offset = 76; offset < HeaderSize && read < count; offset += 4, ++read)
        AppendSector(fat_, Get32(header, offset));
    // Larger files go on with the list in sectors of their own, each of which ends with the next one.
    for (std::uint32_t next = Get32(header, 68); read < count && next != EndOfChain;) {
        // Each list gives at least 127 numbers or fills the count, so lists that run in a circle
        // end too.
        const std::string list = ReadSector(next);
        for (std::size_t offset = 0; offset + 4 < list.size() && read < count; offset += 4, ++read)
            AppendSector(fat_, Get32(list, offset));
        next = Get32(list, list.size() - 4);
    }
    if (read < count) ThrowError(Error::InvalidFormat);
}

void CCompoundFile::ReadMiniFAT(std::string_view header)
{
    const std::uint32_t count = Get32(header, 64);
    if (std::uint64_t(count) * sector_size_ > file_size_) ThrowError(Error::InvalidFormat);
    std::uint32_t read = 0;
    // The count ends a chain that runs in a circle, and a marker lies beyond the table and ends it
    // early, which is damage.
    for (std::uint32_t sector = Get32(header, 60); read < count && sector < fat_.size(); sector = fat_[sector], ++read)
        AppendSector(mini_fat_, sector);
    if (read < count) ThrowError(Error::InvalidFormat);
}

void CCompoundFile::ReadDirectory(std::string_view header, bool is_version_3)
{
    const std::uint32_t count = Get32(header, 40);
    std::uint64_t size = 0;
    for (std::uint32_t sector = Get32(header, 48); sector < fat_.size(); sector = fat_[sector]) {
        // Without a count, as in version 3, the directory goes on to the end of its chain.
        if (count && size == std::uint64_t(count) * sector_size_) break;
        size += sector_size_;
        // It runs in a circle.
        if (size > file_size_) ThrowError(Error::InvalidFormat);
        const std::string bytes = ReadSector(sector);
        for (std::size_t offset = 0; offset < bytes.size(); offset += EntrySize) {
            const std::string_view entry = std::string_view(bytes).substr(offset, EntrySize);
            // Entries keep their place, damaged or not, since left, right and child are indexes
            // into directory_. Version 3 has only the lower 4 bytes of the size read.
            directory_.push_back({ReadName(entry), std::uint8_t(entry[66]), Get32(entry, 68), Get32(entry, 72),
                                  Get32(entry, 76), Get32(entry, 116), GetNumber(entry, 120, is_version_3 ? 4 : 8)});
        }
    }
    if (size < std::uint64_t(count) * sector_size_) ThrowError(Error::InvalidFormat);
}

// The children of a folder form a binary search tree in the order of CompareNames. A link beyond
// the directory means that there is none, and the limit on steps ends links that run in a circle.
// The parent must be a valid index.
std::optional<std::uint32_t> CCompoundFile::FindChild(std::uint32_t parent, std::u16string_view name) const
{
    std::uint32_t entry = directory_[parent].child;
    for (std::size_t steps = 0; steps < directory_.size() && entry < directory_.size(); ++steps) {
        const int order = CompareNames(directory_[entry].name, name);
        if (order == 0) return entry;
        entry = order < 0 ? directory_[entry].right : directory_[entry].left;
    }
    return std::nullopt;
}

std::optional<std::uint32_t> CCompoundFile::FindEntry(std::u16string_view path) const
{
    constexpr std::u16string_view separators = u"/\\";
    if (path.empty()) ThrowError(Error::InvalidParam);
    if (directory_.empty()) return std::nullopt;
    const bool begins_at_root = separators.find(path.front()) != separators.npos;
    if (begins_at_root) path.remove_prefix(1);
    // Entry 0 is the root. "\" alone leaves an empty path and so answers 0, while "\A\B" looks for
    // A under the root and then for B under A.
    std::optional<std::uint32_t> entry = 0;
    for (bool is_first = true; !path.empty() && entry; is_first = false) {
        const std::size_t length = std::min(path.find_first_of(separators), path.size());
        if (length == 0) ThrowError(Error::InvalidParam);
        std::u16string name(path.substr(0, length));
        std::ranges::transform(name, name.begin(), ToCapital);
        // Without a separator in front, the first name has to be that of the root itself.
        if (!is_first || begins_at_root)
            entry = FindChild(*entry, name);
        else if (name != directory_[0].name)
            entry.reset();
        // The separator goes too, so one at the end does no harm: "\A\" leads to the same entry as
        // "\A".
        path.remove_prefix(std::min(length + 1, path.size()));
    }
    return entry;
}

StreamPtr CCompoundFile::OpenStream(std::uint32_t index)
{
    constexpr std::uint8_t stream_type = 2;
    if (index >= directory_.size()) ThrowError(Error::OutOfRange);
    const SEntry& entry = directory_[index];
    // The root isn't of the stream type but is let through, since its data hold the small streams.
    if (index != 0 && entry.type != stream_type) return nullptr;
    // The root never counts as small, or opening it would need root_stream_, which is only made by
    // opening it.
    const bool is_small = index != 0 && entry.size < MiniStreamCutoff;
    if (is_small && !root_stream_) root_stream_ = OpenStream(0);

    const StreamPtr& source = is_small ? root_stream_ : file_;
    const Table& table = is_small ? mini_fat_ : fat_;
    const std::uint64_t unit = is_small ? MiniSectorSize : sector_size_;
    if (entry.size > source->GetSize()) ThrowError(Error::InvalidFormat);
    const StreamPtr target = ZIP::CreateTempStream();
    std::uint64_t left = entry.size;
    // Each round takes at least one byte off what is left, so a chain in a circle ends once the
    // size is reached. An empty stream reads no sector at all.
    for (std::uint32_t sector = entry.start; left > 0;) {
        if (sector >= table.size()) ThrowError(Error::InvalidFormat);
        // Neighbours are copied together.
        const std::uint32_t first = sector;
        while (sector + 1 < table.size() && table[sector] == sector + 1) ++sector;
        const std::uint64_t length = std::min(left, (std::uint64_t(sector - first) + 1) * unit);
        // Sectors of the file are counted from behind the header, small ones from the start of the
        // root's stream. For 1,600 bytes in sectors 5, 6, 7 and 20 of 512 bytes, the first run
        // copies 1,536 from 3,072 and the second one the last 64.
        const std::uint64_t start = (std::uint64_t(first) + (is_small ? 0 : 1)) * unit;
        if (start + length > source->GetSize()) ThrowError(Error::InvalidFormat);
        source->Seek(start);
        CopyStreamRange(*source, *target, length);
        left -= length;
        sector = table[sector];
    }
    target->Rewind();
    return target;
}

} // namespace QV::CFB
