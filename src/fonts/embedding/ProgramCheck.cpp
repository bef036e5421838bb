#include "fonts/embedding/ProgramCheck.h"

#include "base/Guards.h"
#include "base/Numbers.h"
#include "fonts/programs/PostScriptReader.h"
#include "fonts/programs/TTFTableSet.h"
#include "fonts/programs/TrueTypeComponents.h"

#include <vector>

namespace QV::PDF {

namespace {

class CGlyphGraph {
public:
    CGlyphGraph(const CFontData& glyphs, const CFontData& places, bool has_long_places, std::uint32_t count)
        : glyphs_(glyphs),
          places_(places),
          has_long_places_(has_long_places),
          states_(count),
          components_(100 * std::uint64_t(count))
    {}

    /// True, too, for glyphs of more components than real fonts have: several may share all of the data.
    bool HasCircle()
    {
        for (std::uint32_t glyph = 0; glyph < states_.size(); ++glyph)
            if (states_[glyph] == State::New && EndsNowhere(glyph)) return true;
        return false;
    }

private:
    enum class State : std::uint8_t { New, Open, Done };

    std::uint64_t GetPlace(std::uint32_t glyph) const
    {
        return has_long_places_ ? places_.Get32(std::uint64_t(glyph) * 4) : places_.Get16(std::uint64_t(glyph) * 2) * 2;
    }
    bool EndsNowhere(std::uint32_t first)
    {
        std::vector<std::uint32_t> pending{first};
        while (!pending.empty()) {
            const std::uint32_t glyph = pending.back();
            if (states_[glyph] != State::New) {
                states_[glyph] = State::Done;
                pending.pop_back();
                continue;
            }
            states_[glyph] = State::Open;
            const std::uint64_t place = GetPlace(glyph), end = GetPlace(glyph + 1);
            if (end <= place) continue;
            for (CComponentReader component(glyphs_.GetPart(place, end - place)); component.Next();) {
                if (!components_.TryTake()) return true;
                if (component.GetGlyph() >= states_.size()) continue;
                if (states_[component.GetGlyph()] == State::Open) return true;
                if (states_[component.GetGlyph()] == State::New) pending.push_back(component.GetGlyph());
            }
        }
        return false;
    }

