// From codes, characters and names to the glyphs of a TrueType font.
#include "base/Unicode.h"
#include "fonts/FontTables.h"
#include "fonts/programs/TrueTypeFont.h"

namespace QV {

std::uint16_t CTrueTypeFont::GetGlyphIndex(char32_t code) const
{
    if (!unicode_map_.IsEmpty()) return Remap(unicode_map_.Find(code));
    const CTTFCharacterMap& map = symbol_map_.IsEmpty() ? mac_map_ : symbol_map_;
    // Only the low byte of the character counts here. Where the map's high byte is 0xF000, U+0041
    // is looked up as 0xF041.
    return Remap(map.Find(map.GetHighByte() + (code & 0xFF)));
}

// Goes from the most telling source to the least. Glyph 0 means not found throughout, and sends
// the search on to the next source.
std::uint16_t CTrueTypeFont::FindGlyph(std::uint32_t code, std::string_view name, char32_t character) const
{
    // The names of CFF outlines tell small capitals from letters, which characters don't.
    if (cff_ && !cff_->IsCIDKeyed())
        if (const std::uint16_t glyph = cff_->FindGlyph(code, name, character)) return glyph;
    // Without a Unicode map the steps below would have little to go by, so the code leads.
    if (lookup_by_code_ || unicode_map_.IsEmpty()) return FindGlyphByCode(code, name, character);
    if (character)
        if (const std::uint16_t glyph = Remap(unicode_map_.Find(character))) return glyph;
    // The Macintosh map is asked by name before "post" is, so the names in "post" needn't be read
    // when it knows the glyph.
    if (const std::uint16_t glyph = FindMacGlyph(name)) return glyph;
    if (const std::uint16_t glyph = FindGlyphByName(name)) return glyph;
    // Encodings that leave a code out mean the letter of Windows.
    const std::uint16_t windows_glyph = character ? 0 : Remap(unicode_map_.Find(code));
    // This glyph is nonzero only when the encoding gave no character. Fonts that prefer names take
    // it at once; for others the Macintosh map comes first and this is the fallback.
    if (windows_glyph && prefers_names_) return windows_glyph;
    const std::uint16_t glyph = Remap(mac_map_.Find(code));
    return glyph ? glyph : windows_glyph;
}

std::uint16_t CTrueTypeFont::FindGlyphByCode(std::uint32_t code, std::string_view name, char32_t character) const
{
    std::uint16_t glyph = 0;
    if (prefers_names_) glyph = FindMacGlyph(name);
    // Symbol fonts keep to their codes, whatever they are called.
    if (lookup_by_code_ && symbol_map_.IsEmpty() && !name.empty() && character) {
        // Reached only without a symbol map, and with both a name and a character. It replaces
        // what the Macintosh map found above, even with 0.
        glyph = Remap(unicode_map_.Find(character));
        // The second hyphen of Windows has the name of the first, which may be the only one there.
        std::size_t index = 0;
        // The name is turned into text only when the character has no glyph. Of that text the
        // first code point alone is looked up.
        const std::u16string text = glyph ? std::u16string() : FontTables::GetGlyphNameText(name, false);
        if (!text.empty()) glyph = Remap(unicode_map_.Find(NextCodePoint(text, index)));
    }
    if (glyph) return glyph;
    // With a symbol map the code is moved to where the map has its codes. Without one, names are
    // tried here only if the font isn't to be looked up by code.
    if (!symbol_map_.IsEmpty())
        glyph = Remap(symbol_map_.Find(symbol_map_.GetHighByte() + code));
    else if (!lookup_by_code_)
        glyph = FindGlyphByName(name);
    if (glyph) return glyph;
    // The last resort before Unicode: the code in the Macintosh map, or the name if there is no
    // such map.
    if (!mac_map_.IsEmpty())
        glyph = Remap(mac_map_.Find(mac_map_.GetHighByte() + code));
    else
        glyph = FindGlyphByName(name);
    if (glyph || unicode_map_.IsEmpty()) return glyph;
    // A symbolic font with a Unicode map alone: its codes may be meant as characters, or stand where symbol fonts have
    // them.
    if (character) glyph = Remap(unicode_map_.Find(character));
    if (!glyph) glyph = Remap(unicode_map_.Find(0xF000 + code));
    return glyph ? glyph : Remap(unicode_map_.Find(code));
}

std::uint16_t CTrueTypeFont::FindMacGlyph(std::string_view name) const
{
    if (mac_map_.IsEmpty() || name.empty() || name == ".notdef") return 0;
    for (std::uint32_t code = 0; code < 256; ++code) {
        if (FontTables::GetMacRomanName(std::uint8_t(code)) != name) continue;
        // A code without a glyph doesn't end the search, as the same name may stand at a later
        // code.
        if (const std::uint16_t glyph = Remap(mac_map_.Find(code))) return glyph;
    }
    return 0;
}

std::uint16_t CTrueTypeFont::FindGlyphByName(std::string_view name) const
{
    // Encodings call most of their free codes so.
    if (name.empty() || name == ".notdef") return 0;
    // Lookups are const and may come from several threads: one of them fills the map, the others
    // wait, and from then on it is only read.
    std::call_once(has_read_names_, [&] { ReadGlyphNames(); });
    const auto found = glyph_names_.find(name);
    // The numbers in "post" are those of the glyphs in this font, so they don't go through `Remap`
    // as those from character maps do.
    return found == glyph_names_.end() ? 0 : found->second;
}

void CTrueTypeFont::ReadGlyphNames() const
{
    const CFontData post = tables_.Get(MakeTag("post"));
    // The map then stays empty, and every lookup by name gives 0.
    if (post.GetSize() < 32) return;
    const std::uint32_t version = post.Get32(0);
    const auto add_standard = [this](std::uint16_t number, std::uint16_t glyph) {
        // Numbers 1 and 2 name glyphs that nobody asks for.
        if (number != 1 && number != 2) glyph_names_[FontTables::GetMacGlyphName(number)] = glyph;
    };
    // This version has no list of its own: glyphs stand in the standard Macintosh order, so number
    // and glyph are the same.
    if (version == 0x10000)
        for (std::uint16_t glyph = 0; glyph < FontTables::MacGlyphCount; ++glyph) add_standard(glyph, glyph);
    if (version != 0x20000) return;

    const std::uint32_t count = post.Get16(32);
    std::vector<std::string_view> names;
    // The strings follow the array of numbers, each with its length in front. With 3 glyphs they
    // begin at 40, and a string of 5 bytes there puts the next at 46.
    for (std::uint64_t position = 34 + 2 * count; post.Has(position, 1); position += 1 + post.Get8(position))
        names.push_back(post.GetPart(position + 1, post.Get8(position)).GetBytes());
    for (std::uint32_t glyph = 0; glyph < count; ++glyph) {
        // Numbers below `MacGlyphCount` mean standard names, the others count the strings:
        // `MacGlyphCount` + 2 is the third. A number beyond the strings leaves its glyph nameless,
        // and of two glyphs with one name the later wins.
        const std::uint16_t number = post.Get16(34 + 2 * glyph);
        if (number < FontTables::MacGlyphCount)
            add_standard(number, std::uint16_t(glyph));
        else if (number - FontTables::MacGlyphCount < int(names.size()))
            glyph_names_[names[number - FontTables::MacGlyphCount]] = std::uint16_t(glyph);
    }
}

namespace {

/// Position of a glyph in a coverage table; -1 when it isn't there.
int FindCoverage(const CFontData& coverage, std::uint16_t glyph)
{
    // Counts glyphs in format 1 but ranges in format 2. The loops also stop where the data end,
    // whatever the count says.
    const int count = coverage.Get16(2);
    if (coverage.Get16(0) == 1) {
        for (int index = 0; index < count && coverage.Has(4 + 2 * index, 2); ++index)
            if (coverage.Get16(4 + 2 * index) == glyph) return index;
    } else if (coverage.Get16(0) == 2) {
        // A range has its first glyph, its last one and the position of the first: for glyphs 10
        // to 20 from position 5, glyph 12 is at 7.
        for (int range = 4; range < 4 + 6 * count && coverage.Has(range, 6); range += 6)
            if (glyph >= coverage.Get16(range) && glyph <= coverage.Get16(range + 2))
                return coverage.Get16(range + 4) + glyph - coverage.Get16(range);
    }
    return -1;
}

/// What a subtable of single substitutions makes of a glyph; 0 when it leaves it.
std::uint16_t Substitute(const CFontData& subtable, std::uint16_t glyph)
{
    const int index = FindCoverage(subtable.GetPart(subtable.Get16(2)), glyph);
    if (index < 0) return 0;
    // Format 1 adds the same number to all glyphs, modulo 65536: 0xFFFE turns glyph 100 into 98.
    // Format 2 lists a substitute for each position.
    if (subtable.Get16(0) == 1) return std::uint16_t(glyph + subtable.Get16(4));
    const bool has_entry = subtable.Get16(0) == 2 && index < subtable.Get16(4);
    return has_entry ? subtable.Get16(6 + 2 * index) : 0;
}

std::uint16_t SubstituteByLookup(const CFontData& lookup, std::uint16_t glyph)
{
    constexpr std::uint16_t single = 1, extension = 7;
    const std::uint16_t type = lookup.Get16(0);
    // Other types replace several glyphs or depend on neighbours, which a single glyph can't
    // answer.
    if (type != single && type != extension) return 0;
    const std::uint32_t count = lookup.Get16(4);
    for (std::uint32_t index = 0; index < count && lookup.Has(6 + 2 * index, 2); ++index) {
        CFontData subtable = lookup.GetPart(lookup.Get16(6 + 2 * index));
        if (type == extension) {
            if (subtable.Get16(2) != single) return 0;
            // An extension only points to the real subtable, with 32 bits where lookups have 16.
            // The offset counts from the extension itself.
            subtable = subtable.GetPart(subtable.Get32(4));
        }
        if (const std::uint16_t found = Substitute(subtable, glyph)) return found;
    }
    return 0;
}

} // namespace

std::uint16_t CTrueTypeFont::GetVerticalGlyph(std::uint16_t glyph) const
{
    // Goes through the list of features directly, without regard to script or language, and takes
    // the first substitute that any vertical feature has.
    const CFontData gsub = tables_.Get(MakeTag("GSUB"));
    const CFontData features = gsub.GetPart(gsub.Get16(6));
    const CFontData lookups = gsub.GetPart(gsub.Get16(8));
    const std::uint32_t feature_count = features.Get16(0);
    for (std::uint32_t record = 2; record < 2 + 6 * feature_count && features.Has(record, 6); record += 6) {
        const std::uint32_t tag = features.Get32(record);
        if (tag != MakeTag("vert") && tag != MakeTag("vrt2")) continue;
        const CFontData feature = features.GetPart(features.Get16(record + 4));
        for (std::uint32_t index = 0; index < feature.Get16(2); ++index) {
            const std::uint16_t lookup = feature.Get16(4 + 2 * index);
            // Features name lookups by their index in the common list; an index beyond it is
            // passed over.
            if (lookup >= lookups.Get16(0)) continue;
            const CFontData table = lookups.GetPart(lookups.Get16(2 + 2 * lookup));
            if (const std::uint16_t found = SubstituteByLookup(table, glyph)) return found;
        }
    }
    // A glyph without a vertical form stands for itself, so callers needn't test for 0.
    return glyph;
}

} // namespace QV
