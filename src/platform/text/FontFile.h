// The font program: a parsed TrueType, OpenType, CFF or Type 1 font, or the glyph procedures of a PDF Type 3 font.
#pragma once

#include "base/Geometry.h"
#include "platform/streams/Stream.h"
#include "platform/text/GlyphBuilder.h"

#include <array>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace QV {

enum class FontKind : std::uint32_t {
    Unknown = 0,
    Type1 = 1,
    CFF = 2,
    /// Glyph procedures: no outlines, see `PDF::IType3Glyphs`.
    Type3 = 3,
    TrueType = 4,
    /// OpenType whose outlines are a CFF table.
    OpenTypeCFF = 5
};

/// A font file as it is stored. It may be a collection: the font is the one with this index.
struct SFontStream {
    StreamPtr stream;
    std::uint32_t index = 0;

    explicit operator bool() const { return bool(stream); }
};

using GlyphSet = std::set<std::uint16_t>;
/// What each character shows.
using CharacterGlyphs = std::map<char16_t, std::uint16_t>;
/// Advances in em.
using GlyphWidths = std::map<std::uint16_t, double>;

/// Which number each glyph of a program has in a copy of it.
class GlyphNumbers {
public:
    /// Those that it had.
    GlyphNumbers() = default;
    /// The glyphs that the copy has, in their new order.
    explicit GlyphNumbers(const std::vector<std::uint16_t>& kept) : are_new_(true)
    {
        for (std::size_t number = 0; number < kept.size(); ++number) numbers_[kept[number]] = std::uint16_t(number);
    }

    bool AreNew() const { return are_new_; }
    /// 0 for a glyph that was left out.
    std::uint16_t Get(std::uint16_t glyph) const
    {
        if (!are_new_) return glyph;
        const auto found = numbers_.find(glyph);
        return found == numbers_.end() ? std::uint16_t(0) : found->second;
    }

private:
    bool are_new_ = false;
    std::unordered_map<std::uint16_t, std::uint16_t> numbers_;
};

/// Never changes once made, and can be shared by all who draw, measure and embed. Lengths are in em, glyph 0 is the one
/// for what the font does not have. No question throws, however damaged the font is.
class IFontFile : public IRefObject {
public:
    virtual bool IsValid() const = 0;
    /// An instance of a multiple-master font, made to fit the widths that are asked for.
    virtual bool IsMultipleMaster() const = 0;
    /// Its character map is not to be trusted for Unicode text; ask the PDF encoding.
    virtual bool IsSymbolic() const = 0;
    virtual FontKind GetFontKind() const = 0;
    /// Family name, such as "DejaVu Sans".
    virtual std::u16string GetName() const = 0;
    /// PostScript name, such as "DejaVuSans-Bold".
    virtual std::u16string GetFullName() const = 0;

    /// For simple PDF fonts: the glyph by any of three keys. Each kind of program has its own order of trying them.
    /// `character` is 0 when there is none.
    virtual std::uint16_t FindGlyph(std::uint32_t code, std::string_view name, char32_t character) const = 0;
    /// The glyph of a character; in CFF programs that of a CID.
    virtual std::uint16_t GetGlyphIndex(char32_t code) const = 0;
    /// The form for vertical writing, or the glyph itself.
    virtual std::uint16_t GetVerticalGlyph(std::uint16_t glyph) const = 0;
    virtual std::uint16_t GetGlyphCount() const = 0;
    /// Multiple-master instances fit the outline into `width` when it is above 0; others ignore it.
    virtual void GetGlyphOutline(std::uint16_t glyph, IGlyphBuilder& builder, double width = 0) const = 0;
    /// Adds the names of all glyphs; false when they have none.
    virtual bool GetGlyphNames(std::set<std::string>& names) const = 0;
    /// The program's own encoding: the glyph name of each code. False when it has none.
    virtual bool GetBuiltInEncoding(std::array<std::string, 256>& names) const = 0;

    virtual double GetAdvanceWidth(std::uint16_t glyph) const = 0;
    virtual double GetAscent() const = 0;
    /// Of either sign: take the absolute value.
    virtual double GetDescent() const = 0;
    virtual double GetLineGap() const = 0;
    /// From one baseline to the next, at least the size itself.
    virtual double GetLineSpacing(double size) const = 0;
    virtual qv_rect GetBBox() const = 0;
    /// 100 to 900; 400 is normal.
    virtual std::uint16_t GetWeight() const = 0;
    /// 1 to 9; 5 is normal.
    virtual std::uint16_t GetWidthClass() const = 0;
    virtual bool IsItalic() const = 0;
    /// In degrees, negative when the letters lean to the right.
    virtual double GetItalicAngle() const = 0;
    virtual double GetAverageWidth() const = 0;
    virtual double GetStrikeoutPosition() const = 0;
    virtual double GetStrikeoutThickness() const = 0;

    /// Whether `GetGlyphIndex` takes Unicode characters.
    virtual bool HasCMap() const = 0;
    /// How many characters of the text have a glyph.
    virtual std::uint32_t CountMappedCodes(std::u16string_view text) const = 0;
    /// Appends the first and the last character of each range that the character map covers.
    virtual void GetUnicodeRanges(std::vector<char32_t>& ranges) const = 0;

    /// Writes a TrueType or OpenType font that can be installed beside the original. Glyph numbers stay. `widths`
    /// replace advances, `characters` the character map; either may be null.
    virtual void WriteTrueType(IStream& target, const GlyphWidths* widths, const CharacterGlyphs* characters) const = 0;
    /// Writes a font for a document: with these glyphs, what they are composed of, and glyph 0. Only TrueType programs
    /// can be cut; others, and all without `glyphs`, are written whole. `characters` join the character map and replace
    /// what it says of them. Any of the three may be null.
    virtual GlyphNumbers WriteSubset(IStream& target, const GlyphSet* glyphs, const GlyphWidths* widths,
                                     const CharacterGlyphs* characters) const = 0;
    /// The bytes as they were read.
    virtual void WriteProgram(IStream& target) const = 0;
    /// The same for programs of the same bytes and the same face: by this, not by names, writers tell fonts apart.
    virtual std::string GetDigest() const = 0;
    /// The glyph whose name says this text; 0 when none does, and for programs whose glyphs have no names.
    virtual std::uint16_t FindNamedText(std::u16string_view text) const = 0;

protected:
    ~IFontFile() = default;
};

} // namespace QV
