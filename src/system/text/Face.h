// One face of a font file, for measuring, shaping and drawing text.
#pragma once

#include "base/SharedRefCounter.h"
#include "system/drawing/Target.h"
#include "system/text/FaceTables.h"

#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <unordered_map>

namespace QV::Text {

/// In units of the font. Bearings are the space between the ink and the glyph's box, negative where ink sticks out.
struct GlyphMetrics {
    std::int32_t advance_width = 0;
    std::int32_t advance_height = 0;
    std::int32_t left_bearing = 0, top_bearing = 0, right_bearing = 0, bottom_bearing = 0;
    /// Height of the vertical writing origin above the baseline.
    std::int32_t vertical_origin = 0;
};

/// What makes up for a style that the family lacks.
enum Simulation : std::uint32_t { NoSimulation = 0, SimulatedBold = 1, SimulatedOblique = 2 };

/// A font file in memory, and whatever keeps it there.
struct FontData {
    std::span<const std::uint8_t> bytes;
    std::shared_ptr<const void> owner;
};

class Face;
using FacePtr = ISmartPtr<Face>;

/// TrueType and OpenType. Glyph 0 stands for what the font does not have. Documents keep faces that their thread
/// shares, and may go to another one: several threads may ask the same face.
class Face final : public CSharedRefCounter<IRefObject> {
public:
    /// Null for data that are no font, or a collection without that index. The data are used in place. The module for
    /// text is opened when somebody asks more than what most fonts tell by themselves, see `CFaceTables`.
    static FacePtr Create(FontData data, std::uint32_t index = 0, std::uint32_t simulations = NoSimulation);
    ~Face() override;

    const FontData& GetData() const { return data_; }
    std::uint32_t GetIndex() const { return index_; }
    std::uint32_t GetSimulations() const { return simulations_; }

    const FontMetrics& GetMetrics() const { return metrics_; }
    std::uint16_t GetGlyph(char32_t character) const;
    bool HasCharacter(char32_t character) const { return GetGlyph(character) != 0; }
    std::int32_t GetAdvance(std::uint16_t glyph) const;
    GlyphMetrics GetGlyphMetrics(std::uint16_t glyph) const;
    /// The form for vertical writing, or the glyph itself.
    std::uint16_t GetVerticalGlyph(std::uint16_t glyph) const;
    /// In em with y up, simulations included. Empty for a blank. Stays valid as long as the face.
    const Drawing::Geometry& GetOutline(std::uint16_t glyph);
    /// Names its outline for `Drawing::Target::FillGlyphs`.
    Drawing::GlyphId GetGlyphId(std::uint16_t glyph) const { return {number_, glyph}; }

    /// The character that leads to the glyph, 0 for none.
    char32_t FindCharacter(std::uint16_t glyph);

    /// What the module for text knows the face by; null without that module.
    void* GetHandle() const;

private:
    template<class T, class... Arguments>
    friend ISmartPtr<T> QV::MakeRef(Arguments&&... arguments);
    Face(void* handle, std::optional<CFaceTables> tables, FontData data, std::uint32_t index,
         std::uint32_t simulations);

    mutable std::once_flag is_opened_;
    mutable void* handle_;
    std::optional<CFaceTables> tables_;
    FontData data_;
    std::uint32_t index_;
    std::uint32_t simulations_;
    std::uint64_t number_;
    FontMetrics metrics_;
    /// For what follows.
    std::mutex lock_;
    std::unordered_map<std::uint16_t, Drawing::GeometryPtr> outlines_;
    std::unordered_map<std::uint16_t, char32_t> characters_;
};

} // namespace QV::Text
