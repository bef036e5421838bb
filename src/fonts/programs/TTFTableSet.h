// The tables of a TrueType or OpenType file: found by their tags, replaced, and written as a file again.
#pragma once

#include "fonts/programs/FontFile.h"

#include <initializer_list>

namespace QV {

/// Tables are views of the font they were read from, which must outlive the set, or bytes of their own.
class CTTFTableSet {
public:
    /// Reads the directory of one face, `face` or the one that is asked for by name, whose index it then gets. Answers
    /// the number of faces. A face that isn't there has no tables.
    std::uint32_t Parse(const CFontData& font, std::uint32_t& face, const FaceChoice& choice);

    bool Has(std::uint32_t tag) const { return tables_.contains(tag); }
    /// Empty when the table is missing.
    CFontData Get(std::uint32_t tag) const;
    void Set(std::uint32_t tag, std::vector<std::uint8_t> data);
    /// The table as bytes that may be changed; a view becomes a copy.
    std::vector<std::uint8_t>& Edit(std::uint32_t tag);
    void Remove(std::uint32_t tag) { tables_.erase(tag); }
    void KeepOnly(std::initializer_list<std::uint32_t> tags);

    void Write(IStream& target) const;

private:
    struct Table {
        CFontData view;
        std::vector<std::uint8_t> bytes;
        bool is_owned = false;

        CFontData GetData() const { return is_owned ? CFontData(bytes.data(), bytes.size()) : view; }
    };

    void ReadDirectory(const CFontData& font, std::uint64_t offset);

    /// In the order in which files have them.
    std::map<std::uint32_t, Table> tables_;
};

/// A font's English name from its "name" table: 1 the family, 4 the full name, 6 the PostScript name. Empty without
/// one.
std::u16string ReadNameString(const CFontData& name_table, std::uint16_t name_id);

} // namespace QV
