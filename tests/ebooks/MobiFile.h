// Writes books of the MOBI family, as small as can be.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace Tools::Mobi {

// Big-endian, and cut to the given length: 258 in two bytes is 01 02. The length must not exceed
// eight, the size of the value.
inline std::string Number(std::uint64_t value, int length)
{
    std::string bytes;
    for (int index = length - 1; index >= 0; --index) bytes += char(value >> 8 * index);
    return bytes;
}
// Overwrites the bytes in place and never moves those behind them. A record that is too short
// grows with zeros first.
inline void Put(std::string& record, std::size_t offset, const std::string& bytes)
{
    if (record.size() < offset + bytes.size()) record.resize(offset + bytes.size());
    record.replace(offset, bytes.size(), bytes);
}

// The type has to be eight characters long, since the record count and the directory follow it at
// fixed places.
inline std::string MakeFile(const std::vector<std::string>& records, const std::string& type = "BOOKMOBI")
{
    std::string file(60, '\0');
    file += type + std::string(8, '\0') + Number(records.size(), 2);
    // The list of records takes eight bytes for each and is not written yet, so it is added up
    // front. With two records the first one starts at 78 + 16 = 94.
    std::size_t offset = file.size() + 8 * records.size();
    for (const std::string& record : records) {
        file += Number(offset, 4) + std::string(4, '\0');
        offset += record.size();
    }
    for (const std::string& record : records) file += record;
    return file;
}

// The defaults give an uncompressed UTF-8 book of version 6 with one text record. All bits set
// stands for a record that the book does not have. Designated initializers must keep to the order
// of these members.
struct HeaderValues {
    std::uint32_t compression = 1, texts = 1, version = 6, encoding = 65001, flags = 0, resources = ~0u, huff = ~0u,
                  huffs = 0, fragments = ~0u, frames = ~0u, contents = ~0u, flows = ~0u, flow_count = 1;
};
inline std::string MakeHeader(const HeaderValues& values,
                              const std::vector<std::pair<std::uint32_t, std::string>>& metadata = {})
{
    std::string record = Number(values.compression, 2) + std::string(6, '\0') + Number(values.texts, 2) +
                         std::string(6, '\0') + "MOBI" + Number(248, 4);
    // 16 bytes before the mark and the stated 248 from it on make 264, so the metadata starts
    // right there.
    record.resize(264);
    // Offsets count from the start of the record, not from the MOBI mark.
    const std::pair<std::size_t, std::uint32_t> fields[] = {{28, values.encoding},
                                                            {36, values.version},
                                                            {108, values.resources},
                                                            {112, values.huff},
                                                            {116, values.huffs},
                                                            {192, values.flows},
                                                            {196, values.flow_count},
                                                            {224, ~0u},
                                                            {240, values.flags},
                                                            {244, values.contents},
                                                            {248, values.fragments},
                                                            {252, values.frames},
                                                            {260, ~0u}};
    for (const auto& [offset, value] : fields) Put(record, offset, Number(value, 4));
    record += "EXTH" + Number(0, 4) + Number(metadata.size(), 4);
    // The length includes the eight bytes of type and length: "Ada" is stored with 11.
    for (const auto& [type, data] : metadata) record += Number(type, 4) + Number(data.size() + 8, 4) + data;
    return record;
}

// Seven bits to a byte, the highest first, and the top bit marks the last byte: 300 becomes 02 AC,
// and 0 is the single byte 80.
inline std::string Varint(std::uint32_t value)
{
    std::string bytes(1, char((value & 0x7F) | 0x80));
    while (value >>= 7) bytes.insert(bytes.begin(), char(value & 0x7F));
    return bytes;
}

/// A tag for each name, with two values for tag 6 and one for all others.
struct EntryValues {
    std::string label;
    std::map<int, std::vector<std::uint32_t>> tags;
};
// Returns the head, one record with the entries and then the strings, so an index takes two
// records and one more for each string. The caller counts on this when it numbers records.
inline std::vector<std::string> MakeIndex(const std::vector<int>& tags, const std::vector<EntryValues>& entries,
                                          const std::vector<std::string>& strings = {})
{
    std::string head = "INDX" + Number(192, 4);
    head.resize(192);
    Put(head, 24, Number(1, 4));
    Put(head, 28, Number(65001, 4));
    Put(head, 36, Number(entries.size(), 4));
    Put(head, 52, Number(strings.size(), 4));
    head += "TAGX" + Number(12 + 4 * (tags.size() + 1), 4) + Number(1, 4);
    // A tag gets the bit of its place in the list, not of its number: with {3, 6}, tag 3 has bit 1
    // and tag 6 bit 2. The bits share one byte, which limits an index to eight tags.
    for (std::size_t tag = 0; tag < tags.size(); ++tag)
        head += {char(tags[tag]), char(tags[tag] == 6 ? 2 : 1), char(1 << tag), 0};
    // The length is given because the text would otherwise end at its first zero.
    head += std::string("\0\0\0\1", 4);

    std::string data = "INDX" + Number(192, 4);
    data.resize(192);
    std::string offsets = "IDXT";
    for (const EntryValues& entry : entries) {
        // Offsets count from the start of the record, so the first entry is at 192.
        offsets += Number(data.size(), 2);
        int present = 0;
        std::string values;
        for (std::size_t tag = 0; tag < tags.size(); ++tag) {
            if (!entry.tags.contains(tags[tag])) continue;
            present |= 1 << tag;
            // Values follow the order of the tag list, and their number must be the one announced
            // in the head, or a reader loses its place.
            for (const std::uint32_t value : entry.tags.at(tags[tag])) values += Varint(value);
        }
        // With tags {1, 6}, the entry "S1" with 2 and {0, 7} becomes 02, S, 1, 03, 82, 80, 87.
        data += char(entry.label.size()) + entry.label + char(present) + values;
    }
    // The table of offsets is appended right behind the entries, so it starts where the data ends
    // now.
    Put(data, 20, Number(data.size(), 4));
    Put(data, 24, Number(entries.size(), 4));
    std::vector<std::string> records{head, data + offsets};
    records.insert(records.end(), strings.begin(), strings.end());
    return records;
}

} // namespace Tools::Mobi
