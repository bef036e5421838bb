#include "fonts/embedding/ProgramCheck.h"

#include <map>
#include <vector>

namespace QV::PDF {

namespace {

/// Beyond the end there are zeros.
class CBytes {
public:
    explicit CBytes(std::string_view data = {}) : data_(data) {}
    std::uint32_t Get16(std::size_t place) const { return Get(place) << 8 | Get(place + 1); }
    std::uint32_t Get32(std::size_t place) const { return Get16(place) << 16 | Get16(place + 2); }
    std::size_t GetSize() const { return data_.size(); }
    CBytes GetPart(std::size_t place, std::size_t length) const
    {
        return CBytes(place < data_.size() ? data_.substr(place, length) : std::string_view());
    }

private:
    std::uint32_t Get(std::size_t place) const { return place < data_.size() ? std::uint8_t(data_[place]) : 0; }
    std::string_view data_;
};

/// The glyphs that a glyph is put together from.
std::vector<std::uint32_t> GetComponents(const CBytes& glyph)
{
    constexpr std::uint32_t words = 1, scale = 8, more = 0x20, two_scales = 0x40, matrix = 0x80;
    std::vector<std::uint32_t> components;
    const bool is_composite = glyph.GetSize() && glyph.Get16(0) & 0x8000;
    std::size_t place = 10;
    for (std::uint32_t flags = more; is_composite && flags & more && place < glyph.GetSize();) {
        flags = glyph.Get16(place);
        components.push_back(glyph.Get16(place + 2));
        place += 4 + (flags & words ? 4 : 2) + (flags & scale ? 2 : flags & two_scales ? 4 : flags & matrix ? 8 : 0);
    }
    return components;
}

class CGlyphGraph {
public:
    CGlyphGraph(const CBytes& glyphs, const CBytes& places, bool has_long_places, std::uint32_t count)
        : glyphs_(glyphs),
          places_(places),
          has_long_places_(has_long_places),
          states_(count)
    {}

    bool HasCircle()
    {
        for (std::uint32_t glyph = 0; glyph < states_.size(); ++glyph)
            if (states_[glyph] == State::New && EndsNowhere(glyph)) return true;
        return false;
    }

private:
    enum class State : std::uint8_t { New, Open, Done };

    std::size_t GetPlace(std::uint32_t glyph) const
    {
        return has_long_places_ ? places_.Get32(std::size_t(glyph) * 4) : places_.Get16(std::size_t(glyph) * 2) * 2;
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
            const std::size_t place = GetPlace(glyph), end = GetPlace(glyph + 1);
            if (end <= place) continue;
            for (const std::uint32_t component : GetComponents(glyphs_.GetPart(place, end - place))) {
                if (component >= states_.size()) continue;
                if (states_[component] == State::Open) return true;
                if (states_[component] == State::New) pending.push_back(component);
            }
        }
        return false;
    }

    CBytes glyphs_, places_;
    bool has_long_places_;
    std::vector<State> states_;
};

using Tables = std::map<std::uint32_t, CBytes>;

std::uint32_t GetTag(std::string_view name)
{
    return CBytes(name).Get32(0);
}

/// Nothing when one of them isn't all there.
Tables FindTables(std::string_view program)
{
    const CBytes data(program);
    Tables tables;
    for (std::uint32_t index = 0; index < data.Get16(4); ++index) {
        const std::size_t row = 12 + std::size_t(index) * 16;
        const std::size_t place = data.Get32(row + 8), length = data.Get32(row + 12);
        if (place + length > data.GetSize()) return {};
        tables[data.Get32(row)] = data.GetPart(place, length);
    }
    return tables;
}

} // namespace

ProgramState CheckTrueType(std::string_view program)
{
    Tables tables = FindTables(program);
    for (const std::string_view name : {"glyf", "head", "hhea", "hmtx", "loca", "maxp"})
        if (!tables.contains(GetTag(name))) return ProgramState::Damaged;
    const std::uint32_t glyph_count = tables[GetTag("maxp")].Get16(4);
    const std::uint32_t format = tables[GetTag("head")].Get16(50);
    const CBytes& places = tables[GetTag("loca")];
    if (format > 1 || places.GetSize() < std::size_t(glyph_count + 1) * (format ? 4 : 2)) return ProgramState::Damaged;
    // An advance and a bearing for the first ones, for the others a bearing alone.
    const std::uint32_t advance_count = tables[GetTag("hhea")].Get16(34);
    if (tables[GetTag("hmtx")].GetSize() < 2 * std::size_t(advance_count + glyph_count)) return ProgramState::Damaged;
    return CGlyphGraph(tables[GetTag("glyf")], places, format, glyph_count).HasCircle() ? ProgramState::Endless
                                                                                        : ProgramState::Sound;
}

bool HasCharacterMap(std::string_view program)
{
    constexpr std::uint32_t macintosh_roman = 0x10000, windows_unicode = 0x30001;
    const CBytes maps = FindTables(program)[GetTag("cmap")];
    for (std::uint32_t index = 0; index < maps.Get16(2); ++index) {
        const std::uint32_t kind = maps.Get32(4 + std::size_t(index) * 8);
        if (kind == macintosh_roman || kind == windows_unicode) return true;
    }
    return false;
}

} // namespace QV::PDF