    CFontData glyphs_, places_;
    bool has_long_places_;
    std::vector<State> states_;
    CStepBudget components_;
};

CFontData GetData(std::string_view program)
{
    return {reinterpret_cast<const std::uint8_t*>(program.data()), program.size()};
}

CTTFTableSet FindTables(const CFontData& program)
{
    CTTFTableSet tables;
    std::uint32_t face = 0;
    tables.Parse(program, face, {});
    return tables;
}

/// Reading forgives tables that are cut off.
bool HasWholeTables(const CFontData& program)
{
    for (std::uint64_t row = 12, end = row + 16 * std::uint64_t(program.Get16(4)); row < end; row += 16)
        if (!program.Has(row, 16) || !program.Has(program.Get32(row + 8), program.Get32(row + 12))) return false;
    return true;
}

/// Each says how long it is.
bool HasWholeCharacterMaps(const CFontData& maps)
{
    for (std::uint32_t row = 4, end = row + 8 * std::uint32_t(maps.Get16(2)); row < end; row += 8) {
        const std::uint32_t start = maps.Get32(row + 4);
        const std::uint16_t format = maps.Get16(start);
        const std::uint32_t length = format < 8     ? maps.Get16(start + 2)
                                     : format == 14 ? maps.Get32(start + 2)
                                                    : maps.Get32(start + 4);
        if (!maps.Has(start, length)) return false;
    }
    return true;
}

/// Some writers put brackets into names, which end there.
bool HasWholeName(std::string_view text, std::string_view key)
{
    CPostScriptReader reader(text);
    if (!reader.Find(key) || !reader.TakeOneOf("/")) return true;
    reader.ReadToken();
    return !reader.TakeOneOf("()<>[]{}/");
}

/// The codes of a range may differ in their last byte alone: strict readers know none of the others.
bool HasReadableRanges(std::string_view map)
{
    constexpr std::string_view opening = "beginbfrange";
    for (std::size_t at = map.find(opening); at != map.npos; at = map.find(opening, at + 1)) {
        const std::string_view section = map.substr(at, map.find("endbf", at) - at);
        std::string_view first;
        std::size_t values = 0;
        for (std::size_t place = section.find_first_of("<["); place != section.npos;
             place = section.find_first_of("<[", place)) {
            const std::size_t end = section.find(section[place] == '[' ? ']' : '>', place);
            if (end == section.npos) break;
            const std::string_view code = section.substr(place + 1, end - place - 1);
            const auto get_page = [](std::string_view digits) {
                return Ascii::ToLower(std::string(digits.substr(0, std::max<std::size_t>(digits.size(), 2) - 2)));
            };
            if (values % 3 == 1 && get_page(first) != get_page(code)) return false;
            if (values % 3 == 0) first = code;
            ++values;
            place = end;
        }
    }
    return true;
}

/// Strict readers expect as many entries as a section announces, and read none of the map otherwise.
bool HasWholeSections(std::string_view map)
{
    constexpr std::string_view opening = "beginbf";
    for (std::size_t at = map.find(opening); at != map.npos; at = map.find(opening, at + 1)) {
        const std::size_t last = map.substr(0, at).find_last_not_of(" \t\r\n");
        const std::size_t before = last == map.npos ? last : map.find_last_not_of("0123456789", last);
        const std::uint32_t count =
            ParseNumber<std::uint32_t>(map.substr(before == map.npos ? 0 : before + 1)).value_or(0);
        const std::size_t values = map.substr(at).starts_with("beginbfchar") ? 2 : 3;
        std::size_t found = 0;
        bool in_array = false;
        for (const char sign : map.substr(at, map.find("endbf", at) - at)) {
            if (!in_array && (sign == '<' || sign == '[' || sign == '/')) ++found;
            in_array = sign == '[' || (in_array && sign != ']');
        }
        if (found != values * count) return false;
    }
    return true;
}

} // namespace

ProgramState CheckTrueType(std::string_view program)
{
    const CFontData data = GetData(program);
    const CTTFTableSet tables = FindTables(data);
    if (!HasWholeTables(data)) return ProgramState::Damaged;
    for (const std::uint32_t tag :
         {MakeTag("glyf"), MakeTag("head"), MakeTag("hhea"), MakeTag("hmtx"), MakeTag("loca"), MakeTag("maxp")})
        if (!tables.Has(tag)) return ProgramState::Damaged;
    const std::uint32_t glyph_count = tables.Get(MakeTag("maxp")).Get16(4);
    const std::uint32_t format = tables.Get(MakeTag("head")).Get16(50);
    const CFontData places = tables.Get(MakeTag("loca"));
    if (format > 1 || places.GetSize() < std::size_t(glyph_count + 1) * (format ? 4 : 2)) return ProgramState::Damaged;
    // An advance and a bearing for the first ones, for the others a bearing alone.
    const std::uint32_t advance_count = tables.Get(MakeTag("hhea")).Get16(34);
    if (tables.Get(MakeTag("hmtx")).GetSize() < 2 * std::size_t(advance_count + glyph_count))
        return ProgramState::Damaged;
    // In this format a number for each glyph's name follows.
    constexpr std::uint32_t with_names = 0x20000;
    const CFontData names = tables.Get(MakeTag("post"));
    if (names.Get32(0) == with_names && names.GetSize() < 34 + 2 * std::size_t(names.Get16(32)))
        return ProgramState::Damaged;
    if (!HasWholeCharacterMaps(tables.Get(MakeTag("cmap")))) return ProgramState::Damaged;
    const bool has_circle = CGlyphGraph(tables.Get(MakeTag("glyf")), places, format, glyph_count).HasCircle();
    return has_circle ? ProgramState::Endless : ProgramState::Sound;
}

bool IsSoundType1(std::string_view program)
{
    // Files on disk are divided into segments, programs in documents must not be.
    constexpr char segment = '\x80';
    if (program.starts_with(segment)) return false;
    return HasWholeName(program.substr(0, CPostScriptReader::FindCipher(program)), "/FontName");
}

bool IsSoundUnicodeMap(std::string_view map)
{
    return HasWholeName(map, "/CMapName") && map.find("usecmap") == map.npos && HasWholeSections(map) &&
           HasReadableRanges(map);
}

bool HasCharacterMap(std::string_view program)
{
    constexpr std::uint32_t macintosh_roman = 0x10000, windows_unicode = 0x30001;
    const CFontData maps = FindTables(GetData(program)).Get(MakeTag("cmap"));
    for (std::uint64_t row = 4, end = row + 8 * std::uint64_t(maps.Get16(2)); row < end; row += 8) {
        const std::uint32_t kind = maps.Get32(row);
        // Newer forms are for characters beyond 16 bits.
        constexpr std::uint16_t last_common_format = 6;
        const bool is_common = maps.Get16(maps.Get32(row + 4)) <= last_common_format;
        if ((kind == macintosh_roman || kind == windows_unicode) && is_common) return true;
    }
    return false;
}

} // namespace QV::PDF
