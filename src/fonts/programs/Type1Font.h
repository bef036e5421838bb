// Type 1 programs.
#pragma once

#include "fonts/programs/CharstringParser.h"
#include "fonts/programs/TTFTables.h"

#include <deque>
#include <unordered_map>

namespace QV {

struct Type1Options {
    /// Above 0: an instance of a multiple-master font that stands in for another font. Each glyph then fits the width
    /// that is asked for.
    double design_weight = 0;
    /// Slants the glyphs; in degrees, of either sign.
    double italic_angle = 0;
    /// Replaces the font's own name.
    std::u16string name;
    /// The source is as the packs have it; see `MakeOpenType1`. What is written is as usual.
    bool is_open = false;
};

class CType1Font final : public CFontFile, private IPSSubrs {
public:
    explicit CType1Font(const StreamPtr& source, const Type1Options& options = {});

    /// False for what other programs seldom read: hexadecimal digits, and glyphs that are not enciphered.
    bool HasUsualForm() const { return !is_hexadecimal_ && random_bytes_ >= 0; }

    bool IsValid() const override { return !charstrings_.empty(); }
    bool IsMultipleMaster() const override { return options_.design_weight > 0; }
    FontKind GetFontKind() const override { return FontKind::Type1; }
    std::u16string GetName() const override;
    std::u16string GetFullName() const override { return GetName(); }
    std::uint16_t FindGlyph(std::uint32_t code, std::string_view name, char32_t character) const override;
    std::uint16_t GetGlyphIndex(char32_t code) const override { return std::uint16_t(code); }
    std::uint16_t GetGlyphCount() const override { return std::uint16_t(charstrings_.size()); }
    void GetGlyphOutline(std::uint16_t glyph, IGlyphBuilder& builder, double width = 0) const override;
    bool GetGlyphNames(std::set<std::string>& names) const override;
    bool GetBuiltInEncoding(std::array<std::string, 256>& names) const override;
    double GetAdvanceWidth(std::uint16_t glyph) const override;
    void WriteTrueType(IStream& target, const GlyphWidths* widths, const CharacterGlyphs* characters) const override
    {
        WriteOutlinesAsTrueType(*this, target, widths, characters, MakeNameSuffix());
    }
    void WriteProgram(IStream& target) const override;
    /// What stands in for another font differs by its options, too.
    std::string GetDigest() const override;
    double GetAscent() const override { return bbox_.y + bbox_.height; }
    double GetDescent() const override { return bbox_.y; }
    qv_rect GetBBox() const override { return bbox_; }

private:
    /// Deciphered when it is run for the first time: documents use few glyphs of a font.
    struct Charstring {
        const std::uint8_t* bytes = nullptr;
        std::uint32_t size = 0;
        bool is_enciphered = false;
    };

    CFontData GetSubr(std::int32_t number, bool is_global) const override;
    CFontData GetComponent(std::string_view glyph_name) const override;

    bool ReadClearText(std::string_view text);
    void ReadEncoding(class CPostScriptReader& reader);
    std::string_view Decipher(std::string_view font, std::size_t begin);
    /// Answers where they end.
    std::size_t ReadSubrs(std::string_view text);
    void ReadCharstrings(std::string_view text, std::size_t begin);
    void ReadGlyphs(CPostScriptReader& reader, std::uint32_t expected);
    Charstring ReadBinary(CPostScriptReader& reader);
    CFontData Open(Charstring& charstring) const;
    CFontData GetCharstring(std::uint16_t glyph) const
    {
        return glyph < charstrings_.size() ? Open(charstrings_[glyph]) : CFontData();
    }
    MasterWeights GetMasterWeights() const;
    qv_matrix FitGlyph(const CFontData& charstring, double width, MasterWeights& masters) const;

    Type1Options options_;
    /// A copy, in which the private part is deciphered. Empty when the source has it so.
    std::vector<std::uint8_t> bytes_;
    /// Held while one is deciphered, or looked up.
    mutable std::mutex charstrings_lock_;
    /// Charstrings that were deciphered.
    mutable std::deque<std::vector<std::uint8_t>> opened_;
    /// Bytes in front of each charstring that mean nothing; below 0 charstrings are not enciphered.
    int random_bytes_ = 4;
    bool is_hexadecimal_ = false;
    qv_matrix matrix_ = qv_matrix::Scaling(0.001, 0.001);
    qv_rect bbox_;
    std::string font_name_;
    /// Empty for the standard encoding.
    std::vector<std::string> encoding_;
    MasterWeights own_weights_;
    mutable std::vector<Charstring> subrs_;
    mutable std::vector<Charstring> charstrings_;
    /// Names are those in `bytes_` or the source.
    std::unordered_map<std::string_view, std::uint16_t> glyph_map_;
};

} // namespace QV
