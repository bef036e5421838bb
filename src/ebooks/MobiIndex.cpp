/*
 * Turns the raw records of an index into entries with labels and numbers. The head record has to
 * go in first: it supplies the tag definitions, the letter table and the total that reading the
 * entry records depends on. An entry is then split into a label and a run of tag values, whose
 * layout its control bytes choose from those definitions. Texts stay in their own raw records and
 * are decoded when asked for, by an offset that an entry holds. A failed check throws
 * InvalidFormat and may leave the table half filled.
 */
#include "ebooks/MobiIndex.h"

#include "system/CodePages.h"

#include <algorithm>
#include <bit>

namespace QV::PALM {

namespace {

constexpr std::uint32_t HeadLength = 188;
/// An encoding of labels by a table of the index.
constexpr std::uint32_t CodedLetters = 65002;

/// What all records of an index begin with.
CBytes CheckRecord(std::string_view record)
{
    const CBytes bytes(record);
    // These limits bound the loops that run on the numbers later, such as the 1024 letters of
    // ReadLetters. Field 24 counts records in a head record, but entries in an entry record.
    const bool is_sound = bytes.GetSize() >= HeadLength && bytes.Has(0, "INDX") && bytes.Get32(4) >= HeadLength &&
                          bytes.Get32(24) <= 5000 && bytes.Get32(36) <= 5000 * 65535 && bytes.Get32(48) <= 5 &&
                          bytes.Get32(52) <= 15 && bytes.Get32(168) <= 1024;
    if (!is_sound) ThrowError(Error::InvalidFormat);
    return bytes;
}

/// The letter that a mark and the letter behind it stand for; nothing for all others.
std::optional<char16_t> FindLigature(char16_t mark, char16_t letter)
{
    constexpr char16_t letters[] = u"EeEes", ligatures[] = u"\u0152\u0153\u00C6\u00E6\u00DF";
    // The range test has to come first, as mark 0 would index in front of the array. Mark 2 before
    // e gives œ and mark 5 before s gives ß; mark 2 before E gives nothing, and both letters stay.
    if (mark < 1 || mark > 5 || letters[mark - 1] != letter) return std::nullopt;
    return ligatures[mark - 1];
}

} // namespace

std::optional<std::uint32_t> IndexEntry::GetTagValue(std::uint8_t tag, std::size_t value) const
{
    // A tag with the right number but too few values is passed over, so a later one with the same
    // number can still answer.
    for (const Tag& candidate : tags)
        if (candidate.number == tag && value < candidate.values.size()) return candidate.values[value];
    return std::nullopt;
}

void IndexTable::ReadHead(std::string_view record)
{
    const CBytes bytes = CheckRecord(record);
    encoding_ = bytes.Get32(28);
    ReadTags(bytes, bytes.Get32(4));
    if (encoding_ == CodedLetters || bytes.Get32(168) != 0) ReadLetters(bytes);
    record_count_ = bytes.Get32(24);
    total_ = bytes.Get32(36);
    has_ligatures_ = bytes.Get32(48) != 0 && bytes.Has(bytes.Get32(44), "LIGT");
    string_record_count_ = bytes.Get32(52);
}

void IndexTable::ReadTags(const CBytes& bytes, std::uint64_t start)
{
    if (!bytes.Has(start, "TAGX")) ThrowError(Error::InvalidFormat);
    constexpr std::uint32_t head = 12, row = 4, most_rows = 1024;
    const std::uint32_t length = bytes.Get32(start + 4);
    // The length counts the head too: 24 means (24 - 12) / 4 = 3 rows.
    if (length < head || length > head + most_rows * row) ThrowError(Error::InvalidFormat);
    control_bytes_ = bytes.Get32(start + 8);
    for (std::uint64_t place = start + head; place + row <= start + length; place += row)
        definitions_.push_back(
            {bytes.Get8(place), bytes.Get8(place + 1), bytes.Get8(place + 2), bytes.Get8(place + 3) == 1});
}

void IndexTable::ReadLetters(const CBytes& bytes)
{
    has_short_codes_ = bytes.Get32(164) == 1;
    const std::uint64_t start = bytes.Get32(176);
    // Without this table letters_ stays empty, and ReadLabel takes the codes as characters of one
    // byte, whatever has_short_codes_ says.
    if (!bytes.Has(start, "ORDT")) return;
    for (std::uint32_t index = 0; index < bytes.Get32(168); ++index)
        letters_.push_back(bytes.Get16(start + 4 + 2 * std::uint64_t(index)));
}

void IndexTable::ReadEntries(std::string_view record)
{
    const CBytes bytes = CheckRecord(record);
    const std::uint32_t offsets = bytes.Get32(20), count = bytes.Get32(24);
    if (offsets == 0 || !bytes.Has(offsets, "IDXT")) ThrowError(Error::InvalidFormat);
    // The index one past the last answers the place of the offset list itself, because the last
    // entry ends there: with three entries, get_offset(3) is offsets.
    const auto get_offset = [&](std::uint32_t index) -> std::uint32_t {
        return index == count ? offsets : bytes.Get16(offsets + 4 + 2 * std::uint64_t(index));
    };
    for (std::uint32_t index = 0; index < count; ++index) {
        const std::uint32_t start = get_offset(index), end = get_offset(index + 1);
        // Tested before the subtraction below, which would wrap around. The total from the head
        // caps the entries of all records together.
        if (end < start || entries_.size() >= total_) ThrowError(Error::InvalidFormat);
        entries_.push_back(ReadEntry(bytes.GetPart(start, end - start)));
    }
}

IndexEntry IndexTable::ReadEntry(std::string_view entry) const
{
    const CBytes bytes(entry);
    const std::uint8_t length = bytes.Get8(0);
    IndexEntry made;
    made.label = ReadLabel(bytes.GetPart(1, length));
    // Tag data begin behind the length byte and the label: after a label of 5 bytes, the control
    // bytes are at 6.
    if (!definitions_.empty()) ReadTagValues(bytes, 1 + std::uint64_t(length), made);
    return made;
}

// Works in two passes, because an entry holds its control bytes, then the byte lengths of those
// tags that need one, and then the values. All lengths must be taken before the first value can be
// read.
void IndexTable::ReadTagValues(const CBytes& entry, std::uint64_t position, IndexEntry& target) const
{
    struct Present {
        const Definition* definition;
        /// How many values follow, or how many bytes they take.
        std::uint32_t count;
        bool is_length;
    };
    std::vector<Present> present;
    std::string_view control = entry.GetPart(position, control_bytes_);
    position += control_bytes_;
    for (const Definition& definition : definitions_) {
        // Such a row describes no tag but moves on to the next control byte. Once these run out,
        // the tags that remain count as absent.
        if (definition.ends_control_byte) {
            control = control.substr(std::min<std::size_t>(1, control.size()));
            continue;
        }
        const std::uint8_t value = control.empty() ? 0 : std::uint8_t(control[0]) & definition.mask;
        if (value == 0) continue;
        // A mask of several bits that are all set announces a length in bytes. Otherwise the bits
        // are a count: mask 0x0C and control byte 0x08 give 8 >> 2 = 2, which with a value_count
        // of 3 makes 6 values.
        const bool is_length = value == definition.mask && std::popcount(definition.mask) > 1;
        const std::uint32_t count =
            is_length ? ReadVarint(entry, position)
                      : std::uint32_t(definition.value_count) * (value >> std::countr_zero(definition.mask));
        // Else entries of no bytes could have thousands of them.
        if (count) present.push_back({&definition, count, is_length});
    }
    for (const Present& tag : present) {
        std::vector<std::uint32_t> values;
        const std::uint64_t start = position;
        while (tag.is_length ? position - start < tag.count : values.size() < tag.count)
            values.push_back(ReadVarint(entry, position));
        target.tags.push_back({tag.definition->tag, std::move(values)});
    }
}

std::u16string IndexTable::ReadLabel(std::string_view codes) const
{
    std::u16string label;
    // Codes take two bytes when there is a letter table and the head doesn't ask for short ones.
    // An odd byte at the end is dropped.
    const std::size_t width = letters_.empty() || has_short_codes_ ? 1 : 2;
    for (std::size_t place = 0; place + width <= codes.size(); place += width) {
        char16_t letter = std::uint8_t(codes[place]);
        // Nothing else here has the low byte first.
        if (width == 2) letter = char16_t(letter | std::uint8_t(codes[place + 1]) << 8);
        // A code beyond the table stands for itself.
        if (letter < letters_.size()) letter = letters_[letter];
        const auto ligature =
            label.empty() || (letters_.empty() && !has_ligatures_) ? std::nullopt : FindLigature(label.back(), letter);
        if (ligature)
            label.back() = *ligature;
        else
            label += letter;
    }
    return label;
}

std::u16string IndexTable::ReadCncxString(std::uint32_t offset) const
{
    // The upper 16 bits choose the string record and the lower ones the byte in it: 0x00020010 is
    // byte 16 of record 2.
    const std::uint32_t record = offset >> 16;
    if (record >= strings_.size()) ThrowError(Error::InvalidFormat);
    const CBytes bytes(strings_[record]);
    std::uint64_t position = offset & 0xFFFF;
    const std::uint32_t length = ReadVarint(bytes, position);
    const std::string_view text = bytes.GetPart(position, length);
    return OS::MultiByteToWide(text.substr(0, text.find('\0')), encoding_ == 1252 ? 1252 : OS::Utf8);
}

} // namespace QV::PALM
