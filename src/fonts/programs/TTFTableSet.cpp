/*
 * Reads the table directory of a TrueType or OpenType font, or of one face in a collection, and
 * keeps the tables by tag for lookup and replacement. Parse() chooses the face, then
 * ReadDirectory() records views into the font. Set() and Edit() switch a table to bytes of its
 * own, which from then on take the place of the view. Names are read from the raw "name" table, so
 * faces can be compared before any is opened.
 */
#include "fonts/programs/TTFTableSet.h"

namespace QV {

namespace {

// The whole rest of the name has to match, with its leading space: " Light" does, " Light Italic"
// doesn't.
bool IsWeightSuffix(std::u16string_view text)
{
    static constexpr std::u16string_view suffixes[] = {u" Extralight", u" Light",    u" Semilight", u" Medium",
                                                       u" Semibold",   u" Demibold", u" Extrabold", u" Black"};
    return std::find(std::begin(suffixes), std::end(suffixes), text) != std::end(suffixes);
}

/// Of the face whose directory starts at `offset`.
std::u16string ReadFaceName(const CFontData& font, std::uint64_t offset, std::uint16_t name_id)
{
    // The table's offset in a record counts from the start of the file, not from the face's
    // directory.
    const std::uint32_t count = font.Get16(offset + 4);
    for (std::uint64_t record = offset + 12, end = record + 16 * count; record < end; record += 16)
        if (font.Get32(record) == MakeTag("name"))
            return ReadNameString(font.GetPart(font.Get32(record + 8), font.Get32(record + 12)), name_id);
    return {};
}

// An exact name wins even behind a candidate: looking for "Foo", "Foo Light" at 1 gives way to
// "Foo" at 3. Without either, the answer is the starting index, which may lie beyond the last
// face; Parse() checks that.
std::uint32_t ChooseFace(const CFontData& collection, std::uint32_t count, const FaceChoice& choice)
{
    if (choice.name.empty()) return choice.index;
    std::uint32_t candidate = choice.index;
    bool has_candidate = false;
    for (std::uint32_t face = choice.index; face < count && collection.Has(12 + 4 * std::uint64_t(face), 4); ++face) {
        const std::u16string name = ReadFaceName(collection, collection.Get32(12 + 4 * face), choice.name_id);
        if (name == choice.name) return face;
        if (has_candidate || !name.starts_with(choice.name)) continue;
        has_candidate = IsWeightSuffix(std::u16string_view(name).substr(choice.name.size()));
        if (has_candidate) candidate = face;
    }
    return candidate;
}

} // namespace

std::uint32_t CTTFTableSet::Parse(const CFontData& font, std::uint32_t& face, const FaceChoice& choice)
{
    tables_.clear();
    // A file that is no collection has just face 0, whatever was asked for.
    face = 0;
    if (font.Get32(0) != MakeTag("ttcf")) {
        ReadDirectory(font, 0);
        return 1;
    }
    if (font.GetSize() < 16) return 1;
    const std::uint32_t count = font.Get32(8);
    face = ChooseFace(font, count, choice);
    const std::uint64_t entry = 12 + 4 * std::uint64_t(face);
    if (face < count && font.Has(entry, 4)) ReadDirectory(font, font.Get32(entry));
    return count;
}

void CTTFTableSet::ReadDirectory(const CFontData& font, std::uint64_t offset)
{
    const std::uint32_t count = font.Get16(offset + 4);
    for (std::uint64_t record = offset + 12, end = record + 16 * count; record < end; record += 16) {
        // A directory that is cut short keeps the records before the cut. Of two records with the
        // same tag the later one counts.
        if (!font.Has(record, 16)) break;
        tables_[font.Get32(record)].view = font.GetPart(font.Get32(record + 8), font.Get32(record + 12));
    }
}

CFontData CTTFTableSet::Get(std::uint32_t tag) const
{
    const auto found = tables_.find(tag);
    return found == tables_.end() ? CFontData() : found->second.GetData();
}

void CTTFTableSet::Set(std::uint32_t tag, std::vector<std::uint8_t> data)
{
    Table& table = tables_[tag];
    table.bytes = std::move(data);
    table.is_owned = true;
}

// A missing table is created empty. The reference holds until the table is removed or another font
// is parsed, as a map doesn't move its entries.
std::vector<std::uint8_t>& CTTFTableSet::Edit(std::uint32_t tag)
{
    Table& table = tables_[tag];
    if (!table.is_owned) Set(tag, {table.view.GetData(), table.view.GetData() + table.view.GetSize()});
    return table.bytes;
}

void CTTFTableSet::KeepOnly(std::initializer_list<std::uint32_t> tags)
{
    std::erase_if(tables_,
                  [tags](const auto& table) { return std::find(tags.begin(), tags.end(), table.first) == tags.end(); });
}

std::u16string ReadNameString(const CFontData& name_table, std::uint16_t name_id)
{
    const std::uint32_t count = name_table.Get16(2);
    const std::uint32_t storage = name_table.Get16(4);
    for (std::uint32_t record = 6, end = 6 + 12 * count; record < end && name_table.Has(record, 12); record += 12) {
        // Platform 3 is Windows, with big-endian UTF-16 text, and 0x409 is US English. The first
        // such record decides: when its text lies outside the table, the result is empty. An odd
        // last byte is ignored.
        const bool is_wanted = name_table.Get16(record) == 3 && name_table.Get16(record + 4) == 0x409 &&
                               name_table.Get16(record + 6) == name_id;
        if (!is_wanted) continue;
        const std::uint32_t length = name_table.Get16(record + 8);
        const std::uint32_t offset = storage + name_table.Get16(record + 10);
        if (!name_table.Has(offset, length)) return {};
        std::u16string text;
        for (std::uint32_t unit = 0; unit + 1 < length; unit += 2) text += char16_t(name_table.Get16(offset + unit));
        return text;
    }
    return {};
}

} // namespace QV
