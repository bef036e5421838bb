// TrueType and OpenType programs.
#pragma once

#include "fonts/programs/CFFFont.h"
#include "fonts/programs/TTFTableSet.h"
#include "system/text/TTFCharacterMap.h"

#include <unordered_map>

namespace QV {

struct TrueTypeOptions {
    /// For symbolic fonts of PDF files: `FindGlyph` goes by the code before anything else.
    bool lookup_by_code = false;
    /// For fonts of PDF files whose encoding says what each code means: `FindGlyph` trusts the names more than a map
    /// that goes by codes.
    bool prefers_names = false;
    /// A font out of a document: see `IsSymbolic`. It is never written with the names it has.
    bool is_from_document = false;
    /// Replaces the font's own names.
    std::u16string name;
    FaceChoice face;
};

class CTrueTypeFont final : public CFontFile {
public:
    explicit CTrueTypeFont(const StreamPtr& source, const TrueTypeOptions& options = {}, std::uint64_t offset = 0,
                           std::uint32_t length = 0);

    std::uint32_t GetFaceCount() const { return face_count_; }
    std::uint32_t GetFaceIndex() const { return face_; }
    /// Fonts out of spooled metafiles hold a selection of glyphs, but are asked for by the numbers of the full font.
    bool HasGlyphRemap() const { return !glyph_remap_.empty(); }
    void RemapGlyphs(std::span<std::uint16_t> glyphs) const;

    bool IsValid() const override { return glyph_count_ != 0; }
    bool IsSymbolic() const override { return is_from_document_; }
    FontKind GetFontKind() const override { return cff_ ? FontKind::OpenTypeCFF : FontKind::TrueType; }
    std::u16string GetName() const override;
    std::u16string GetFullName() const override;
    std::uint16_t FindGlyph(std::uint32_t code, std::string_view name, char32_t character) const override;
    std::uint16_t GetGlyphIndex(char32_t code) const override;
    std::uint16_t GetVerticalGlyph(std::uint16_t glyph) const override;
    std::uint16_t GetGlyphCount() const override { return glyph_count_; }
    void GetGlyphOutline(std::uint16_t glyph, IGlyphBuilder& builder, double width = 0) const override;
    double GetAdvanceWidth(std::uint16_t glyph) const override;
    double GetAscent() const override { return ascent_; }
    double GetDescent() const override { return descent_; }
    double GetLineGap() const override { return line_gap_; }
    qv_rect GetBBox() const override { return bbox_; }
    std::uint16_t GetWeight() const override { return weight_; }
    std::uint16_t GetWidthClass() const override { return width_class_; }
    bool IsItalic() const override { return is_italic_ || std::fabs(italic_angle_) > 5; }
    double GetItalicAngle() const override { return italic_angle_; }
    double GetAverageWidth() const override { return average_width_; }
    double GetStrikeoutPosition() const override { return strikeout_position_; }
    double GetStrikeoutThickness() const override { return strikeout_thickness_; }
    bool HasCMap() const override { return !unicode_map_.IsEmpty(); }
    std::uint32_t CountMappedCodes(std::u16string_view text) const override;
    void GetUnicodeRanges(std::vector<char32_t>& ranges) const override;
    void WriteTrueType(IStream& target, const GlyphWidths* widths, const CharacterGlyphs* characters) const override;
    GlyphNumbers WriteSubset(IStream& target, const GlyphSet* glyphs, const GlyphWidths* widths,
                             const CharacterGlyphs* characters) const override;
    /// Glyph numbers stay. All others than these, and what they are composed of, lose their outlines, and the font what
    /// it needs for typing alone. `widths` replace advances.
    void WriteWithGlyphs(IStream& target, const GlyphSet& glyphs, const GlyphWidths& widths) const;
    std::string GetDigest() const override;
    /// Only CFF outlines have names that tell all glyphs.
    bool GetGlyphNames(std::set<std::string>& names) const override { return cff_ && cff_->GetGlyphNames(names); }

    /// The outlines of an OpenType font that has them as CFF; null for others. A CID-keyed one has a charset of its
    /// own.
    const CCFFFont* GetCFFProgram() const { return cff_.Get(); }
    /// Empty when the font has none of this tag.
    CFontData GetTable(std::uint32_t tag) const { return tables_.Get(tag); }

private:
    struct ComponentWalk;

    void ReadHead(const CFontData& head);
    void ReadHorizontalHeader(const CFontData& hhea);
    void ReadOS2(const CFontData& os2);
    void ReadGlyphRemap(const CFontData& remap);
    std::uint16_t Remap(std::uint16_t glyph) const;

    std::uint16_t FindGlyphByCode(std::uint32_t code, std::string_view name, char32_t character) const;
    std::uint16_t FindGlyphByName(std::string_view name) const;
    std::uint16_t FindMacGlyph(std::string_view name) const;
    void ReadGlyphNames() const;

    CFontData GetGlyphData(std::uint16_t glyph) const;
    void DrawGlyph(const CFontData& data, const qv_matrix& matrix, ComponentWalk& walk) const;
    void DrawComponents(const CFontData& data, const qv_matrix& matrix, ComponentWalk& walk) const;

    std::uint16_t GetAdvanceUnits(std::uint16_t glyph) const;
    std::int16_t GetBearing(std::uint16_t glyph) const;
    int GetShift(std::uint16_t glyph) const;
    std::vector<std::uint16_t> ListKeptGlyphs(const GlyphSet* glyphs) const;
    std::vector<const std::uint8_t*> ListGlyphStarts() const;
    /// With `shown`, the others become empty.
    void WriteGlyphs(std::span<const std::uint16_t> kept, const GlyphNumbers& numbers, CTTFTableSet& tables,
                     const std::vector<std::uint16_t>* shown = nullptr) const;
    void WriteMetrics(std::span<const std::uint16_t> kept, const GlyphWidths* widths, CTTFTableSet& tables) const;

    CTTFTableSet tables_;
    CFontData loca_, glyf_, hmtx_;
    CTTFCharacterMap unicode_map_, symbol_map_, mac_map_;
    ISmartPtr<CCFFFont> cff_;
    std::u16string name_;
    std::uint32_t face_count_ = 0;
    std::uint32_t face_ = 0;
    std::uint16_t glyph_count_ = 0;
    std::uint16_t units_per_em_ = 16384;
    std::uint16_t metric_count_ = 0;
    std::uint16_t weight_ = 400;
    std::uint16_t width_class_ = 5;
    bool has_long_offsets_ = false;
    bool lookup_by_code_;
    bool prefers_names_;
    bool is_from_document_;
    bool is_italic_ = false;
    double ascent_ = 0, descent_ = 0, line_gap_ = 0;
    double average_width_ = 0, strikeout_position_ = 0, strikeout_thickness_ = 0, italic_angle_ = 0;
    qv_rect bbox_;
    std::unordered_map<std::uint16_t, std::uint16_t> glyph_remap_;

    /// Read when the first name is asked for. The names lie in the font.
    mutable std::unordered_map<std::string_view, std::uint16_t> glyph_names_;
    mutable std::once_flag has_read_names_;
};

} // namespace QV
