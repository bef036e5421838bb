// The tables of MOBI books: contents, guide, and how the parts of a book are put together.
#pragma once

#include "ebooks/Bytes.h"

#include <optional>
#include <string>
#include <vector>

namespace QV::PALM {

/// One entry: a label, and numbers under tags whose meaning depends on the table.
struct IndexEntry {
    struct Tag {
        std::uint8_t number;
        std::vector<std::uint32_t> values;
    };

    /// Nothing when the entry has no such value.
    std::optional<std::uint32_t> GetTagValue(std::uint8_t tag, std::size_t value = 0) const;

    std::u16string label;
    std::vector<Tag> tags;
};

/// A head record says what the tags are, the next ones have the entries, and the last ones the texts that entries point
/// to. Code 0x4005 for damaged ones.
class IndexTable {
public:
    void ReadHead(std::string_view record);
    void ReadEntries(std::string_view record);
    void AddStrings(std::string record) { strings_.push_back(std::move(record)); }

    /// As the head says.
    std::uint32_t GetRecordCount() const { return record_count_; }
    std::uint32_t GetStringRecordCount() const { return string_record_count_; }
    std::uint32_t GetTotal() const { return total_; }
    const std::vector<IndexEntry>& GetEntries() const { return entries_; }
    /// In the encoding of the table.
    std::u16string ReadCncxString(std::uint32_t offset) const;

private:
    struct Definition {
        std::uint8_t tag, value_count, mask;
        bool ends_control_byte;
    };

    void ReadTags(const CBytes& bytes, std::uint64_t start);
    void ReadLetters(const CBytes& bytes);
    IndexEntry ReadEntry(std::string_view entry) const;
    void ReadTagValues(const CBytes& entry, std::uint64_t position, IndexEntry& target) const;
    std::u16string ReadLabel(std::string_view codes) const;

    std::uint32_t record_count_ = 0, string_record_count_ = 0, total_ = 0;
    std::uint32_t encoding_ = 0;
    std::vector<Definition> definitions_;
    std::uint32_t control_bytes_ = 0;
    /// Two letters of some labels stand for one: o and e for œ.
    bool has_ligatures_ = false;
    /// The characters that codes of labels stand for; empty where these are characters.
    std::vector<char16_t> letters_;
    bool has_short_codes_ = false;
    std::vector<IndexEntry> entries_;
    std::vector<std::string> strings_;
};

} // namespace QV::PALM
